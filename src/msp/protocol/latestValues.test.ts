// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connect } from '../../../test/scriptedLink'
import { useConnectionStore } from '@/shell/connection'
import { MspCode } from './codes'

const { MSP_SET_MOTOR: MOTORS, MSP_SET_RAW_RC: STICKS } = MspCode
const [spin, stop] = [
  [208, 7],
  [232, 3],
]

let board: ReturnType<typeof connect>
let heard: string[]
beforeEach(() => {
  board = connect()
  heard = []
})
afterEach(() => vi.useRealTimers())

/**
 * Sends may overlap, so the outcome is noted when it comes, not awaited. The default sender is
 * looked up at each call, and so belongs to the current test's board.
 */
const send = (values: number[], name = 'answer', sender = board.msp.motors) =>
  void sender.send(values).then((answer) => heard.push(`${name}: ${answer}`))

it('repeats a stop until the board has answered it, whatever it answers before', async () => {
  send(spin)
  board.msp.callbacks_cleanup() // The tab is left, which makes it stop the motors.
  send(stop, 'stop')
  board.msp.callbacks_cleanup()
  await board.wait(0)
  expect(board.sent).toEqual(['214 208 7', '214 232 3'])
  // This answer is matched with the spin, the oldest on its way, so the stop stays unanswered and
  // is repeated 100 ms after it went out.
  board.reply(MOTORS)
  await board.wait(99)
  expect([heard, board.msp.motors.isUnanswered]).toEqual([[], true])
  await board.wait(1)
  board.reply(MOTORS)
  await board.wait(5000)
  expect(board.sent).toEqual(['214 208 7', '214 232 3', '214 232 3'])
  // Both sends share one promise, as the first was still pending, so the answer to the stop
  // settles the two.
  expect([heard, board.msp.motors.isUnanswered]).toEqual([['answer: taken', 'stop: taken'], false])
})

it('takes an answer that stays away for lost after three seconds', async () => {
  send(spin)
  await board.wait(2900)
  expect(board.sent).toHaveLength(30)
  board.reply(MOTORS)
  await board.wait(3000)
  // At 5900 ms the last repeat, from 2900, is exactly 3000 ms old and is forgotten. Otherwise the
  // next answer would be matched with a leftover spin, and the stop would stay unanswered.
  send(stop, 'stop')
  board.reply(MOTORS)
  await board.wait(0)
  expect(heard).toEqual(['answer: taken', 'stop: taken'])
})

it('has no stop wait behind the values that a slow link has not taken yet', async () => {
  const { send: pass } = board.link
  let writes = Promise.resolve()
  board.link.send = async (bytes) => {
    writes = writes.then(() => new Promise((taken) => setTimeout(taken, 50)))
    await writes
    return pass(bytes)
  }
  for (let value = 1; value <= 100; value++) {
    send([value])
    await board.wait(10)
  }
  send([0])
  // At most 50 ms for the write under way, and 50 for the stop. Had each value queued, the 100
  // writes would take 5000 ms.
  await board.wait(100)
  expect(board.sent.at(-1)).toBe('214 0')
})

it('never repeats the sticks', async () => {
  send([1], 'sticks', board.msp.sticks)
  await board.wait(5000)
  send([2], 'sticks', board.msp.sticks)
  await board.wait(5000)
  expect(board.sent).toEqual([`${STICKS} 1`, `${STICKS} 2`])
})

it.each([
  { what: 'refuses', act: () => board.refuse(MOTORS), answer: 'refused', isAnswered: true },
  { what: 'is gone', act: () => board.msp.disconnect_cleanup(), answer: 'closed' },
  // Its checksum is wrong.
  { what: 'is misheard', act: () => board.msp.read(Buffer.from('$M>\0\xd6\0', 'latin1')) },
])('tells that the board $what', async ({ act, answer, isAnswered = false }) => {
  send(stop)
  const answered = board.msp.motors.answered().then((all) => heard.push(`all: ${all}`))
  await board.wait(0)
  act()
  await board.wait(1000)
  expect(heard).toEqual(answer ? [`all: ${isAnswered}`, `answer: ${answer}`] : [])
  // Without a valid answer the values go out at 0 ms and then every 100 ms up to 1000, which makes
  // 11.
  expect(board.sent).toHaveLength(answer ? 1 : 11)
  // In the misheard case nothing has settled yet, and the await below would hang without this.
  board.msp.disconnect_cleanup()
  await answered
})

it('leaves a new link alone while the old one still writes', async () => {
  const { send: pass } = board.link
  board.link.send = () => new Promise((taken) => setTimeout(() => taken({ bytesSent: 0 }), 50))
  send(spin, 'old')
  board.msp.disconnect_cleanup()
  board.link.send = pass
  // The old write is still pending here, but closing has cleared it from the sender, so the new
  // values need not wait for it.
  send(stop, 'new')
  board.reply(MOTORS)
  await board.wait(1000)
  expect([heard, board.sent]).toEqual([['old: closed', 'new: taken'], ['214 232 3']])
})

it('sends nothing without a board', async () => {
  // The link is checked before send first awaits, so the flag can be set back right after the
  // call.
  board.link.connected = false
  send(spin)
  board.link.connected = true
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  send(spin, 'demo')
  await board.wait(1000)
  expect([heard, board.sent]).toEqual([['answer: closed', 'demo: taken'], []])
  expect(await board.msp.motors.answered()).toBe(true)
})
