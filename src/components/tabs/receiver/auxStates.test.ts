/*
 * Checks how auxState judges values inside a range, at its edges and beyond the scale.
 */
import { expect, test } from 'vitest'
import type { RangeEntry } from '../shared/modeRanges'
import { auxState } from './auxStates'

const range = (auxChannelIndex: number, start: number, end: number): RangeEntry => ({
  kind: 'range',
  auxChannelIndex,
  modeLogic: 0,
  sliderRange: [start, end],
})

// The start of a range belongs to it, the end does not. 2150 is held at 2099, below the end of
// 2100; 850 becomes 900, which is a start.
test.each([
  [0, 1500, 'active'],
  [0, 1300, 'active'],
  [0, 1700, 'used'],
  [1, 1500, 'unused'],
  // Beyond the scale, the board still counts it as its end.
  [2, 2150, 'active'],
  [3, 850, 'active'],
])('AUX %i + 1 at %i is %s', (aux, value, state) => {
  const ranges = [range(0, 1300, 1700), range(2, 1900, 2100), range(3, 900, 1000)]
  expect(auxState(aux, value, ranges)).toBe(state)
})
