import { getDebugContext, getDebugFieldRange } from '@/logviewer/fields/debugFields'
import { ConvertFieldValue } from '@/logviewer/fields/fieldPresenter'
import { ratesTypeNames } from '@/logviewer/model/enums'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { numbered } from '@/logviewer/model/frame'
import { resolutionOf } from '@/logviewer/model/settings'
import type { ValueRange } from '@/logviewer/model/statistics'
import { itemAt } from '@/logviewer/model/utilities'
import { isAtLeast } from '@/shell/versions'
import { debugRangeDefaults, type DebugRangeRule } from './debugRangeDefaults'

/** The range of a field that nothing is known of, in display units. */
export const fallbackRange: ValueRange = { min: -500, max: 500 }

const defaultSmoothing: [names: RegExp, microseconds: number][] = [
  [/^(motor(Raw)?|servo)\[/, 5000],
  [/^((gyroADC|gyroUnfilt).*|accSmooth|axis.+)\[/, 3000],
]

/** In microseconds. The name tells; the log is there as it is for the curve. */
export const getDefaultSmoothingForField = (_log: FlightLog, name: string): number =>
  defaultSmoothing.find(([names]) => names.test(name))?.[1] ?? 0

/** Gives a field's range in display units; it throws where the log has none. */
type RangeRule = (log: FlightLog, name: string) => ValueRange

const fixed = (min: number, max: number) => () => ({ min, max })

export function toDisplayRange(log: FlightLog, name: string, { min, max }: ValueRange): ValueRange {
  const ends = [min, max].map((end) => ConvertFieldValue(log, name, true, end))
  return { min: Math.min(...ends), max: Math.max(...ends) }
}

/** What the given fields cover together, in the units of the field itself. */
function combined(log: FlightLog, name: string, fields: readonly string[]): ValueRange {
  const ranges = fields.map((field) => {
    const range = log.getMinMaxForFieldDuringAllTime(field)
    if (!range) throw new Error(`${field} has no range`)
    return range
  })
  const min = Math.min(...ranges.map((range) => range.min))
  const max = Math.max(...ranges.map((range) => range.max))
  return min <= max ? toDisplayRange(log, name, { min, max }) : fallbackRange
}

const ownRange: RangeRule = (log, name) => combined(log, name, [name])

const zeroCentred: RangeRule = (log, name) => {
  const { min, max } = ownRange(log, name)
  const height = Math.max(Math.abs(min), Math.abs(max), 1)
  return { min: -height, max: height }
}

/** The fastest turn that the sticks can ask for, and a fifth more. */
const gyro: RangeRule = (log) => {
  const { rates, rates_type } = log.getSysConfig()
  const namesRate = ['ACTUAL', 'QUICK'].includes(ratesTypeNames[rates_type ?? -1] ?? '')
  const fullStick = [0, 1, 2].map((axis) =>
    namesRate ? itemAt(rates, axis) * 10 : log.rcCommandRawToDegreesPerSecond(500, axis),
  )
  const rate = Math.max(...fullStick) * 1.2
  if (!(rate > 0)) throw new Error('The log does not tell its rates')
  return { min: -rate, max: rate }
}

const gyroHighResolution: RangeRule = (log, name) => {
  const { min, max } = gyro(log, name)
  const scale = resolutionOf(log.getSysConfig())
  return { min: min * scale, max: max * scale }
}

const acceleration: RangeRule = (log) => {
  const fullScale = Math.abs(log.accRawToGs(32767))
  return { min: -fullScale, max: fullScale }
}

const loggedOf = (log: FlightLog, names: readonly string[]) =>
  names.filter((name) => log.getMainFieldIndexByName(name) !== undefined)

const motorSpeeds: RangeRule = (log, name) =>
  combined(log, name, loggedOf(log, numbered('eRPM', 8)))

const namedRules = { gyro, gyroHighResolution, zeroCentred, ownRange }

function applyDebugRule(log: FlightLog, name: string, rule: DebugRangeRule): ValueRange {
  if (typeof rule === 'string') return namedRules[rule](log, name)
  if (!('combined' in rule)) return { min: rule[0], max: rule[1] }
  const fields = rule.combined.map((field) => `debug[${field}]`)
  return combined(log, name, loggedOf(log, fields))
}

/** The firmware's own word on a debug field comes first, then the table, then what was logged. */
const debugRange: RangeRule = (log, name) => {
  const { apiVersion, debug_mode } = log.getSysConfig()
  if (debug_mode === null) return ownRange(log, name)
  const context = getDebugContext(log.getSysConfig())
  const known = getDebugFieldRange(name, context)
  if (known && 'range' in known) return known.range
  if (known && 'dynamic' in known)
    return (known.dynamic === 'gyro' ? gyro : acceleration)(log, name)

  const mode = debugRangeDefaults.get(context.modeName ?? '')
  const isNew = isAtLeast(apiVersion, '1.49.0')
  const rules = mode && 'fromApi149' in mode ? mode[isNew ? 'fromApi149' : 'beforeApi149'] : mode
  const rule = rules?.[Number(/\d+/.exec(name)?.[0])] ?? rules?.default
  if (rule) return applyDebugRule(log, name, rule)
  const group = known ? loggedOf(log, known.fit) : []
  return combined(log, name, group.length ? group : [name])
}

/** The first one that fits a name holds. */
const rangeRules: [names: RegExp, rule: RangeRule][] = [
  [/^(motor\[|rssi)|^(rcCommands\[3\]|pitot\[0\])$/, fixed(0, 100)],
  [/^eRPM\[/, motorSpeeds],
  [/^accSmooth\[/, fixed(-16, 16)],
  [/^(axisError|rcCommands|gyroADC|gyroUnfilt)\[/, gyro],
  [/^axis.+\[|^GPS_speed$/, fixed(-100, 100)],
  [/^(servo|rcCommand)\[/, fixed(1000, 2000)],
  [/^(heading\[2\]|GPS_ground_course|gpsHomeAzimuth)$/, fixed(0, 360)],
  [/^heading\[/, fixed(-180, 180)],
  [/^sonar/, fixed(0, 400)],
  [/^GPS_numSat$/, fixed(0, 40)],
  [/^GPS_velned\[/, fixed(-25, 25)],
  [/^gpsTrajectoryTiltAngle$/, fixed(-90, 90)],
  [/^pitot\[1\]$/, fixed(0, 1000)],
  [/^debug/, debugRange],
  [/^/, ownRange],
]

/**
 * The range that shows a field's usual swing, on a straight line. For computed fields whose range no
 * rule knows, the log is read from start to end, which takes seconds when it is long.
 */
export function getDefaultCurveForField(log: FlightLog, name: string) {
  const [, rule = ownRange] = rangeRules.find(([names]) => names.test(name)) ?? []
  try {
    return { power: 1, MinMax: { ...rule(log, name) } }
  } catch {
    // The log knows no range: any curve will do.
    return { power: 1, MinMax: { ...fallbackRange } }
  }
}
