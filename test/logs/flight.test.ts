/*
 * Compares what the reader works out for itself (attitude, way home, decoded events, gaps) with
 * the formulas of the simulated craft and with the record kept while writing. Each test writes its
 * own log, opens it and goes through the rows, where column 1 holds the time in microseconds; less
 * startTime it gives the seconds that attitude and position expect. Three of the tests share one
 * pause, so their limits depend on its length.
 */
import { expect, test } from 'vitest'
import {
  attitude,
  circle,
  gpsFix,
  gpsHome,
  motionFields,
  position,
  quaternionFields,
} from './craft'
import { littleEndian, signed, unsigned } from './encodings'
import { type Moment, startTime, writeLog } from './generator'
import { allChunks, differences, opened, servedRows } from './served'

const degrees = 180 / Math.PI

/** How many degrees lie between two angles in radians, the short way round. */
const apart = (a: number, b: number) =>
  Math.abs(Math.atan2(Math.sin(a - b), Math.cos(a - b))) * degrees

/**
 * At 500 microseconds an iteration the log resumes at exactly 20 seconds, since iteration 40000 is
 * a multiple of 32.
 */
const pause = { at: 8, seconds: 12 }

// The heading is compared only with the quaternion: gyro and accelerometer give no hint of where
// north is.
test.each([
  ['its quaternion', quaternionFields, ['roll', 'pitch', 'heading'] as const, 0.5],
  ['gyro and accelerometer', [], ['roll', 'pitch'] as const, 3],
])('knows the attitude from %s', (_, fields, angles, limit) => {
  const plan = { seconds: 30, fields: [...motionFields, ...fields], pauses: [pause] }
  const log = opened(writeLog(plan).bytes)
  const columns = angles.map((_, i) => log.getMainFieldIndexByName(`heading[${i}]`) ?? -1)
  let worst = 0
  for (const frame of servedRows(log)) {
    // With this pause the rows from 2 to 8 and from 22 to 30 seconds are compared.
    const seconds = ((frame[1] ?? 0) - startTime) / 1e6
    // An estimated attitude needs two seconds to settle.
    if (seconds < 2 || (seconds > pause.at && seconds < pause.at + pause.seconds + 2)) continue
    const truth = attitude(seconds)
    // A missing column or value becomes NaN, which Math.max hands on to worst, so the final check
    // fails instead of passing unnoticed.
    const errors = angles.map((angle, i) => apart(truth[angle], frame[columns[i] ?? -1] ?? NaN))
    worst = Math.max(worst, ...errors)
  }
  expect(worst).toBeLessThan(limit)
})

test('finds the way home on a circle around it', () => {
  const plan = { seconds: circle.seconds, fields: [], looptime: 4000, gps: gpsFix, home: gpsHome }
  const log = opened(writeLog(plan).bytes)
  const names = ['gpsCartesianCoords[1]', 'gpsDistance', 'gpsHomeAzimuth']
  const columns = names.map((name) => log.getMainFieldIndexByName(name) ?? -1)
  for (const frame of servedRows(log)) {
    const seconds = ((frame[1] ?? 0) - startTime) / 1e6
    const [height, distance, bearing = NaN] = columns.map((column) => frame[column])
    // GPS positions come from 0.05 seconds on but the home only from 1 second, so until then there
    // is nothing to measure from.
    if (seconds < 1) expect([height, distance, bearing]).toEqual([0, 0, 0])
    // The chunk in which the home becomes known does not use it yet.
    if (seconds < 2) continue
    // The way home points against the position: at 10 seconds the craft is 60 metres east, so the
    // bearing is west. It flies 9 degrees a second and gets a position about every 0.1 seconds, so
    // the bearing lags by some 0.9 degrees, just under the limit of 1.
    const { north, east } = position(seconds)
    expect(height).toBeCloseTo(circle.altitude, 1)
    expect(distance).toBeCloseTo(circle.radius, 1)
    // The craft moves on between two GPS frames.
    expect(apart(Math.atan2(-east, -north), bearing / degrees)).toBeLessThan(1)
  }
})

const float = (value: number) => Array.from(new Uint8Array(Float32Array.of(value).buffer))

test('puts events on their frames, also around a pause', () => {
  // Payload bytes beside the data they must turn into. In event 12, 0xf6 0xff is -10 in tenths, so
  // -1, and 0xfa is the signed byte -6. In event 13, 134 is 6 with the highest bit set, which
  // announces a float; without it, function 6 counts in tenths (45 gives 4.5) while function 8
  // does not (30 stays 30).
  const events: [code: number, payload: number[], data: object][] = [
    [10, [2, 0x85, 40, 30, 20], { phase: 2, cycle: 5, rising: 1, p: 40, i: 30, d: 20 }],
    [11, [1, 40, 30, 20], { overshot: 1, p: 40, i: 30, d: 20 }],
    [
      12,
      [0xf6, 0xff, 0xfa, 20, ...littleEndian(-125, 2), ...littleEndian(300, 2)],
      {
        currentAngle: -1,
        targetAngle: -6,
        targetAngleAtPeak: 20,
        firstPeakAngle: -12.5,
        secondPeakAngle: 30,
      },
    ],
    [13, [6, ...signed(45)], { func: 6, name: 'Pitch & Roll P', value: 4.5 }],
    [13, [134, ...float(4.5)], { func: 6, name: 'Pitch & Roll P', value: 4.5 }],
    [13, [8, ...signed(30)], { func: 8, name: 'Pitch & Roll D', value: 30 }],
    [13, [21, ...signed(-7)], { func: 21, name: 'Unknown', value: -7 }],
    [20, [1, ...signed(-300), ...littleEndian(-2, 2)], { axis: 1, gyroAVG: -300, newP: -2 }],
    [30, [...unsigned(2 ** 31), 1], { newFlags: 2 ** 31, lastFlags: 1 }],
    [40, [3, ...float(0.25)], { name: 'Setpoint Time->', value: 0.25 }],
    [40, [7, ...float(-1.5)], { value: -1.5 }],
    [15, [4], { reason: 4 }],
  ]
  // One time for each event, in rising order, as the generator takes them from the front. The
  // event at pause.at is written only with the first frame after the pause, and Infinity puts the
  // last one behind all frames.
  const times = [1, 2, 3, 4, 5, 6, 7, pause.at, 20.5, 21, 21.5, Infinity]
  const written = writeLog({
    seconds: 22,
    fields: motionFields,
    pauses: [pause],
    events: events.map(([code, payload], i) => ({ at: times[i] ?? 0, code, payload })),
  })
  // This reader only supplies the times at which chunks begin; a second one, opened afresh, is
  // then asked for the events.
  const chunkTimes = allChunks(opened(written.bytes)).map((chunk) => chunk.frames[0]?.[1] ?? 0)
  const log = opened(written.bytes)
  // Chunk by chunk, as scrolling does it; the last event has no frame behind it.
  const found = chunkTimes.flatMap((time) => {
    const chunks = log.getSmoothedChunksInTimeRange(time, time)
    // A range of one moment may return neighbouring chunks too; picking the one that begins there
    // counts no event twice.
    return chunks.find((chunk) => chunk.frames[0]?.[1] === time)?.events ?? []
  })
  // The generator adds these two codes itself, at the pause and at the end, so they are not in the
  // list.
  const resume = 14
  const end = 255
  expect(found.filter(({ event }) => event !== resume && event !== end)).toEqual(
    events.map(([event, , data], i) => ({
      event,
      data,
      time: written.rows[written.eventRows[i] ?? 0]?.[1],
    })),
  )
})

test('keeps both sides of a pause apart', () => {
  const level = ({ seconds }: Moment) => (seconds < pause.at ? -100 : 500)
  const field = { name: 'debug[0]', intra: [0, 0], inter: [1, 0], value: level } as const
  const written = writeLog({ seconds: 22, fields: [field], pauses: [pause] })
  const log = opened(written.bytes)
  // Field 2 is the level, behind iteration and time. The smoothing time exceeds the 12 seconds of
  // the pause, and values mixed across it would no longer be exactly -100 or 500.
  log.setFieldSmoothing({ 2: 15e6 })
  const chunks = log.getSmoothedChunksInTimeRange(log.getMinTime(), log.getMaxTime())
  const frames = chunks.flatMap((chunk) => chunk.frames)
  expect(differences(['iteration', 'time', 'level'], written.rows, frames)).toEqual([])

  let firstRow = 0
  const gaps = chunks.flatMap(({ frames, gapStartsHere }) => {
    firstRow += frames.length
    // The keys count within their chunk. firstRow has already moved past it, so its length is
    // taken off again: key 5 in a chunk of 100 after 300 rows gives 400 - 100 + 5 = 305.
    return Object.keys(gapStartsHere).map((frame) => firstRow - frames.length + Number(frame))
  })
  expect(gaps).toEqual(written.pausedAfter)
  // 22 seconds less the 12 of the pause.
  expect(log.getActualLoggedTime() / 1e6).toBeCloseTo(10, 2)
  expect(log.isWrongLogRate()).toBe(false)
})
