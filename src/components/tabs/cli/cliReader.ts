import { reactive } from 'vue'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { useAppInfo } from '@/shell/appInfo'
import { highlightCliLine, stripPrompt, type Piece } from './cliText'

const CHAR_BACKSPACE = 8
const CHAR_LF = 10
const CHAR_CR = 13
const CHAR_ESC = 27
/** An escape sequence has so many bytes. */
const ESCAPE_SEQUENCE_SKIP = 3
/** Must have been said before a prompt is the command line's. */
const CLI_ENTRY_MARKER = 'CLI'
const CLI_PROMPT = '# '
const CLI_PROMPT_LINE = `\r\n${CLI_PROMPT}`

interface Listener {
  /** Something to show. */
  write: (...pieces: Piece[]) => void
  onLine: (line: string) => void
  onEnter: () => void
  /** The board has left its command line by itself. */
  onReboot: () => void
  isInCli: () => boolean
}

/** Reads what the board prints, byte by byte, first for its prompt and then line by line. */
export function createCliReader({ write, onLine, onEnter, onReboot, isInCli }: Listener) {
  // One of the two ends a line, and the other is left out.
  const lineEnd = useAppInfo().operatingSystem === 'Windows' ? CHAR_LF : CHAR_CR
  const state = reactive({
    /** A line has ended: what comes now may be the prompt. */
    startProcessing: false,
    lastArrival: 0,
  })
  let transcript = ''
  let lineBuffer = ''
  let entryWindow = ''
  let hasMarker = false
  let wasSuppressed = false
  /** The window has the prompt of this line already. */
  let isPrompted = false

  function detectPrompt(char: string) {
    state.startProcessing = true
    entryWindow = (entryWindow + char).slice(-CLI_PROMPT_LINE.length)
    hasMarker ||= entryWindow.endsWith(CLI_ENTRY_MARKER)
    if (char !== '\r') write({ text: char })
    if (entryWindow === CLI_PROMPT_LINE && hasMarker) {
      transcript = lineBuffer = CLI_PROMPT
      isPrompted = true
      onEnter()
    }
  }

  function endLine(isSuppressed: boolean) {
    onLine(lineBuffer)
    if (isSuppressed) cliAutocomplete.parseSuppressedLine(lineBuffer)
    else {
      const [first, ...rest] = highlightCliLine(lineBuffer)
      if (first) write({ ...first, text: isPrompted ? stripPrompt(first.text) : first.text })
      write(...rest, { text: '\n' })
      isPrompted = false
    }
    lineBuffer = ''
  }

  function handleByte(byte: number) {
    const isSuppressed = cliAutocomplete.isSuppressingOutput()
    if (wasSuppressed && !isSuppressed) {
      lineBuffer = ''
      isPrompted = true
    }
    wasSuppressed = isSuppressed
    const char = String.fromCharCode(byte)
    if (isInCli()) {
      if (byte === CHAR_BACKSPACE) {
        lineBuffer = lineBuffer.slice(0, -1)
        transcript = transcript.slice(0, -1)
        return
      }
      if (byte === lineEnd) endLine(isSuppressed)
      else if (byte !== CHAR_LF && byte !== CHAR_CR) lineBuffer += char
    }
    if (!isSuppressed && byte !== CHAR_BACKSPACE) transcript += char
    if (lineBuffer === 'Rebooting') {
      lineBuffer = ''
      onReboot()
    }
  }

  return {
    state,
    transcript: () => transcript,
    /** The line that has not ended: also what the board's own input line holds, behind its prompt. */
    lineBuffer: () => lineBuffer,
    clearTranscript: () => (transcript = ''),
    read(bytes: Uint8Array) {
      let skip = 0
      for (const byte of bytes) {
        if (!isInCli() && (state.startProcessing || byte === CHAR_CR || byte === CHAR_LF)) {
          detectPrompt(String.fromCharCode(byte))
          continue
        }
        if (skip === 0 && byte === CHAR_ESC) skip = ESCAPE_SEQUENCE_SKIP
        if (skip > 0) skip--
        else handleByte(byte)
      }
      state.lastArrival = Date.now()
    },
  }
}
