import { shallowReactive } from 'vue'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { driveMotors, stopMotors } from '@/msp/session/motorSafety'
import { useConnectionStore } from '@/shell/connection'
import { pause } from '@/shell/pause'
import { DshotCommand, dshotPayload } from './dshotCommand'

const { ALL_MOTORS, dshotCommands_e } = DshotCommand
export const { DSHOT_CMD_SPIN_DIRECTION_1: NORMAL, DSHOT_CMD_SPIN_DIRECTION_2: REVERSE } =
  dshotCommands_e
export type SpinDirection = typeof NORMAL | typeof REVERSE

/** An ESC takes a new direction only while its motor stands. */
const STOP_PAUSE_MS = 400
/** Between two orders. */
const ORDER_MS = 100

export interface EscMotorConfig {
  escProtocolIsDshot: boolean
  numberOfMotors: number
  /** The output value at which a motor stands still. */
  motorStopValue: number
  /** The one at which it turns slowly. */
  motorSpinValue: number
}

type Order = { motors: number[] } | { pause: number } | { target: number; direction: SpinDirection }

/** Those that still have directions to tell. They outlive their dialog. */
const busy = shallowReactive(new Set<Promise<void>>())

/** Completes when no ESC waits for its direction any more. */
export const directionsSent = () => Promise.all(busy)

/** Until then, no motor may start: its ESC would not take the direction. */
export const areDirectionsWaiting = () => busy.size > 0

/**
 * Spins motors and sets their directions, one order after the other. A stop waits for none: it goes
 * out at once, and takes back all orders but the directions.
 */
export class EscMotorDriver {
  private speeds: number[]
  private orders: Order[] = []
  private isRunning = false

  constructor(
    private readonly config: EscMotorConfig,
    /** Told of a motor whose ESC may not have taken its direction. */
    private readonly onFailure: (target: number) => void,
  ) {
    this.speeds = this.allAt(config.motorStopValue)
  }

  private allAt(speed: number) {
    return Array<number>(this.config.numberOfMotors).fill(speed)
  }

  private setSpeed(target: number, speed: number) {
    if (target === ALL_MOTORS) this.speeds.fill(speed)
    else this.speeds[target] = speed
    this.give({ motors: [...this.speeds] })
  }

  spinMotor(target: number): void {
    this.setSpeed(target, this.config.motorSpinValue)
  }

  stopAllMotors(): void {
    const { motorStopValue, numberOfMotors } = this.config
    const isStill = this.speeds.every((speed) => speed === motorStopValue)
    const directions = this.orders.filter((order) => 'direction' in order)
    this.speeds = this.allAt(motorStopValue)
    this.orders = directions.length > 0 ? [{ pause: STOP_PAUSE_MS }, ...directions] : []
    if (!isStill) void stopMotors(numberOfMotors)
  }

  /** Has the ESC store the direction of its motor, which stops for that if it turns. */
  setEscSpinDirection(target: number, direction: SpinDirection): void {
    const { motorStopValue } = this.config
    const before = [...this.speeds]
    const spins = before.some(
      (speed, motor) => speed !== motorStopValue && (target === ALL_MOTORS || target === motor),
    )
    if (!spins) return this.give({ target, direction })
    this.setSpeed(target, motorStopValue)
    this.give({ pause: STOP_PAUSE_MS }, { target, direction }, { motors: before })
    this.speeds = before
  }

  private give(...orders: Order[]) {
    this.orders.push(...orders)
    if (this.isRunning) return
    const running = this.run()
    busy.add(running)
    void running.finally(() => busy.delete(running))
  }

  private async run() {
    this.isRunning = true
    for (let order = this.orders.shift(); order; order = this.orders.shift()) {
      if ('pause' in order) await pause(order.pause)
      else if ('motors' in order) driveMotors(order.motors)
      else await this.tell(order.target, order.direction)
      await pause(ORDER_MS)
    }
    this.isRunning = false
  }

  private async tell(target: number, direction: SpinDirection): Promise<void> {
    try {
      // A command line would take it for typing.
      if (useConnectionStore().cliActive) throw new Error('The command line has the link')
      await mspHelper.command(
        MspCode.MSP2_SEND_DSHOT_COMMAND,
        dshotPayload(target, direction, dshotCommands_e.DSHOT_CMD_SAVE_SETTINGS),
      )
    } catch (error) {
      // The tab that opens next has swept it away, and nobody knows whether it had arrived.
      if (isMspCancelledError(error) && error.reason === 'cleanup') {
        return this.tell(target, direction)
      }
      console.warn('An ESC may not have taken its direction:', error)
      this.onFailure(target)
    }
  }
}
