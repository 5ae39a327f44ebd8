/*
 * Checks waypoints on their way to the board's command line and back, and the limits that the
 * editor sets. Text that isn't a waypoint gives nothing, while a damaged waypoint must throw, so
 * that the two can't be confused. Most rows start from the defaults of a new waypoint, 400 feet
 * and 10 knots, and state only what differs.
 */
import { expect, it } from 'vitest'
import { createWaypoint, findFault, fromCommand, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

const sydney = { latitude: -33.8523, longitude: 151.2108 }

// Each row holds what is given, the fields written after the index, and what reading back changes.
// By default 400 feet are 12192 cm, and 10 knots 514 cm/s. 7.3 knots become 376, which is read as
// 7.309 and rounded to 7.3 again. A yaw rate is written as it is.
it.each<[Partial<Waypoint>, string, Partial<Waypoint>?]>([
  [
    { ...sydney, type: 'hold', duration: 1, pattern: 'figure8' },
    '-33.8523000 151.2108000 12192 514 HOLD 600 FIGURE8',
  ],
  // To the board, a circle is an orbit.
  [
    { ...sydney, type: 'hold', speed: 7.3, duration: 1.5, pattern: 'circle' },
    '-33.8523000 151.2108000 12192 376 HOLD 900 ORBIT',
    { pattern: 'orbit' },
  ],
  [
    { type: 'yaw_rate', speed: 30, altitude: 0, pattern: 'orbit' },
    '0.0000000 0.0000000 0 30 YAW_RATE 0 ORBIT',
  ],
])('writes and reads %o', (given, fields, changed = {}) => {
  const waypoint = { ...createWaypoint(given), order: 3 }
  const command = `waypoint insert 3 ${fields}`
  expect(toCommand(waypoint, 3)).toBe(command)
  expect(fromCommand(`  ${command}\r`, 3)).toEqual({
    ...waypoint,
    ...changed,
    uid: expect.any(String),
  })
})

// The tenths pass through minutes with three decimals: 20 become 0.033, which gives 19.8 and is
// rounded to 20. With two decimals, 0.03 would give 18.
it.each([20, 150, 1000])('keeps a wait of %d tenths of a second as long as it is', (tenths) => {
  const command = `waypoint insert 0 0.0000000 0.0000000 0 0 DELAY ${tenths} ORBIT`
  const waypoint = fromCommand(command, 0)
  expect(waypoint && toCommand(waypoint, 0)).toBe(command)
})

it('takes an unknown type for a simple waypoint, and other lines for none', () => {
  const place = 'waypoint insert 0 1.5 2.5 3048 514'
  expect(fromCommand(`${place} ORBITAL 0 ORBIT`, 0)).toMatchObject({ type: 'flyover' })
  for (const line of ['', 'waypoint list', `# ${place} HOLD 0 ORBIT`])
    expect(fromCommand(line, 0)).toBeUndefined()
})

// The second row has proper numbers, but a longitude beyond 180, which is refused because a flyby
// has a place.
it.each([
  'x 2.5 3048 514',
  '1.5 200 3048 514',
  '1.5 2.5 - 514',
  '1.5 2.5 3048 ?',
  // A number cut in two is another one.
  '4?.1 2.5 3048 514',
  '1.5 2.5 30\u00008 514',
  '1.5 2.5 3048 51x',
])('refuses a garbled waypoint: %s', (fields) => {
  expect(() => fromCommand(`waypoint insert 0 ${fields} FLYBY 0 ORBIT`, 0)).toThrow('no sense')
})

// Nine words instead of ten: all the numbers are sound, and only the missing pattern gives the cut
// away.
it('refuses a waypoint that was cut off, instead of leaving it out', () => {
  expect(() => fromCommand('waypoint insert 0 1.5 2.5 3048 514 HOLD 0', 0)).toThrow('no sense')
})

// A row without a key expects no fault. The limits themselves are allowed, as -90 and 180 show,
// and NaN fails because no comparison with it holds.
it.each<[Partial<Waypoint>, string?]>([
  [{ latitude: 91 }, 'flightPlanInvalidLatitude'],
  [{ longitude: NaN }, 'flightPlanInvalidLongitude'],
  [{ altitude: -1 }, 'flightPlanInvalidAltitude'],
  [{ latitude: -90, longitude: 180, altitude: 0 }],
  // What a type does not use may be anything.
  [{ type: 'delay', duration: 0, altitude: -1 }],
  [{ type: 'delay', duration: -1 }, 'flightPlanInvalidDuration'],
  [{ type: 'yaw_rate', speed: Infinity }, 'flightPlanInvalidYawRate'],
])('finds the fault of %o', (given, fault) => {
  expect(findFault(createWaypoint(given))).toBe(fault)
})
