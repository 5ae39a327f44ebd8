import { mouseNotification } from '@/logviewer/stores/mouseNotification'
import { escapeHtml } from '@/shell/utilities'

/** Says for a moment that something is done which the page itself does not show. */
export const showNotice = (text: string) =>
  mouseNotification.show('#log-graph', escapeHtml(text), { delay: 4000, align: 'bottom right' })
