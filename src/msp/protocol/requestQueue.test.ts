/*
 * Drives the request queue over a scripted link and checks who gets which answer, how often a
 * frame goes out, and how requests end. What was sent shows in board.sent as text, the code first
 * and then the payload; board.reply plays the board, and board.wait lets time pass. Outcomes
 * gather in "heard", where their order counts. In several tests the replies differ in length,
 * which tells whose answer has arrived.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useConnectionStore } from '@/shell/connection'
import { MspCancelledError, MspTimeoutError } from './errors'
import { MspCode } from './codes'
import { encodeReply } from '../../../test/board/frames'
import { expectErrors } from '../../../test/console'
import { connect } from '../../../test/scriptedLink'

// The decoders of these take any payload.
const { MSP_ATTITUDE, MSP_DATAFLASH_READ: READ } = MspCode

let board: ReturnType<typeof connect>
let heard: unknown[]
beforeEach(() => {
  board = connect()
  heard = []
})
afterEach(() => vi.useRealTimers())

/** Asks and waits; what comes of it is in `heard`. */
const ask = (name: string, code: number, payload?: number[], options = {}) =>
  void board.msp.promise(code, payload, options).then(
    (reply) => heard.push(`${name}: ${reply?.length}`),
    (error) => heard.push(`${name}: ${error.message}`),
  )
const watch = (name: string, code: number, payload?: number[]) =>
  board.msp.send_message(code, payload, undefined, () => heard.push(name))

it('keeps requests apart that only their payload tells apart', async () => {
  for (const [i, name] of ['a', 'b', 'c'].entries()) ask(name, READ, [i])
  await board.wait(0)
  expect(board.sent).toEqual(['71 0'])
  board.reply(READ, 0)
  await board.wait(0)
  expect(board.sent).toEqual(['71 0', '71 1'])
  expect(heard).toEqual(['a: 1'])
  // "b" went out at 0, 1000 and 2000 ms and is given up at 3000. Its repeats may still be
  // answered, so "c" stays parked until the version question that was sent after them has its
  // answer.
  await board.wait(3000)
  board.reply(MspCode.MSP_API_VERSION, 0, 1, 47)
  await board.wait(0)
  board.reply(READ, 0, 0)
  await board.wait(0)
  expect(heard).toEqual(['a: 1', 'b: MSP request timed out: 71', 'c: 2'])
  expect(board.msp.parked.size).toBe(0)
})

it('takes no late answer for that to the next request', async () => {
  // The first answer took too long, so the board was asked twice, and answers twice.
  ask('a', READ, [0])
  await board.wait(1000)
  board.reply(READ, 0)
  ask('b', READ, [1])
  await board.wait(0)
  expect(board.sent).toEqual(['71 0', '71 0', '1'])
  board.reply(READ, 0)
  board.reply(MspCode.MSP_API_VERSION, 0, 1, 47)
  await board.wait(0)
  expect(board.sent.at(-1)).toBe('71 1')
  board.reply(READ, 0, 0)
  await board.wait(0)
  expect(heard).toEqual(['a: 1', 'b: 2'])

  // Also when the first request ended with its tab.
  ask('c', READ, [2])
  // "c" has gone out twice by the time of the cleanup, so two answers must pass before the one of
  // length 3 that belongs to "d".
  await board.wait(1000)
  board.msp.callbacks_cleanup()
  ask('d', READ, [3])
  board.reply(READ, 0)
  board.reply(READ, 0)
  board.reply(MspCode.MSP_API_VERSION, 0, 1, 47)
  await board.wait(0)
  board.reply(READ, 0, 0, 0)
  await board.wait(0)
  expect(heard.slice(2)).toEqual(['c: MSP queue cleared', 'd: 3'])
})

it.each<[string, () => unknown]>([
  [
    'two have asked the same',
    () => {
      // Equal requests with a payload both go out, and the first answer settles both, which leaves
      // the second answer over.
      for (const name of ['a', 'b']) ask(name, READ, [0])
      board.reply(READ, 0)
    },
  ],
  [
    'a tab was left before its answer came',
    () => {
      ask('a', READ, [0])
      board.msp.callbacks_cleanup()
    },
  ],
  [
    'a tab was left while such an answer was waited for',
    async () => {
      ask('a', READ, [0])
      await board.wait(1000)
      board.reply(READ, 0)
      // Nothing is pending here any more. That an answer is still due was noted when "a" was
      // repeated, and must outlast the cleanup.
      board.msp.callbacks_cleanup()
    },
  ],
])('gives the next request its own answer, also when %s', async (_, leaveOneAnswer) => {
  await leaveOneAnswer()
  ask('next', READ, [1])
  await board.wait(0)
  board.reply(READ, 0)
  board.reply(MspCode.MSP_API_VERSION, 0, 1, 47)
  await board.wait(0)
  board.reply(READ, 0, 0)
  await board.wait(0)
  expect(heard.at(-1)).toBe('next: 2')
})

it.each([
  { longest: 50, lost: 0 },
  { longest: 300, lost: 0.05 },
])('never mixes answers up, whatever is lost and left ($longest ms)', async ({ longest, lost }) => {
  let seed = 1
  const random = () => (seed = (seed * 48271) % 0x7fffffff) / 0x7fffffff
  let free = Date.now()
  // One frame after the other, as a board works. It answers with what it was asked.
  board.link.send = async (frame: Uint8Array) => {
    const [code = 0, ...payload] = frame.subarray(4, -1)
    // The board starts on a frame only when it is done with the one before, so answers keep the
    // order of the questions. Multiplying two random numbers makes long delays rare.
    free = Math.max(free, Date.now()) + 5 + Math.floor(random() * random() * longest)
    const answer = () => board.reply(code, ...(payload.length ? payload : [0, 1, 47]))
    if (random() >= lost) setTimeout(answer, free - Date.now())
    return { bytesSent: frame.length }
  }
  let isOver = false
  let right = 0
  async function keepAsking(code: number) {
    while (!isOver) {
      const wanted = Math.floor(random() * 4)
      const reply = await board.msp.promise(code, [wanted, 0]).catch(() => undefined)
      if (reply?.data.readU8() === wanted) right++
      else if (reply) heard.push(`${code} ${wanted}`)
    }
  }
  const askers = [READ, READ, READ, MSP_ATTITUDE, MSP_ATTITUDE].map(keepAsking)
  for (let left = 0; left < 60; left++) {
    await board.wait(random() * 1000)
    board.msp.callbacks_cleanup()
  }
  isOver = true
  // Nobody asks anew now. The wait lets the last requests be answered or given up, or else
  // Promise.all would hang.
  await board.wait(20_000)
  await Promise.all(askers)
  expect(heard).toEqual([])
  expect(right).toBeGreaterThan(50)
})

it('keeps the order of requests, also when the last is like the first', async () => {
  // The last equals the pending one, but must queue behind 2, which is already parked; joining the
  // first would put it ahead.
  for (const payload of [1, 2, 1]) ask('done', READ, [payload])
  for (let replies = 0; replies < 3; replies++) {
    board.reply(READ, 0)
    await board.wait(0)
  }
  expect(board.sent).toEqual(['71 1', '71 2', '71 1'])
  expect(heard).toHaveLength(3)
})

it('sends equal requests without a payload once', async () => {
  ask('a', MSP_ATTITUDE)
  ask('b', MSP_ATTITUDE)
  watch('c', MSP_ATTITUDE)
  watch('d', MSP_ATTITUDE)
  expect(board.sent).toEqual(['108'])
  board.reply(MSP_ATTITUDE, 0, 0, 0, 0, 0, 0)
  await board.wait(5000)
  // The callbacks of "d" and "c" run while the frame is read, the newest first; the awaited ones
  // follow through their promises.
  expect(heard).toEqual(['d', 'c', 'a: 6', 'b: 6'])
  expect(board.sent).toHaveLength(1)
})

it('answers all who wait, whatever one of them does', () => {
  expectErrors(/^callback for code 108 threw/)
  const wait = (callback: () => unknown) =>
    board.msp.send_message(MSP_ATTITUDE, undefined, undefined, callback)
  wait(() => heard.push('old'))
  wait(() => {
    throw new Error('no')
  })
  // Who asks again at once waits for the next reply.
  wait(() => watch('again', MSP_ATTITUDE))
  // Called newest first: one asks again, one throws, and "old" is still reached. The new request
  // goes out because the list was emptied beforehand, and for the same reason it does not hear
  // this reply.
  board.reply(MSP_ATTITUDE, 0, 0, 0, 0, 0, 0)
  expect([heard, board.sent]).toEqual([['old'], ['108', '108']])
})

it('tells of a damaged answer whoever can hear of it', async () => {
  ask('a', READ)
  board.msp.send_message(READ, undefined, undefined, (reply) => heard.push(reply))
  const reply = encodeReply({ version: 1, code: READ, payload: new Uint8Array() }, Uint8Array.of(1))
  // The last byte is the checksum over length, code and payload, 1 ^ 71 ^ 1 = 71, so a 0 there
  // makes it wrong.
  board.msp.read(reply.with(-1, 0))
  await board.wait(0)
  expect(heard).toEqual([
    expect.objectContaining({ crcError: true, length: 0 }),
    'a: CRC error for MSP code 71',
  ])
})

it('asks three times, then gives an awaited request up', async () => {
  board.msp.onTimeout = (code) => heard.push(code)
  ask('a', 1)
  ask('b', 2, undefined, { notifyTimeout: false })
  await board.wait(2999)
  expect(board.sent).toEqual(['1', '2', '1', '2', '1', '2'])
  expect(heard).toEqual([])
  await board.wait(5000)
  expect(heard).toEqual([1, `a: ${new MspTimeoutError(1).message}`, 'b: MSP request timed out: 2'])
  expect([board.sent.length, board.msp.callbacks]).toEqual([6, []])
})

it('hears the answer that has come while the page slept', async () => {
  ask('a', MspCode.MSP_EEPROM_WRITE)
  // The clock jumps but the timer does not, so by the clock it fires 60 seconds late. It is then
  // armed once more instead of giving up, and the write is not repeated.
  vi.setSystemTime(Date.now() + 60_000)
  await board.wait(10_000)
  board.reply(MspCode.MSP_EEPROM_WRITE)
  await board.wait(0)
  expect([board.sent, heard]).toEqual([['250'], ['a: 0']])
})

it('lets a view that got no answer ask again, and a late answer reach them all', async () => {
  watch('first', MSP_ATTITUDE)
  await board.wait(3000)
  watch('second', MSP_ATTITUDE)
  // Three tries of "first" and one of "second": the request that was given up stays listed for a
  // late answer, but no longer counts as asked.
  expect(board.sent).toHaveLength(4)
  board.reply(MSP_ATTITUDE, 0, 0, 0, 0, 0, 0)
  expect(heard).toEqual(['second', 'first'])
})

it('does not ask again while a slow link brings the reply', async () => {
  ask('a', READ, [0])
  const reply = encodeReply(
    { version: 1, code: READ, payload: new Uint8Array() },
    new Uint8Array(4096),
  )
  // Gaps of at most 900 ms stay below the timeout of 1000, so the timer is only armed again,
  // although the whole block takes over six seconds.
  for (let i = 0; i < reply.length; i += 100) {
    // A Bluetooth link pauses now and then.
    await board.wait(i % 1000 === 0 ? 900 : 50)
    board.msp.read(reply.subarray(i, i + 100))
  }
  await board.wait(0)
  expect([board.sent, heard]).toEqual([['71 0'], ['a: 4096']])

  // A reply that breaks off is asked for again.
  ask('b', READ, [1])
  board.msp.read(reply.subarray(0, 1000))
  await board.wait(1000)
  expect(board.sent).toEqual(['71 0', '71 1', '71 1'])
})

it('asks again for a block that is lost among other answers', async () => {
  ask('a', READ, [0])
  for (let time = 0; time < 15_000; time += 100) {
    // Other answers excuse the missing block at four checks, a second apart; the fifth takes it
    // for lost. So it goes out at 0, 5 and 10 seconds and is given up at 15.
    expect(board.sent).toHaveLength(1 + Math.floor(time / 5000))
    await board.wait(100)
    board.reply(MSP_ATTITUDE, 0, 0, 0, 0, 0, 0)
  }
  await board.wait(0)
  expect(heard).toEqual(['a: MSP request timed out: 71'])
})

it('hears the board again after a length that was damaged on its way', async () => {
  // With latin1, each \xff stays a single byte. The header claims far more payload than follows,
  // and would swallow later replies until the timeout drops the unfinished frame.
  board.msp.read(Buffer.from('$M>\xff\x01\xff\xff', 'latin1'))
  ask('a', 2)
  board.reply(2, 68)
  await board.wait(1000)
  board.reply(2, 68)
  await board.wait(0)
  expect(heard).toEqual(['a: 1'])
})

it('ends all requests when the tab is left; only awaited ones hear of it', async () => {
  watch('view', MSP_ATTITUDE)
  ask('a', READ, [1])
  ask('b', READ, [2])
  board.msp.callbacks_cleanup()
  await board.wait(5000)
  expect(heard).toEqual(['a: MSP queue cleared', 'b: MSP queue cleared'])
  expect(board.sent).toHaveLength(2)
})

it('leaves nothing of a closed link', async () => {
  ask('a', 1)
  board.msp.send_cli_command('get', (_, error) => heard.push(error?.message))
  board.msp.packet_error = 3
  // An unfinished frame: if it outlived the cleanup, the reply to "new" below would be read as its
  // payload.
  board.msp.read(Buffer.from('$M>\x09'))
  board.msp.disconnect_cleanup()
  await board.wait(0)
  expect(heard).toEqual(['Serial connection closed', 'a: Serial connection closed'])
  expect(useConnectionStore().packetErrors).toBe(0)

  board.link.connected = false
  // With the link closed, the callback is called at once with nothing; hence "view" in the last
  // check.
  expect(watch('view', 1)).toBe(false)
  await expect(board.msp.promise(1)).rejects.toThrow(
    new MspCancelledError('MSP request while disconnected', 'disconnected', 1),
  )
  board.link.connected = true
  ask('new', READ)
  board.reply(READ, 7)
  await board.wait(0)
  expect(heard.slice(2)).toEqual(['view', 'new: 1'])
})

it('asks nothing of the demo board', async () => {
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  expect(watch('view', 1)).toBe(false)
  expect(await board.msp.promise(1)).toBeUndefined()
  expect([board.sent, heard]).toEqual([[], ['view']])
})

it('tells when a request has left whole', async () => {
  const left = vi.fn()
  board.msp.send_message(1, undefined, left)
  await board.wait(0)
  expect(left).toHaveBeenCalledOnce()
  // Fewer bytes than the frame has count as not sent. The repeats go straight to the link and do
  // not call back either.
  board.link.send = async () => ({ bytesSent: 0 })
  board.msp.send_message(2, undefined, left)
  await board.wait(5000)
  expect(left).toHaveBeenCalledOnce()
})
