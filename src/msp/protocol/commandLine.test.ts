/*
 * Drives the queue of command line commands over a scripted link, with the clock moved by hand.
 * `board.sent` shows what has left and `heard` what the callbacks were told, so each test can
 * check both the order of the commands and the moment one is let go. The main rule is that a
 * command waits until the answer to the one before it has ended or been given up.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useConnectionStore } from '@/shell/connection'
import { encodeLines, encodeReply } from '../../../test/board/frames'
import { expectErrors } from '../../../test/console'
import { connect } from '../../../test/scriptedLink'

let board: ReturnType<typeof connect>
let heard: string[]
beforeEach(() => {
  board = connect()
  heard = []
})
afterEach(() => vi.useRealTimers())

const run = (command: string, timeoutMs?: number) =>
  board.msp.send_cli_command(
    command,
    (lines, error) => heard.push(`${command}: ${error?.message ?? lines.join('|')}`),
    { timeoutMs },
  )

it('runs one command at a time', () => {
  run('a')
  run('b')
  expect(board.sent).toEqual(['a'])
  board.answer('1', '2', '3')
  expect(board.sent).toEqual(['a', 'b'])
  board.answer()
  // The lines end with an empty one, hence the last bar; an answer without lines is just that
  // empty text.
  expect(heard).toEqual(['a: 1|2|3|', 'b: '])
})

it('does not take a late answer for that of the next command', async () => {
  run('slow', 2000)
  // Whoever hears of the failure may try at once.
  board.msp.send_cli_command('next', (lines) => heard.push(lines.join('|')))
  // The failure is reported now, but 'next' stays back, since the answer to 'slow' may still come.
  await board.wait(2000)
  expect(heard).toEqual(['slow: Timed out after 2000ms waiting for response to "slow"'])

  // Replies are full of the byte that ends a text.
  const request = { version: 1 as const, code: 71, payload: new Uint8Array() }
  // These bytes of value 3 belong to a framed reply and must not pass for the end of the late
  // answer.
  board.msp.read(encodeReply(request, Uint8Array.of(3, 3, 3)))
  const late = encodeLines(['late'])
  board.msp.read(late.subarray(0, 3))
  await board.wait(500)
  expect(board.sent).toEqual(['slow'])
  // The end of the late answer frees the line, and its text is dropped.
  board.msp.read(late.subarray(3))
  expect(board.sent).toEqual(['slow', 'next'])
  board.answer('right')
  expect(heard.slice(1)).toEqual(['right|'])
})

it('lets a long answer take its time, but not be silent for as long', async () => {
  const long = { timeoutMs: 1000, isLong: true }
  board.msp.send_cli_command(
    'dump',
    (lines, error) => heard.push(error?.message ?? lines[0] ?? ''),
    long,
  )
  const [first = 0, ...rest] = encodeLines(['a line'])
  board.msp.read(Uint8Array.of(first))
  // Gaps of 900 ms stay under the limit of 1000, though the answer as a whole takes far longer:
  // each byte starts the wait anew.
  for (const byte of rest) {
    await board.wait(900)
    board.msp.read(Uint8Array.of(byte))
  }
  expect(heard).toEqual(['a line'])
  board.msp.send_cli_command('more', (_, error) => heard.push(error?.message ?? ''), long)
  await board.wait(500)
  board.msp.read(Uint8Array.of(first))
  // Counted from the last byte, not from the command: 999 ms pass quietly and the next one ends
  // it.
  await board.wait(999)
  expect(heard).toHaveLength(1)
  await board.wait(1)
  expect(heard[1]).toContain('Timed out')
})

it('waits a second for a late answer, and holds back what is sent meanwhile', async () => {
  board.msp.send_cli_command('slow', () => run('again'), { timeoutMs: 100 })
  // 100 ms of timeout and 1000 of grace end at 1100. The bytes that arrive at 1099 do not prolong
  // it.
  await board.wait(1099)
  board.msp.read(encodeLines(['too late']).subarray(0, 5))
  expect(board.sent).toEqual(['slow'])
  await board.wait(1)
  expect(board.sent).toEqual(['slow', 'again'])
  board.answer('ok')
  expect(heard).toEqual(['again: ok|'])
})

it('ends all commands when the link closes, and tells which of them had left', async () => {
  expectErrors(/^Callback of "a" failed/, /^Callback of "b" failed/, /^Callback of "c" failed/)
  const left: unknown[] = []
  for (const command of ['a', 'b', 'c']) {
    board.msp.send_cli_command(command, (_, error) => {
      // Each callback throws after noting its error, to show that one failure does not keep the
      // others from being told.
      left.push([command, error])
      throw new Error('no')
    })
  }
  await board.wait(0)
  board.msp.disconnect_cleanup()
  const closed = { message: 'Serial connection closed', connectionClosed: true }
  expect(left).toEqual([
    ['a', expect.objectContaining({ ...closed, commandSent: true })],
    ['b', expect.objectContaining({ ...closed, commandSent: false })],
    ['c', expect.objectContaining({ ...closed, commandSent: false })],
  ])
  // The queue is usable again, and 'b' and 'c' never leave.
  run('d')
  expect(board.sent).toEqual(['a', 'd'])
})

it.each([
  { what: 'without a link', cut: () => (board.link.connected = false) },
  {
    what: 'on the demo board',
    cut: () => (useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }),
  },
])('fails soon $what', async ({ cut }) => {
  cut()
  run('a')
  // The failure is not reported from within the call itself, but just after it.
  expect(heard).toEqual([])
  await board.wait(0)
  expect([heard, board.sent]).toEqual([['a: Serial connection closed'], []])
})
