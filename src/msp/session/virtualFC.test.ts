/*
 * Fills a real store through setVirtualConfig and reads the result back: once for each API version
 * in a table, then twice in a row to show that edits made between two calls do not survive.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { useFlightControllerStore } from '../board/flightController'
import { setVirtualConfig } from './virtualFC'

// A new Pinia for each test, so no test starts from a board that an earlier one has filled.
beforeEach(() => setActivePinia(createPinia()))

// The rows stand on both sides of two steps: 1.47 brings four more modes (45 to 49), and 1.48 the
// battery profiles.
it.each([
  { version: '1.44.0', modes: 45, third: 'ANTI GRAVITY', sensors: 63, gyros: 1, profiles: 0 },
  { version: '1.46.0', modes: 45, third: 'ANTI GRAVITY', sensors: 63, gyros: 1, profiles: 0 },
  { version: '1.47.0', modes: 49, third: 'ALT_HOLD', sensors: 127, gyros: 3, profiles: 0 },
  { version: '1.48.0', modes: 49, third: 'ALT_HOLD', sensors: 127, gyros: 3, profiles: 3 },
])('plays firmware of API $version', ({ version, modes, third, sensors, gyros, profiles }) => {
  const board = useFlightControllerStore()
  setVirtualConfig(version)
  expect(board.auxConfig).toHaveLength(modes)
  expect(board.auxConfig[3]).toBe(third)
  expect(board.auxConfigIds).toHaveLength(49)
  expect(board.config).toMatchObject({
    apiVersion: version,
    activeSensors: sensors,
    numberOfBatteryProfiles: profiles,
  })
  expect(board.sensorAlignment.gyro_detection_flags).toBe(gyros)
  expect(board.pidAdvancedConfig.debugModeCount).toBeGreaterThan(70)
  expect(board.features.features?.isEnabled('GPS')).toBe(true)
  // Rows 3 and 4 are the last that the demo writes; row 5 shows that the rest stay as the reset
  // left them.
  expect(board.pids.slice(3, 6)).toEqual([
    [50, 75, 75],
    [40, 0, 0],
    [null, null, null],
  ])
})

it('is as new each time', () => {
  const board = useFlightControllerStore()
  setVirtualConfig('1.48.0')
  board.rc.channels[0] = 2000
  board.motorConfig.motor_kv = 1900
  setVirtualConfig('1.48.0')
  expect(board.rc.channels[0]).toBe(1500)
  expect(board.motorConfig).toMatchObject({ motor_kv: 0, motor_poles: 14 })
})
