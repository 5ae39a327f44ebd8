import type { FlightLog } from '@/logviewer/model/flightLog'
import { rangeOf, type ValueRange } from '@/logviewer/model/statistics'

export interface TrackPoint {
  /** In degrees. */
  latitude: number
  longitude: number
  /** In metres. */
  altitude: number
  /** How the craft came here was not logged. */
  isAfterPause?: boolean
}

/** In microseconds. Where less is missing, the track goes on. */
export const shortPause = 2_000_000

/** From low to high. */
export const altitudeColors = [
  '#00ffe0bf',
  '#00ff8cbf',
  '#00ff02bf',
  '#75ff00bf',
  '#e5ff00bf',
  '#ffb100bf',
  '#ff4c00bf',
  '#ff1414',
].map((color) => ({ color }))

/**
 * A point of the map, unless the log holds none. Until the recorder knows its home it writes the way
 * from there, which would lie in the Gulf of Guinea.
 */
export function toPoint(latitude: number, longitude: number, altitude = 0): TrackPoint | undefined {
  const point = { latitude: latitude / 1e7, longitude: longitude / 1e7, altitude: altitude / 10 }
  const distance = Math.max(Math.abs(point.latitude), Math.abs(point.longitude))
  return distance > 0.1 ? point : undefined
}

/** Where the open log was flown. */
export function findTrack(log: FlightLog): TrackPoint[] {
  const latitudes = log.getGpsValues('GPS_coord[0]')
  const longitudes = log.getGpsValues('GPS_coord[1]')
  const altitudes = log.getGpsValues('GPS_altitude')
  const { times, pauses } = log.getActivitySummary()
  const ends = pauses.filter(({ start, end }) => end - start > shortPause).map(({ end }) => end)
  const track: TrackPoint[] = []
  let isAfterPause = false
  latitudes.forEach((latitude, i) => {
    while ((ends[0] ?? Infinity) <= (times[i] ?? 0)) isAfterPause = ends.shift() !== undefined
    const point = toPoint(latitude, longitudes[i] ?? 0, altitudes[i])
    const last = track.at(-1)
    const isNew = point?.latitude !== last?.latitude || point?.longitude !== last?.longitude
    if (!point || !isNew) return
    track.push(isAfterPause ? { ...point, isAfterPause } : point)
    isAfterPause = false
  })
  return track
}

/** The end farther from 0, which a log holds until its home is known. */
const known = ({ min, max }: ValueRange) => (Math.abs(min) > Math.abs(max) ? min : max)

/** The place from which the craft took off, when the log tells. */
export function findHome(log: FlightLog): TrackPoint | undefined {
  const [latitude, longitude] = log.getStats()?.frame.H?.field ?? []
  return latitude && longitude && toPoint(known(latitude), known(longitude))
}

/** A part of the track in one colour. It begins where the one before ends, but after a pause. */
interface TrackPart {
  color: string
  points: TrackPoint[]
}

/** Cuts a track where its colour changes, and where it was not logged. */
export function cutTrack(
  track: readonly TrackPoint[],
  colourOf: (point: TrackPoint) => string,
): TrackPart[] {
  const parts: TrackPart[] = []
  track.forEach((point, i) => {
    const color = colourOf(point)
    const start = point.isAfterPause ? undefined : track[i - 1]
    const part = parts.at(-1)
    if (start && part?.color === color) part.points.push(point)
    else parts.push({ color, points: start ? [start, point] : [point] })
  })
  return parts.filter(({ points }) => points.length > 1)
}

export function colourByAltitude(track: readonly TrackPoint[]): TrackPart[] {
  const { min, max } = rangeOf(track.map(({ altitude }) => altitude))
  const step = (max - min) / (altitudeColors.length - 1)
  return cutTrack(track, ({ altitude }) => {
    const band = Math.max(Math.ceil((altitude - min) / step) - 1 || 0, 0)
    return altitudeColors[band]?.color ?? ''
  })
}
