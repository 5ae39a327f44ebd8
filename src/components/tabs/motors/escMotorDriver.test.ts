// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MSP } from '@/msp/protocol/MSP'
import { areDirectionsWaiting, EscMotorDriver, NORMAL, REVERSE } from './escMotorDriver'

// The driver's pauses and the board's answers run on this clock, so a test covers seconds without
// waiting for them.
vi.useFakeTimers()

const [motors, dshot] = [214, 12291]

let board: Awaited<ReturnType<typeof connectMsp>>
let failed: number[]
let driver: EscMotorDriver
beforeEach(async () => {
  board = await connectMsp()
  failed = []
  driver = new EscMotorDriver(
    { escProtocolIsDshot: true, numberOfMotors: 3, motorStopValue: 1000, motorSpinValue: 1005 },
    (target) => failed.push(target),
  )
})

/** What the board was told, with the time in tenths of a second since the last call. */
async function told(ms = 5000) {
  const start = board.now
  await vi.advanceTimersByTimeAsync(ms)
  // A question tells it nothing.
  const orders = board.requests.splice(0).filter(({ payload }) => payload.length > 0)
  return orders.map(({ time, code, payload }) => {
    // The even bytes are the low halves of the 16-bit motor values. 1005 has the low byte 237 and
    // 1000 has 232, so a spinning motor reads 5 and a still one 0.
    const low = payload.filter((_, i) => i % 2 === 0)
    // As far as they lie above the stop.
    const what = code === motors ? low.map((byte) => byte - (1000 & 255)) : payload
    return `${Math.round((time - start) / 100)}: ${code === dshot ? 'dshot ' : ''}${what.join(' ')}`
  })
}

it('stops a turning motor before it gets its direction, then has it turn on', async () => {
  driver.setEscSpinDirection(255, NORMAL)
  driver.spinMotor(255)
  // Nothing turns yet, so the direction goes out without a stop. Its payload reads: blocking, all
  // motors, two commands, the direction 7, and 12 to save it.
  expect(await told()).toEqual(['0: dshot 1 255 2 7 12', '1: 5 5 5'])
  driver.setEscSpinDirection(1, REVERSE)
  // The stop takes 100 ms, the pause 400 ms and the gap after it another 100 ms, which puts the
  // direction at 600 ms.
  expect(await told()).toEqual(['0: 5 0 5', '6: dshot 1 1 2 8 12', '7: 5 5 5'])
})

it('lets no stop wait, and loses no direction by it', async () => {
  driver.spinMotor(255)
  driver.setEscSpinDirection(0, REVERSE)
  driver.setEscSpinDirection(1, REVERSE)
  // 250 ms ends within the pause for motor 0, with both directions still queued.
  expect(await told(250)).toEqual(['0: 5 5 5', '1: 0 5 5'])
  driver.stopAllMotors()
  // No time passes here, which shows that the stop skips the queue.
  expect(await told(0)).toEqual(['0: 0 0 0'])
  expect((await told()).map((line) => line.split(': ')[1])).toEqual([
    'dshot 1 0 2 8 12',
    'dshot 1 1 2 8 12',
  ])
  driver.stopAllMotors()
  // The motors already stand, so a second stop sends nothing.
  expect(await told()).toEqual([])
})

it('holds a direction back until the one before is answered, and tells which one failed', async () => {
  // The first request gets no answer and is repeated after a second. Only then does the opposite
  // direction follow.
  board.faults.silent = { codes: [dshot], times: 1 }
  driver.setEscSpinDirection(0, REVERSE)
  driver.setEscSpinDirection(0, NORMAL)
  expect(await told()).toEqual([
    '0: dshot 1 0 2 8 12',
    '10: dshot 1 0 2 8 12',
    '11: dshot 1 0 2 7 12',
  ])
  board.faults.unsupported = { codes: [dshot], times: 1 }
  driver.setEscSpinDirection(2, REVERSE)
  await told()
  expect(failed).toEqual([2])
})

it('gets a direction through while the dialog and its tab close, and tells until when', async () => {
  driver.spinMotor(1)
  await told()
  driver.setEscSpinDirection(1, REVERSE)
  // Drops the order to turn on again but keeps the direction, behind a new pause.
  driver.stopAllMotors()
  expect(areDirectionsWaiting()).toBe(true)
  board.faults.silent = { codes: [dshot], times: 1 }
  await told(600)
  expect(areDirectionsWaiting()).toBe(true)
  // Cancels the unanswered request. The driver has to send the direction again instead of
  // reporting a failure.
  MSP.callbacks_cleanup()
  expect(await told()).toEqual(['0: dshot 1 1 2 8 12'])
  expect([areDirectionsWaiting(), failed]).toEqual([false, []])
})
