import { afterEach, expect, it, vi } from 'vitest'
import { lastGeomagneticField, lookupGeomagneticField } from './geomagneticField'

afterEach(() => vi.useRealTimers())

it('knows the field of a place, also when its model has run out, and remembers it', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ now: new Date('2025-01-01') })
  // By the World Magnetic Model's own test values: 80 degrees north, on the prime meridian.
  const field = lookupGeomagneticField(80, 0)
  expect(field?.declination).toBeCloseTo(1.28, 1)
  expect(field?.inclination).toBeCloseTo(83.21, 1)
  expect(lookupGeomagneticField(NaN, 0)).toBeNull()
  expect(lastGeomagneticField()).toBe(field)

  vi.setSystemTime(new Date('2031-01-01'))
  expect(lookupGeomagneticField(80, 0)?.inclination).toBeCloseTo(83.2, 0)
})
