/*
 * Checks the craft and layout found for a mixer number. Numbers count from 1; 0 and undefined mean
 * Quad X, and 30, past the end, keeps its layout under the name Custom.
 */
import { expect, it } from 'vitest'
import { getCraft, getDefaultMix } from './crafts'

it.each([
  [10, 'Hex X', 'hex_x', [4, 1, 3, 5, 2, 0], Math.PI / 6],
  [25, 'Custom Tricopter', 'custom', [0, 1, 2], -Math.PI / 2],
  [0, 'Quad X', 'quad_x', [1, 3, 2, 0], Math.PI / 4],
  [undefined, 'Quad X', 'quad_x', [1, 3, 2, 0], Math.PI / 4],
  [30, 'Custom', 'custom', [1, 3, 2, 0], Math.PI / 4],
])('craft type %s is %s', (number, name, image, motorOrder, yawOffset) => {
  expect(getCraft(number)).toMatchObject({ name, image })
  expect(getDefaultMix(number)).toEqual({ motorOrder, yawOffset })
})
