/*
 * Compares the frames served for stretches of time with the rows that were written. Both tests use
 * one generated log with a four-second pause, and look at it in a random but repeatable order. The
 * first expects unchanged rows without gaps; the second recomputes each smoothed value as a plain
 * mean.
 */
import { expect, test } from 'vitest'
import { flightState, gpsFix, gpsHome, motionFields } from './craft'
import { randomSeries, writeLog } from './generator'
import { differences, opened, servedRows } from './served'

const written = writeLog({
  seconds: 20,
  looptime: 1000,
  fields: motionFields,
  slow: flightState,
  gps: gpsFix,
  home: gpsHome,
  pauses: [{ at: 7, seconds: 4 }],
})
const { names, rows } = written
const times = rows.map(([, time = 0]) => time)
const [firstTime = 0, lastTime = 0] = [times[0], times.at(-1)]

/** Stretches of the log in no order, some of them beyond its ends. */
const stretches = (count: number, random = randomSeries(7)) =>
  Array.from({ length: count }, () => {
    // Times are in microseconds, so a stretch may begin up to a second before the log or after it.
    const start = firstTime - 1e6 + random() * (lastTime - firstTime + 2e6)
    // The cube favours short stretches: 0.5 gives 0.375 s of the possible 3 s.
    return { start, end: start + 3e6 * random() ** 3 }
  })

/** The rows from one time to another. */
const between = (start: number, end: number) =>
  rows.filter(([, time = 0]) => time >= start && time <= end)

test('serves the same frames wherever the pilot looks', () => {
  const log = opened(written.bytes)
  for (const { start, end } of stretches(300)) {
    const frames = log.getChunksInTimeRange(start, end).flatMap((chunk) => chunk.frames)
    // Whole chunks are served and may reach beyond the stretch, so the expected rows are widened
    // to match.
    const [from = 0, to = 0] = [frames[0]?.[1], frames.at(-1)?.[1]]
    const expected = between(Math.min(from, start), Math.max(to, end))
    expect(differences(names, expected, frames)).toEqual([])
  }
})

test('smooths each value over its surroundings, but not across a pause', () => {
  const log = opened(written.bytes)
  // Copied before smoothing is switched on, as the basis for the expected means.
  const raw = servedRows(log).map((frame) => Array.from(frame))
  const fields = Object.entries({
    'gyroADC[0]': 5000,
    'accSmooth[1]': 0,
    GPS_speed: 300_000,
    'heading[0]': 20_000,
  }).map(([name, halfWindow]) => ({ column: log.getMainFieldIndexByName(name) ?? -1, halfWindow }))
  log.setFieldSmoothing(
    Object.fromEntries(fields.map(({ column, halfWindow }) => [column, halfWindow])),
  )

  // Tells the two sides of the pause apart; a mean takes values from one side only.
  const isPast = (time: number) => time > (times[written.pausedAfter[0] ?? 0] ?? 0)
  const mean = (column: number, at: number, halfWindow: number) => {
    // A value that is missing in the raw frame must stay missing, even if its neighbours have one.
    if (Number.isNaN(raw.find(([, time]) => time === at)?.[column])) return undefined
    const near = raw
      .filter(([, time = 0]) => Math.abs(time - at) <= halfWindow && isPast(time) === isPast(at))
      .map((frame) => frame[column] ?? NaN)
      .filter((value) => !Number.isNaN(value))
    const value = near.reduce((sum, other) => sum + other) / near.length
    // Only the logged fields are whole numbers.
    return column < names.length ? Math.round(value) : value
  }
  for (const { start, end } of stretches(100)) {
    const frames = log.getSmoothedChunksInTimeRange(start, end).flatMap((chunk) => chunk.frames)
    for (const share of [0, 0.3, 0.6, 0.9]) {
      // The shares stay below 1, so the index never passes the last frame.
      const frame = frames[Math.floor(share * frames.length)]
      for (const { column, halfWindow } of fields) {
        const expected = mean(column, frame?.[1] ?? 0, halfWindow)
        if (expected === undefined) expect(frame?.[column]).toBeNaN()
        else expect(frame?.[column]).toBeCloseTo(expected, 6)
      }
    }
  }
})
