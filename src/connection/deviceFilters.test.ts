// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { getConfig, setConfig } from '@/shell/settings'
import { applyDeviceFilters, refreshDeviceFilters, sanitizeDeviceFilters } from './deviceFilters'
import { bluetoothDevices, serialDevices, usbDfuFilters, vendorIdNames } from './deviceTables'

const builtIn = structuredClone({
  bluetoothDevices,
  serialDevices,
  usbDevices: usbDfuFilters,
  vendorIdNames,
})

beforeEach(() => {
  localStorage.clear()
  applyDeviceFilters(builtIn)
})

const board = { vendorId: 1, productId: 2 }
const module = { name: 'M', serviceUuid: 's', writeCharacteristic: 'w', readCharacteristic: 'r' }

it.each([
  [[1, 2], {}],
  [null, {}],
  [{ serialDevices: [] }, { serialDevices: [] }],
  [{ serialDevices: [{ vendorId: '1', productId: 2 }, board] }, { serialDevices: [board] }],
  [{ serialDevices: [{ vendorId: 1 }, null] }, {}],
  [{ usbDevices: [board] }, {}],
  [{ usbDevices: { filters: [board], more: 1 } }, { usbDevices: { filters: [board] } }],
  [
    { bluetoothDevices: [{ ...module, susceptibleToCrcCorruption: 1 }, module, { name: 'M' }] },
    { bluetoothDevices: [module] },
  ],
  [
    JSON.parse('{"vendorIdNames":{"__proto__":"x","7":"Seven","8":8}}'),
    { vendorIdNames: { 7: 'Seven' } },
  ],
  [JSON.parse('{"vendorIdNames":{"__proto__":"x"}}'), {}],
  [{ vendorIdNames: ['Seven'], other: 1 }, {}],
])('takes what is good of %j', (document, good) => {
  expect(sanitizeDeviceFilters(document)).toEqual(good)
})

it('replaces what the service or the stored copy names, and keeps the rest', async () => {
  const adapters = serialDevices
  setConfig({ 'device-filters': { serialDevices: [board], vendorIdNames: { 1: 'Old' } } })
  await refreshDeviceFilters({ loadDeviceFilters: async () => ({ vendorIdNames: { 2: 'New' } }) })
  expect(adapters).toEqual([board])
  expect(vendorIdNames).toEqual({ 2: 'New' })
  expect(usbDfuFilters).toEqual(builtIn.usbDevices)
  expect(getConfig('device-filters')['device-filters']).toEqual({
    serialDevices: [board],
    vendorIdNames: { 2: 'New' },
  })
})

it('does not wait for the service to use the stored copy, and keeps it when nothing comes', async () => {
  const stored = { serialDevices: [board] }
  setConfig({ 'device-filters': stored })
  void refreshDeviceFilters({ loadDeviceFilters: () => new Promise(() => {}) })
  expect(serialDevices).toEqual([board])
  await refreshDeviceFilters({ loadDeviceFilters: async () => undefined })
  await refreshDeviceFilters()
  expect(getConfig('device-filters')['device-filters']).toEqual(stored)
})
