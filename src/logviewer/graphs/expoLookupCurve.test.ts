/*
 * Checks the heights that a curve gives for field values, bent and straight, and the settings it
 * reports back.
 */
import { expect, it } from 'vitest'
import { ExpoLookupCurve } from './expoLookupCurve'

// Each row has the constructor's arguments, then the wanted height by value. Twelve steps make
// eleven gaps, so 5 out of 10 lies at place 5.5, midway between two heights. For 20 the place is
// 22, but the last gap, from step 10, is extended twelvefold.
it.each([
  ['straight', [-1500, 1, 500, 1], { 2000: 1, 1000: -1, 1500: 0, 2500: 2 }],
  // Between two points of the table the curve is straight.
  ['bent', [0, 0.5, 10, 1], { 10: 1, '-10': -1, 0: 0, 5: ((5 / 11) ** 0.5 + (6 / 11) ** 0.5) / 2 }],
  ['of absurd steps', [0, 0.5, 10, 1, 1e12], { 5: ((5 / 11) ** 0.5 + (6 / 11) ** 0.5) / 2 }],
  [
    'bent, beyond its range',
    [0, 0.5, 10, 1],
    { 20: (10 / 11) ** 0.5 + 12 * (1 - (10 / 11) ** 0.5) },
  ],
  ['of power 0', [0, 0, 10, 2], { 0: 2, 3: 2, '-3': -2 }],
  ['of two steps', [0, 0.5, 10, 1, 2], { 5: 0.5 }],
  ['without width', [0, 1, 0, 1], { 0: 0, 0.5: 0.5 }],
  ['bent, without width', [0, 0.5, 0, 1], { 0: 0, 1: 1 }],
  ['mirrored', [0, 1, -10, 1], { 10: -1 }],
  ['bent and mirrored', [0, 0.5, -10, 1], { 10: -1, '-10': 1 }],
] as [string, ConstructorParameters<typeof ExpoLookupCurve>, Record<string, number>][])(
  'maps values on a curve that is %s',
  (_, shape, heights) => {
    const curve = new ExpoLookupCurve(...shape)
    for (const [value, height] of Object.entries(heights))
      expect(curve.lookup(Number(value)), value).toBeCloseTo(height, 12)
  },
)

it('maps on a straight line when asked for, and tells what it was made from', () => {
  const curve = new ExpoLookupCurve(-5, 0.5, 0, 2)
  // An input range of 0 counts as 1 here: (6 - 5) * 2 / 1.
  expect(curve.lookupRaw(6)).toBe(2)
  expect(curve.getCurve()).toEqual({
    offset: -5,
    power: 0.5,
    inputRange: 0,
    outputRange: 2,
    steps: 12,
  })
})
