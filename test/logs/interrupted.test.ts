import { expect, test } from 'vitest'
import { gpsFix, gpsHome, motionFields } from './craft'
import { writeLog, type WrittenLog } from './generator'
import { allChunks, differences, opened, servedRows } from './served'

const endOfClock = 2 ** 32

test("goes on when the recorder's clock starts anew", () => {
  const written = writeLog({
    seconds: 20,
    start: endOfClock - 5e6,
    fields: motionFields,
    gps: gpsFix,
    home: gpsHome,
    pauses: [{ at: 2, seconds: 6 }],
    events: [
      { at: 1, code: 0, payload: [1] },
      { at: 12, code: 15, payload: [4] },
    ],
  })
  const log = opened(written.bytes)
  expect(differences(written.names, written.rows, servedRows(log))).toEqual([])
  expect(log.getActualLoggedTime() / 1e6).toBeCloseTo(14, 1)
  // One after another, too.
  const last = log.getFrameAtTime(log.getMaxTime())
  expect(last?.[1]).toBe(written.rows.at(-1)?.[1])
})

/** The log without the bytes that were written between two times, in seconds. */
function without({ bytes, frames }: WrittenLog, rows: number[][], from: number, to: number) {
  const main = frames.filter(({ type }) => type === 'I' || type === 'P')
  const offsetAt = (seconds: number) => {
    const row = rows.findIndex(([, time = 0]) => time >= 3e6 + seconds * 1e6)
    return main[row]?.offset ?? NaN
  }
  return Uint8Array.from([
    ...bytes.subarray(0, offsetAt(from) + 3),
    ...bytes.subarray(offsetAt(to)),
  ])
}

test.each([
  ['less than a second', 2, 2.7],
  ['many seconds', 2, 14],
])('goes on behind a lost stretch of %s', (_, from, to) => {
  const written = writeLog({ seconds: 20, fields: motionFields })
  const log = opened(without(written, written.rows, from, to))
  const times = servedRows(log).map((row) => ((row[1] ?? 0) - 3e6) / 1e6)
  expect(times.at(-1)).toBeCloseTo(20, 2)
  const gaps = allChunks(log).flatMap(({ frames, gapStartsHere }) =>
    Object.keys(gapStartsHere).map((i) => ((frames[+i]?.[1] ?? 0) - 3e6) / 1e6),
  )
  expect(gaps).toHaveLength(1)
  expect(gaps[0]).toBeCloseTo(from, 2)
  expect(log.getActualLogRate()).toBeCloseTo(2000, -1)
  expect(log.isWrongLogRate()).toBe(false)
})

test('shows gaps between frames that all stand alone', () => {
  // The recorder was asked for so few frames that each is an intra frame.
  const plan = { seconds: 8, fields: motionFields, looptime: 250, interInterval: '1/32' }
  const written = writeLog(plan)
  const log = opened(without(written, written.rows, 2, 3))
  const gaps = allChunks(log).flatMap(({ gapStartsHere }) => Object.keys(gapStartsHere))
  expect(gaps).toHaveLength(1)
  expect(log.getActualLogRate()).toBeCloseTo(125, 0)
})

test('is not led astray by a frame whose time is damaged', () => {
  const written = writeLog({ seconds: 10, fields: motionFields })
  // The difference of the time stands behind the marker. All frames up to the next I-frame build on
  // it, so that they run ahead of that one.
  const damaged = written.frames.filter(({ type }) => type === 'P')[1000]
  const bytes = written.bytes.with((damaged?.offset ?? 0) + 1, 100)
  const frames = servedRows(opened(bytes))
  expect(differences(['loopIteration'], written.rows, frames)).toEqual([])
})
