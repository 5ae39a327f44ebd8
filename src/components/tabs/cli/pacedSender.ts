import { trimCommand } from '@/msp/cli/cliCommands'
import { addTimeout, removeTimeout } from '@/shell/timers'
import { cliHistory } from './cliHistory'
import { stripPrompt, toDeleteSequence } from './cliText'

/** The link counts as quiet when nothing went either way for longer than this. */
export const CLI_QUIET_MS = 250
const lineDelayMs = 5
/** The board loads another profile meanwhile. */
const profileSwitchDelayMs = 100
/** What the input of a UART holds in bytes, but for the "exit" of a pilot who leaves. What is more gets lost. */
const inputSize = 250
/** What was sent counts as read when the board has said nothing for so long. */
const longestSilenceMs = 5000
const timeout = 'CLI_send_slowly'

interface Line {
  sendLine: (line: string) => Promise<{ bytesSent: number }>
  lineBuffer: () => string
  lastArrival: () => number
  /** Told the first command of a text that was not sent, nor anything behind it. */
  onCutOff: (line: string) => void
}

const encoder = new TextEncoder()
const sizeOf = (lines: readonly string[]) => encoder.encode(lines.join('\n')).length + 1

/** What the board is certain to repeat of a line. */
const visible = (line: string) => line.replace(/[^!-~]/g, '')

/**
 * Sends texts line by line, no quicker than the board reads. A newer text ends the one before, once
 * its write has reported back.
 */
export function createPacedSender({ sendLine, lineBuffer, lastArrival, onCutOff }: Line) {
  let generation = 0
  let isWriting = false
  let waiting: (() => Promise<void>) | undefined
  /** What of the text is still to be sent. */
  let rest: string[] = []
  /** What the board may still have to read. */
  let unread: string[] = []
  let lastWrite = 0
  let pasteWatch: ReturnType<typeof setInterval> | undefined

  const silence = () => Date.now() - Math.max(lastArrival(), lastWrite)
  const isQuiet = () => rest.length === 0 && !isWriting && silence() > CLI_QUIET_MS

  function hasRoomFor(line: string): boolean {
    if (silence() > longestSilenceMs) unread = []
    return unread.length === 0 || sizeOf([...unread, line]) <= inputSize
  }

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

  /** Sends nothing more of what is under way. */
  function end(): void {
    const command = rest.map(trimCommand).find((line) => line !== '' && !line.startsWith('#'))
    generation++
    waiting = undefined
    rest = []
    removeTimeout(timeout)
    stopWatching()
    if (command !== undefined) onCutOff(command)
  }

  return {
    /** All has been said and answered. */
    isQuiet,
    isPasting: () => pasteWatch !== undefined,
    end,

    /** To be told each line of the board: it repeats what it reads, behind its prompt. */
    hear(line: string): void {
      const heard = line.startsWith('# ') ? visible(stripPrompt(line)) : undefined
      unread.splice(0, unread.findIndex((each) => visible(each) === heard) + 1)
    },

    sendPacedText(text: string): void {
      // What the board's line holds, from completing a word perhaps. While a text is under way, what has
      // come of the line before would be taken for that.
      const there = rest.length === 0 && !isWriting ? lineBuffer() : ''
      end()
      const own = generation
      cliHistory.add(text.trim())
      rest = text.split('\n')
      let isFirst = true
      if (rest.length > 1) watchPaste(rest.length)

      async function step() {
        if (own !== generation) return
        const line = trimCommand(rest[0] ?? '')
        if (!hasRoomFor(line)) return void addTimeout(timeout, step, lineDelayMs)
        rest.shift()
        unread.push(line)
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
        } else if (bytesSent === 0) {
          rest.unshift(line)
          end()
        } else if (rest.length > 0) {
          addTimeout(timeout, step, /^profile/i.test(line) ? profileSwitchDelayMs : lineDelayMs)
        }
      }
      if (isWriting) waiting = step
      else void step()
    },
  }
}
