import { createPinia, setActivePinia } from 'pinia'

/** The container of all stores. Importing it makes it the active one, before any store is used. */
export const storeRoot = createPinia()
setActivePinia(storeRoot)
