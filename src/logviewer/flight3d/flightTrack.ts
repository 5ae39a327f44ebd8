import { GpsLocalFrame } from '@/logviewer/model/gpsLocalFrame'
import { rangeOf } from '@/logviewer/model/statistics'
import { binarySearchPrevious, clampValue } from '@/logviewer/model/utilities'
import { calmBaro, createAltitude } from './altitude'
import { findGround, horizontalDistance, type Pinned } from './ground'
import type { FlightReadings, GpsFix } from './readings'
import { median } from './series'

/** Metres north, up and east of where the track begins. */
export interface Position {
  n: number
  u: number
  e: number
}
export type LocalFix = GpsFix & Position
export type TrackSample = Position & { tUs: number }

/** In degrees. */
export interface GeoBox {
  minLat: number
  maxLat: number
  minLon: number
  maxLon: number
}

/** Where the craft was, as smooth as it flew, 25 times per second. */
export interface FlightTrack {
  samples: TrackSample[]
  /** The times of the samples, to search in. */
  times: number[]
  /** 1 where the position was lost, else 0. */
  gapAfter: Uint8Array
  pinned: Pinned
  groundU: number
  bounds: { minN: number; maxN: number; minE: number; maxE: number; minU: number; maxU: number }
  box: GeoBox
  origin: { lat: number; lon: number; altM: number }
  toLocal(lat: number, lon: number, altM: number): Position
  /** Holds the first and the last position outside the track; nothing where the position was lost. */
  positionAt(tUs: number): Position | undefined
}

const shortestStep = 50_000
const holdTime = 1_000_000
const sampleStep = 40_000
const gapTime = 2_000_000
/** In metres per second. */
const topSpeed = 150

/**
 * A receiver that stands still gives the same position again and again, which a log does not show.
 * Without these repetitions the craft would glide to where it flies next.
 */
function repeatHeldFixes(fixes: readonly GpsFix[]): GpsFix[] {
  const intervals = fixes.slice(1).map(({ tUs }, i) => tUs - (fixes[i]?.tUs ?? 0))
  const step = clampValue(median(intervals), shortestStep, holdTime)
  return fixes.flatMap((fix, i) => {
    const next = fixes[i + 1]?.tUs ?? Infinity
    const end = fix.heldUntilUs >= next - step ? next - step / 2 : fix.heldUntilUs
    const held = end - fix.tUs
    const copies = held >= holdTime ? Math.floor(held / step) : 0
    return Array.from({ length: copies + 1 }, (_, copy) => ({ ...fix, tUs: fix.tUs + copy * step }))
  })
}

/** Leaves out positions that no craft could have reached. */
function dropJumps(fixes: readonly LocalFix[]): LocalFix[] {
  const accepted = fixes.slice(0, 1)
  for (const fix of fixes) {
    const last = accepted.at(-1)
    const seconds = (fix.tUs - (last?.tUs ?? 0)) / 1e6
    if (last && seconds > 0 && horizontalDistance(fix, last) / seconds <= topSpeed)
      accepted.push(fix)
  }
  return accepted
}

/** Parts of the track without a gap. */
function splitAtGaps(fixes: readonly LocalFix[]): LocalFix[][] {
  const parts: LocalFix[][] = []
  for (const fix of fixes) {
    const part = parts.at(-1)
    if (part && fix.tUs - (part.at(-1)?.tUs ?? 0) <= gapTime) part.push(fix)
    else parts.push([fix])
  }
  return parts
}

/** A curve through the fixes that keeps the speed of each. Every fix is one of its samples. */
function sampleCurve(fixes: readonly LocalFix[], altitudeAt: (tUs: number) => number) {
  const velocities = fixes.map((fix, i) => {
    const [from, to] = [fixes[i - 1] ?? fix, fixes[i + 1] ?? fix]
    const seconds = (to.tUs - from.tUs) / 1e6 || 1
    return { n: (to.n - from.n) / seconds, e: (to.e - from.e) / seconds }
  })
  return fixes.flatMap((from, i) => {
    const to = fixes[i + 1]
    if (!to) return [{ tUs: from.tUs, n: from.n, u: altitudeAt(from.tUs), e: from.e }]
    const seconds = (to.tUs - from.tUs) / 1e6
    const count = Math.ceil((to.tUs - from.tUs) / sampleStep)
    return Array.from({ length: count }, (_, step): TrackSample => {
      const tUs = from.tUs + step * sampleStep
      const s = (tUs - from.tUs) / (to.tUs - from.tUs)
      const curve = (axis: 'n' | 'e') =>
        (2 * s ** 3 - 3 * s ** 2 + 1) * from[axis] +
        (s ** 3 - 2 * s ** 2 + s) * seconds * (velocities[i]?.[axis] ?? 0) +
        (3 * s ** 2 - 2 * s ** 3) * to[axis] +
        (s ** 3 - s ** 2) * seconds * (velocities[i + 1]?.[axis] ?? 0)
      return { tUs, n: curve('n'), u: altitudeAt(tUs), e: curve('e') }
    })
  })
}

/** Nothing when the readings hold no two positions that fit together. */
export function buildFlightTrack(readings: FlightReadings): FlightTrack | undefined {
  const { baro, throttle } = readings
  const found = repeatHeldFixes(readings.fixes)
  const [origin] = found
  if (!origin) return undefined
  const frame = new GpsLocalFrame(origin.lat, origin.lon, origin.altM)
  const toLocal = (lat: number, lon: number, altM: number): Position => {
    const { x, y, z } = frame.WGS_BS(lat, lon, altM)
    return { n: x, u: y, e: z }
  }
  const fixes = dropJumps(found.map((fix) => ({ ...fix, ...toLocal(fix.lat, fix.lon, fix.altM) })))
  if (fixes.length < 2) return undefined

  const heights = { times: fixes.map(({ tUs }) => tUs), values: fixes.map(({ u }) => u) }
  const altitudeAt = createAltitude(heights, calmBaro(baro, throttle))
  const parts = splitAtGaps(fixes).map((part) => sampleCurve(part, altitudeAt))
  const flown = parts.flat()
  const { pinned, heightAt } = findGround(flown, fixes, throttle)
  const samples = flown.map((sample) => ({ ...sample, u: sample.u - heightAt(sample.tUs) }))
  const gapAfter = new Uint8Array(samples.length)
  let end = 0
  for (const part of parts.slice(0, -1)) gapAfter[(end += part.length) - 1] = 1

  const north = rangeOf(samples.map(({ n }) => n))
  const up = rangeOf(samples.map(({ u }) => u))
  const east = rangeOf(samples.map(({ e }) => e))
  const latitude = rangeOf(fixes.map(({ lat }) => lat))
  const longitude = rangeOf(fixes.map(({ lon }) => lon))
  const times = samples.map(({ tUs }) => tUs)
  return {
    samples,
    times,
    gapAfter,
    pinned,
    groundU: pinned === 'none' ? (samples[0]?.u ?? 0) : 0,
    bounds: {
      minN: north.min,
      maxN: north.max,
      minE: east.min,
      maxE: east.max,
      minU: up.min,
      maxU: up.max,
    },
    box: {
      minLat: latitude.min,
      maxLat: latitude.max,
      minLon: longitude.min,
      maxLon: longitude.max,
    },
    origin,
    toLocal,
    positionAt(tUs) {
      const i = binarySearchPrevious(times, tUs)
      const [from, to] = [samples[i], samples[i + 1]]
      if (!from || !to || tUs <= from.tUs) return from
      if (gapAfter[i]) return undefined
      const share = (tUs - from.tUs) / (to.tUs - from.tUs)
      const blend = (axis: keyof Position) => from[axis] + (to[axis] - from[axis]) * share
      return { n: blend('n'), u: blend('u'), e: blend('e') }
    },
  }
}
