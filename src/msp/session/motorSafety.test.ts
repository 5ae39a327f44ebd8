// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import { FeatureSet } from '../board/featureSet'
import {
  areMotorsLocked,
  driveMotors,
  lockMotors,
  stopForgottenMotors,
  stopMotors,
  unlockMotors,
} from './motorSafety'

vi.useFakeTimers()
vi.spyOn(console, 'warn').mockReturnValue()
vi.spyOn(console, 'error').mockReturnValue()

const setMotor = 214
let board: Awaited<ReturnType<typeof connectMsp>>

beforeEach(async () => {
  localStorage.clear()
  board = await connectMsp()
  board.store.config.deviceIdentifier = 'one'
  board.store.features.features = new FeatureSet(board.store.config)
})

/** The first value of each order that the board has got since the last call. */
async function orders(ms = 0) {
  await vi.advanceTimersByTimeAsync(ms)
  return board.requests
    .splice(0)
    .filter(({ code }) => code === setMotor)
    .map(({ payload: [low = 0, high = 0] }) => low + 256 * high)
}

it('stops the motors of the board whose link was lost, and of no other', async () => {
  driveMotors([1300])
  await orders()
  board.store.config.deviceIdentifier = 'other'
  await stopForgottenMotors()
  expect(await orders()).toEqual([])

  board.store.config.deviceIdentifier = 'one'
  // Nobody may guess what stops them.
  board.faults.unsupported = { codes: [124], times: 1 }
  await stopForgottenMotors()
  expect(await orders()).toEqual([])
  await stopForgottenMotors()
  await stopForgottenMotors()
  expect(await orders()).toEqual([1000])
})

it('forgets a motor only when the stop that was answered is the last word', async () => {
  void stopMotors(1000)
  driveMotors([1300])
  await orders()
  await stopForgottenMotors()
  expect(await orders()).toEqual([1000])
})

it('locks motors that have stopped, and no others, until the restart', async () => {
  board.faults.silent = { codes: [setMotor] }
  const locked = expect(lockMotors(1000)).rejects.toThrow('timed out')
  await orders(3000)
  await locked
  expect(areMotorsLocked()).toBe(false)

  board.faults.silent = undefined
  await orders(3000)
  const overtaken = expect(lockMotors(1000)).rejects.toThrow('timed out')
  driveMotors([1300])
  await orders(200)
  await overtaken
  expect(areMotorsLocked()).toBe(false)

  await Promise.all([lockMotors(1000), orders(200)])
  driveMotors([1300])
  void stopMotors(1000)
  expect([areMotorsLocked(), await orders(500)]).toEqual([true, []])
  unlockMotors()
  driveMotors([1300])
  expect(await orders()).toEqual([1300])
})
