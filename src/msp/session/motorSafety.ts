import { readonly, ref } from 'vue'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { createBoardNotes } from '../board/boardNotes'
import { FeatureSet } from '../board/featureSet'
import { useFlightControllerStore } from '../board/flightController'
import { areMotorsLocked, lockMotors, unsavedSettings } from '../board/memory'
import { readMotorStopValue } from '../board/motorValues'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import { isMspCancelledError, MspTimeoutError } from '../protocol/errors'
import { MSP } from '../protocol/MSP'

/**
 * The only way to the motors for every screen that spins them. A motor that turns must stop, whatever
 * becomes of the screen, the page or the cable.
 */

/**
 * What stops a motor by the settings that the board has started with. It goes by them until it restarts,
 * whatever it has been told since.
 */
const stopAt = ref(1000)
export const stopValue = readonly(stopAt)

/** Motors were started, and nobody knows that they have stopped: with the value that stops them. */
const running = createBoardNotes<number>('motorsRunning')

/** Counts the orders: an answer to an old stop says nothing about what came after it. */
let orders = 0

/** Gives each motor its value, in place of all that were sent before. */
export function driveMotors(values: readonly number[]): void {
  if (areMotorsLocked()) return
  if (values.every((value) => value === stopAt.value)) {
    void stopMotors(values.length)
    return
  }
  orders++
  running.set(stopAt.value)
  void mspHelper.setMotors(values)
}

/** Repeats the stop until the board has taken it, or the link ends. Gives whether it has. */
export async function stopMotors(motors = 8): Promise<boolean> {
  if (areMotorsLocked()) return true
  const order = ++orders
  const answer = await mspHelper.setMotors(Array<number>(motors).fill(stopAt.value))
  if (order !== orders) return false
  if (answer === 'refused') {
    await pause(100)
    return order === orders && stopMotors(motors)
  }
  if (answer === 'taken') running.set()
  return answer === 'taken'
}

/**
 * Sends settings that bear on the motors. They stop first, or this fails; from then on they are locked,
 * unless the board refuses the very first setting.
 */
export async function changeMotorSettings(send: () => Promise<unknown>): Promise<void> {
  if (areMotorsLocked()) return void (await send())
  // One that was started meanwhile turns on, and could not be stopped any more.
  const isStopped = await Promise.race([stopMotors(), pause(3000)])
  if (!isStopped) throw new MspTimeoutError(MspCode.MSP_SET_MOTOR)
  const before = JSON.stringify(unsavedSettings())
  const unlock = lockMotors()
  try {
    await send()
  } catch (error) {
    if (JSON.stringify(unsavedSettings()) === before) unlock()
    throw error
  }
}

/** Whether some board may come back with its motors turning. */
export const areMotorsForgotten = (): boolean => running.exist()

const whatStopsThem = [
  MspCode.MSP_FEATURE_CONFIG,
  MspCode.MSP_MOTOR_CONFIG,
  MspCode.MSP_MOTOR_3D_CONFIG,
  MspCode.MSP_ADVANCED_CONFIG,
]

/**
 * Asks until the board has answered or the link ends: a guess might start what it is to stop. Gives whether
 * the board tells this.
 */
async function ask(code: number): Promise<boolean> {
  try {
    const reply = await MSP.promise(code, undefined, { notifyTimeout: false, patient: true })
    return !reply?.unsupported
  } catch (error) {
    if (isMspCancelledError(error) && error.reason === 'disconnected') throw error
    return ask(code)
  }
}

/** Nothing when the board does not tell all of its settings. Fails when the link is lost. */
async function readStopValue(): Promise<number | undefined> {
  const board = useFlightControllerStore()
  board.features.features ??= new FeatureSet(board.config)
  const told = await Promise.all(whatStopsThem.map(ask))
  return told.every(Boolean) ? readMotorStopValue(board) : undefined
}

/**
 * Finds out what stops the motors of the board that has just been connected: since its last link, it may have
 * restarted with other settings. When that link was lost while motors turned, they are stopped.
 */
export async function learnStop(): Promise<void> {
  const noted = running.get()
  // What half a restore has left is nothing that the board has started with.
  if (unsavedSettings()?.change === 'mixed') lockMotors()
  const isForgotten = noted !== undefined && !areMotorsLocked()
  try {
    const reading = readStopValue()
    if (isForgotten) {
      const isKnown = await Promise.race([reading.then(() => true), pause(1000)])
      // Motors that turn cannot wait for a bad link. Unless the board has restarted, this still stops them.
      if (!isKnown) {
        stopAt.value = noted
        void stopMotors()
      }
    }
    stopAt.value = (await reading) ?? noted ?? readMotorStopValue(useFlightControllerStore())
  } catch (error) {
    return console.warn('The link was lost before it was known what stops the motors:', error)
  }
  if (!isForgotten) return
  const isStopped = await Promise.race([stopMotors(), pause(1000)])
  const text = isStopped ? 'motorsWereSpinning' : 'motorsMaySpin'
  writeAppLog(i18n.getMessage(text), { failure: true })
}
