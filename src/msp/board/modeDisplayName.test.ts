/*
 * Checks that a camera mode gets the application's own text only when some port has the camera
 * function; otherwise the board's name stays.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { i18n } from '@/shell/i18n'
import { useFlightControllerStore } from './flightController'
import { getModeDisplayName } from './modeDisplayName'
import type { SerialPortFunction } from './serialPorts'

i18n.addResources({ modeCameraPower: 'Camera power' })

test.each<[id: number, functions: SerialPortFunction[], shown: string]>([
  [33, ['MSP', 'RUNCAM_DEVICE_CONTROL'], 'Camera power'],
  [33, ['MSP'], 'FROM BOARD'],
  [1, ['RUNCAM_DEVICE_CONTROL'], 'FROM BOARD'],
])('mode %i, with a port for %s, is called %s', (id, functions, shown) => {
  // Each row starts with a new store, so it never sees the ports of the row before.
  setActivePinia(createPinia())
  const unused = { msp_baudrate: null, gps_baudrate: null, telemetry_baudrate: null }
  // The tested port comes second, so looking at the first port alone would fail.
  useFlightControllerStore().serialConfig.ports = [
    { identifier: 0, functions: [], ...unused, blackbox_baudrate: null },
    { identifier: 1, functions, ...unused, blackbox_baudrate: null },
  ]
  expect(getModeDisplayName(id, 'FROM BOARD')).toBe(shown)
})
