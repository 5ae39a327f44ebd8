/*
 * Has LogParser read small logs made frame by frame, and compares what its listeners hear and its
 * statistics count. Most tests go through read, which gives a frame's verdict, marker and first
 * value as one short text.
 */
import { expect, test } from 'vitest'
import type { LogEvent } from './events'
import { LogParser } from './logParser'
import { endOfLog, frame, smallLog, textBytes } from '../../../test/logs/smallLog'

const fields = {
  I: ['loopIteration', 'time'],
  S: ['flightModeFlags'],
  G: ['time', 'GPS_numSat'],
  H: ['GPS_home[0]', 'GPS_home[1]'],
}

/** What a parser says of the frames: `I0` for an intra frame that begins with 0, `-I0` if invalid */
function read(frames: number[][], settings?: Record<string, string>) {
  const data = smallLog(fields, frames, settings)
  const parser = new LogParser(data)
  const heard: string[] = []
  const events: LogEvent[] = []
  // The values become text at once, since the next frame of the type overwrites them.
  parser.onFrameReady = (valid, [first], marker) =>
    heard.push(`${valid ? '' : '-'}${marker}${first}`)
  parser.onEvent = (event) => events.push(event)
  parser.parseHeader(0, data.length)
  parser.parseLogData()
  // Taken only after parsing, because parseHeader puts a new statistics object in place.
  return { heard, events, stats: parser.stats }
}

const event = (code: number, ...payload: number[]) => [...textBytes('E'), code, ...payload]

test('trusts inter frames only behind a whole chain', () => {
  const { heard, stats } = read([
    frame('P', 1, 10),
    frame('I', 2, 20),
    frame('P', 3, 30),
    [...frame('P', 4, 44), 0],
    frame('P', 5, 50),
    frame('I', 6, 60),
    frame('P', 7, 70),
    frame('P', 8, 80).slice(0, 2),
  ])
  // P1 has no intra frame before it. The stray 0 behind P4 is no marker, so P4 is corrupt and
  // breaks the chain for P5, until I6 mends it. P8 runs out of bytes and is corrupt too.
  expect(heard).toEqual(['-P1', 'I2', 'P3', '-P5', 'I6', 'P7'])
  expect(stats.frame.P).toMatchObject({ validCount: 2, desyncCount: 2, corruptCount: 2 })
  expect(stats.frame.I?.field).toEqual([
    { min: 2, max: 6 },
    { min: 20, max: 60 },
  ])
})

test('takes a frame of 256 bytes and none of 257', () => {
  const names = Array.from({ length: 252 }, () => 'x')
  const heard = [0, 1].map((more) => {
    // The parser measures up to and including the next marker: two markers and 254 values of one
    // byte make 256. A value of 64 takes a second byte, which makes 257.
    const values = names.map(() => 0).with(0, more * 64)
    const data = smallLog({ I: ['loopIteration', 'time', ...names] }, [
      frame('I', 0, 0, ...values),
      endOfLog,
    ])
    const parser = new LogParser(data)
    parser.parseHeader(0, data.length)
    parser.parseLogData()
    return parser.stats.frame.I?.validCount
  })
  expect(heard).toEqual([1, 0])
})

test('refuses frames that lie too far off', () => {
  // Behind iteration 9 and time 9, an intra frame must stay below iteration 5009 and time
  // 10,000,009, and may not go back.
  const intra = (iteration: number, time: number) =>
    read([frame('I', 9, 9), frame('I', iteration, time)]).heard[1]
  expect(intra(5008, 10_000_008)).toBe('I5008')
  expect(intra(5009, 10)).toBe('-I5009')
  expect(intra(10, 10_000_009)).toBe('-I10')
  expect(intra(8, 10)).toBe('-I8')
  // For inter frames the limit itself is still allowed: 9 + 5000 = 5009.
  const inter = (iteration: number) => read([frame('I', 9, 9), frame('P', iteration, 10)]).heard[1]
  expect([inter(5009), inter(5010)]).toEqual(['P5009', '-P5010'])
})

test('goes on behind a pause', () => {
  // The iteration comes in groups of seven bits, lowest first: 32 + 28 × 128 + 1 × 16384 = 20000.
  // The 5 is the time, so the intra frame at time 9 follows it.
  const resume = event(14, 0xa0, 0x9c, 0x01, 5)
  const frames = [frame('I', 0, 1), frame('I', 20_000, 9)]
  expect(read(frames).heard).toEqual(['I0', '-I20000'])
  expect(read([...frames.slice(0, 1), resume, ...frames.slice(1)]).heard).toEqual(['I0', 'I20000'])
})

test('takes GPS frames once home is known', () => {
  const { heard, stats } = read([
    frame('G', 1, 4),
    frame('H', 50, 60),
    frame('G', 2, 7),
    frame('S', 3),
  ])
  expect(heard).toEqual(['-G1', 'H50', 'G2', 'S3'])
  // The 4 of the first GPS frame is missing from the range, as that frame was not valid.
  expect(stats.frame.G?.field[1]).toEqual({ min: 7, max: 7 })
})

test('stops at the end of the log, but only at a true one', () => {
  const wrong = endOfLog.with(5, 0)
  const { heard, stats } = read([wrong, frame('I', 0, 0), endOfLog, frame('I', 1, 1)])
  expect(heard).toEqual(['I0'])
  expect(stats.frame.E).toMatchObject({ validCount: 1, desyncCount: 1 })
})

test('counts the iterations that were not meant to be logged', () => {
  const intervals = { 'I interval': '32', 'P interval': '1/4' }
  const { stats } = read([frame('I', 0, 0), frame('P', 4, 1), frame('I', 32, 2)], intervals)
  // With one in four logged, 1 to 3 are absent before the inter frame. Of the 27 iterations from 5
  // to 31, six are logged (8, 12 and so on to 28), which leaves 21.
  expect(stats.intentionallyAbsentIterations).toBe(3 + 21)
})
