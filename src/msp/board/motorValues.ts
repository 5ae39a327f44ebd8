import type { FlightController } from './flightController'
import { EscProtocol } from './escProtocol'

/** What a motor is told, from stop to full speed, depends on how the board drives it. */

const dshotProtocols = ['DSHOT150', 'DSHOT300', 'DSHOT600', 'PROSHOT1000']

/** How the protocol of this number speaks to the ESCs, if it does. */
export function protocolKind(protocol: number): 'disabled' | 'dshot' | 'analog' {
  const name = EscProtocol.GetAvailableProtocols()[protocol] ?? ''
  if (name === 'DISABLED') return 'disabled'
  return dshotProtocols.includes(name) ? 'dshot' : 'analog'
}

/** Reversible motors stand still in the middle of their range. */
export function motorStopValue(
  is3dOn: boolean,
  isDshot: boolean,
  neutral: number,
  minimumCommand: number,
): number {
  if (!is3dOn) return minimumCommand
  return isDshot || neutral < 750 || neutral > 2250 ? 1500 : neutral
}

/** The lowest speed at which a motor turns steadily; the idle is in percent. */
export const motorSpinValue = (stopValue: number, motorIdle: number, minimumThrottle = 0) =>
  Math.max(stopValue + motorIdle * 10, minimumThrottle)

type Drive = Pick<
  FlightController,
  'features' | 'motorConfig' | 'motor3dConfig' | 'pidAdvancedConfig'
>

/** The stop value of a board whose settings have just been read. */
export function readMotorStopValue(board: Drive): number {
  const isDshot = protocolKind(board.pidAdvancedConfig.fast_pwm_protocol) === 'dshot'
  return motorStopValue(
    board.features.features?.isEnabled('3D') ?? false,
    isDshot,
    board.motor3dConfig.neutral,
    isDshot ? 1000 : board.motorConfig.mincommand,
  )
}
