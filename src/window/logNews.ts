import { nextTick, onScopeDispose, shallowRef } from 'vue'
import { useLogStore } from '@/shell/log/store'
import type { LogEntry } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'

/** How long a line stays in view, in milliseconds. */
const newsTime = 4000
const failureTime = 10_000
/** No more than a phone has room for. */
const mostLines = 4

/** Calls at once, or as soon as somebody looks at the page: a phone may be locked for long. */
function whenSeen(call: () => void) {
  if (!globalThis.document?.hidden) call()
  else document.addEventListener('visibilitychange', call, { once: true })
}

/** What the log has to say while its panel is closed: the last line, and for longer all failures. */
export function useLogNews() {
  const log = useLogStore()
  const navigation = useNavigationStore()
  const lines = shallowRef<LogEntry[]>([])
  /** For screen readers, also of what is quiet, repeated or told by the open log. */
  const spoken = shallowRef<LogEntry[]>([])
  let lastMessage = ''

  function forget(line: LogEntry) {
    if (lines.value.includes(line)) lines.value = lines.value.filter((one) => one !== line)
  }

  function speak(line: LogEntry) {
    spoken.value = [...spoken.value, line]
    setTimeout(() => (spoken.value = spoken.value.filter((one) => one !== line)), newsTime)
  }

  function show(line: LogEntry) {
    if (line.spoken) speak(line)
    if (line.quiet) return
    // What a poll finds again and again is news only once.
    const isNews = line.failure || line.message !== lastMessage
    lastMessage = line.message
    if (!isNews || navigation.logPanelOpen) return
    const failures = lines.value.filter((one) => one.failure && one.message !== line.message)
    lines.value = [...failures, line].slice(-mostLines)
    const time = line.failure ? failureTime : newsTime
    whenSeen(() => setTimeout(() => forget(line), time))
  }

  let stop = () => {}
  // What is written while the application starts is no news.
  void nextTick(() => {
    stop = log.$onAction(({ name, after }) =>
      after(() => {
        const line = log.entries.at(-1)
        if (name === 'add' && line) show(line)
        if (name === 'clear') lines.value = []
      }),
    )
  })
  onScopeDispose(() => stop())

  function openLog() {
    lines.value = []
    navigation.logPanelOpen = true
  }
  return { lines, spoken, openLog }
}
