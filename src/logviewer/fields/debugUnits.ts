/*
 * Describes how recorded debug values relate to display units, and holds the table of units by the
 * names that debug fields use for them. The conversions keep no state: whatever depends on the log
 * or board, such as the number of motor poles, comes in with the context of each call. That lets
 * the same conversion objects serve both this table and the quantities of individual modes.
 */
import type { DebugLookup } from './debugFields'

/** What a converter needs to know of the log or board whose debug values it converts. */
export interface DebugUnitContext extends DebugLookup {
  motorPoles: number
  accRawToGs: (raw: number) => number
  gyroRawToDegreesPerSecond: (raw: number) => number
  rcCommandRawToThrottle: (raw: number) => number
  /**
   * The way back for the throttle; `throttleConversion` divides instead when this is absent or
   * gives undefined.
   */
  throttleToRcCommandRaw?: (percent: number) => number | undefined
  /** Names of the firmware's FFT calculation steps, by number. */
  fftCalcSteps?: readonly string[]
}

/**
 * The two directions must undo each other when given the same context, since an edited display
 * value is turned back with `toRaw`.
 */
export interface UnitConversion {
  toDisplay: (raw: number, context: DebugUnitContext) => number
  toRaw: (display: number, context: DebugUnitContext) => number
}

interface UnitRow {
  suffix: string
  /** From the unit to what is shown, where the two differ. */
  factor?: number
  /** In display units, or the quantity of the log that gives the limits. */
  range?: { min: number; max: number } | 'gyro' | 'acc'
  /**
   * For units whose factor depends on the context, where `factor` can only hold a fixed one.
   */
  conversion?: UnitConversion
  decimals?: number
}

export const gyroConversion: UnitConversion = {
  toDisplay: (raw, context) => context.gyroRawToDegreesPerSecond(raw),
  // The display value of one raw step serves as the factor, which needs a scale without offset. At
  // 0.25 °/s a step, 100 °/s goes back to 400.
  toRaw: (display, context) => display / context.gyroRawToDegreesPerSecond(1),
}

export const accConversion: UnitConversion = {
  toDisplay: (raw, context) => context.accRawToGs(raw),
  toRaw: (display, context) => display / context.accRawToGs(1),
}

export const throttleConversion: UnitConversion = {
  toDisplay: (raw, context) => context.rcCommandRawToThrottle(raw),
  // A throttle scale can start above zero, where one step's value does not give the way back, so
  // the context's own inverse goes first.
  toRaw: (display, context) =>
    context.throttleToRcCommandRaw?.(display) ?? display / context.rcCommandRawToThrottle(1),
}

const erpmConversion: UnitConversion = {
  // Two poles make one electrical turn: with 14 poles, 7000 electrical turns are 1000 of the
  // motor.
  toDisplay: (raw, context) => (raw * 2) / context.motorPoles,
  toRaw: (display, context) => (display * context.motorPoles) / 2,
}

const percent = { min: 0, max: 100 }

/**
 * `satisfies` checks each row but keeps the literal keys, from which `DebugUnit` is derived. A
 * row's key is the recorded unit and its suffix the shown one, so `cm` needs the factor 0.01 to
 * read in metres.
 */
const units = {
  s: { suffix: 's' },
  ms: { suffix: 'ms' },
  us: { suffix: 'μs' },
  Hz: { suffix: 'Hz' },
  kHz: { suffix: 'kHz' },
  MHz: { suffix: 'MHz' },
  'kbit/s': { suffix: 'kbit/s' },
  rad: { suffix: 'rad' },
  'rad/s': { suffix: 'rad/s' },
  deg: { suffix: '°' },
  dps: { suffix: '°/s' },
  dps2: { suffix: '°/s²' },
  m: { suffix: 'm' },
  cm: { suffix: 'm', factor: 0.01 },
  'm/s': { suffix: 'm/s' },
  'cm/s': { suffix: 'm/s', factor: 0.01 },
  'cm/s2': { suffix: 'm/s²', factor: 0.01 },
  cm2: { suffix: 'cm²' },
  'cm2/s2': { suffix: 'cm²/s²' },
  g: { suffix: 'g' },
  'g/s': { suffix: 'g/s' },
  V: { suffix: 'V' },
  A: { suffix: 'A' },
  mAh: { suffix: 'mAh' },
  degC: { suffix: '°C' },
  Pa: { suffix: 'Pa' },
  hPa: { suffix: 'hPa' },
  rpm: { suffix: 'rpm' },
  '%': { suffix: '%', range: percent },
  dB: { suffix: 'dB' },
  dBm: { suffix: 'dBm' },
  bytes: { suffix: 'bytes' },
  ticks: { suffix: 'ticks' },
  gyroADC: { suffix: '°/s', range: 'gyro', conversion: gyroConversion, decimals: 0 },
  accADC: { suffix: 'g', range: 'acc', conversion: accConversion, decimals: 2 },
  'accADC/s': { suffix: 'g/s', conversion: accConversion, decimals: 2 },
  rcCommand: { suffix: '%', range: percent, conversion: throttleConversion, decimals: 0 },
  eRPM: { suffix: 'rpm', conversion: erpmConversion, decimals: 0 },
} satisfies Record<string, UnitRow>

export type DebugUnit = keyof typeof units

/** The units that the firmware gives its debug fields. */
export const debugUnits: Readonly<Record<DebugUnit, UnitRow>> = units

/**
 * Looks at own keys only, so inherited names such as "constructor" are not taken for units.
 */
export const isDebugUnit = (text: string): text is DebugUnit => Object.hasOwn(debugUnits, text)
