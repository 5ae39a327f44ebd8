import { computed, nextTick, reactive, ref } from 'vue'
import { serial } from '@/connection/serial'
import { holdsHalfSave, noteChange } from '@/msp/board/memory'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { reinitializeConnection } from '@/msp/session/reboot'
import { useConnectionStore } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { getConfig } from '@/shell/settings'
import { addTimeout, removeTimeout } from '@/shell/timers'
import { cliHistory } from './cliHistory'
import { createCliOutput } from './cliOutput'
import { createCliReader } from './cliReader'
import { stripPrompt, toDeleteSequence } from './cliText'
import { createPacedSender } from './pacedSender'
import { useCliAutocomplete } from './useCliAutocomplete'

/** The board has said all of a completion when nothing follows for so long, */
const answerGapMs = 50
/** or has none. */
const longestAnswerMs = 1000

const encoder = new TextEncoder()
/** What the board has told, a character for each byte, goes back as it came; any other letter as UTF-8. */
const encodeLetter = (letter: string) =>
  letter <= '\xff' ? [letter.charCodeAt(0)] : [...encoder.encode(letter)]
const encode = (text: string) => Uint8Array.from([...text].flatMap(encodeLetter))
const send = (text: string) => serial.send(encode(text))

interface Elements {
  output: HTMLElement
  lines: HTMLElement
  input: () => HTMLTextAreaElement | null
}

/** The board's own command line, on the bare link: MSP is silent while it is open. */
export function useCliConsole() {
  const connection = useConnectionStore()
  const commandInput = ref('')
  const building = computed(() => cliAutocomplete.isBuilding())
  const state = reactive({ lastSupportId: null as string | null })
  /** The board has been asked for its command line, and is deaf to MSP until it has left it. */
  let isAsked = false
  /** The board keeps a line that it has completed; all else that arrives without an end is output. */
  let hasCompleted = false
  /** Ends when the input holds what the board has completed. */
  let completing = Promise.resolve()

  const output = createCliOutput()
  const reader = createCliReader({
    write: output.write,
    onLine: (line) => sender.hear(line),
    isInCli: () => connection.cliValid,
    onEnter() {
      connection.cliValid = true
      writeAppLog(
        i18n.getMessage(getConfig('cliOnlyMode').cliOnlyMode ? 'cliDevEnter' : 'cliEnter'),
        { quiet: true },
      )
      if (holdsHalfSave())
        output.write({ text: `\n${t('cliHalfSave')}`, tone: 'error_message' }, { text: '\n# ' })
      // The rest of the bytes comes first.
      if (cliAutocomplete.isEnabled()) queueMicrotask(cliAutocomplete.builderStart)
    },
    onReboot() {
      isAsked = false
      // What follows would reach a board that has forgotten its command line.
      sender.end()
      Object.assign(connection, { cliActive: false, cliValid: false })
      writeAppLog(i18n.getMessage('cliReboot'))
      reinitializeConnection()
    },
  })
  const boardInput = () => (hasCompleted ? reader.lineBuffer() : '')
  const sendLine = (line: string) => {
    hasCompleted = false
    return send(`${line}\n`)
  }
  const sender = createPacedSender({
    sendLine(line) {
      cliAutocomplete.endDraining()
      return sendLine(line)
    },
    lineBuffer: boardInput,
    lastArrival: () => reader.state.lastArrival,
    onCutOff(line) {
      const text = line
        ? i18n.getMessage('cliTextCutOff', [line])
        : i18n.getMessage('cliTextForgotten')
      writeAppLog(text, { failure: true })
    },
    // A board may keep its power, and with it the first half, when it loses its link.
    noteText: () => noteChange('mixed'),
  })
  const completion = useCliAutocomplete()
  let { gaps } = serial

  function read(bytes: Uint8Array) {
    // A late answer to another tab.
    if (!isAsked && !connection.cliValid) return
    if (gaps !== serial.gaps)
      output.write({ text: `\n${t('answerIncomplete')}\n`, tone: 'error_message' })
    gaps = serial.gaps
    reader.read(bytes)
  }

  async function initialize({ output: scrolled, lines, input }: Elements): Promise<void> {
    connection.cliActive = true
    await nextTick()
    output.start(scrolled, lines)
    cliAutocomplete.initialize({
      sendLine,
      writeToOutput: (text) => output.write({ text }),
      isIdle: () => !sender.isPasting() && sender.isQuiet(),
    })
    completion.connect({
      get: () => commandInput.value,
      set: (text) => (commandInput.value = text),
      element: input,
    })
    const enter = async () => {
      // Who leaves before it is written must still send the board out again.
      isAsked = true
      const { bytesSent } = await send('#')
      isAsked &&= bytesSent > 0
    }
    addTimeout('enter_cli', enter, 250)
    eventBus.$on('page-end', leave)
  }

  /** Has the board leave its command line, for which it restarts; nothing when it is not in it. */
  function leave<T>(say: (bytes: Uint8Array<ArrayBuffer>) => T) {
    const { connectionValid, cliActive } = connection
    if (!connectionValid || !cliActive || !isAsked) return undefined
    isAsked = false
    return say(encode(toDeleteSequence('exit\r', boardInput())))
  }

  /** Gives whether the board restarts now, which leads to the next tab by itself. */
  function cleanup(): boolean {
    eventBus.$off('page-end', leave)
    sender.end()
    removeTimeout('enter_cli')
    output.end()
    const left = leave((bytes) => serial.send(bytes))
    void left?.then(() => reinitializeConnection())
    Object.assign(connection, { cliActive: false, cliValid: false })
    cliAutocomplete.cleanup()
    return left !== undefined
  }

  function clearHistory() {
    reader.clearTranscript()
    output.clear()
  }

  /** The board completes the last line, and the input takes over what it has made of it. */
  async function completeByBoard() {
    const typed = commandInput.value
    const lines = typed.split('\n')
    const rest = toDeleteSequence(lines.pop() ?? '', boardInput())
    if (rest === '') return
    hasCompleted = true
    const start = Date.now()
    await send(`${rest}\t`)
    const hasAnswered = () =>
      reader.state.lastArrival >= start && Date.now() - reader.state.lastArrival > answerGapMs
    do await pause(answerGapMs)
    while (!hasAnswered() && Date.now() - start < longestAnswerMs)
    const completed = stripPrompt(boardInput())
    // The pilot may have typed on.
    if (completed && commandInput.value === typed) {
      commandInput.value = [...lines, completed].join('\n')
    }
  }

  function pressTab() {
    if (!cliAutocomplete.isEnabled()) return (completing = completing.then(completeByBoard))
    const { visible, activeIndex } = completion.state
    if (visible) completion.selectItem(Math.max(0, activeIndex))
    else if (!building.value) completion.openForced(commandInput.value)
  }

  async function pressEnter() {
    if (building.value) return
    await completing
    const { visible, activeIndex } = completion.state
    if (visible && !completion.selectItem(activeIndex)) return
    await nextTick()
    completion.hide()
    sender.sendPacedText(commandInput.value)
    commandInput.value = ''
  }

  /** An Escape that had no list to close lets the next Tab leave the field, as elsewhere. */
  let hasEscaped = false

  const keys: Record<string, (event: KeyboardEvent) => unknown> = {
    Escape: (event) => {
      if (completion.state.visible) event.stopPropagation()
      completion.hide()
    },
    Tab: (event) => {
      event.preventDefault()
      return pressTab()
    },
    Enter: (event) => {
      event.preventDefault()
      return pressEnter()
    },
    ArrowUp: (event) => followArrow(event, -1),
    ArrowDown: (event) => followArrow(event, 1),
  }
  function followArrow(event: KeyboardEvent, by: 1 | -1) {
    event.preventDefault()
    if (completion.state.visible) completion.move(by)
    else commandInput.value = (by < 0 ? cliHistory.prev() : cliHistory.next()) ?? ''
  }

  return {
    state,
    commandInput,
    building,
    completion,
    output,
    sender,
    read,
    /** What the board has said. */
    transcript: reader.transcript,
    /** The same for the pilot to keep, with the number under which the developers have it. */
    signedTranscript: () => {
      const { lastSupportId } = state
      return (lastSupportId ? `# Support ID: ${lastSupportId}\n\n` : '') + reader.transcript()
    },
    initialize,
    cleanup,
    clearHistory,
    handleCommandKeyDown(event: KeyboardEvent) {
      // Half of a letter that is being composed is no command.
      if (event.isComposing || event.keyCode === 229) return
      const isLeaving = event.key === 'Tab' && (event.shiftKey || hasEscaped)
      hasEscaped = event.key === 'Escape' && !completion.state.visible
      if (isLeaving) completion.hide()
      else void keys[event.key]?.(event)
    },
  }
}
export type CliConsole = ReturnType<typeof useCliConsole>
