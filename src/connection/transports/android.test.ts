/*
 * Runs the three Android transports against a scripted plugin in place of the native one. A test
 * sets the plugin's answers, drives a transport, and plays the device's part with `tell`. It then
 * compares what the plugin was asked, in `calls`, with what the link announced, in `events`. Both
 * start empty before each test. The plugin has to be stubbed before a transport is made.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { follow } from '../../../test/linkEvents'
import { AndroidBle } from './androidBle'
import { AndroidSerial } from './androidSerial'
import { AndroidTcp } from './androidTcp'

/** Any plugin of the Android shell: answers from a table, and notes what it was asked. */
class ScriptedPlugin {
  answers: Record<string, unknown> = {}
  calls: unknown[] = []
  readonly listeners = new Map<string, (detail: unknown) => void>()
  addListener = async (event: string, handler: (detail: unknown) => void) => {
    // Keeps one handler per event: a second one takes the place of the first. After `remove`,
    // `tell` finds nobody and does nothing.
    this.listeners.set(event, handler)
    return { remove: async () => this.listeners.delete(event) }
  }
  tell = (event: string, detail?: unknown) => this.listeners.get(event)?.(detail)
}

const operations = ['getDevices', 'requestPermission', 'connect', 'disconnect', 'write', 'send']
let plugin: ScriptedPlugin
let events: unknown[]

beforeEach(() => {
  plugin = new ScriptedPlugin()
  const offered = Object.fromEntries(
    operations.map((name) => [
      name,
      async (values?: unknown) => {
        // A call without an argument is noted as its bare name, one with an argument as a pair.
        plugin.calls.push(values === undefined ? name : [name, values])
        // The answer is looked up at the time of the call, so a test may change it while a link is
        // open. Operations without one succeed.
        return plugin.answers[name] ?? { success: true }
      },
    ]),
  )
  // Can be taken off the plugin because it is an arrow function and keeps its `this`.
  const { addListener } = plugin
  vi.stubGlobal('dravolinexNative', {
    platform: 'android',
    plugin: () => ({ ...offered, addListener }),
  })
  events = []
})

const options = { baudRate: 9600 }
const board = { deviceId: 7, vendorId: 1155, productId: 22336 }

it('carries bytes to a serial device as hexadecimal text', async () => {
  expectErrors(/Hex string has odd length/)
  plugin.answers = { getDevices: { devices: [board] }, write: { bytesSent: 2 } }
  const link = follow(new AndroidSerial(), events)
  expect(await link.getDevices()).toMatchObject([
    { path: 'android-7', displayName: 'Dravolinex VID:1155 PID:22336' },
  ])
  // Forgets the calls made so far, so that the comparison below begins with the connect.
  plugin.calls = []
  await link.connect('android-7', options)
  expect(await link.send(Uint8Array.of(0x24, 0x4d))).toEqual({ bytesSent: 2 })
  // Three hexadecimal digits are no whole number of bytes. The piece is logged and dropped, and
  // the link goes on with the next one.
  plugin.tell('dataReceived', { data: 'abc' })
  plugin.tell('dataReceived', { data: '24fF' })
  expect(await link.disconnect()).toBe(true)
  expect(plugin.calls).toEqual([
    ['connect', { deviceId: 7, baudRate: 9600 }],
    ['write', { data: '244d' }],
    'disconnect',
  ])
  expect(events).toEqual([
    ['connect', { usbVendorId: 1155, usbProductId: 22336 }],
    [0x24, 0xff],
    ['disconnect', true],
  ])
})

it('follows serial devices, and closes the link of one that goes', async () => {
  // The list starts empty, so the device first becomes known through the permission.
  plugin.answers = {
    getDevices: { devices: [] },
    requestPermission: { devices: [{ ...board, product: 'Owl' }] },
  }
  const link = follow(new AndroidSerial(), events)
  await link.getDevices()
  const device = await link.requestPermissionDevice()
  expect(device?.displayName).toBe('Dravolinex Owl')
  plugin.tell('deviceAttached', board)
  // Neither the attach nor a second permission replaces the listed record or announces it again.
  expect(await link.requestPermissionDevice()).toBe(device)
  await link.connect('android-7', options)
  // The link closes before the device leaves the list, so listeners hear `disconnect` ahead of
  // `removedDevice`.
  plugin.tell('deviceDetached', { deviceId: 7 })
  expect(events.map((event) => (event as unknown[])[0])).toEqual([
    'addedDevice',
    'connect',
    'disconnect',
    'removedDevice',
  ])
})

it('scans before it opens a Bluetooth module, and carries bytes as Base64 text', async () => {
  const module = {
    address: 'AA:BB',
    serviceUuid: '0000ffe0-0000-1000-8000-00805f9b34fb',
    writeCharacteristic: 'w',
    notifyCharacteristic: 'n',
  }
  plugin.answers = { getDevices: { devices: [{ ...module, rssi: -50 }] }, send: {} }
  const link = follow(new AndroidBle(), events)
  // Nothing was listed before. The path holds only the address, and the connect needs the service
  // and characteristics too, which the scan supplies.
  await link.connect('bluetooth-AA:BB', options)
  expect(plugin.calls.at(-1)).toEqual(['connect', module])
  expect(link.shouldBypassCrc(0xff, 1)).toBe(true)
  // The plugin's answer is empty here, so the count is that of the bytes handed over.
  expect(await link.send(Uint8Array.of(0x24, 0x4d))).toEqual({ bytesSent: 2 })
  expect(plugin.calls.at(-1)).toEqual(['send', { data: 'JE0=' }])
  plugin.tell('dataReceived', { data: 'JE0=' })
  plugin.tell('disconnected')
  expect(events).toEqual([
    ['connect', true],
    [0x24, 0x4d],
    ['disconnect', true],
  ])
})

it('opens every network address as plain TCP, and tells of a close that failed', async () => {
  expectErrors(/Error disconnecting/)
  const link = follow(new AndroidTcp(), events)
  // The scheme and the brackets are gone from what the plugin gets, while the `connect` event
  // keeps the brackets to set the address apart from the port.
  await link.connect('ws://[::1]:5762', options)
  expect(plugin.calls).toEqual([['connect', { ip: '::1', port: 5762 }]])
  expect(await link.send(Uint8Array.of(0x24, 0x4d))).toEqual({ bytesSent: 2 })
  // The peer's close makes the transport call the plugin's `disconnect`. Its failure turns the
  // event's detail to false.
  plugin.answers.disconnect = { success: false }
  plugin.tell('connectionClosed')
  await vi.waitFor(() => expect(events).toHaveLength(2))
  expect(events).toEqual([
    ['connect', '[::1]:5762'],
    ['disconnect', false],
  ])
})

it('fails to open without the plugin, with its listeners or with the peer', async () => {
  expectErrors(/Error connecting/, /Listening to DravolinexTcp failed/)
  plugin.answers.connect = { success: false, error: 'refused' }
  await follow(new AndroidTcp(), events).connect('tcp://a', options)
  // The stub of `beforeEach` holds the earlier `addListener`, so the changed plugin has to be
  // offered anew.
  plugin.addListener = async () => Promise.reject(new Error('no events'))
  vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => plugin })
  await follow(new AndroidTcp(), events).connect('tcp://a', options)
  vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => undefined })
  await follow(new AndroidTcp(), events).connect('tcp://a', options)
  // Each failure ends in a `connect` event with false, and none of the three calls rejects.
  expect(events).toEqual([
    ['connect', false],
    ['connect', false],
    ['connect', false],
  ])
})
