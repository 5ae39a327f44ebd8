import { shallowRef } from 'vue'
import { useConnectionStore } from '@/shell/connection'
import { pause } from '@/shell/pause'
import { getConfig, setConfig } from '@/shell/settings'
import { useFlightControllerStore } from '../board/flightController'
import { readMotorStopValue } from '../board/motorValues'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import { isMspCancelledError, MspCrcError, MspTimeoutError } from '../protocol/errors'

/**
 * The only way to the motors for every screen that spins them. A motor that turns must stop, whatever
 * becomes of the screen, the page or the cable.
 */

/** Boards, by the number that each gives itself. The list outlives the window. */
function createBoardList(key: string) {
  const read = () => {
    const { [key]: stored } = getConfig(key)
    return Array.isArray(stored) ? stored.map(String) : []
  }
  const boards = shallowRef(read())
  // The demo board has no motors to worry about.
  const connected = () =>
    useConnectionStore().virtualMode ? '' : useFlightControllerStore().config.deviceIdentifier
  const has = () => boards.value.includes(connected())

  function update(isListed: boolean) {
    if (!connected() || has() === isListed) return
    // Another window may have changed it for its own board.
    const others = read().filter((board) => board !== connected())
    boards.value = isListed ? [...others, connected()] : others
    setConfig({ [key]: boards.value })
  }
  return { has, add: () => update(true), remove: () => update(false) }
}

/** Their motors were started, and nobody knows that they have stopped. */
const running = createBoardList('motorsRunning')
/** Some of their motor settings were sent, and they have not restarted since. */
const unsettled = createBoardList('motorSettingsUnsettled')

/**
 * Whether nobody knows by which settings the board drives its motors: what stops one of them might
 * start another. Only a restart ends that.
 */
export const areMotorsLocked = (): boolean => unsettled.has()

/** To be told when the board has been sent into a restart. */
export const unlockMotors = (): void => unsettled.remove()

/** Counts the orders: an answer to an old stop says nothing about what came after it. */
let orders = 0

/** Gives each motor its value, in place of all that were sent before. */
export function driveMotors(values: readonly number[]): void {
  if (areMotorsLocked()) return
  orders++
  running.add()
  void mspHelper.setMotors(values)
}

/** Repeats the stop until the board has answered it. Gives whether it has taken it. */
export async function stopMotors(stopValue: number, motors = 8): Promise<boolean> {
  if (areMotorsLocked()) return true
  const order = ++orders
  const answer = await mspHelper.setMotors(Array<number>(motors).fill(stopValue))
  const isStopped = answer === 'taken' && order === orders
  if (isStopped) running.remove()
  return isStopped
}

/**
 * Comes before the first setting that bears on the motors. They stop, or this fails; from then on they
 * are locked.
 */
export async function lockMotors(stopValue: number): Promise<void> {
  if (areMotorsLocked()) return
  // One that was started meanwhile turns on, and could not be stopped any more.
  const isStopped = await Promise.race([stopMotors(stopValue), pause(3000)])
  if (!isStopped) throw new MspTimeoutError(MspCode.MSP_SET_MOTOR)
  unsettled.add()
}

const whatStopsThem = [
  MspCode.MSP_FEATURE_CONFIG,
  MspCode.MSP_MOTOR_CONFIG,
  MspCode.MSP_MOTOR_3D_CONFIG,
  MspCode.MSP_ADVANCED_CONFIG,
]

/**
 * For a board that is back: its link may have been lost while motors turned. How it is stopped is read
 * anew, as its settings may have changed meanwhile.
 */
export async function stopForgottenMotors(): Promise<void> {
  if (!running.has() || areMotorsLocked()) return
  try {
    for (const code of whatStopsThem) await mspHelper.command(code, [])
    await Promise.race([stopMotors(readMotorStopValue(useFlightControllerStore())), pause(1000)])
  } catch (error) {
    const isSweptAway = isMspCancelledError(error) && error.reason === 'cleanup'
    if (isSweptAway || error instanceof MspCrcError) return stopForgottenMotors()
    if (!isMspCancelledError(error)) console.error('The motors may still turn:', error)
  }
}
