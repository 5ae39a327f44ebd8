import type { FlightLog } from '@/logviewer/model/flightLog'
import { nextTurn, readOpenLog } from '@/logviewer/viewer/wholeLog'
import { buildAttitudeTrack, type AttitudeTrack } from './attitudeTrack'
import { buildFlightTrack, type FlightTrack } from './flightTrack'
import { startReadings } from './readings'

/** Without a track where the log has no positions, or none that fit together. */
export interface Flight {
  track?: FlightTrack
  attitude?: AttitudeTrack
}

/** What was read last of each file: reading takes seconds, and the panel may close and open again. */
const known = new WeakMap<FlightLog, { index: number; flight: Flight }>()

/**
 * Reads the flight of the open log, all of it. Throws an "AbortError" when the pilot opens another
 * log, or when `signal` says that nobody waits for it.
 */
export async function readFlight(
  log: FlightLog,
  signal: AbortSignal,
  onProgress: (share: number) => void,
): Promise<Flight> {
  const index = log.getLogIndex()
  const found = known.get(log)
  if (found?.index === index) return found.flight
  const isMissing = (name: string) => log.getMainFieldIndexByName(name) === undefined
  if (['GPS_numSat', 'GPS_coord[0]', 'GPS_coord[1]'].some(isMissing)) return {}

  const { readings, add } = startReadings(log)
  const [start, end] = [log.getMinTime(), log.getMaxTime()]
  for await (const { frames } of readOpenLog(log)) {
    signal.throwIfAborted()
    add(frames)
    onProgress(((frames.at(-1)?.[1] ?? start) - start) / (end - start))
  }
  await nextTurn()
  const track = buildFlightTrack(readings)
  const flight = track ? { track, attitude: buildAttitudeTrack(readings.attitude) } : {}
  known.set(log, { index, flight })
  // Its picture takes as long again.
  await nextTurn()
  return flight
}
