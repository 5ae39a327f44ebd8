/*
 * Pins down the texts and looks that the status bar makes of raw numbers. Each function depends on
 * its arguments alone, so a row of a table is a complete case, and many rows sit right at a
 * threshold or a rounding edge.
 */
import { expect, it } from 'vitest'
import {
  clampShare,
  connectionTime,
  freeSpace,
  isModeActive,
  loadLevel,
  sensorLook,
  shortTarget,
  shortVersion,
} from './figures'

it.each([
  [3_725_999, '62:05'],
  [9_000, '00:09'],
  // The clock of the bar ticks once a second and may be behind the connection.
  [-400, '00:00'],
])('a connection of %d ms reads %s', (age, text) => {
  expect(connectionTime(1_000_000, 1_000_000 + age)).toBe(text)
})

// Drawing and judging both start from the raw load: 120 is cut to 100 for the bar, while NaN
// becomes 0 and fails both comparisons, which leaves it ok.
it.each([
  [-5, 0, 'ok'],
  [59, 59, 'ok'],
  [60, 60, 'warning'],
  [85, 85, 'critical'],
  [120, 100, 'critical'],
  [NaN, 0, 'ok'],
])('a load of %d %% is drawn as %d %%, %s', (load, share, level) => {
  expect([clampShare(load), loadLevel(load)]).toEqual([share, level])
})

// Only groups at the very end with a space before them are dropped.
it.each([
  ['2026.12.0 (9fafdd4)', '2026.12.0'],
  ['4.6.0 (x)  (y z)', '4.6.0'],
  ['4.6.0(x)', '4.6.0(x)'],
  ['4.6.0 (x) beta', '4.6.0 (x) beta'],
])('the version %s is short for %s', (version, short) => {
  expect(shortVersion(version)).toBe(short)
})

it.each([
  ['ACME/MYBOARD(STM32F405)', 'MYBOARD'],
  ['MYBOARD', 'MYBOARD'],
  [' ACME/MY/BOARD V2 (A) (B) ', 'MY/BOARD V2 (A)'],
  ['BOARD((B)', 'BOARD'],
  ['BOARD(A) V2', 'BOARD(A) V2'],
])('the target %s is short for %s', (target, short) => {
  expect(shortTarget(target)).toBe(short)
})

it.each([
  ['gps', 0b1000, 0, 'error'],
  ['gps', 0b1000, 1, 'lit'],
  ['gps', 0, 1, 'muted'],
  ['gyro', 0b100000, 0, 'lit'],
])('the icon of %s, with the sensors %d and the fix %d, is %s', (name, sensors, fix, look) => {
  expect(sensorLook(name, sensors, fix)).toBe(look)
})

// 0b10 has bit 1 set, which is the second name of the list. A name that is not listed has place -1
// and must be turned down before its bit is read, even with all bits set.
it('reads a mode by its place among the modes of the board', () => {
  expect(isModeActive(['ANGLE', 'ARM'], 0b10, 'ARM')).toBe(true)
  expect(isModeActive(['ARM', 'ANGLE'], 0b10, 'ARM')).toBe(false)
  expect(isModeActive(['ANGLE'], 0xffffffff, 'ARM')).toBe(false)
})

// 2000 - 464 leaves 1536 bytes, or 1.5KB, which rounds to 2KB.
it.each([
  [2 ** 24, 2 ** 24, '0B'],
  [1000, 2000, '0B'],
  [2000, 977, '1023B'],
  [2000, 464, '2KB'],
  [2 ** 24, 2 ** 23, '8.0MB'],
  [2 ** 31, 2 ** 29, '1.5GB'],
])('of %d bytes with %d in use, %s are free', (total, used, text) => {
  expect(freeSpace(total, used)).toBe(text)
})
