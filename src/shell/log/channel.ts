import { i18n } from '../i18n'
import { appUrl } from '../platform'
import { randomUuid } from '../utilities'
import { openWindowChannel } from '../windowChannel'
import { useLogStore } from './store'
import type { LogEntry } from './store'

/** What the main window and the detached log window say to each other. */
type Message =
  | { type: 'sync' }
  | { type: 'snapshot'; entries: LogEntry[] }
  | { type: 'add'; entry: LogEntry }
  | { type: 'clear' }

/** What the main window hands to the window it opens. */
export interface LogWindow extends Window {
  logChannel?: string
  translations?: typeof i18n.translations
}

let openChannel: string | undefined

/** The main window's side: it answers with its list, and tells every change. */
export function startLogChannel(name = `dravolinex-log-${randomUuid()}`): () => void {
  const log = useLogStore()
  // Nobody listens before the first question, and a long command batch logs thousands of lines.
  let asked = false
  const channel = openWindowChannel<Message>(name, ({ type }) => {
    if (type === 'sync') {
      asked = true
      channel?.post({ type: 'snapshot', entries: log.entries })
    }
    if (type === 'clear') log.clear()
  })
  if (!channel) return () => {}
  const stopWatching = log.$onAction(({ name: action, after }) =>
    after(() => {
      if (!asked) return
      const entry = log.entries.at(-1)
      if (action === 'clear') channel.post({ type: 'clear' })
      else if (entry) channel.post({ type: 'add', entry })
    }),
  )
  openChannel = name
  return () => {
    stopWatching()
    channel.close()
    openChannel = undefined
  }
}

/** The detached window's side: a copy that follows the main window's list. */
export function connectLogChannel(name: string): () => void {
  const log = useLogStore()
  const channel = openWindowChannel<Message>(name, (message) => {
    if (message.type === 'snapshot') log.entries = message.entries
    if (message.type === 'add') log.append(message.entry)
    if (message.type === 'clear') log.entries = []
  })
  if (!channel) return () => {}
  const stopWatching = log.$onAction(({ name: action, after }) =>
    after(() => {
      if (action === 'clear') channel.post({ type: 'clear' })
    }),
  )
  channel.post({ type: 'sync' })
  return () => {
    stopWatching()
    channel.close()
  }
}

let detached: LogWindow | null = null

/** Opens the detached log window, or brings it to the front; gives whether there is one. */
export function openLogWindow(): boolean {
  if (detached && !detached.closed) {
    detached.focus()
    return true
  }
  if (!openChannel) return false
  detached = window.open(
    appUrl('log-window.html'),
    'dravolinex_log',
    'location=no,width=720,height=420',
  )
  if (!detached) return false
  detached.logChannel = openChannel
  detached.translations = i18n.translations
  // Leaving the page, not merely looking at another one.
  addEventListener('pagehide', () => detached?.close(), { once: true })
  return true
}
