import { addTimeout, removeTimeout } from '@/shell/timers'
import { cliHistory } from './cliHistory'
import { toDeleteSequence } from './cliText'

/** The link counts as quiet when nothing went either way for longer than this. */
export const CLI_QUIET_MS = 250
const lineDelayMs = 5
/** The board loads another profile meanwhile. */
const profileSwitchDelayMs = 100
const timeout = 'CLI_send_slowly'

interface Line {
  sendLine: (line: string) => Promise<{ bytesSent: number }>
  lineBuffer: () => string
  lastArrival: () => number
}

/**
 * Sends texts line by line, no quicker than the board reads. A newer text ends the one before, once
 * its write has reported back.
 */
export function createPacedSender({ sendLine, lineBuffer, lastArrival }: Line) {
  let generation = 0
  let isWriting = false
  let waiting: (() => Promise<void>) | undefined
  let linesLeft = 0
  let lastWrite = 0
  let pasteWatch: ReturnType<typeof setInterval> | undefined

  const isQuiet = () =>
    linesLeft === 0 && !isWriting && Date.now() - Math.max(lastArrival(), lastWrite) > CLI_QUIET_MS

  function stopWatching() {
    clearInterval(pasteWatch)
    pasteWatch = undefined
  }

  function watchPaste(lines: number) {
    const start = Date.now()
    console.log('[CLI]', `Sending ${lines} lines`)
    stopWatching()
    pasteWatch = setInterval(() => {
      if (lastArrival() < start || !isQuiet()) return
      stopWatching()
      console.log('[CLI]', `Done after ${((Date.now() - start) / 1000).toFixed(2)} s`)
    }, 100)
  }

  return {
    /** All has been said and answered. */
    isQuiet,
    isPasting: () => pasteWatch !== undefined,

    sendPacedText(text: string): void {
      const own = ++generation
      removeTimeout(timeout)
      cliHistory.add(text.trim())
      const lines = text.split('\n')
      // What the board's line holds, from completing a word perhaps. While a text is under way, what has
      // come of the line before would be taken for that.
      const there = linesLeft === 0 && !isWriting ? lineBuffer() : ''
      let isFirst = true
      linesLeft = lines.length
      if (lines.length > 1) watchPaste(lines.length)

      async function step() {
        if (own !== generation) return
        const line = lines.shift()?.trim() ?? ''
        linesLeft = lines.length
        const typed = isFirst ? toDeleteSequence(line, there) : line
        isFirst = false
        isWriting = true
        const { bytesSent } = await sendLine(typed)
        isWriting = false
        lastWrite = Date.now()
        if (own !== generation) {
          const next = waiting
          waiting = undefined
          await next?.()
        } else if (bytesSent > 0 && lines.length > 0) {
          addTimeout(timeout, step, /^profile/i.test(line) ? profileSwitchDelayMs : lineDelayMs)
        } else {
          linesLeft = 0
        }
      }
      if (isWriting) waiting = step
      else void step()
    },

    /** Sends nothing more of what is under way. */
    end(): void {
      generation++
      waiting = undefined
      linesLeft = 0
      removeTimeout(timeout)
      stopWatching()
    },
  }
}
