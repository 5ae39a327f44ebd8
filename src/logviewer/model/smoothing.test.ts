/*
 * Checks smoothChunk on small hand-made chunks whose frames lie 1000 microseconds apart, so that a
 * half window of 1000 takes in one neighbour on either side. Field 2 plays the logged and field 3
 * the computed one.
 */
import { expect, test } from 'vitest'
import type { LogChunk } from './chunkDecoder'
import { smoothChunk } from './smoothing'

/** A frame every millisecond with a logged and a computed field, both of the same value. */
const chunk = (index: number, values: number[], gap?: number): LogChunk => ({
  index,
  frames: values.map((value, i) => Float64Array.of(0, (index * 4 + i) * 1000, value, value)),
  gapStartsHere: gap === undefined ? {} : { [gap]: true },
  events: [],
})

const smoothed = (chunks: LogChunk[], which: LogChunk, halfWindow = 1000) =>
  smoothChunk(which, chunks, { 2: halfWindow, 3: halfWindow }, 3).frames.map((frame) =>
    Array.from(frame.subarray(2)),
  )

test('averages across chunks; only computed fields keep fractions', () => {
  // The first mean reaches back a chunk, (4 - 1 + 2) / 3 = 5/3, and the last one forward, (6 + 0 +
  // 3) / 3 = 3, with NaN counted as 0.
  const chunks = [chunk(0, [0, 0, 0, 4]), chunk(1, [-1, 2, 6, NaN]), chunk(2, [3, 0, 0, 0])]
  expect(smoothed(chunks, chunks[1] as LogChunk)).toEqual([
    [2, 5 / 3],
    [2, 7 / 3],
    [3, 8 / 3],
    [3, 3],
  ])
})

test('rounds halves upwards', () => {
  const only = chunk(0, [-2, -3])
  expect(smoothed([only], only)).toEqual([
    [-2, -2.5],
    [-2, -2.5],
  ])
})

test('never averages across a gap, not even between chunks', () => {
  // The gaps follow the marked frames, which leaves the runs 9 9 9 9, 1 1 and 5 5.
  const chunks = [chunk(0, [9, 9, 9, 9], 3), chunk(1, [1, 1, 5, 5], 1)]
  expect(smoothed(chunks, chunks[1] as LogChunk).map(([value]) => value)).toEqual([1, 1, 5, 5])
})

test('leaves the frames that it averages as they are', () => {
  const only = chunk(0, [1, 2, 3])
  smoothed([only], only, 5000)
  expect(only.frames.map((frame) => frame[2])).toEqual([1, 2, 3])
})
