/*
 * Turns the values of a log's main fields into the text a pilot reads, and converts them to the
 * shown unit and back. Both exported functions look a field up in one map of presentations, built
 * when the module loads, and hand it a context with the log, its resolution and the user's units.
 * A presentation either supplies its whole text or lets the value be converted, rounded and given
 * a suffix. Debug fields go through the same map but leave the work to the debug converters, since
 * their meaning depends on the log's mode.
 */
import {
  failsafePhaseNames,
  featureNames,
  fftCalcStepNames,
  flightModeNames,
  stateFlagNames,
} from '@/logviewer/model/enums'
import type { LogConversions } from '@/logviewer/model/conversions'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { numbered } from '@/logviewer/model/frame'
import { resolutionOf } from '@/logviewer/model/settings'
import { formatLogTime, isFirmwareAtLeast } from '@/logviewer/model/utilities'
import { useSettingsStore, type UserSettings } from '@/logviewer/stores/settings'
import { getDebugContext } from './debugFields'
import type { DebugUnitContext } from './debugUnits'
import { convertDebugValue, formatDebugValue } from './debugValues'
import { presentEnum, presentFlags } from './flags'

/** What of a log decides how its values read. */
type LogFacts = LogConversions & Pick<FlightLog, 'getNumCellsEstimate' | 'getNumMotors'>

/**
 * Made anew for each value, so the presentations can be shared by all logs and hold no state.
 */
interface FieldContext {
  log: LogFacts
  fieldName: string
  /** The log's resolution, which some fields have. */
  scale: number
  userSettings: UserSettings
}

/**
 * An empty presentation is valid and means a whole number without a unit. A `convert` without
 * `revert` must be a straight line, since its way back is worked out from two points.
 */
interface Presentation {
  /** From the raw value to what is shown; absent when that is the same. */
  convert?: (value: number, context: FieldContext) => number
  /** The way back, where `convert` is no straight line. */
  revert?: (value: number, context: FieldContext) => number
  decimals?: number
  /** High-resolution logs deserve one decimal more. */
  finer?: boolean
  /**
   * Added as it stands, so it brings its own space where one is wanted.
   */
  suffix?: string
  /** In place of decimals and suffix. */
  text?: (value: number, context: FieldContext) => string
}

const divided = (divisor: number) => (value: number) => value / divisor

/**
 * By the number of the user's setting, with factors from metres a second. Numbers that are not
 * listed read as m/s.
 */
const speedUnits: Record<number, [factor: number, suffix: string]> = {
  2: [3.6, ' kph'],
  3: [2.2369, ' mph'],
}
const speedUnit = ({ userSettings }: FieldContext) =>
  speedUnits[userSettings.speedUnits] ?? [1, ' m/s']

/**
 * The log holds hundredths of a metre a second: 1000 is 10 m/s, or 36 with the factor for kph.
 */
const speed = (value: number, context: FieldContext) => (value / 100) * speedUnit(context)[0]

const altitudeUnits: Record<number, [factor: number, suffix: string]> = {
  1: [1, ' m'],
  2: [3.28, ' ft'],
}

/** An altitude in the pilot's unit; nothing for a unit that there is not. */
export function decodeCorrectAltitude(metres: number, unit: number): string {
  // For an unknown unit the empty array leaves both parts undefined, which ends in the empty text.
  const [factor, suffix] = altitudeUnits[unit] ?? []
  return factor ? (metres * factor).toFixed(2) + suffix : ''
}

/**
 * `divisor` is the number of raw steps in a metre. With an unknown unit the number becomes NaN
 * while the text stays empty.
 */
const altitude = (divisor: number): Presentation => ({
  convert: (value, { userSettings }) =>
    (value / divisor) * (altitudeUnits[userSettings.altitudeUnits]?.[0] ?? NaN),
  text: (value, { userSettings }) =>
    decodeCorrectAltitude(value / divisor, userSettings.altitudeUnits),
})

function volts(value: number, { log }: FieldContext): number {
  const config = log.getSysConfig()
  // The newest version has to be asked first, because 4.0.0 also passes the next check. A raw 1624
  // is 16.24 V from 4.0.0 on, while 3.5.0 records 162 for 16.2 V.
  if (isFirmwareAtLeast(config, '4.0.0')) return value / 100
  if (isFirmwareAtLeast(config, '3.1.0', '2.0.0')) return value / 10
  // Older logs hold the bare ADC reading, which only the log's own settings can turn into
  // millivolts.
  return log.vbatADCToMillivolts(value) / 1000
}

const amperes = (value: number, { log }: FieldContext) =>
  isFirmwareAtLeast(log.getSysConfig(), '3.1.0', '2.0.0')
    ? value / 100
    : log.amperageADCToMillivolts(value) / 1000

/** "16.00V, 4.00 V/cell"; without the share where the log does not tell the count. */
function withShare(total: number, unit: string, count: number | false, part: string): string {
  // Both false and 0 leave the share out, so there is no division by zero. For 16.24 V and four
  // cells it is 4.06 V/cell.
  const share = count ? `, ${(total / count).toFixed(2)} ${unit}/${part}` : ''
  return `${total.toFixed(2)}${unit}${share}`
}

const poles = ({ log }: FieldContext) => log.getSysConfig().motor_poles

/**
 * Gives the debug converters what they need of this log: its debug mode, motor poles and scales.
 */
function debugUnitContext(log: LogFacts): DebugUnitContext {
  return {
    ...getDebugContext(log.getSysConfig()),
    motorPoles: log.getSysConfig().motor_poles,
    // Wrapped in arrow functions so that the methods are called on the log; handed over bare they
    // would lose their `this`.
    accRawToGs: (raw) => log.accRawToGs(raw),
    gyroRawToDegreesPerSecond: (raw) => log.gyroRawToDegreesPerSecond(raw),
    rcCommandRawToThrottle: (raw) => log.rcCommandRawToThrottle(raw),
    throttleToRcCommandRaw: (percent) => log.ThrottleTorcCommandRaw(percent),
    fftCalcSteps: fftCalcStepNames,
  }
}

/**
 * The direction is fixed when the table is built, the log only when a value comes. The null mode
 * name leaves the choice of mode to the context.
 */
const convertDebug =
  (toDisplay: boolean) =>
  (value: number, { log, fieldName }: FieldContext) =>
    convertDebugValue(null, fieldName, toDisplay, value, debugUnitContext(log))

/**
 * Each row gives one presentation to all of its fields. A field should stand in one row only,
 * because in the map built from this a later row replaces an earlier one.
 */
const presentations: [fields: string[], presentation: Presentation][] = [
  [['time'], { convert: divided(1000), text: (value) => formatLogTime(value / 1000, true) }],
  [
    ['gyroADC', 'gyroUnfilt'].flatMap((name) => numbered(name, 3)),
    {
      // The resolution has to come out before the gyro scale applies: at a resolution of 10, a raw
      // 1005 stands for 100.5.
      convert: (value, { log, scale }) => log.gyroRawToDegreesPerSecond(value / scale),
      finer: true,
      suffix: ' °/s',
    },
  ],
  [
    ['axisError', 'rcCommands'].flatMap((name) => numbered(name, 3)),
    { convert: (value, { scale }) => value / scale, finer: true, suffix: ' °/s' },
  ],
  [numbered('gyroADCs', 3), { suffix: ' °/s' }],
  [['rcCommands[3]'], { decimals: 1, suffix: '%' }],
  [
    numbered('rcCommand', 3),
    { convert: (value, { scale }) => value / scale + 1500, finer: true, suffix: ' us' },
  ],
  [['rcCommand[3]'], { convert: (value, { scale }) => value / scale, finer: true, suffix: ' us' }],
  [
    numbered('motor', 8),
    {
      convert: (value, { log }) => log.rcMotorRawToPctPhysical(value),
      // The log brings its own way back for motor values, so the two-point calculation is not used
      // for them.
      revert: (value, { log }) => log.PctPhysicalTorcMotorRaw(value),
      decimals: 2,
      suffix: ' %',
    },
  ],
  [
    numbered('eRPM', 8),
    {
      // The log counts hundreds of electrical turns, and two poles make one such turn: 70 with 14
      // poles is 70 * 200 / 14 = 1000 rpm.
      convert: (value, context) => (value * 200) / poles(context),
      text(value, context) {
        const rpm = ((value * 200) / poles(context)).toFixed(0)
        // 3.333 is 200 / 60, which gives turns a second: 16.7 for the same 70.
        return `${rpm} rpm / ${((value * 3.333) / poles(context)).toFixed(1)} hz`
      },
    },
  ],
  [
    ['axisSum', 'axisP', 'axisI', 'axisD', 'axisF', 'axisS'].flatMap((name) => numbered(name, 3)),
    { convert: (value, { log }) => log.getPIDPercentage(value), decimals: 1, suffix: ' %' },
  ],
  [
    numbered('accSmooth', 3),
    { convert: (value, { log }) => log.accRawToGs(value), decimals: 2, finer: true, suffix: ' g' },
  ],
  [
    ['vbatLatest'],
    {
      convert: volts,
      // The share is only in the text; `convert` gives the total voltage alone, so that it can be
      // turned back.
      text: (value, context) =>
        withShare(volts(value, context), 'V', context.log.getNumCellsEstimate(), 'cell'),
    },
  ],
  [
    ['amperageLatest'],
    {
      convert: amperes,
      text: (value, context) =>
        withShare(amperes(value, context), 'A', context.log.getNumMotors(), 'motor'),
    },
  ],
  [
    numbered('heading', 3),
    { convert: (value) => (value * 180) / Math.PI, decimals: 1, suffix: '°' },
  ],
  [['baroAlt'], altitude(100)],
  [['GPS_altitude'], altitude(10)],
  [
    ['flightModeFlags'],
    { text: (value, { log }) => presentFlags(value, flightModeNames(log.getSysConfig())) },
  ],
  [['stateFlags'], { text: (value) => presentFlags(value, stateFlagNames) }],
  [['features'], { text: (value) => presentFlags(value, featureNames) }],
  [['failsafePhase'], { text: (value) => String(presentEnum(value, failsafePhaseNames)) }],
  [['rssi'], { convert: (value) => (value / 1024) * 100, decimals: 2, suffix: ' %' }],
  [['GPS_numSat'], { text: String }],
  [numbered('GPS_coord', 2), { convert: divided(10_000_000), decimals: 5 }],
  [
    ['GPS_speed'],
    {
      convert: speed,
      text: (value, context) => speed(value, context).toFixed(2) + speedUnit(context)[1],
    },
  ],
  [
    ['GPS_ground_course', ...numbered('magADC', 3)],
    { convert: divided(10), decimals: 1, suffix: ' °' },
  ],
  [
    [...numbered('GPS_velned', 3), 'pitot[0]'],
    { convert: divided(100), decimals: 1, suffix: ' m/s' },
  ],
  [['pitot[1]'], { decimals: 1, suffix: ' Pa' }],
  [[...numbered('gpsCartesianCoords', 3), 'gpsDistance'], { suffix: ' m' }],
  [['gpsHomeAzimuth', 'gpsTrajectoryTiltAngle'], { decimals: 1, suffix: ' °' }],
  [
    numbered('debug', 8),
    {
      convert: convertDebug(true),
      revert: convertDebug(false),
      // The field name goes along because every debug field shares this presentation and may have
      // a unit of its own.
      text: (value, { log, fieldName }) =>
        formatDebugValue(null, fieldName, value, debugUnitContext(log)),
    },
  ],
]

/** A map, because the names that are looked up come from the log. */
const presentationByField = new Map(
  presentations.flatMap(([fields, presentation]) => fields.map((field) => [field, presentation])),
)

function makeFieldContext(log: LogFacts, fieldName: string): FieldContext {
  // Fetched on each call and not when the module loads, since Pinia must be active first.
  const { userSettings } = useSettingsStore()
  return { log, fieldName, scale: resolutionOf(log.getSysConfig()), userSettings }
}

/** A field's value as the pilot reads it, with its unit; empty when the log holds none. */
export function decodeFieldToFriendly(
  log: LogFacts,
  fieldName: string,
  value: number | null | undefined,
): string {
  // Checked before any conversion, so a field with an offset does not show a number for a missing
  // value. Zero is a value and passes.
  if (value == null || Number.isNaN(value)) return ''
  const presentation = presentationByField.get(fieldName) ?? {}
  const { convert, text, decimals = 0, finer = false, suffix = '' } = presentation
  const context = makeFieldContext(log, fieldName)
  // `text` gets the raw value and does its own conversion, so `convert` must not run before it.
  if (text) return text(value, context)
  const shown = convert ? convert(value, context) : value
  // High-resolution logs have the scale 10: `rcCommand[0]` with 1234 reads "1623.4 us" there,
  // while 123 in a normal log reads "1623 us".
  return shown.toFixed(finer && context.scale === 10 ? decimals + 1 : decimals) + suffix
}

/** Converts a field's value to the unit in which it is shown, or back to that of the log. */
export function ConvertFieldValue(
  log: LogFacts,
  fieldName: string,
  toDisplay: boolean,
  value: number | null | undefined,
): number {
  if (value == null) return 0
  const { convert, revert } = presentationByField.get(fieldName) ?? {}
  // Without a conversion the shown number is the raw one, so both directions return it as it is.
  if (!convert) return value
  const context = makeFieldContext(log, fieldName)
  if (toDisplay) return convert(value, context)
  // Must come before the calculation below, which holds only for straight lines.
  if (revert) return revert(value, context)
  // A straight line: two points tell the way back. Far apart, so that the offset costs no digits.
  const [start, end] = [convert(0, context), convert(1000, context)]
  // For `rcCommand[0]` at normal resolution the points are 1500 and 2500, so 1623 goes back to 123
  // * 1000 / 1000 = 123. An unknown altitude unit makes both points NaN, and the result with them.
  return ((value - start) * 1000) / (end - start)
}
