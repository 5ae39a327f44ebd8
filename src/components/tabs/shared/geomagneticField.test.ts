import { afterEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../../test/console'
import { geomagneticField } from './geomagneticField'

afterEach(() => vi.useRealTimers())

it('knows the field of a place, also when its model has run out', () => {
  expectErrors(/^Model is only valid/)
  vi.useFakeTimers({ now: new Date('2025-01-01') })
  // By the World Magnetic Model's own test values: 80 degrees north, on the prime meridian.
  const field = geomagneticField(80, 0)
  expect(field.declination).toBeCloseTo(1.28, 1)
  expect(field.inclination).toBeCloseTo(83.21, 1)
  expect(() => geomagneticField(NaN, 0)).toThrow()

  vi.setSystemTime(new Date('2031-01-01'))
  expect(geomagneticField(80, 0).inclination).toBeCloseTo(83.2, 0)
})
