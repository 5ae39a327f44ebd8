/*
 * Computes the minimum, maximum and mean of a fixed choice of fields in one pass over a log. Names
 * that the log lacks are dropped first, then running totals are kept per field while readWholeLog
 * hands out chunks and lets the page answer in between.
 */
import { getFrameValue } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { readWholeLog } from '@/logviewer/model/wholeLog'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'

export interface FieldStatistics {
  name: string
  min: number
  max: number
  mean: number
}

const fieldNames = [
  'rcCommand[0]',
  'rcCommand[1]',
  'rcCommand[2]',
  'rcCommand[3]',
  'vbatLatest',
  'amperageLatest',
  'rssi',
  'baroAlt',
  'GPS_altitude',
]

/**
 * Extremes and mean of the key fields that the open log has, over all its frames; nothing when the
 * pilot opens another one meanwhile.
 */
export async function computeFieldStats(log: FlightLog): Promise<FieldStatistics[]> {
  const store = useBlackboxLogStore()
  const sums = fieldNames
    // Some recorders write it with a capital.
    .map((name) => (name === 'baroAlt' && !hasField(log, name) ? 'BaroAlt' : name))
    .filter((name) => hasField(log, name))
    .map((name) => ({
      name,
      index: log.getMainFieldIndexByName(name),
      min: Infinity,
      max: -Infinity,
      sum: 0,
      count: 0,
    }))
  for await (const { frames } of readWholeLog(log)) {
    // Checked for each chunk, because another log can be opened while readWholeLog waits.
    // Returning also ends the generator.
    if (store.flightLog !== log) return []
    for (const total of sums) {
      for (const frame of frames) {
        const value = getFrameValue(frame, total.index)
        // Absent values are not counted either, so they do not pull the mean towards zero.
        if (value == null) continue
        if (value < total.min) total.min = value
        if (value > total.max) total.max = value
        total.sum += value
        total.count++
      }
    }
  }
  // A field without a single value would otherwise show infinite extremes and a mean of 0 / 0.
  return sums
    .filter(({ count }) => count > 0)
    .map(({ name, min, max, sum, count }) => ({ name, min, max, mean: sum / count }))
}

const hasField = (log: FlightLog, name: string) => log.getMainFieldIndexByName(name) !== undefined
