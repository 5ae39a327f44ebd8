/*
 * Checks how mixer numbers become paths of drawings, and that each such path leads to a file in
 * the public folder.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { getMotorOrderImagePath, MIXER_TYPES } from './mixerTypes'

test('the board counts mixers from 1', () => {
  expect(getMotorOrderImagePath(3, false)).toBe('./resources/motor_order/quad_x.svg')
  expect(getMotorOrderImagePath(2, true)).toBe('./resources/motor_order/quad_p_reversed.svg')
  // The table has 27 rows: 0 looks up index -1 and 28 looks up index 27.
  expect([getMotorOrderImagePath(0, false), getMotorOrderImagePath(28, false)]).toEqual(['', ''])
})

test('every craft type has its drawings', () => {
  const paths = MIXER_TYPES.flatMap(({ pos }) =>
    [false, true].map((reversed) => getMotorOrderImagePath(pos + 1, reversed)),
  )
  const missing = paths.filter(
    (path) => !existsSync(new URL(`../../../public/${path}`, import.meta.url)),
  )
  expect(missing).toEqual([])
})
