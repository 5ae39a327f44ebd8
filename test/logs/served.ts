import { FlightLog } from '@/logviewer/model/flightLog'
import type { FrameSummary } from './reference'

/** The log that the application reads out of a file. */
export function opened(file: Uint8Array, index = 0): FlightLog {
  const log = new FlightLog(file)
  if (!log.openLog(index)) throw new Error(`Log ${index} does not open: ${log.getLogError(index)}`)
  return log
}

export const allChunks = (log: FlightLog) =>
  log.getChunksInTimeRange(log.getMinTime(), log.getMaxTime())

/** The frames of the open log, computed fields and all. */
export const servedRows = (log: FlightLog) => allChunks(log).flatMap(({ frames }) => frames)

/** What the reader counted of each frame type. */
export const servedFrames = (log: FlightLog): Record<string, FrameSummary> =>
  Object.fromEntries(
    Object.entries(log.getStats()?.frame ?? {}).map(([type, frame]) => [
      type,
      {
        accepted: frame.validCount,
        corrupt: frame.corruptCount,
        rejected: frame.desyncCount,
        // Adding 0 makes the -0 of some encodings a plain 0.
        fields: frame.field.map(({ min, max }) => ({ min: min + 0, max: max + 0 })),
      },
    ]),
  )

/** Where two lists of rows differ, as far as `names` go; empty when they agree. */
export function differences(
  names: readonly string[],
  expected: ArrayLike<number>[],
  found: ArrayLike<number>[],
): string[] {
  const list =
    expected.length === found.length ? [] : [`${expected.length} rows, not ${found.length}`]
  expected.forEach((row, number) =>
    names.forEach((name, i) => {
      const [wanted, got] = [row[i], found[number]?.[i]]
      if (wanted !== got && !(Number.isNaN(wanted) && Number.isNaN(got)))
        list.push(`row ${number}, ${name}: ${wanted}, not ${got}`)
    }),
  )
  return list.slice(0, 10)
}
