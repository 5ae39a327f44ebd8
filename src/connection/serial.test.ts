// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import './serial' // so that each fresh copy below loads quickly
import type { Transport } from './transport'

// `serial.ts` picks its transports while it loads. Each test needs a fresh module, and no shell
// left over from the test before.
beforeEach(() => {
  vi.unstubAllGlobals()
  vi.resetModules()
})

const shell = { invoke: async () => [], listen: async () => () => {}, channel: () => 1 }
const platforms: Record<string, () => void> = {
  browser: () => {},
  desktop: () => vi.stubGlobal('dravolinexDesktop', shell),
  android: () => {
    // The shell is there but has no plugins, which the Android transports report as errors. They
    // have to be expected here.
    vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => undefined })
    expectErrors(/Native \w+ plugin is not available/)
  },
}

/** The facade as it is made when the application loads on a platform. */
async function load(platform = 'browser') {
  // Has to come before the import, because the facade asks for the platform only while it is being
  // made.
  platforms[platform]?.()
  return (await import('./serial')).serial
}

// A WebSocket address goes to `websocket` where the platform has that entry, which is on the
// desktop, and to `tcp` elsewhere: a `Websocket` in the browser, plain TCP on Android. A path that
// matches no other rule, such as `COM3`, is taken for a serial port.
it.each([
  ['browser', 'ws://a', 'Websocket'],
  ['desktop', 'ws://a', 'Websocket'],
  ['android', 'ws://a', 'AndroidTcp'],
  ['browser', 'manual', 'Websocket'],
  ['desktop', 'tcp://a', 'DesktopTcp'],
  ['desktop', 'bluetooth_1', 'BrowserBluetooth'],
  ['android', 'bluetooth-1', 'AndroidBle'],
  ['desktop', 'COM3', 'DesktopSerial'],
  ['android', 'android-1', 'AndroidSerial'],
  ['browser', 'serial_0', 'BrowserSerial'],
  ['android', 'virtual', 'VirtualSerial'],
])('on %s, opens %s by %s', async (platform, path, transport) => {
  const serial = await load(platform)
  // Compared by name, since the reset modules make new classes on each load and an `instanceof`
  // with an imported one would fail.
  expect(serial.selectProtocol(path)?.constructor.name).toBe(transport)
  expect(serial.canOpen(' tcp://192.168.4.1:5761 ')).toBe(platform !== 'browser')
  expect(serial.canOpen(path)).toBe(path !== 'tcp://a' || platform !== 'browser')
  expect(serial.canOpen(undefined)).toBe(true)
})

it('passes on what the active link says, and the devices of all', async () => {
  const serial = await load()
  const events: unknown[] = []
  for (const event of ['connect', 'disconnect', 'receive', 'addedDevice'] as const) {
    serial.on(event, (detail) => events.push(detail))
  }
  // Selecting a transport does not make it the active one, so this one stays in the background
  // while `virtual` is open.
  const other = serial.selectProtocol('serial_0') as Transport
  const opened = vi.fn()
  await serial.connect('virtual', undefined, opened)
  expect(opened).toHaveBeenCalledWith(true)
  expect(serial).toMatchObject({ connected: true, connectionId: 'virtual' })

  other.dispatch('receive', Uint8Array.of(1))
  // Must not get through, or the end of another link would look like the end of the open one. Only
  // news of devices passes from every transport.
  other.dispatch('disconnect', true)
  other.dispatch('addedDevice', { path: 'serial_0' })
  serial._protocol?.dispatch('receive', Uint8Array.of(2))
  await serial.disconnect()
  // A detail that is a record gains `protocolType`; the plain `true` of the disconnect is passed
  // on as it is.
  expect(events).toEqual([
    { connectionId: 'virtual', protocolType: 'virtual' },
    { path: 'serial_0', protocolType: 'serial' },
    { data: Uint8Array.of(2), protocolType: 'virtual' },
    true,
  ])
})

it('never throws', async () => {
  expectErrors(/Error: broken/)
  const serial = await load()
  // Nothing has been connected yet, so there is no active transport and the neutral results come
  // back.
  expect(await serial.send(Uint8Array.of(1))).toEqual({ bytesSent: 0 })
  expect(await serial.disconnect()).toBe(false)
  expect(await serial.getDevices('usb')).toEqual([])
  // The kind is put in lower case before it is looked up; an unknown one, as above, gives an empty
  // list.
  expect(await serial.getDevices('Virtual')).toEqual([{ path: 'virtual' }])

  const broken = serial.selectProtocol('serial_0') as Transport
  // Throws at once instead of rejecting. `attempt` catches both, since it calls the job inside its
  // `try`.
  const fail = () => {
    throw new Error('broken')
  }
  Object.assign(broken, { connect: fail, disconnect: fail, send: fail, getDevices: fail })
  const callback = vi.fn()
  expect(await serial.connect('serial_0', undefined, callback)).toBe(false)
  // The failed connect has still made the broken transport the active one, so this send and the
  // disconnect reach it.
  expect(await serial.send(Uint8Array.of(1), callback)).toEqual({ bytesSent: 0 })
  expect(await serial.disconnect(callback)).toBe(false)
  expect(await serial.getDevices('serial')).toEqual([])
  // Callbacks run after a failure as well, with the same neutral value that the promise gives.
  expect(callback.mock.calls).toEqual([[false], [{ bytesSent: 0 }], [false]])
})
