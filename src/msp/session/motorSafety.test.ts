// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import { FeatureSet } from '../board/featureSet'
import { areMotorsLocked, noteRestart } from '../board/memory'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import {
  areMotorsForgotten,
  changeMotorSettings,
  confirmStop,
  driveMotors,
  stopForgottenMotors,
  stopMotors,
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

/** What another window, or this one before it was loaded anew, has left behind. */
const remember = (notes: Record<string, number>) =>
  localStorage.setItem('motorsRunning', JSON.stringify(notes))

it('gives each board that comes back its own stop, and the others none', async () => {
  expect(areMotorsForgotten()).toBe(false)
  remember({ one: 1500, other: 1000 })
  expect(areMotorsForgotten()).toBe(true)
  await Promise.all([stopForgottenMotors(), orders()])
  board.store.config.deviceIdentifier = 'third'
  await Promise.all([stopForgottenMotors(), confirmStop()])
  expect(await orders()).toEqual([])

  board.store.config.deviceIdentifier = 'other'
  await stopForgottenMotors()
  expect(await orders()).toEqual([1000])
})

it.each([
  ['its settings have changed meanwhile', () => board.settings.read(36).fill(0x10, 1, 2), 1500],
  ['it refuses to tell them', () => (board.faults.unsupported = { codes: [124] }), 1070],
])('stops the motors for good when %s', async (_, happens, stop) => {
  driveMotors([1300], 1070)
  await orders()
  happens()
  board.faults.silent = { codes: [setMotor], times: 2 }
  const stopped = stopForgottenMotors()
  expect(await orders(250)).toEqual([1070, 1070, 1070])
  await stopped
  void confirmStop()
  expect(new Set(await orders(1000))).toEqual(new Set([stop]))
  expect(areMotorsForgotten()).toBe(false)
})

it('forgets a motor only when the stop that was answered is the last word', async () => {
  void stopMotors(1000)
  driveMotors([1300], 1000)
  await orders()
  await stopForgottenMotors()
  expect(await orders()).toEqual([1000])
})

it('knows that motors stand still when the pilot has taken all of them back', async () => {
  driveMotors([1300, 1200], 1000)
  driveMotors([1000, 1200], 1000)
  await orders()
  expect(areMotorsForgotten()).toBe(true)
  board.faults.silent = { codes: [setMotor], times: 1 }
  driveMotors([1000, 1000], 1000)
  await orders()
  expect(areMotorsForgotten()).toBe(true)
  await orders(200)
  expect(areMotorsForgotten()).toBe(false)
})

it('changes settings only of motors that have stopped, and locks them until the restart', async () => {
  const send = vi.fn(() => mspHelper.command(MspCode.MSP_SET_MOTOR_CONFIG))
  const change = () => changeMotorSettings(1000, send)
  board.faults.silent = { codes: [setMotor] }
  const unheard = expect(change()).rejects.toThrow('timed out')
  await orders(3000)
  await unheard

  board.faults.silent = undefined
  await orders(3000)
  const overtaken = expect(change()).rejects.toThrow('timed out')
  driveMotors([1300], 1000)
  await orders(200)
  await overtaken
  expect([areMotorsLocked(), send.mock.calls]).toEqual([false, []])

  await Promise.all([change(), orders(200)])
  driveMotors([1300], 1000)
  void stopMotors(1000)
  remember({ one: 1000 })
  void stopForgottenMotors()
  void confirmStop()
  expect([areMotorsLocked(), await orders(500)]).toEqual([true, []])
  noteRestart()
  driveMotors([1300], 1000)
  expect(await orders()).toEqual([1300])
})

it.each([
  ['the first setting', [MspCode.MSP_SET_MOTOR_CONFIG], false],
  ['a later one', [MspCode.MSP_SET_MOTOR_3D_CONFIG], true],
])('after a refusal of %s, motors are locked only if something has changed', async (...values) => {
  const [, codes, isLocked] = values
  board.faults.unsupported = { codes }
  const change = changeMotorSettings(1000, async () => {
    await mspHelper.command(MspCode.MSP_SET_MOTOR_CONFIG)
    await mspHelper.command(MspCode.MSP_SET_MOTOR_3D_CONFIG)
  })
  await Promise.all([expect(change).rejects.toThrow('refused'), orders(200)])
  expect(areMotorsLocked()).toBe(isLocked)
})
