import type { TextKeyWith } from '@/shell/i18n'
import { refraction, sunAltitude } from './sun'

/** The light of one day at one place. All times are milliseconds since the epoch. */

export type LightKind = 'night' | 'blue' | 'golden' | 'day'

export interface LightWindow {
  start: number
  end: number
  kind: LightKind
  phase: '' | 'preflightMorning' | 'preflightEvening'
}

export interface FlightWindow {
  start: number
  end: number
  /** As in 2026-06-21. */
  date: string
  timeZone: string
  /** From start to end without a gap. */
  periods: LightWindow[]
  /** While the sun is up. */
  daylight: LightWindow[]
  /** While one can see without a lamp. */
  civilTwilight: LightWindow[]
  sunEvents: { time: number; label: TextKeyWith }[]
  ticks: { time: number; label: string; major: boolean }[]
}

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

// Making one takes longer than all that is asked of it.
const clocks = new Map<string, Intl.DateTimeFormat>()

function clockOf(timeZone: string): Intl.DateTimeFormat {
  const known = clocks.get(timeZone)
  if (known) return known
  const clock = new Intl.DateTimeFormat('en', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  })
  clocks.set(timeZone, clock)
  return clock
}

/** What calendar and clock on the wall say. Fails for a zone that nobody knows. */
export function localTime(time: number, timeZone: string): { date: string; clock: string } {
  const parts = clockOf(timeZone).formatToParts(time)
  const { year, month, day, hour, minute } = Object.fromEntries(
    parts.map(({ type, value }) => [type, value]),
  )
  return { date: `${year}-${month}-${day}`, clock: `${hour}:${minute}` }
}

export function isTimeZone(name: string): boolean {
  try {
    clockOf(name)
    return true
  } catch {
    return false
  }
}

/** The first instant for which something holds that goes on holding until `high`. */
function firstInstant(
  low: number,
  high: number,
  width: number,
  holds: (time: number) => boolean,
): number {
  while (high - low > width) {
    const middle = Math.floor((low + high) / 2)
    if (holds(middle)) high = middle
    else low = middle
  }
  return high
}

type Altitude = (time: number) => number

/** Where the sun turns between two times around its highest (or lowest) point, to a second. */
function findExtremum(low: number, high: number, altitude: Altitude, highest: boolean): number {
  while (high - low > 1000) {
    const third = (high - low) / 3
    const [first, second] = [altitude(low + third), altitude(high - third)]
    if (highest ? first < second : first > second) low += third
    else high -= third
  }
  return Math.round((low + high) / 2)
}

/** The day cut into stretches in which the sun only rises or only sinks. */
function altitudeBreakpoints(start: number, end: number, altitude: Altitude): number[] {
  const times: number[] = []
  for (let time = start - 30 * MINUTE; time < end + 30 * MINUTE; time += 30 * MINUTE)
    times.push(time)
  times.push(end + 30 * MINUTE)
  const samples = times.map((time) => ({ time, height: altitude(time) }))

  const turns = samples.flatMap(({ height }, i) => {
    const [before, after] = [samples[i - 1], samples[i + 1]]
    if (!before || !after) return []
    const isHighest = height > before.height && height > after.height
    const isLowest = height < before.height && height < after.height
    return isHighest || isLowest ? [findExtremum(before.time, after.time, altitude, isHighest)] : []
  })
  return [start, ...turns.filter((time) => time > start && time < end), end]
}

/** While the sun's true altitude is above a threshold. */
function intervalsAbove(
  threshold: number,
  breakpoints: number[],
  altitude: Altitude,
): LightWindow[] {
  // The air lifts the sun that is seen, and so the threshold.
  const level = threshold + refraction(threshold)
  const isAbove = (time: number) => altitude(time) > level
  const intervals: LightWindow[] = []
  const [start = 0] = breakpoints
  let above = isAbove(start)
  let since = start
  const close = (end: number) => {
    if (above && end > since) intervals.push({ start: since, end, kind: 'day', phase: '' })
  }
  for (const [i, next] of breakpoints.slice(1).entries()) {
    if (isAbove(next) === above) continue
    const crossing = firstInstant(
      breakpoints[i] ?? start,
      next,
      1000,
      (time) => isAbove(time) !== above,
    )
    close(crossing)
    since = crossing
    above = !above
  }
  close(breakpoints.at(-1) ?? start)
  return intervals
}

/** The brightest light first, and the altitude above which it begins. */
const lights = [
  ['day', 6],
  ['golden', -4],
  ['blue', -8],
] as const satisfies [LightKind, number][]

function lightPeriods(breakpoints: number[], altitude: Altitude): LightWindow[] {
  const layers = lights.map(([kind, threshold]) => ({
    kind,
    intervals: intervalsAbove(threshold, breakpoints, altitude),
  }))
  const kindAt = (time: number): LightKind =>
    layers.find(({ intervals }) => intervals.some(({ start, end }) => start <= time && time < end))
      ?.kind ?? 'night'

  const edges = layers.flatMap(({ intervals }) =>
    intervals.flatMap(({ start, end }) => [start, end]),
  )
  const cuts = [...new Set([...breakpoints, ...edges])].sort((a, b) => a - b)
  const periods: LightWindow[] = []
  for (const [i, end] of cuts.slice(1).entries()) {
    const start = cuts[i] ?? end
    const kind = kindAt((start + end) / 2)
    const isRising = altitude(end) > altitude(start)
    const twilight = isRising ? 'preflightMorning' : 'preflightEvening'
    const phase = kind === 'day' || kind === 'night' ? '' : twilight
    const last = periods.at(-1)
    if (last?.kind === kind && last.phase === phase) last.end = end
    else periods.push({ start, end, kind, phase })
  }
  // A light that lasts all day belongs to no time of it.
  if (periods.length === 1) return periods.map((period) => ({ ...period, phase: '' }))
  return periods
}

/** Every second hour, named every fourth. Where the clocks change, one may be missing or come twice. */
function timeTicks(start: number, end: number, timeZone: string): FlightWindow['ticks'] {
  const ticks = [{ time: start, label: localTime(start, timeZone).clock, major: true }]
  for (let time = start + 15 * MINUTE; time < end; time += 15 * MINUTE) {
    const label = localTime(time, timeZone).clock
    const [hour = 0, minute = 0] = label.split(':').map(Number)
    if (minute === 0 && hour % 2 === 0) ticks.push({ time, label, major: hour % 4 === 0 })
  }
  return [...ticks, { time: end, label: '24:00', major: true }]
}

/** Nothing for a place, a date or a zone that does not exist. */
export function computeFlightWindow(
  latitude: number,
  longitude: number,
  date: string,
  timeZone: string,
): FlightWindow | undefined {
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) return undefined
  const noon = Date.parse(`${date}T12:00:00Z`)
  if (Number.isNaN(noon) || new Date(noon).toISOString().slice(0, 10) !== date) return undefined
  if (!isTimeZone(timeZone)) return undefined

  const dateAt = (time: number) => localTime(time, timeZone).date
  const [before, after] = [noon - 2 * DAY, noon + 2 * DAY]
  const start = firstInstant(before, after, 1, (time) => dateAt(time) >= date)
  const end = firstInstant(before, after, 1, (time) => dateAt(time) > date)
  if (start === end) return undefined

  const altitude: Altitude = (time) => sunAltitude(time, latitude, longitude)
  const breakpoints = altitudeBreakpoints(start, end, altitude)
  const daylight = intervalsAbove(-0.833, breakpoints, altitude)
  return {
    start,
    end,
    date,
    timeZone,
    periods: lightPeriods(breakpoints, altitude),
    daylight,
    civilTwilight: intervalsAbove(-6, breakpoints, altitude),
    sunEvents: daylight.flatMap((day) => [
      ...(day.start > start ? [{ time: day.start, label: 'preflightSunrise' as const }] : []),
      ...(day.end < end ? [{ time: day.end, label: 'preflightSunset' as const }] : []),
    ]),
    ticks: timeTicks(start, end, timeZone),
  }
}
