import { toPoint } from '@/logviewer/graphs/flightTrack'
import { stateFlagNames } from '@/logviewer/model/enums'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { findTriple, getFrameNumber, getFrameValue, type Frame } from '@/logviewer/model/frame'
import { resolutionOf } from '@/logviewer/model/settings'

/** Times are microseconds of the log, heights are metres. */

export interface GpsFix {
  tUs: number
  /** In degrees. */
  lat: number
  lon: number
  altM: number
  /** The last frame that still had the same position. */
  heldUntilUs: number
}

/** Values at ascending times. */
export interface Series {
  times: number[]
  values: number[]
}

/** When the throttle was up, of the whole log. */
export interface ThrottleSpan {
  firstUs: number
  lastUs: number
  takeOffUs?: number
  lastUpUs?: number
}

/** What a log tells of where the craft was. */
export interface FlightReadings {
  fixes: GpsFix[]
  baro: Series
  throttle?: ThrottleSpan
  /** The three logged parts of each attitude quaternion, one after another. */
  attitude: Series
}

const leastSatellites = 5
const fixFlag = 1 << stateFlagNames.indexOf('GPS_FIX')
const baroSpacing = 50_000
/** Some logs hold thousands of attitudes per second, which no screen shows and which fill the memory. */
const attitudeSpacing = 4000
const throttleUp = 1050

/** Takes what it is after from the frames of a log, chunk by chunk. */
type Reader = (frames: readonly Frame[]) => void

function readFixes(log: FlightLog, { fixes }: FlightReadings): Reader {
  const indexOf = (name: string) => log.getMainFieldIndexByName(name)
  const [satellites, state] = [indexOf('GPS_numSat'), indexOf('stateFlags')]
  const [latitude, longitude] = [indexOf('GPS_coord[0]'), indexOf('GPS_coord[1]')]
  const altitude = indexOf('GPS_altitude')
  const hasFix = (frame: Frame) =>
    getFrameNumber(frame, satellites) >= leastSatellites &&
    // A log that does not tell its state counts satellites alone.
    ((getFrameValue(frame, state) ?? fixFlag) & fixFlag) !== 0

  let current: GpsFix | undefined
  // As the log holds them.
  let [lat, lon, alt] = [NaN, NaN, NaN]
  return (frames) => {
    for (const frame of frames) {
      if (!hasFix(frame)) {
        current = undefined
        continue
      }
      const tUs = frame[1] ?? 0
      const newLat = getFrameNumber(frame, latitude)
      const newLon = getFrameNumber(frame, longitude)
      const newAlt = getFrameValue(frame, altitude) ?? 0
      if (current && newLat === lat && newLon === lon && newAlt === alt) {
        current.heldUntilUs = tUs
        continue
      }
      lat = newLat
      lon = newLon
      alt = newAlt
      const point = toPoint(lat, lon, alt)
      current = point && {
        tUs,
        lat: point.latitude,
        lon: point.longitude,
        altM: point.altitude,
        heldUntilUs: tUs,
      }
      if (current) fixes.push(current)
    }
  }
}

function readBaro(log: FlightLog, { baro }: FlightReadings): Reader {
  const index = log.getMainFieldIndexByName('baroAlt')
  let next = -Infinity
  return (frames) => {
    for (const frame of frames) {
      const tUs = frame[1] ?? 0
      if (tUs < next) continue
      const value = getFrameValue(frame, index)
      if (value == null) continue
      next = tUs + baroSpacing
      baro.times.push(tUs)
      baro.values.push(value / 100)
    }
  }
}

function readThrottle(log: FlightLog, readings: FlightReadings): Reader {
  const index = log.getMainFieldIndexByName('rcCommand[3]')
  const up = throttleUp * resolutionOf(log.getSysConfig())
  return (frames) => {
    for (const frame of frames) {
      const value = getFrameValue(frame, index)
      if (value == null) return
      const tUs = frame[1] ?? 0
      const span = (readings.throttle ??= { firstUs: tUs, lastUs: tUs })
      span.lastUs = tUs
      if (value <= up) continue
      span.takeOffUs ??= tUs
      span.lastUpUs = tUs
    }
  }
}

function readAttitude(log: FlightLog, { attitude }: FlightReadings): Reader {
  const { times, values } = attitude
  const triple = findTriple(log.getMainFieldIndexes(), 'imuQuaternion')
  if (!triple) return () => {}
  const [xIndex, yIndex, zIndex] = triple
  let next = -Infinity
  return (frames) => {
    for (const frame of frames) {
      const tUs = frame[1] ?? 0
      if (tUs < next) continue
      const [x, y, z] = [frame[xIndex] ?? 0, frame[yIndex] ?? 0, frame[zIndex] ?? 0]
      const last = values.length - 3
      if (x === values[last] && y === values[last + 1] && z === values[last + 2]) continue
      next = tUs + attitudeSpacing
      times.push(tUs)
      values.push(x, y, z)
    }
  }
}

/** Readings that grow with the frames that are given to `add`. */
export function startReadings(log: FlightLog) {
  const readings: FlightReadings = {
    fixes: [],
    baro: { times: [], values: [] },
    attitude: { times: [], values: [] },
  }
  const readers = [readFixes, readBaro, readThrottle, readAttitude].map((start) =>
    start(log, readings),
  )
  const add: Reader = (frames) => readers.forEach((read) => read(frames))
  return { readings, add }
}
