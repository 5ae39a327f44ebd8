import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { createBoardNotes } from '../board/boardNotes'
import { useFlightControllerStore } from '../board/flightController'
import { areMotorsLocked, motorsChanged, unsavedSettings } from '../board/memory'
import { readMotorStopValue } from '../board/motorValues'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import { isMspCancelledError, MspCrcError, MspTimeoutError } from '../protocol/errors'
import { MSP } from '../protocol/MSP'

/**
 * The only way to the motors for every screen that spins them. A motor that turns must stop, whatever
 * becomes of the screen, the page or the cable.
 */

/** Motors were started, and nobody knows that they have stopped: with the value that stops them. */
const running = createBoardNotes<number>('motorsRunning')

/** Counts the orders: an answer to an old stop says nothing about what came after it. */
let orders = 0

/** Gives each motor its value, in place of all that were sent before. */
export function driveMotors(values: readonly number[], stopValue: number): void {
  if (areMotorsLocked()) return
  if (values.every((value) => value === stopValue)) {
    void stopMotors(stopValue, values.length)
    return
  }
  orders++
  running.set(stopValue)
  void mspHelper.setMotors(values)
}

/** Repeats the stop until the board has answered it. Gives whether it has taken it. */
export async function stopMotors(stopValue: number, motors = 8): Promise<boolean> {
  if (areMotorsLocked()) return true
  const order = ++orders
  const answer = await mspHelper.setMotors(Array<number>(motors).fill(stopValue))
  const isStopped = answer === 'taken' && order === orders
  if (isStopped) running.set()
  return isStopped
}

/**
 * For a page that is about to go: a Bluetooth module takes one write at a time, each for up to a tenth of a
 * second. So long the page stays, or the stop behind one would be lost.
 */
export function keepPageForStop(): void {
  const end = Date.now() + 100
  while (Date.now() < end);
  MSP.motors.hurry()
}

/**
 * Sends settings that bear on the motors. They stop first, or this fails; from then on they are locked,
 * unless the board refuses the very first setting.
 */
export async function changeMotorSettings(
  stopValue: number,
  send: () => Promise<unknown>,
): Promise<void> {
  if (areMotorsLocked()) return void (await send())
  // One that was started meanwhile turns on, and could not be stopped any more.
  const isStopped = await Promise.race([stopMotors(stopValue), pause(3000)])
  if (!isStopped) throw new MspTimeoutError(MspCode.MSP_SET_MOTOR)
  const before = JSON.stringify(unsavedSettings())
  motorsChanged.set(true)
  try {
    await send()
  } catch (error) {
    if (JSON.stringify(unsavedSettings()) === before) motorsChanged.set()
    throw error
  }
}

/** Whether some board may come back with its motors turning. */
export const areMotorsForgotten = (): boolean => running.exist()

/** Whether the connected board has taken the stop for forgotten motors. */
let isStopTaken = false

/** For a link that ends before `confirmStop`: nobody changes settings through it. */
export function forgetStoppedMotors(): void {
  if (isStopTaken) running.set()
}

/**
 * For a board that has just said which one it is: its last link may have been lost while motors turned.
 * They get the stop that was right then, before anything else is asked.
 */
export async function stopForgottenMotors(): Promise<void> {
  isStopTaken = false
  const stopValue = running.get()
  if (stopValue === undefined || areMotorsLocked()) return
  const answer = mspHelper.setMotors(Array<number>(8).fill(stopValue))
  isStopTaken = (await Promise.race([answer, pause(1000)])) === 'taken'
  const text = isStopTaken ? 'motorsWereSpinning' : 'motorsMaySpin'
  writeAppLog(i18n.getMessage(text), { failure: true })
}

const whatStopsThem = [
  MspCode.MSP_FEATURE_CONFIG,
  MspCode.MSP_MOTOR_CONFIG,
  MspCode.MSP_MOTOR_3D_CONFIG,
  MspCode.MSP_ADVANCED_CONFIG,
]

/** Nothing when the board does not tell all of its settings. Fails when the link is lost. */
async function readStopValue(): Promise<number | undefined> {
  try {
    for (const code of whatStopsThem) await mspHelper.command(code, [])
    return readMotorStopValue(useFlightControllerStore())
  } catch (error) {
    const isSweptAway = isMspCancelledError(error) && error.reason === 'cleanup'
    if (isSweptAway || error instanceof MspCrcError) return readStopValue()
    if (isMspCancelledError(error)) throw error
    console.warn('The board does not say what stops its motors:', error)
    return undefined
  }
}

/**
 * Has the last word on forgotten motors. Somebody may have changed the settings meanwhile: with 3D
 * switched on, what was a stop is full reverse.
 */
export async function confirmStop(): Promise<void> {
  const noted = running.get()
  if (noted === undefined) return
  try {
    await Promise.race([stopMotors((await readStopValue()) ?? noted), pause(1000)])
  } catch (error) {
    console.warn('The link was lost before the last stop:', error)
  }
}
