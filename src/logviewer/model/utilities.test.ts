/*
 * Pins down the helpers that read and write times, lists, floats and versions, mostly by tables of
 * input and expected result. The odd rows matter most, as they fix what happens to empty,
 * unreadable and out-of-range input.
 */
import { expect, test } from 'vitest'
import {
  binarySearchNext,
  binarySearchPrevious,
  formatLogTime,
  formatLooptime,
  hexToFloat,
  isFirmwareAtLeast,
  parseCommaList,
  parseTimeText,
} from './utilities'

// Rounding comes before the split into units, so 999.6 carries over into a full second.
test.each([
  [61_234.4, true, '01:01.234'],
  [-500, false, '-00:00'],
  [3_723_000, false, '01:02:03'],
  [999.6, true, '00:01.000'],
  [360_000_000, false, '100:00:00'],
])('writes %d ms', (time, withMilliseconds, text) => {
  expect(formatLogTime(time, withMilliseconds)).toBe(text)
})

// '1:' counts its empty seconds as 0, and digits past the third decimal are cut, not rounded.
test.each([
  ['1:02.5', 62_500_000],
  ['12.25', 12_250_000],
  ['1:', 60_000_000],
  ['01:02:03.250', 3_723_250_000],
  ['-3', -3_000_000],
  ['2.1234', 2_123_000],
  ['abc', 0],
])('reads the time %s', (text, time) => {
  expect(parseTimeText(text)).toBe(time)
})

test.each([
  [[125], '125μS (8kHz)'],
  [[125, 2, 0], '125μS (8kHz/4kHz/SYNCED)'],
  [[125, 2, 1], '125μS (8kHz/4kHz/UNSYNCED)'],
  [[125, 2, 1, 480], '125μS (8kHz/4kHz/0.48kHz)'],
  [[null], ''],
])('writes the loop time %j', (values, text) => {
  expect(formatLooptime(...values)).toBe(text)
})

test('finds the neighbours of a value in a sorted list', () => {
  const list = [10, 20, 30]
  // 5 and 35 lie outside the list and are held to its first and last index.
  const values = [5, 10, 25, 30, 35]
  expect(values.map((value) => binarySearchPrevious(list, value))).toEqual([0, 0, 1, 2, 2])
  expect(values.map((value) => binarySearchNext(list, value))).toEqual([0, 0, 2, 2, 2])
})

test.each([
  ['1,,x', undefined, [1, '', 'x']],
  ['45', undefined, 45],
  ['45', 3, [45, null, null]],
  ['0.30', undefined, 0.3],
  ['-', undefined, '-'],
])('reads the list %s', (text, count, list) => {
  expect(parseCommaList(text, count)).toEqual(list)
})

test('reads floats from their bits', () => {
  // 'zz' parses to NaN, which is stored as zero bits.
  expect(['3f800000', '0x3f800000', 'c0200000', 'zz'].map(hexToFloat)).toEqual([1, 1, -2.5, 0])
})

test('compares versions within a firmware family', () => {
  const older = { firmwareType: 2, firmwareVersion: '2.0.0' }
  expect(isFirmwareAtLeast({ firmwareType: 3, firmwareVersion: '3.10.0' }, '3.9.0')).toBe(true)
  // Without a version for the older family, type 2 does not qualify, however low the other version
  // is.
  expect(isFirmwareAtLeast(older, '1.0.0')).toBe(false)
  expect(isFirmwareAtLeast(older, '3.0.0', '2.0.0')).toBe(true)
})
