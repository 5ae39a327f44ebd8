/*
 * Runs batches and single commands against a scripted link that plays the board, and checks what
 * is sent, what is reported and how long it takes. Before each test `connect` puts a new link into
 * `board`, and the mocked `MSP` hands it to the command functions. Some tests let `answerAll`
 * reply by itself, others answer or close the link step by step. Time is moved on by hand, so
 * pauses and timeouts can be checked to the millisecond.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { connect } from '../../../test/scriptedLink'
import { useCliBatch } from './cliBatch'
import type { BatchOptions } from './cliBatch'
import {
  isConnectionClosedError,
  isMspCliSupported,
  parseAllowedValues,
  parseCliValue,
  readDumpAll,
  saveViaCli,
  sendCliCommand,
} from './cliCommands'
import { useFlightControllerStore } from '../board/flightController'
import { forgetChanges, noteChange } from '../board/memory'

// A getter, because the mock is hoisted above `board` and each test must meet its own link.
vi.mock('../protocol/MSP', () => ({
  get MSP() {
    return board.msp
  },
}))

let board: ReturnType<typeof connect>
beforeEach(() => {
  board = connect()
})
afterEach(() => vi.useRealTimers())

/** Answers at once; "silent" gets no answer, "bad" is refused. */
function answerAll() {
  // The original `send` runs first, so `board.sent` already ends with this command when the reply
  // is chosen; the timer lets the send return before the answer arrives.
  const send = board.link.send
  board.link.send = async (bytes) => {
    const result = await send(bytes)
    const command = board.sent.at(-1) ?? ''
    if (command === 'silent') return result
    const lines = command === 'bad' ? ['bad', '###ERROR: unknown###'] : [command]
    setTimeout(() => board.answer(...lines))
    return result
  }
}

async function runAll(lines: string[], options?: BatchOptions) {
  const batch = useCliBatch()
  const running = batch.runBatch(lines, options)
  expect(batch.isBatchRunning.value).toBe(true)
  await vi.runAllTimersAsync()
  expect(batch.isBatchRunning.value).toBe(false)
  return running
}

it('goes on after commands that are refused or not answered', async () => {
  answerAll()
  const progress: unknown[] = []
  const onError = vi.fn()
  const result = await runAll(['# comment', ' bad ', '', 'silent', 'set a = 1'], {
    commandTimeoutMs: 500,
    onProgress: ({ index, total, sent, errorCount }) =>
      progress.push([index, total, sent, errorCount]),
    onError,
  })
  const timeout = ['Timed out after 500ms waiting for response to "silent"']
  const errors = [
    {
      command: 'bad',
      isAnswered: true,
      response: ['bad', '###ERROR: unknown###', ''],
      errors: ['###ERROR: unknown###'],
    },
    { command: 'silent', isAnswered: false, response: timeout, errors: timeout },
  ]
  // Skipped lines count in `total` and `index` but not in `sent`. A refusal is an answer too, so
  // "bad" and "set a = 1" make 2.
  expect(result).toEqual({ sent: 2, total: 5, errors, cancelled: false })
  expect(onError.mock.calls.flat()).toEqual(errors)
  expect(progress).toEqual([
    [1, 5, 0, 0],
    [2, 5, 1, 1],
    [3, 5, 1, 1],
    [4, 5, 1, 2],
    [5, 5, 2, 2],
  ])
  expect(board.sent).toEqual(['bad', 'silent', 'set a = 1'])
})

// Only a command that begins with "profile", in whatever case, earns the 100 ms pause; "set
// profile = 1" gets the usual 15.
it('gives the board time to change its profile', async () => {
  answerAll()
  const start = Date.now()
  await runAll(['Profile 1'])
  const profile = Date.now() - start
  await runAll(['set profile = 1'])
  expect([profile, Date.now() - start - profile]).toEqual([100, 15])
})

it('ends after the command that is running when it is cancelled', async () => {
  answerAll()
  const batch = useCliBatch()
  // A cancel before the start has no effect, since `runBatch` clears it. The one from `onProgress`
  // comes after "a" and is noticed before "b" is sent.
  batch.cancel()
  const running = batch.runBatch(['a', 'b'], { onProgress: batch.cancel })
  await vi.runAllTimersAsync()
  expect(await running).toEqual({ sent: 1, total: 2, errors: [], cancelled: true })
})

it('is not left running by a caller that fails', async () => {
  const batch = useCliBatch()
  // The blank line reaches `onProgress` without a command being sent, so the error can come from
  // the callback alone.
  const onProgress = () => {
    throw new Error('no')
  }
  await expect(batch.runBatch([''], { onProgress })).rejects.toThrow('no')
  expect(batch.isBatchRunning.value).toBe(false)
})

it.each([
  ['4.5.4', true],
  ['4.5.3', false],
  ['', false],
  ['4.5.4_rc1', false],
  ['2026.06.1', true],
  ['2026.06.0_rc1', true],
])('firmware %s hears commands between frames: %s', (version, supported) => {
  useFlightControllerStore().config.flightControllerVersion = version
  expect(isMspCliSupported()).toBe(supported)
})

it('reads what the board tells of a setting', () => {
  const lines = [
    'gps = x',
    ' gps_uart  =  UART1 = a ',
    '  Allowed values: NONE, ,UART1 ',
    'gps_uart=2',
  ]
  // The name must match whole, the first match wins over "gps_uart=2", and the value keeps what
  // follows its first equals sign.
  expect(parseCliValue(lines, 'gps_uart')).toBe('UART1 = a')
  expect(parseCliValue(lines, 'uart')).toBeNull()
  expect(parseAllowedValues(lines)).toEqual(['NONE', 'UART1'])
  expect(parseAllowedValues([])).toBeNull()
})

it('makes no backup of half a save', async () => {
  useFlightControllerStore().config.deviceIdentifier = 'board'
  answerAll()
  const whole = readDumpAll()
  await board.wait(10)
  expect(await whole).toContain('diff all')
  noteChange('part')
  // The rejection is caught at once, as it comes while the test is still waiting. Nothing more is
  // sent, so "diff all" stands in `board.sent` once.
  const half = readDumpAll().catch((error: unknown) => error)
  await board.wait(10)
  expect(await half).toBeInstanceOf(Error)
  expect(board.sent).toEqual(['diff all'])
  // The noted change lives outside `board` and would otherwise reach the next tests.
  forgetChanges()
})

it.each([
  { what: 'answers', happens: () => board.answer('Saving'), ok: true },
  { what: 'restarts at once', happens: () => board.msp.disconnect_cleanup(), ok: true },
  { what: 'refuses', happens: () => board.answer('###ERROR: armed###'), ok: false },
  { what: 'is silent', happens: () => board.wait(20_000), ok: false },
])('a board that $what has saved: $ok', async ({ what, happens, ok }) => {
  // Silence uses up the 5 s of "save" and then about 10 s of asking for a restart, hence the wait
  // of 20 s. A refusal returns without logging.
  if (what === 'is silent') expectErrors(/^sendSave failed: .* Timed out/)
  const saved = saveViaCli()
  // "save" must have left before the link closes, or the closing would count as a failure.
  await board.wait(0)
  await happens()
  expect(await saved).toMatchObject({ ok })
})

it('settings that never left for the board are not saved', async () => {
  expectErrors(/^sendSave failed: .* connection closed/)
  // This unanswered command holds the line, so "save" is still waiting when the link closes.
  const other = sendCliCommand('get a')
  const saved = saveViaCli()
  board.msp.disconnect_cleanup()
  expect(await other.catch(isConnectionClosedError)).toBe(true)
  expect(await saved).toMatchObject({ ok: false, error: { message: 'Serial connection closed' } })
  expect(board.sent).toEqual(['get a'])
})
