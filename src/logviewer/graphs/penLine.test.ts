/*
 * Checks the coordinates that tracePenLines collects, without drawing anything. Each test builds
 * small chunks whose frames hold a number, a time and one value, and traces a single line through
 * the stretch that findStretch gives from time 0. The flat lists of the line come back as points
 * and as indexes of points, so the expectations read as x and y in pixels.
 */
import { expect, it } from 'vitest'
import type { LogChunk } from '@/logviewer/model/chunkDecoder'
import { ExpoLookupCurve } from './expoLookupCurve'
import { PenLine, tracePenLines } from './penLine'
import { findStretch } from './view'

/** A chunk of frames a microsecond apart. */
function chunk(start: number, values: number[], ...gaps: number[]): LogChunk {
  const buffer = Float64Array.from(values.flatMap((value, i) => [i, start + i, value]))
  return {
    index: 0,
    frames: values.map((_, i) => buffer.subarray(3 * i, 3 * i + 3)),
    gapStartsHere: Object.fromEntries(gaps.map((gap) => [gap, true])),
    events: [],
  }
}

/** Draws from time 0 on, values from −1 to 1 over 20 pixels. */
function trace(chunks: LogChunk[], { pixels = 1, end = 1000, gapless = false } = {}) {
  const line = new PenLine(2, new ExpoLookupCurve(0, 1, 1, 1), 10)
  const context = {} as CanvasRenderingContext2D
  const view = { context, width: end * pixels, height: 20, dots: 1, start: 0, end, time: 0 }
  tracePenLines([line], view, findStretch(chunks, 0), gapless)
  const points = Array.from({ length: line.points.length / 2 }, (_, i) =>
    line.points.slice(2 * i, 2 * i + 2),
  )
  // The line counts its starts in single numbers, two to a point, so half of each is the index of
  // a point.
  return { points, starts: line.starts.map((start) => start / 2), gapEnds: line.gapEnds }
}

it('draws from the frame before the window to the one behind it, across chunks', () => {
  const chunks = [chunk(-5, [9, 9]), chunk(-3, [0, 0, 0.1]), chunk(0, [0.5, -0.5, 1, 0.2, 0])]
  const { points, starts } = trace(chunks, { end: 3 })
  expect(points).toEqual([
    [-1, -1],
    [0, -5],
    [1, 5],
    [2, -10],
    [3, -2],
  ])
  expect(starts).toEqual([0])
})

it('draws what leaves the pane as dashes along its edge', () => {
  const { points, starts } = trace([chunk(0, [0, ...Array<number>(20).fill(5), 0, 0])])
  expect(points[1]).toEqual([1, -10])
  // The first five clipped steps are drawn, as the counter climbs from −4 to 0, and 6 to 10 are
  // left out. At 11 it falls back to −5, which draws 11 to 16.
  const left = points.map((_, i) => i).filter((i) => i > 0 && starts.includes(i))
  expect(left).toEqual([6, 7, 8, 9, 10, 17, 18, 19, 20])
})

it('leaves gaps open and marks both ends, unless lines shall run through', () => {
  const chunks = [chunk(0, [0, 0.1, 0.2, 0.3], 1), chunk(4, [0.4, 0.5], 0)]
  const { starts, gapEnds } = trace(chunks)
  expect(starts).toEqual([0, 2, 5])
  expect(gapEnds.filter((_, i) => i % 2 === 0)).toEqual([1, 2, 4, 5])
  expect(trace(chunks, { gapless: true })).toMatchObject({ starts: [0], gapEnds: [] })
})

it('joins the frames of one column of pixels, also across chunks', () => {
  const chunks = [chunk(0, [0, 0.5, -0.5, 0]), chunk(4, [1, -1, 0.1, 0.1, 0.1, 0.1])]
  const { points, starts } = trace(chunks, { pixels: 1 / 5 })
  // Times 0 to 4 share column 0, and its highest value, 1 at time 4, comes from the second chunk.
  // Without the join the stroke would end at −5.
  expect(points).toEqual([
    [0, 5],
    [0, -10],
    [1, -1],
    [1, 10],
  ])
  expect(starts).toEqual([0])
})

it('begins with the first value that the log has given', () => {
  const { points, starts } = trace([chunk(0, [NaN, NaN]), chunk(2, [NaN, 0.5, 0.1])])
  expect([points, starts]).toEqual([
    [
      [3, -5],
      [4, -1],
    ],
    [0],
  ])
})
