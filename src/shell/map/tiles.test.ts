/*
 * Checks that a way over the 180th meridian takes the short side, and that its points still
 * convert back to the given longitudes.
 */
import { expect, it } from 'vitest'
import { fromMap, toMapLine } from './tiles'

it('draws a way over the date line, and not around the Earth', () => {
  const longitudes = [179, -179, 179, 0, -90]
  const line = toMapLine(longitudes.map((longitude) => ({ latitude: -17, longitude })))
  const steps = line.slice(1).map(([x = 0], i) => x - (line[i]?.[0] ?? 0))
  const degree = 20037508.34 / 180
  // From 179 to -179 the line goes 2 degrees on, to 181, and not 358 back; from 179 to 0 it goes
  // back 179.
  expect(steps.map((step) => Math.round(step / degree))).toEqual([2, -2, -179, -90])
  expect(line.map((point) => Math.round(fromMap(point).longitude))).toEqual(longitudes)
})
