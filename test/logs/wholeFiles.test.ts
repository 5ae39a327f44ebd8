/*
 * Runs generated files through the application's reader from the first byte to the last. Sound
 * logs are checked against the rows written and against the counts of the slow reference reader.
 * Further tests cover several logs in one file, codings that cannot be read, and files that hold
 * no usable log.
 */
import { expect, test } from 'vitest'
import { expectErrors } from '../console'
import { FlightLog } from '@/logviewer/model/flightLog'
import { everyCoding } from './codings'
import { flightState, gpsFix, gpsHome, motionFields, quadFields } from './craft'
import { joined, type LogPlan, writeLog } from './generator'
import { type Coding, startMarker, textBytes } from './recorder'
import { summarise } from './reference'
import { differences, opened, servedRows, servedFrames } from './served'

const sides = { slow: flightState, gps: gpsFix, home: gpsHome }

const layouts: LogPlan['headers'][] = [{}, { 'Data version': 1 }, { 'Data version': 2 }]

// Three headers times three intervals make nine logs.
test.each(
  layouts.flatMap((headers) =>
    ['1/1', '1/2', '2/3'].map((interInterval) => ({ headers, interInterval })),
  ),
)('reads every value, however it is coded: %o', (shape) => {
  const written = writeLog({ seconds: 3, fields: everyCoding, ...sides, ...shape })
  const log = opened(written.bytes)
  // The application adds computed fields behind the logged ones, so only the first names are
  // compared.
  expect(log.getMainFieldNames().slice(0, written.names.length)).toEqual(written.names)
  expect(differences(written.names, written.rows, servedRows(log))).toEqual([])
  expect(servedFrames(log)).toEqual(summarise(written.bytes).frames)
})

test('reads each log of a file by itself', () => {
  const plans = [
    { seconds: 2, fields: quadFields, ...sides },
    { seconds: 0, fields: quadFields },
    { seconds: 3, fields: motionFields, looptime: 1000, interInterval: '1/2', ended: false },
  ]
  const logs = plans.map((plan, seed) => writeLog({ ...plan, seed }))
  // The text in front belongs to no log and must not be counted as one.
  const file = joined([Uint8Array.from(textBytes('left over')), ...logs.map((log) => log.bytes)])
  const log = new FlightLog(file)
  expect(log.getLogCount()).toBe(3)
  expect([0, 1, 2].map((i) => log.getLogError(i))).toEqual([
    false,
    'Logging paused, no data',
    false,
  ])
  // Opened in reverse, so that anything kept from one log would show up in the other.
  for (const index of [2, 0]) {
    const { names = [], rows = [] } = logs[index] ?? {}
    expect(log.openLog(index)).toBe(true)
    // Failing to open the empty log must leave the current one in place, as the checks below rely
    // on it.
    expect(log.openLog(1)).toBe(false)
    expect(log.getLogIndex()).toBe(index)
    expect([log.getMinTime(), log.getMaxTime()]).toEqual([rows[0]?.[1], rows.at(-1)?.[1]])
    expect(differences(names, rows, servedRows(log))).toEqual([])
    // A loop of 1000 µs runs 1000 times a second; with 1/2 logged, that leaves 500.
    expect([log.getBlackboxRate(), log.isWrongLogRate()]).toEqual([index === 2 ? 500 : 2000, false])
  }
})

const field = (inter: Coding, name = 'debug[0]') => ({
  name,
  intra: [0, 0] as const,
  inter,
  value: () => 0,
})

// Each log breaks one rule. Predictor 6 stands in the middle of a group of three, where it cannot
// go without bytes. The last two lack what they are predicted from: motor[0] and a home frame.
test.each([
  ['Unsupported field encoding 2', [field([0, 2])]],
  ['Unsupported field predictor 12', [field([12, 0])]],
  ['Unsupported field predictor 6', [field([0, 7]), field([6, 7]), field([0, 7])]],
  [
    'Attempted to base I-field prediction on motor0 before it was read',
    [field([5, 0], 'motor[1]')],
  ],
  [
    'Attempted to base prediction on GPS home position without GPS home frame definition',
    [field([7, 0])],
  ],
])('says what makes a log unreadable: %s', (message, fields) => {
  const log = new FlightLog(writeLog({ seconds: 1, fields }).bytes)
  expect(log.getLogError(0)).toBe(message)
  expect(log.openLog(0)).toBe(false)
})

test.each([
  ['an empty file', '', 0],
  ['a text file', 'Field notes\nIt flew well. '.repeat(1000), 0],
  ['a marker and nothing more', startMarker, 1],
])('stays calm about %s', (_, text, count) => {
  // A marker alone counts as a log, but its header cannot be parsed. The error is announced before
  // the file is read.
  if (count > 0) expectErrors(/^Error parsing header of log #1/)
  const log = new FlightLog(Uint8Array.from(textBytes(text)))
  expect(log.getLogCount()).toBe(count)
  expect([log.hasGpsData(), log.openLog(0)]).toEqual([false, false])
})
