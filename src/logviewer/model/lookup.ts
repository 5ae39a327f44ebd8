import type { LogChunk } from './chunkDecoder'
import type { Frame } from './frame'
import type { ValueRange } from './statistics'

/** The frame that holds at a time, and its neighbours as far as they lie in the same chunk. */
export interface FramesAround {
  previous?: Frame
  current?: Frame
  next?: Frame
}

const timeOf = (frame: Frame | undefined): number => frame?.[1] ?? 0

/** The position of the chunk that a time lies in; the first when it lies before them all. */
function findChunk(chunks: readonly LogChunk[], time: number): number {
  return Math.max(
    chunks.findLastIndex(({ frames }) => timeOf(frames[0]) <= time),
    0,
  )
}

export function framesAround(chunks: readonly LogChunk[], time: number): FramesAround | undefined {
  const frames = chunks[findChunk(chunks, time)]?.frames
  if (!frames) return undefined
  const later = frames.findIndex((frame) => timeOf(frame) > time)
  const next = later === -1 ? frames.length : later
  return { previous: frames[next - 2], current: frames[next - 1], next: frames[next] }
}

/** The frames from the one that holds at `start` to the last one that is not after `end`. */
export function framesBetween(chunks: readonly LogChunk[], start: number, end: number): Frame[] {
  const covering = findChunk(chunks, start)
  const frames = chunks.slice(covering).flatMap((chunk) => chunk.frames)
  const inChunk = chunks[covering]?.frames ?? []
  const reached = inChunk.findIndex((frame) => timeOf(frame) >= start)
  const first = Math.max((reached === -1 ? inChunk.length : reached) - 1, 0)
  const stop = frames.findIndex((frame, i) => i >= first && timeOf(frame) > end)
  return frames.slice(first, stop === -1 ? undefined : stop)
}

/** The range of a field over some frames and those of `range`; undefined when they have no value. */
export function widenRange(
  range: ValueRange | undefined,
  frames: readonly Frame[],
  field: number,
  names: readonly string[],
): ValueRange | undefined {
  let { min, max } = range ?? { min: Infinity, max: -Infinity }
  // Until its first fix, a receiver gives zeros for where it is.
  const isPlace = /^GPS_(coord|altitude)/.test(names[field] ?? '')
  const latitude = isPlace ? names.indexOf('GPS_coord[0]') : -1
  for (const frame of frames) {
    if (frame[latitude] === 0) continue
    const value = frame[field] ?? NaN
    if (value < min) min = value
    if (value > max) max = value
  }
  return min <= max ? { min, max } : undefined
}
