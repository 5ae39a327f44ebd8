/*
 * Checks how masks and their changes read as text, with the fallbacks when nothing is set or
 * changed.
 */
import { expect, it } from 'vitest'
import { presentChangeEvent, presentFlags } from './flags'

it.each([
  [5, 'A|C'],
  [0, '0'],
  [-1, '0'],
  [2 ** 31 + 1, 'A|bit 31'],
])('the flags %d are %s', (mask, text) => {
  expect(presentFlags(mask, ['A', 'B', 'C'])).toBe(text)
})

// Bit 2 has no name here, so going from 0 to 4 reads like no change.
it.each([
  [1, 3, 'ANGLE OFF'],
  [3, 0, 'ARM ON|ANGLE ON'],
  [7, 7, ' | ACRO'],
  [4, 0, ' | ACRO'],
])('the change to %d from %d reads %s', (newMask, oldMask, text) => {
  expect(presentChangeEvent(newMask, oldMask, ['ARM', 'ANGLE'])).toBe(text)
})
