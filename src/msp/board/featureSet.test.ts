import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { BeeperSet, dshotBeaconNames } from './beeperSet'
import { FeatureSet } from './featureSet'
import { useFlightControllerStore } from './flightController'

const sendChangeEvents = vi.hoisted(() => vi.fn())
vi.mock('@/shell/analytics', async (original) => ({
  ...(await original<typeof import('@/shell/analytics')>()),
  getAnalytics: () => ({ sendChangeEvents }),
}))

const crsf = ['USE_SERIALRX_CRSF', 'USE_GPS']
const left = (apiVersion: string, buildOptions: string[]) =>
  new FeatureSet({ apiVersion, buildOptions }).getFeatures().map(({ name }) => name)

test('a board has the features that it was built with, sorted by name', () => {
  expect(left('1.46.0', crsf)).toEqual([
    '3D',
    'AIRMODE',
    'ANTI_GRAVITY',
    'ESC_SENSOR',
    'GPS',
    'INFLIGHT_ACC_CAL',
    'MOTOR_STOP',
    'RSSI_ADC',
    'RX_MSP',
    'RX_PARALLEL_PWM',
    'RX_SERIAL',
    'RX_SPI',
    'SOFTSERIAL',
    'TELEMETRY',
    'TRANSPONDER',
  ])
  expect(left('1.47.0', crsf)).not.toContain('SOFTSERIAL')
  expect(left('1.45.0', crsf)).not.toContain('TELEMETRY')
  expect(left('1.46.0', ['USE_FRSKYOSD'])).toContain('OSD')
  expect(left('1.44.0', crsf)).toHaveLength(22)
  expect(left('1.47.0', [])).toHaveLength(22)
})

test('switching a feature off and on again gives the same mask, whatever its highest bit', () => {
  const board = useFlightControllerStore(setActivePinia(createPinia()))
  board.features.features = new FeatureSet({ apiVersion: '1.46.0', buildOptions: crsf })
  const { features } = board.features
  const mask = 0x80000280 // 31, SONAR, GPS
  features.setMask(mask)

  expect([features.isEnabled('GPS'), features.isEnabled('SONAR')]).toEqual([true, false])
  features.disable('SONAR')
  features.updateData({ name: 'GPS', checked: false })
  expect(features.peekMask()).toBe(0x80000200)
  features.enable('GPS')
  expect(features.peekMask()).toBe(mask)
})

test('what the pilot switched is reported when it is saved, once', () => {
  const edited = new FeatureSet({ apiVersion: '1.46.0', buildOptions: [] })
  edited.enable('OSD')
  edited.updateData({ name: 'GPS', checked: true })
  edited.updateData({ name: 'GPS', checked: false })
  // What is edited during a save is not a part of it.
  const saved = edited.copy()
  edited.updateData({ name: '3D', checked: true })
  expect([saved.getMask(), saved.getMask()]).toEqual([0x40000, 0x40000])
  expect(sendChangeEvents.mock.calls).toEqual([['FlightController', { FeatureGPS: 'Off' }]])
})

test('a beeper is off when its bit is set', () => {
  const beacon = new BeeperSet(dshotBeaconNames)
  expect(beacon.items.map(({ bit }) => bit)).toEqual([1, 9])

  beacon.setDisabledMask(0x80000002)
  expect([beacon.isEnabled('RX_LOST'), beacon.isEnabled('RX_SET')]).toEqual([false, true])
  beacon.setEnabled('ARMING', false)
  beacon.setEnabled('RX_SET', false)
  expect(beacon.getDisabledMask()).toBe(0x80000202)
  expect(beacon.isEnabled('ARMING')).toBe(false)
})
