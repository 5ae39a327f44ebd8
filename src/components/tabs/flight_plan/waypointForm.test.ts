/*
 * Checks that a waypoint survives the trip through showForm and readForm, although the form shows
 * it rounded and in the pilot's units.
 */
import { afterEach, expect, it } from 'vitest'
import { useFlightPlanUnits } from './units'
import { createWaypoint } from './waypoint'
import { readForm, showForm } from './waypointForm'

const units = useFlightPlanUnits()
// Both tests switch the same `units` to metric, so it goes back before the next one begins.
afterEach(() => units.setUnitSystem('imperial'))

it('keeps the exact values of what is not touched, in any unit', () => {
  const exact = { latitude: 47.12345678, longitude: 8.5, altitude: 123, speed: 7.3 }
  const waypoint = createWaypoint(exact)
  units.setUnitSystem('metric')
  const form = showForm(waypoint, units)
  // Before rounding, the altitude is 123 * 0.3048 = 37.49 and the speed 7.3 * 1.852 = 13.52.
  expect(form).toMatchObject({ latitude: 47.123457, altitude: 37, speed: 13.5 })
  expect(readForm(form, waypoint, units)).toMatchObject(exact)
  // 38 differs from the 37 that was shown, so the altitude alone is converted.
  expect(readForm({ ...form, altitude: 38 }, waypoint, units)).toMatchObject({
    ...exact,
    altitude: 38 / 0.3048,
  })
})

it('never converts a yaw rate, and leaves out what a type does not use', () => {
  const waypoint = createWaypoint({ latitude: 1, speed: 10, duration: 1 })
  units.setUnitSystem('metric')
  const form = showForm(waypoint, units)
  const none = { latitude: 0, longitude: 0, altitude: 0, duration: 0, pattern: 'circle' }
  // The type changes what the speed means, so the shown 18.5 is taken as it stands and the exact
  // 10 is not restored.
  const turned = readForm({ ...form, type: 'yaw_rate' }, waypoint, units)
  expect(turned).toEqual({ ...none, type: 'yaw_rate', speed: 18.5 })

  const turning = createWaypoint(turned)
  // On the way back 18.5 counts as a speed in display units, so it is converted even though nobody
  // touched it.
  const back = readForm({ ...showForm(turning, units), type: 'flyover' }, turning, units)
  expect(back.speed).toBeCloseTo(18.5 / 1.852)
})
