import { splitFrames, type LogChunk } from './chunkDecoder'
import type { Frame } from './frame'

/** Half the width of a field's averaging window, in microseconds, by main field index. */
export type FieldSmoothing = Readonly<Record<number, number>>

/** Positions of frames between which none is missing; `end` is exclusive. */
interface Run {
  start: number
  end: number
}

function findRuns(chunks: readonly LogChunk[]): Run[] {
  const runs: Run[] = []
  let start = 0
  let first = 0
  for (const { frames, gapStartsHere } of chunks) {
    for (const position of Object.keys(gapStartsHere)) {
      const end = first + Number(position) + 1
      runs.push({ start, end })
      start = end
    }
    first += frames.length
  }
  return [...runs, { start, end: first }]
}

/** One field of many frames. */
function column(frames: readonly Frame[], field: number): Float64Array {
  const values = new Float64Array(frames.length)
  frames.forEach((frame, i) => {
    values[i] = frame[field] || 0
  })
  return values
}

/** The mean around each position from `from` to `to`, taken over positions of the run. */
function movingMean(
  values: Float64Array,
  times: Float64Array,
  run: Run,
  from: number,
  to: number,
  halfWindow: number,
): Float64Array {
  const at = (list: Float64Array, position: number) => list[position] ?? 0
  const means = new Float64Array(to - from)
  let left = from
  while (left > run.start && at(times, left - 1) >= at(times, from) - halfWindow) left--
  let right = left
  let sum = 0
  for (let position = from; position < to; position++) {
    const time = at(times, position)
    while (at(times, left) < time - halfWindow) sum -= at(values, left++)
    while (right < run.end && at(times, right) <= time + halfWindow) sum += at(values, right++)
    means[position - from] = sum / (right - left)
  }
  return means
}

/**
 * A copy of a chunk whose smoothed fields hold their mean over the frames around, never across a
 * gap. `around` holds the chunk and its neighbours as far as the widest window reaches. Logged
 * fields stay whole numbers; computed ones, from `firstComputed` on, keep their fractions.
 */
export function smoothChunk(
  chunk: LogChunk,
  around: readonly LogChunk[],
  smoothing: FieldSmoothing,
  firstComputed: number,
): LogChunk {
  const source = around.flatMap(({ frames }) => frames)
  const frames = copyFrames(chunk.frames)
  const first = chunk.frames[0] ? source.indexOf(chunk.frames[0]) : 0
  const times = column(source, 1)
  const runs = findRuns(around)

  for (const [name, halfWindow] of Object.entries(smoothing)) {
    const field = Number(name)
    const values = column(source, field)
    const known = source.findIndex((frame) => !Number.isNaN(frame[field]))
    if (known === -1) continue
    for (const { start, end } of runs) {
      // What the log had not given yet stays so, and is in no mean.
      const run = { start: Math.max(start, known), end }
      const from = Math.max(run.start, first)
      const to = Math.min(end, first + frames.length)
      if (from >= to) continue
      const means = movingMean(values, times, run, from, to, halfWindow)
      means.forEach((mean, i) => {
        const frame = frames[from - first + i]
        if (frame) frame[field] = field < firstComputed ? Math.round(mean) : mean
      })
    }
  }
  return { ...chunk, frames }
}

function copyFrames(frames: readonly Frame[]): Frame[] {
  const width = frames[0]?.length ?? 0
  const values = new Float64Array(frames.length * width)
  frames.forEach((frame, i) => values.set(frame, i * width))
  return splitFrames(values, width)
}
