/*
 * Damages a sound log in its frames or its header and checks what the reader still delivers. Most
 * of the tests share one log that is written once, and work on copies or views of its bytes, so
 * none may write into it. Where frames are hit, the written rows no longer tell what can be
 * recovered, and summarise gives the expectation from the same damaged bytes. Where only the
 * header is hit, the written rows themselves must come back.
 */
import { expect, test } from 'vitest'
import { expectErrors } from '../console'
import { FlightLog } from '@/logviewer/model/flightLog'
import { flightState, gpsFix, gpsHome, quadFields } from './craft'
import { joined, randomSeries, writeLog } from './generator'
import { summarise } from './reference'
import { differences, opened, servedRows, servedFrames } from './served'

const sides = { slow: flightState, gps: gpsFix, home: gpsHome }
const written = writeLog({ seconds: 10, fields: quadFields, interInterval: '1/2', ...sides })
const dataStart = written.frames[0]?.offset ?? 0

/** The log with single bytes changed, and stretches lost and put in, anywhere among its frames. */
function damaged(places: number, seed: number): Uint8Array {
  const random = randomSeries(seed)
  const below = (limit: number) => Math.floor(limit * random())
  const bytes = Array.from(written.bytes)
  for (let i = 0; i < places; i++) {
    const at = dataStart + below(bytes.length - dataStart)
    // The round picks the damage: 0 and 1 replace a byte, 2 removes 1 to 60 bytes, 3 puts in 0 to
    // 19. Both lists are built in full, so below(60) and below(20) draw in every round; dropping a
    // draw would shift all later damage of a seed.
    const lost = [1, 1, 1 + below(60), 0][i % 4] ?? 0
    const foreign = Array.from({ length: [1, 1, 0, below(20)][i % 4] ?? 0 }, () => below(256))
    bytes.splice(at, lost, ...foreign)
  }
  return Uint8Array.from(bytes)
}

test.each([1, 2, 3])('takes from a damaged file what can be trusted (%i)', (seed) => {
  const file = damaged(300, seed)
  const expected = summarise(file)
  // Without this bound the comparisons below would also pass if both sides had found next to
  // nothing.
  expect(expected.rows.length).toBeGreaterThan(written.rows.length / 2)
  const log = opened(file)
  expect(servedFrames(log)).toEqual(expected.frames)
  expect(log.getStats()?.intentionallyAbsentIterations).toBe(expected.absentIterations)
  expect(differences(written.names, expected.rows, servedRows(log))).toEqual([])
})

test('reads a file up to where it was cut', () => {
  const start = written.frames[40]?.offset ?? 0
  // The cut moves on byte by byte, so it falls on the borders of frames as well as inside them.
  for (let size = start; size < start + 200; size++) {
    const file = written.bytes.subarray(0, size)
    const log = opened(file)
    const expected = summarise(file)
    expect(servedFrames(log)).toEqual(expected.frames)
    expect(differences(written.names, expected.rows, servedRows(log))).toEqual([])
  }
})

test('passes over a log that was cut inside its header', () => {
  expectErrors(/^Error parsing header of log #1/)
  const log = opened(joined([written.bytes.subarray(0, dataStart / 2), written.bytes]), 1)
  expect(log.getLogError(0)).toMatch('required definitions')
  expect(log.openLog(0)).toBe(false)
  // Compared after the failed openLog(0), which must leave the rows of the intact log in place.
  expect(differences(written.names, written.rows, servedRows(log))).toEqual([])
})

/** The log with a text in its header replaced by another. */
const misread = (from: string, to: string) =>
  Uint8Array.from(
    Buffer.from(Buffer.from(written.bytes).toString('latin1').replace(from, to), 'latin1'),
  )

test('loses no more of a header than its damaged line', () => {
  // Only the first match is replaced, and latin1 keeps one character for each byte, so the frames
  // come through unchanged.
  const log = opened(misread('H Firmware revision', 'h Firmware revision'))
  expect(log.getSysConfig()).toMatchObject({ firmwareVersion: '0.0.0', motorOutput: [158, 2047] })
  expect(differences(written.names, written.rows, servedRows(log))).toEqual([])
})

test('keeps two flights apart when the begin of the second is damaged', () => {
  const flights = [
    // A crash ended it.
    { seconds: 2, fields: quadFields, ...sides, ended: false },
    { seconds: 5, fields: quadFields, ...sides, headers: { 'Craft name': 'Sparrow' } },
  ].map((plan) => writeLog(plan))
  const [first, second] = flights
  // The first letters of its first line.
  second?.bytes.set([0, 80, 200], 2)
  // The bytes are copied here, so the second header has to be spoilt before this.
  const log = opened(joined(flights.map(({ bytes }) => bytes)))
  expect(differences(written.names, first?.rows ?? [], servedRows(log))).toEqual([])
  expect(log.getLogCount()).toBe(2)
  expect(log.openLog(1)).toBe(true)
  expect(log.getSysConfig()['Craft name']).toBe('Sparrow')
  expect(differences(written.names, second?.rows ?? [], servedRows(log))).toEqual([])
})

test('takes lines for one log that repeat what every header has once', () => {
  const text = 'H Field I name:time\n'.repeat(200_000)
  expect(new FlightLog(Buffer.from(text)).getLogCount()).toBe(1)
  const log = opened(misread('H Field I name', 'H Field I name:time\nH Field I name'))
  expect(log.getLogCount()).toBe(1)
})

test('does not count through absurd intervals', () => {
  const log = opened(misread('P interval:1/2', 'I interval:2000000000\nH P interval:1/2000000000'))
  const { I, P } = servedFrames(log)
  expect([I?.accepted, P?.accepted]).toEqual([625, 0])
})

test('does not search for ever for the encodings of a definition', () => {
  // The five zeros belong to the five fields of flightState. The changed last letter takes the
  // encodings away from the definition, which must end in an error and not in a hang.
  const from = 'predictor:0,0,0,0,0\nH Field S encoding'
  const log = new FlightLog(misread(from, 'predictor:0,6,0,0,0\nH Field S encodinG'))
  expect(log.getLogError(0)).toBe("Missing field encoding header for field #0 'flightModeFlags'")
})
