import type { FlightLog } from '@/logviewer/model/flightLog'
import type { Frame } from '@/logviewer/model/frame'

/**
 * All frames of a stretch of the log, a list for each chunk, as copies that may be kept or sent to a
 * worker. A long log fills more than a gigabyte: take it in stretches.
 */
export function collectLogFrames(
  log: FlightLog,
  start = log.getMinTime(),
  end = log.getMaxTime(),
): Frame[][] {
  const width = log.getMainFieldNames().length
  return Array.from(log.walkChunks(start, end), ({ frames }) => {
    // One block for all: a worker is sent the whole block of each frame, but no block twice.
    const values = new Float64Array(frames.length * width)
    return frames.map((frame, i) => {
      values.set(frame, i * width)
      return values.subarray(i * width, (i + 1) * width)
    })
  })
}
