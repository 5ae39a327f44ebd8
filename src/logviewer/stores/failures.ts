import { writeAppLog } from '@/shell/log/store'
import { escapeHtml } from '@/shell/utilities'
import { useAppStore } from './app'

/**
 * Tells what has failed in the background. A message box holds the page, and with it what would stop a
 * motor: it is only for the viewer itself, and the log for whoever has gone on to another tab.
 */
export function tellFailure(text: string) {
  if (useAppStore().viewerActive) alert(text)
  else writeAppLog(escapeHtml(text), { failure: true })
}
