import { PreferenceStorage } from '@/logviewer/stores/preferenceStorage'

/** What the viewer keeps from one start to the next. */
export const preferences = new PreferenceStorage()
