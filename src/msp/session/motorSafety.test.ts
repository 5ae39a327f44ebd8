// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import type { Faults } from '../../../test/board/faults'
import { motorSpeeds } from '../../../test/board/messages/motors'
import { useLogStore } from '@/shell/log/store'
import { useFlightControllerStore } from '../board/flightController'
import { areMotorsLocked, noteChange, noteRestart } from '../board/memory'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import {
  areMotorsForgotten,
  changeMotorSettings,
  driveMotors,
  learnStop,
  stopMotors,
} from './motorSafety'

vi.useFakeTimers()

const setMotor = 214
let board: Awaited<ReturnType<typeof connectMsp>>

beforeEach(async () => {
  localStorage.clear()
  board = await connectMsp()
  board.store.config.deviceIdentifier = 'one'
  await learnStop()
  board.requests.length = 0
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

it('stops only the motors of a board that was left with them turning', async () => {
  expect(areMotorsForgotten()).toBe(false)
  remember({ one: 1000, other: 1000 })
  expect(areMotorsForgotten()).toBe(true)
  for (const [board, stops] of Object.entries({ one: [1000], third: [], other: [1000] })) {
    useFlightControllerStore().config.deviceIdentifier = board
    await learnStop()
    expect(await orders()).toEqual(stops)
  }
  expect(areMotorsForgotten()).toBe(false)
})

it.each([
  ['it has restarted with other settings', () => board.settings.read(36).fill(0x10, 1, 2), 1500],
  ['it refuses to tell them', () => (board.faults.unsupported = { codes: [124] }), 1070],
])(
  'has no other stop for a board that comes back than what it takes for one: %s',
  async (...values) => {
    const [, happens, stop] = values
    remember({ one: 1070 })
    happens()
    board.faults.silent = { codes: [setMotor], times: 2 }
    void learnStop()
    expect(await orders(250)).toEqual([stop, stop, stop])
    expect(areMotorsForgotten()).toBe(false)
  },
)

it('guesses no stop while the board has not told all that it depends on', async () => {
  board.settings.read(36)[1] = 0x10
  board.faults.silent = { codes: [MspCode.MSP_FEATURE_CONFIG], times: 5 }
  const learning = learnStop()
  await orders(6000)
  await learning
  void stopMotors()
  expect(await orders()).toEqual([1500])
})

it('stops motors that were left turning within a second or so, however bad the link', async () => {
  remember({ one: 1460 })
  board.settings.read(36)[1] = 0x10
  board.faults.silent = { codes: [MspCode.MSP_MOTOR_3D_CONFIG], times: 3 }
  void learnStop()
  expect(await orders(1100)).toEqual([1460])
  // The board may have restarted with other settings, and that have started them.
  expect(await orders(3000)).toEqual([1500])
})

it.each<[string, Faults, string]>([
  ['has stopped them', {}, 'motorsWereSpinning'],
  ['does not confirm a stop', { silent: { codes: [setMotor] } }, 'motorsMaySpin'],
])('tells of motors that were left turning that the board %s', async (_, faults, text) => {
  remember({ one: 1000 })
  Object.assign(board.faults, faults)
  useLogStore().clear()
  void learnStop()
  await orders(1100)
  expect(useLogStore().entries).toMatchObject([{ message: text, failure: true }])
})

it('repeats a stop that the board has refused', async () => {
  driveMotors([1300])
  await orders()
  board.faults.unsupported = { codes: [setMotor], times: 2 }
  void stopMotors()
  await orders(300)
  expect([motorSpeeds(board).every((speed) => speed === 0), areMotorsForgotten()]).toEqual([
    true,
    false,
  ])
})

it('forgets a motor only when the stop that was answered is the last word', async () => {
  void stopMotors()
  driveMotors([1300])
  await orders()
  await learnStop()
  expect(await orders()).toEqual([1000])
})

it('knows that motors stand still when the pilot has taken all of them back', async () => {
  driveMotors([1300, 1200])
  driveMotors([1000, 1200])
  await orders()
  expect(areMotorsForgotten()).toBe(true)
  board.faults.silent = { codes: [setMotor], times: 1 }
  driveMotors([1000, 1000])
  await orders()
  expect(areMotorsForgotten()).toBe(true)
  await orders(200)
  expect(areMotorsForgotten()).toBe(false)
})

it('changes settings only of motors that have stopped, and locks them until the restart', async () => {
  const send = vi.fn(() => mspHelper.command(MspCode.MSP_SET_MOTOR_CONFIG))
  const change = () => changeMotorSettings(send)
  board.faults.silent = { codes: [setMotor] }
  const unheard = expect(change()).rejects.toThrow('timed out')
  await orders(3000)
  await unheard

  board.faults.silent = undefined
  await orders(3000)
  const overtaken = expect(change()).rejects.toThrow('timed out')
  driveMotors([1300])
  await orders(200)
  await overtaken
  expect([areMotorsLocked(), send.mock.calls]).toEqual([false, []])

  await Promise.all([change(), orders(200)])
  driveMotors([1300])
  void stopMotors()
  remember({ one: 1000 })
  void learnStop()
  expect([areMotorsLocked(), await orders(500)]).toEqual([true, []])
  noteRestart()
  driveMotors([1300])
  expect(await orders()).toEqual([1300])
})

it.each([
  ['the first setting', [MspCode.MSP_SET_MOTOR_CONFIG], false],
  ['a later one', [MspCode.MSP_SET_MOTOR_3D_CONFIG], true],
])('after a refusal of %s, motors are locked only if something has changed', async (...values) => {
  const [, codes, isLocked] = values
  board.faults.unsupported = { codes }
  const change = changeMotorSettings(async () => {
    await mspHelper.command(MspCode.MSP_SET_MOTOR_CONFIG)
    await mspHelper.command(MspCode.MSP_SET_MOTOR_3D_CONFIG)
  })
  await Promise.all([expect(change).rejects.toThrow('refused'), orders(200)])
  expect(areMotorsLocked()).toBe(isLocked)
})

it.each<[string, Faults, boolean]>([
  ['is taken', {}, true],
  ['is refused', { unsupported: { codes: [208] } }, false],
  ['is not answered', { silent: { codes: [208] } }, true],
])('an order to erase all settings that %s', async (_, faults, isLocked) => {
  Object.assign(board.faults, faults)
  const erased = mspHelper.command(MspCode.MSP_RESET_CONF).catch(() => {})
  await orders(30_000)
  await erased
  expect(areMotorsLocked()).toBe(isLocked)
})

it('goes by nothing that half a restore has left on the board', async () => {
  noteChange('mixed')
  board.settings.read(36)[1] = 0x10
  remember({ one: 1000 })
  await learnStop()
  driveMotors([1300])
  expect(await orders()).toEqual([])
})
