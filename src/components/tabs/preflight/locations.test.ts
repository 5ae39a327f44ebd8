/*
 * Pins down which spellings of a latitude are read and which give NaN.
 */
import { expect, it } from 'vitest'
import { readCoordinate } from './locations'

it.each([
  ['47.95', 47.95],
  ['47,95', 47.95],
  [' -33.8523° ', -33.8523],
  ['47.5 S', -47.5],
  ['n47,5', 47.5],
  ['0', 0],
  // Another direction, or two of them.
  ['47.5 W', NaN],
  ['-47.5 S', NaN],
  ['N 47.5 S', NaN],
  ['47.95, 8.5', NaN],
  ['47° 30′', NaN],
  ['4?.1', NaN],
  ['N', NaN],
  ['', NaN],
])('reads the latitude "%s"', (text, degrees) => {
  // toBe compares with Object.is, so NaN matches NaN, and -0 would not pass for 0.
  expect(readCoordinate(text, ['N', 'S'])).toBe(degrees)
})
