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
  /**
   * A text has not reached the board as a whole. Told the command from which on it can be run again;
   * without one, the board keeps nothing of it.
   */
  onCutOff: (line?: string) => void
  /** Called before a text of several lines. What it gives is called once all of them have gone out. */
  noteText: () => () => void
}

const encoder = new TextEncoder()
const sizeOf = (lines: readonly string[]) => encoder.encode(lines.join('\n')).length + 1

/** What the board is certain to repeat of a line. */
const visible = (line: string) => line.replace(/[^!-~]/g, '')

/** What the board takes for keys, and not for text: "delete" would make a command of a remark. */
const keys = /(?!\t)[\x00-\x1f\x7f]/g

const isCommand = (line: string) => line !== '' && !line.startsWith('#')
/** The board keeps what came before, and restarts. */
const isSave = (line: string) => /^(save|defaults)$/i.test(line)
/** The board forgets what came before. */
const isFreshStart = (text: string) => /^\s*(exit|defaults)\b/im.test(text)

/**
 * Sends texts line by line, no quicker than the board reads. A newer text ends the one before, once
 * its write has reported back.
 */
export function createPacedSender({ sendLine, lineBuffer, lastArrival, onCutOff, noteText }: Line) {
  let generation = 0
  let isWriting = false
  let waiting: (() => Promise<void>) | undefined
  /** The lines under way, and how many of them have gone out. */
  let lines: string[] = []
  let sent = 0
  let endNote: (() => void) | undefined
  /** What the board may still have to read. */
  let unread: string[] = []
  let lastWrite = 0
  let pasteWatch: ReturnType<typeof setInterval> | undefined

  const silence = () => Date.now() - Math.max(lastArrival(), lastWrite)
  const isQuiet = () => sent === lines.length && !isWriting && silence() > CLI_QUIET_MS

  function hasRoomFor(line: string): boolean {
    if (silence() > longestSilenceMs) unread = []
    return unread.length === 0 || sizeOf([...unread, line]) <= inputSize
  }

  function stopWatching() {
    clearInterval(pasteWatch)
    pasteWatch = undefined
  }

  function watchPaste() {
    const start = Date.now()
    console.log('[CLI]', `Sending ${lines.length} lines`)
    stopWatching()
    pasteWatch = setInterval(() => {
      if (lastArrival() < start || !isQuiet()) return
      stopWatching()
      console.log('[CLI]', `Done after ${((Date.now() - start) / 1000).toFixed(2)} s`)
    }, 100)
  }

  /**
   * Sends nothing more of what is under way. If the board does not go on with a newer command, it
   * restarts, and has only what was saved.
   */
  function end({ goesOn = false } = {}): void {
    const read = Math.max(0, sent - unread.length)
    const kept = goesOn ? sent : lines.slice(0, read).findLastIndex(isSave) + 1
    // What went out behind a "save" is lost.
    const missing = lines.slice(kept || sent).find(isCommand)
    generation++
    waiting = undefined
    lines = []
    sent = 0
    removeTimeout(timeout)
    stopWatching()
    if (missing !== undefined) onCutOff(kept > 0 ? missing : undefined)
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
      const there = sent === lines.length && !isWriting ? lineBuffer() : ''
      end({ goesOn: !isFreshStart(text) })
      const own = generation
      cliHistory.add(text.trim())
      lines = text.split('\n').map((line) => trimCommand(line).replace(keys, '?'))
      endNote = undefined
      if (lines.length > 1) {
        watchPaste()
        endNote = noteText()
      }

      async function step() {
        if (own !== generation) return
        const line = lines[sent] ?? ''
        if (!hasRoomFor(line)) return void addTimeout(timeout, step, lineDelayMs)
        const typed = sent === 0 ? toDeleteSequence(line, there) : line
        sent++
        unread.push(line)
        isWriting = true
        const { bytesSent } = await sendLine(typed)
        isWriting = false
        lastWrite = Date.now()
        if (own !== generation) {
          const next = waiting
          waiting = undefined
          await next?.()
        } else if (bytesSent === 0) {
          sent--
          unread.pop()
          end()
        } else if (sent < lines.length) {
          addTimeout(timeout, step, /^profile/i.test(line) ? profileSwitchDelayMs : lineDelayMs)
        } else {
          endNote?.()
        }
      }
      if (isWriting) waiting = step
      else void step()
    },
  }
}
