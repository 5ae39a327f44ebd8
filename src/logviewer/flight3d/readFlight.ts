import type { FlightLog } from '@/logviewer/model/flightLog'
import { nextTurn, readWholeLog } from '@/logviewer/model/wholeLog'
import { buildAttitudeTrack, type AttitudeTrack } from './attitudeTrack'
import { buildFlightTrack, type FlightTrack } from './flightTrack'
import { startReadings } from './readings'

/** Without a track where the log has no positions, or none that fit together. */
export interface Flight {
  track?: FlightTrack
  attitude?: AttitudeTrack
}

/** Reading takes seconds, and the panel may close and open again. */
const known = new WeakMap<FlightLog, Flight>()

/** Reads the flight of a log, all of it, unless `signal` says that nobody waits for it any more. */
export async function readFlight(
  log: FlightLog,
  signal: AbortSignal,
  onProgress: (share: number) => void,
): Promise<Flight> {
  const found = known.get(log)
  if (found) return found
  const isMissing = (name: string) => log.getMainFieldIndexByName(name) === undefined
  if (['GPS_numSat', 'GPS_coord[0]', 'GPS_coord[1]'].some(isMissing)) return {}

  const { readings, add } = startReadings(log)
  const [start, end] = [log.getMinTime(), log.getMaxTime()]
  for await (const { frames } of readWholeLog(log)) {
    signal.throwIfAborted()
    add(frames)
    onProgress(((frames.at(-1)?.[1] ?? start) - start) / (end - start))
  }
  await nextTurn()
  const track = buildFlightTrack(readings)
  const flight = track ? { track, attitude: buildAttitudeTrack(readings.attitude) } : {}
  known.set(log, flight)
  // Its picture takes as long again.
  await nextTurn()
  return flight
}
