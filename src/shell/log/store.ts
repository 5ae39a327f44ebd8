import { defineStore, getActivePinia } from 'pinia'
import { shallowRef, triggerRef } from 'vue'
import { sanitize } from '../safeHtml'

/** How much a line matters, and to whom. */
interface Weight {
  /** What the pilot wanted has not happened. */
  failure?: boolean
  /** Of use only to whoever reads the log. */
  quiet?: boolean
  /** It answers what the pilot did: whoever can't see that is told, wherever the line shows. */
  spoken?: boolean
}

export interface LogEntry extends Weight {
  id: number
  timestamp: string
  message: string
}

const capacity = 1000

const twoDigits = (value: number) => String(value).padStart(2, '0')

function timestamp(now = new Date()): string {
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join('-')
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(':')
  return `${date} @${time}`
}

/** The running list of messages to the pilot. Each window that shows one has its own. */
export const useLogStore = defineStore('log', () => {
  // The entries themselves never change, so only the list is watched: a burst of ten thousand lines
  // must not touch each of a thousand entries every time.
  const entries = shallowRef<LogEntry[]>([])

  function append(entry: LogEntry) {
    entries.value.push({ ...entry, message: sanitize(entry.message) })
    if (entries.value.length > capacity) entries.value.splice(0, entries.value.length - capacity)
    triggerRef(entries)
  }

  function add(message: string, weight: Weight = {}) {
    const id = (entries.value.at(-1)?.id ?? 0) + 1
    append({ id, timestamp: timestamp(), message, ...weight })
  }

  function clear() {
    entries.value = []
  }

  return { entries, add, append, clear }
})

/**
 * Tells the pilot something, in the status log. The message may hold HTML. Where the log is closed it
 * comes into view for a moment, a failure for longer, and what is quiet not at all.
 */
export function writeAppLog(message: string, weight?: Weight): void {
  if (getActivePinia()) useLogStore().add(message, weight)
}
