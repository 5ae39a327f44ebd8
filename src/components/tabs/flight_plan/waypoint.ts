import type { TextKeyWith } from '@/shell/i18n'
import { randomUuid } from '@/shell/utilities'

/** A step of a mission: what it is, how the board writes it, and what it must satisfy. */

export interface Waypoint {
  /** Random; a plan that is loaded anew has new ones. */
  uid: string
  /** In degrees; 0 for a step without a place. */
  latitude: number
  longitude: number
  /** In feet above sea level. */
  altitude: number
  /** In knots; of a yaw rate, degrees per second. */
  speed: number
  type: WaypointType
  /** In minutes. */
  duration: number
  pattern: HoldPattern
  /** The position in the plan, from 0. */
  order: number
}

export type WaypointField = 'latitude' | 'longitude' | 'altitude' | 'speed' | 'duration' | 'pattern'

const place: readonly WaypointField[] = ['latitude', 'longitude', 'altitude', 'speed']

interface TypeRow {
  /** On the board's command line. */
  word: string
  text: TextKeyWith
  /** Those that say something; the others stay 0. */
  fields: readonly WaypointField[]
}

export const waypointTypes = {
  flyover: { word: 'FLYOVER', text: 'flightPlanTypeFlyover', fields: place },
  flyby: { word: 'FLYBY', text: 'flightPlanTypeFlyby', fields: place },
  hold: { word: 'HOLD', text: 'flightPlanTypeHold', fields: [...place, 'duration', 'pattern'] },
  land: { word: 'LAND', text: 'flightPlanTypeLand', fields: place },
  takeoff: { word: 'TAKEOFF', text: 'flightPlanTypeTakeoff', fields: place },
  alt_change: { word: 'ALT_CHANGE', text: 'flightPlanTypeAltChange', fields: ['altitude'] },
  delay: { word: 'DELAY', text: 'flightPlanTypeDelay', fields: ['duration'] },
  yaw_rate: { word: 'YAW_RATE', text: 'flightPlanTypeYawRate', fields: ['speed'] },
} satisfies Record<string, TypeRow>

export type WaypointType = keyof typeof waypointTypes

/** The board knows no circle: to it, that is an orbit. */
export const holdPatterns = {
  circle: { word: 'ORBIT', text: 'flightPlanPatternCircle' },
  figure8: { word: 'FIGURE8', text: 'flightPlanPatternFigure8' },
  orbit: { word: 'ORBIT', text: 'flightPlanPatternOrbit' },
} as const

export type HoldPattern = keyof typeof holdPatterns

type Table<Row> = Readonly<Partial<Record<string, Row>>>

/** A newer version of the application may have stored a plan with types that this one does not know. */
const typeRow = (type: string): TypeRow =>
  (waypointTypes as Table<TypeRow>)[type] ?? waypointTypes.flyover
const patternRow = (pattern: string) =>
  (holdPatterns as Table<{ word: string }>)[pattern] ?? holdPatterns.orbit

export const uses = (type: WaypointType, field: WaypointField) =>
  typeRow(type).fields.includes(field)

/** A step that only changes something on the way, and has no place of its own. */
export const isModifier = (type: WaypointType) => !uses(type, 'latitude')

export const createWaypoint = (given: Partial<Waypoint>): Waypoint => ({
  latitude: 0,
  longitude: 0,
  altitude: 400,
  speed: 10,
  type: 'flyover',
  duration: 0,
  pattern: 'circle',
  order: 0,
  ...given,
  uid: randomUuid(),
})

/** Why a waypoint cannot be part of a plan. */
export function findFault({ type, ...waypoint }: Waypoint): TextKeyWith | undefined {
  const isWithin = (value: number, most: number) => Math.abs(value) <= most
  const isPositive = (value: number) => value >= 0 && value < Infinity
  const checks: [field: WaypointField, isRight: boolean, fault: TextKeyWith][] = [
    ['latitude', isWithin(waypoint.latitude, 90), 'flightPlanInvalidLatitude'],
    ['longitude', isWithin(waypoint.longitude, 180), 'flightPlanInvalidLongitude'],
    ['altitude', isPositive(waypoint.altitude), 'flightPlanInvalidAltitude'],
    ['duration', isPositive(waypoint.duration), 'flightPlanInvalidDuration'],
    ['speed', isPositive(waypoint.speed), 'flightPlanInvalidYawRate'],
  ]
  return checks.find(([field, isRight]) => !isRight && uses(type, field))?.[2]
}

const CM_PER_FOOT = 30.48
const CMPS_PER_KNOT = 51.4444
/** Tenths of a second in a minute. */
const CLI_DURATION_SCALE = 600

/** How each waypoint begins, in commands and listings. */
export const insertion = 'waypoint insert '

/** The command that gives the board a waypoint. */
export function toCommand(waypoint: Waypoint, index: number): string {
  const { latitude, longitude, altitude, speed, type, duration, pattern } = waypoint
  return [
    insertion + index,
    latitude.toFixed(7),
    longitude.toFixed(7),
    Math.round(altitude * CM_PER_FOOT),
    Math.round(type === 'yaw_rate' ? speed : speed * CMPS_PER_KNOT),
    typeRow(type).word,
    Math.round(duration * CLI_DURATION_SCALE),
    patternRow(pattern).word,
  ].join(' ')
}

const keyOf = <Key extends string>(table: Record<Key, { word: string }>, word = '') =>
  (Object.keys(table) as Key[]).findLast((key) => table[key].word === word.toUpperCase())

const roundTo = (parts: number, value: number) => Math.round(value * parts) / parts

/** The board writes whole numbers, and degrees with decimals. NaN for one that has suffered on the way. */
const readNumber = (text = '') => (/^[-+]?\d+(\.\d+)?$/.test(text) ? Number(text) : NaN)

/**
 * The waypoint in a line of the board's listing; nothing in other lines. Fails when the line is cut or
 * makes no sense: a plan that is read wrong must not take the place of a good one.
 */
export function fromCommand(line: string, order: number): Waypoint | undefined {
  if (!line.trim().startsWith(insertion)) return undefined
  const words = line.trim().split(/\s+/)
  const type = keyOf(waypointTypes, words[7]) ?? 'flyover'
  const rate = readNumber(words[6])
  const waypoint = createWaypoint({
    latitude: readNumber(words[3]),
    longitude: readNumber(words[4]),
    altitude: Math.round(readNumber(words[5]) / CM_PER_FOOT),
    speed: type === 'yaw_rate' ? rate : roundTo(10, rate / CMPS_PER_KNOT),
    type,
    // Exact enough to give back each tenth of a second.
    duration: roundTo(1000, readNumber(words[8]) / CLI_DURATION_SCALE),
    pattern: keyOf(holdPatterns, words[9]) ?? 'orbit',
    order,
  })
  const numbers = [readNumber(words[2]), ...Object.values(waypoint)].filter(
    (value) => typeof value === 'number',
  )
  // Below the sea one can fly, even if the editor doesn't offer it.
  const isNowhere = Math.abs(waypoint.latitude) > 90 || Math.abs(waypoint.longitude) > 180
  const isWhole = words.length >= 10 && numbers.every(Number.isFinite)
  if (!isWhole || (isNowhere && !isModifier(type)))
    throw new Error(`The board's waypoint makes no sense: "${line}"`)
  return waypoint
}

/** Whether two waypoints mean the same to the board. Of seven decimals, the last may suffer there. */
export const isSameWaypoint = (one: Waypoint, other?: Waypoint): boolean =>
  one.type === other?.type &&
  waypointTypes[one.type].fields.every(
    (field) =>
      one[field] === other[field] || Math.abs(Number(one[field]) - Number(other[field])) < 0.000001,
  )
