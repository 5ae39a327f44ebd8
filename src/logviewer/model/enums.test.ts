/*
 * Checks that lists of names fit the firmware that wrote the log. A name's index is the number the
 * log uses for it, so the tests compare lengths and positions around the versions where entries
 * were added or moved.
 */
import { expect, test } from 'vitest'
import { accHardwareNames, flightModeNames, magHardwareNames } from './enums'

test.each([
  [3, '4.4.0', 40, { 0: 'ARM', 7: 'GPSRESCUE' }],
  [3, '3.1.6', 36, { 4: 'MAG' }],
  [3, '3.1.7', 37, { 4: 'ANTIGRAVITY' }],
  [3, '3.3.0', 48, { 11: 'ANTIGRAVITY' }],
  [2, '4.4.0', 37, { 4: 'ANTIGRAVITY' }],
  [3, '2025.12.0', 43, { 10: 'GPSRESCUE', 11: 'ANTIGRAVITY' }],
  [3, '2026.6.0', 44, { 10: 'GPSRESCUE', 11: 'AUTOPILOT' }],
])('names the flight modes of type %d, %s', (firmwareType, firmwareVersion, count, names) => {
  const modes = flightModeNames({ firmwareType, firmwareVersion })
  expect(modes).toHaveLength(count)
  // Spreading the array into an object allows a check of single positions without listing all
  // names.
  expect({ ...modes }).toMatchObject(names)
})

test('names the sensors of newer firmware', () => {
  const firmware = { firmwareType: 3, firmwareVersion: '2025.12.0' }
  expect(accHardwareNames(firmware)).toHaveLength(19)
  expect(accHardwareNames(firmware).slice(-3)).toEqual(['LSM6DSV16X', 'IIM42653', 'VIRTUAL'])
  expect(magHardwareNames(firmware).slice(5)).toEqual([
    'QMC5883',
    'LIS2MDL',
    'LIS3MDL',
    'MAG_MPU925X_AK8963',
    'IST8310',
  ])
})
