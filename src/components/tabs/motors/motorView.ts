import { MIXER_TYPES, motorsOfMixer } from '@/msp/board/mixerTypes'
import type { FlightController } from '@/msp/board/flightController'
import { protocolKind } from '@/msp/board/motorValues'
import type { TextKeyWith } from '@/shell/i18n'
import type { MotorSettings } from './motorsData'

/** What the motor test shows. */

/** The ends of the sliders. */
export function sliderRange({ output, motor }: Pick<MotorSettings, 'output' | 'motor'>) {
  return protocolKind(output.fast_pwm_protocol) === 'dshot'
    ? { min: 1000, max: 2000 }
    : { min: motor.mincommand, max: motor.maxthrottle }
}
export type SliderRange = ReturnType<typeof sliderRange>

/** A motor that has no output reports 0. */
export function countMotors(
  mixer: number,
  motorCount: number,
  motorData: readonly (number | null | undefined)[],
): number {
  if (!MIXER_TYPES[mixer - 1]) return 4
  const firstUnused = motorData.indexOf(0)
  return Math.min(motorCount, firstUnused > 0 ? firstUnused : motorsOfMixer(mixer, motorCount))
}

/** Why a motor that a tool asks for would not turn; nothing when each of them does. */
export function whyStill(
  kind: ReturnType<typeof protocolKind>,
  /** What the board puts out for each motor of the mixer. */
  outputs: readonly (number | null)[],
  spinsAboveStop: boolean,
): TextKeyWith | undefined {
  if (kind === 'disabled') return 'configurationEscProtocolDisabled'
  if (outputs.length === 0) return 'escDshotDirectionDialog-WrongMixerText'
  if (outputs.includes(0)) return 'motorsWithoutOutput'
  return spinsAboveStop ? undefined : 'motorsIdleTooLow'
}

/** How far a value lies between the ends. */
export function percentOf(value: number, { min, max }: SliderRange): number {
  if (min === max) return 0
  return Math.min(100, Math.max(0, ((value - min) / (max - min)) * 100))
}

const WHEEL_STEP = 25

/** In browsers, one notch of a wheel counts so much. */
const NOTCH = 120

/** Every browser has the last one, but no standard. */
type Wheel = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'ctrlKey'> & { wheelDeltaY?: number }

/**
 * Counts by how many notches the wheel of a mouse is turned down, or up. Touchpads tell of their swipes,
 * and of two fingers that zoom, in the same way, dozens of times a second; none is meant for a motor.
 */
export function notchCounter(isMac: boolean) {
  // There, the wheel of a mouse has no notches, either.
  let pixels = 0
  return ({ deltaX, deltaY, wheelDeltaY, ctrlKey }: Wheel): number => {
    if (ctrlKey || Math.abs(deltaY) <= Math.abs(deltaX)) return 0
    if (!isMac) return wheelDeltaY && wheelDeltaY % NOTCH === 0 ? Math.sign(deltaY) : 0
    pixels += deltaY
    const notches = Math.trunc(pixels / 100)
    pixels -= 100 * notches
    return notches
  }
}

/**
 * The value after the wheel was turned down by some notches. What stops a motor need not be a whole number
 * of them: it is never passed over, be it at the end or, for reversible motors, on the way.
 */
export function turnWheel(
  value: number,
  notches: number,
  { min, max }: SliderRange,
  stopValue: number,
): number {
  const moved = Math.round(value / WHEEL_STEP - notches) * WHEEL_STEP
  const isPastStop = (value - stopValue) * (moved - stopValue) < 0
  return Math.min(max, Math.max(min, isPastStop ? stopValue : moved))
}

export interface TelemetryLine {
  text: string
  isWarning?: boolean
}

type Telemetry = Pick<FlightController, 'motorConfig' | 'motorTelemetryData' | 'features'>

/** What the ESC of a motor reports, line by line; nothing when none does. */
export function motorTelemetryText(
  { motorConfig, motorTelemetryData, features }: Telemetry,
  motor: number,
): TelemetryLine[] {
  const { use_dshot_telemetry: isDshot } = motorConfig
  if (!isDshot && !features.features?.isEnabled('ESC_SENSOR')) return []
  const { rpm, invalidPercent, temperature } = motorTelemetryData
  const speed = rpm[motor] ?? 0
  const errors = invalidPercent[motor] ?? 0
  return [
    { text: `RPM: ${speed > 999999 ? `${(speed / 1e6).toFixed(2)}M` : speed}` },
    ...(isDshot ? [{ text: `Err: ${(errors / 100).toFixed(2)}%`, isWarning: errors > 100 }] : []),
    { text: `Temp: ${temperature[motor] ?? 0}°C` },
  ]
}
