// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import { getConnectionLifecycle } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { vm } from '@/shell/vm'
import type { DeviceRecord } from './transport'

vi.hoisted(() => {
  const serialPorts = Object.assign(new EventTarget(), { getPorts: async () => [] })
  Object.assign(navigator, { serial: serialPorts })
})
const { DeviceHandler } = await import('./deviceHandler')
const { serial } = await import('./serial')

const lifecycle = getConnectionLifecycle()
const device = (path: string, displayName: string, ids = {}): DeviceRecord => ({
  path,
  displayName,
  ...ids,
})
const stm = device('serial_10', 'Dravolinex STM Electronics', { vendorId: 1155, productId: 22336 })
const stmBack = { ...stm, path: 'serial_11' }
const at32 = device('serial_2', 'Dravolinex AT32', { vendorId: 11836, productId: 22336 })
const espressif = device('serial_3', 'Dravolinex Espressif')
const bootloader = device('usb_1', 'Dravolinex STM32 BOOTLOADER')
const module1 = device('bluetooth-1', 'SpeedyBee V1', { vendorId: 0, productId: 0 })
const module2 = device('bluetooth-2', 'SpeedyBee V2', { vendorId: 0, productId: 0 })
const bridge = device('tcp://10.0.0.5:5761', 'STM bridge')

type Kind = 'serial' | 'bluetooth' | 'usb' | 'tcp'
let present: Record<Kind, DeviceRecord[]>
let announced: string[]
const announce = (path: string) => announced.push(path)

beforeEach(() => {
  setActivePinia(createPinia())
  lifecycle.shutdown()
  present = { serial: [], bluetooth: [], usb: [], tcp: [] }
  vi.spyOn(serial, 'getDevices').mockImplementation(async (kind) => present[kind as Kind])
  vi.spyOn(DeviceHandler.dfuProtocol, 'getDevices').mockImplementation(async () => present.usb)
  const offered = { showBluetoothOption: true, showUsbOption: true, showTcpOption: true }
  Object.assign(DeviceHandler, offered, { showVirtualMode: false, showManualMode: false })
  DeviceHandler.devicePicker.selectedDevice = 'noselection'
  vm.expertMode = false
  announced = []
  eventBus.$on('device-handler:auto-select-serial-device', announce)
})
afterEach(() => {
  eventBus.$off('device-handler:auto-select-serial-device')
  vi.restoreAllMocks()
})

const selected = () => DeviceHandler.devicePicker.selectedDevice
const openLink = () => vi.spyOn(serial, 'connected', 'get').mockReturnValue(true)

function attach(kind: Kind, added: DeviceRecord) {
  present[kind] = [...present[kind], added]
  return DeviceHandler.handleDeviceAdded(added, kind)
}
function detach(kind: Kind, removed: DeviceRecord) {
  present[kind] = present[kind].filter((one) => one !== removed)
  return DeviceHandler.handleDeviceRemoved(removed, kind)
}

type Option = 'expertMode' | 'showVirtualMode' | 'showManualMode'
const expert = { expertMode: true }
it.each<[string, Partial<typeof present>, Partial<Record<Option, boolean>>, string]>([
  ['nothing', {}, {}, 'noselection'],
  ['no likely flight controller', { serial: [espressif], tcp: [bridge] }, {}, 'noselection'],
  ['the first of two, by number', { serial: [stm, espressif, at32] }, {}, 'serial_2'],
  ['a bootloader first', { serial: [at32], usb: [bootloader] }, {}, 'usb_1'],
  ['virtual mode for experts only', {}, { showVirtualMode: true }, 'noselection'],
  ['virtual mode', {}, { ...expert, showVirtualMode: true, showManualMode: true }, 'virtual'],
  ['an address', { serial: [espressif] }, { ...expert, showManualMode: true }, 'manual'],
])('at the start, chooses: %s', async (_, devices, { expertMode, ...options }, choice) => {
  Object.assign(present, devices)
  Object.assign(DeviceHandler, options)
  vm.expertMode = Boolean(expertMode)
  await DeviceHandler.refreshAllDeviceLists()
  expect(selected()).toBe(choice)
})

it('prefers what has just come, a bridge too, and tells of it', async () => {
  await attach('serial', stm)
  await attach('serial', espressif)
  await attach('tcp', bridge)
  expect(selected()).toBe(bridge.path)
  expect(announced).toEqual([stm, espressif, bridge].map(({ path }) => path))
})

it('selects the last of many that come at once', async () => {
  present.serial = Array.from({ length: 50 }, (_, i) => device(`serial_${i}`, `STM ${i}`))
  await Promise.all(
    present.serial.slice(-20).map((one) => DeviceHandler.handleDeviceAdded(one, 'serial')),
  )
  expect(selected()).toBe('serial_49')
})

it.each([
  ['open', openLink],
  ['being opened', () => lifecycle.attemptStarted('ws://127.0.0.1:6761')],
])('keeps the address whose link is %s', async (_, link) => {
  DeviceHandler.devicePicker.selectedDevice = 'manual'
  link()
  await attach('serial', stm)
  await DeviceHandler.refreshAllDeviceLists()
  expect(selected()).toBe('manual')
  expect(announced).toEqual([])
  expect(DeviceHandler.currentSerialPorts).toEqual([stm])
})

it('lets go of a device that was pulled out of an open link', async () => {
  const removed = vi.fn()
  eventBus.$once('device-handler:device-removed', removed)
  await attach('serial', at32)
  await attach('serial', stm)
  openLink()
  await detach('serial', stm)
  expect(selected()).toBe(at32.path)
  expect(removed).toHaveBeenCalledWith(stm.path)
})

it('waits for a board that restarts, and knows it under its new path', async () => {
  await attach('serial', { ...stm, path: 'serial_9' })
  await attach('serial', stm)
  lifecycle.requestReboot(10_000, DeviceHandler.describeDevice(stm.path))
  await detach('serial', stm)
  await attach('serial', at32)
  expect(selected()).toBe(stm.path)

  present.serial.push(stmBack)
  await attach('serial', espressif)
  expect(selected()).toBe(stmBack.path)
})

it('waits no more when the pilot grants another device', async () => {
  await attach('serial', stm)
  lifecycle.requestReboot(10_000, DeviceHandler.describeDevice(stm.path))
  vi.spyOn(serial, 'requestPermissionDevice').mockResolvedValue(at32)
  present.serial = [stm, at32]
  await DeviceHandler.requestDevicePermission('serial')
  expect(selected()).toBe(at32.path)
})

it('waits for the board behind an address, whatever is plugged in meanwhile', async () => {
  DeviceHandler.devicePicker.selectedDevice = 'manual'
  lifecycle.requestReboot(20_000, DeviceHandler.describeDevice('manual'))
  await attach('serial', stm)
  expect(selected()).toBe('manual')
  lifecycle.concludeReboot()
  DeviceHandler.selectActivePort()
  expect(selected()).toBe(stm.path)
})

it('takes no Bluetooth module for another one with the same ids', async () => {
  await attach('bluetooth', module1)
  const description = DeviceHandler.describeDevice(module1.path)
  expect(DeviceHandler.findDescribedDevice(description)).toBe(module1)
  await detach('bluetooth', module1)
  await attach('bluetooth', module2)
  await attach('serial', { ...espressif, vendorId: 0, productId: 0 })
  expect(DeviceHandler.findDescribedDevice(description)).toBeUndefined()
})

it("hands out the platform's own ports, which refuse to work through a proxy", async () => {
  const port = { open: async () => {} }
  await attach('serial', { ...stm, port })
  expect(DeviceHandler.findDevice(stm.path)?.port).toBe(port)
})

it('asks for a device within the click, then selects it', async () => {
  const ask = vi.spyOn(serial, 'requestPermissionDevice').mockResolvedValue(espressif)
  present.serial = [at32, espressif]
  const granted = DeviceHandler.requestDevicePermission('serial')
  expect(ask).toHaveBeenCalledWith(false, 'serial')
  await granted
  expect(selected()).toBe(espressif.path)
})

it('keeps the list that it could not refresh', async () => {
  expectErrors(/Error updating usb devices: .*Busy/)
  await attach('usb', bootloader)
  vi.mocked(DeviceHandler.dfuProtocol.getDevices).mockRejectedValue(new Error('Busy'))
  await DeviceHandler.updateDeviceList('usb')
  expect(DeviceHandler.currentUsbPorts).toEqual([bootloader])
  expect(DeviceHandler.dfuAvailable).toBe(true)
})
