// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serial } from '@/connection/serial'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { forgetChanges, noteChange } from '@/msp/board/memory'
import { useConnectionStore } from '@/shell/connection'
import { useLogStore } from '@/shell/log/store'
import type { Piece } from './cliText'
import { useCliConsole } from './useCliConsole'

/**
 * Hoisted because the mock factory below runs before the imports' code and needs this array. The
 * mock keeps pushing into this very array, so a test empties it in place and must not put a new
 * one here.
 */
const shown = vi.hoisted(() => [] as Piece[])
vi.mock('./cliOutput', () => ({
  createCliOutput: () => ({ start() {}, write: (...pieces: Piece[]) => shown.push(...pieces) }),
}))
// Hearing a reboot makes the console reconnect; here that step does nothing.
vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection() {} }))

const sent: string[] = []
let cli: ReturnType<typeof useCliConsole>
// Time stands still in each test until it is advanced, so every pause of the sender and of the
// completion runs only on demand.
beforeEach(() => {
  vi.useFakeTimers()
  sent.length = 0
  vi.spyOn(serial, 'send').mockImplementation(async (bytes) => {
    // Latin-1 gives one character for each byte, so the expectations compare bytes and not
    // letters.
    sent.push(Buffer.from(bytes).toString('latin1'))
    return { bytesSent: bytes.byteLength }
  })
  cli = useCliConsole()
  // These tests skip initialize, so the console has not asked for the command line; without
  // cliValid it would drop all that it hears.
  Object.assign(useConnectionStore(), { cliActive: true, cliValid: true })
})
afterEach(() => vi.useRealTimers())

const hear = (text: string) => cli.read(Buffer.from(text, 'latin1'))

// Both keys come before the board answers. Enter waits for the pending completion, so after 10 ms
// only the Tab has gone out.
it('sends a command that the board is still completing as the board completes it', async () => {
  cli.commandInput.value = 'sav'
  for (const key of ['Tab', 'Enter'])
    cli.handleCommandKeyDown(new KeyboardEvent('keydown', { key }))
  await vi.advanceTimersByTimeAsync(10)
  expect(sent).toEqual(['sav\t'])
  hear('save ')
  // The answer came at 10 ms. The look at 50 ms finds a silence of 40, too short for the gap of
  // 50; the one at 100 ms finds 90 and lets Enter go on.
  await vi.advanceTimersByTimeAsync(200)
  // Its line holds a blank more.
  expect(sent).toEqual(['sav\t', '\x7f\n'])
})

// The name mixes a lone byte FC with the UTF-8 pair C3 A0. Both must return unchanged; encoding
// every character as UTF-8 would turn FC into C3 BC.
it('gives a name back to the board as the board has told it', async () => {
  const line = 'set craft_name = M\xfcller \xc3\xa0'
  hear(`${line}\r\n`)
  cli.sender.sendPacedText(cli.transcript())
  await vi.advanceTimersByTimeAsync(50)
  expect(sent[0]).toBe(`${line}\n`)
})

// U+0141 does not fit into a byte. Its low byte alone would be 41, the letter A, so it has to go
// out as C5 81.
it('turns a letter that the board does not know into no other one', async () => {
  cli.sender.sendPacedText('set craft_name = \u0141uk')
  await vi.advanceTimersByTimeAsync(50)
  expect(sent[0]).toBe('set craft_name = \xc5\x81uk\n')
})

it('sends nothing to a board that restarts, and tells what is missing', async () => {
  useLogStore().clear()
  cli.sender.sendPacedText('save\n# more\nset a = 1')
  // The restart is heard while two lines still wait; the console then ends the sender, which
  // reports the cut in the log.
  hear('# save\r\nRebooting')
  await vi.advanceTimersByTimeAsync(50)
  expect(sent).toEqual(['save\n'])
  expect(useLogStore().entries).toContainEqual(expect.objectContaining({ failure: true }))
})

it('hides no answer from the pilot once the list of commands could not be read', async () => {
  // The builder's own requests go nowhere, so they neither get an answer nor show up in what was
  // sent.
  cliAutocomplete.initialize({ sendLine() {}, writeToOutput() {}, isIdle: () => true })
  cliAutocomplete.builderStart()
  await vi.advanceTimersByTimeAsync(6100)
  // Output is still held back here, and the console's sendLine has to end that before the pasted
  // line goes out.
  expect(cliAutocomplete.isSuppressingOutput()).toBe(true)
  cli.sender.sendPacedText('diff all')
  hear('diff all\r\nset a = 1\r\n')
  expect(cli.transcript()).toContain('set a = 1')
})

/** Opens the tab, which asks the board for its command line. */
async function ask() {
  cli = useCliConsole()
  // The console has to enter anew, since the warning is written on entering.
  useConnectionStore().cliValid = false
  shown.length = 0
  const element = document.createElement('textarea')
  await cli.initialize({ output: element, lines: element, input: () => element })
  // A late answer to the tab before it is not the board's command line.
  hear('$X>\0\x82\0\x02\0\r\n2\xbf')
  // The request goes out only 250 ms after initialize, so until then the console drops whatever
  // arrives.
  expect(shown).toEqual([])
  await vi.advanceTimersByTimeAsync(250)
}

it('warns of half a save, which the command line would store', async () => {
  useFlightControllerStore().config.deviceIdentifier = 'board'
  const isWarned = async () => {
    await ask()
    hear('\r\nCLI\r\n# ')
    return shown.some(({ tone }) => tone === 'error_message')
  }
  expect(await isWarned()).toBe(false)
  noteChange('part')
  expect(await isWarned()).toBe(true)
  // The noted change lives outside the console and would reach later tests.
  forgetChanges()
})
