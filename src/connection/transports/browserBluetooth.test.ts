/*
 * Runs BrowserBluetooth against a scripted Bluetooth module instead of a real one. The fakes copy
 * the parts of Web Bluetooth that the transport touches: a GATT server with services,
 * characteristics that record writes and notify, and the event for a dropped connection. Before
 * each test, a fresh module is chosen through the stubbed `navigator`, and the transport's events
 * are collected in order in `events`. Tests then replace single functions of the fakes to fail, or
 * to hold back an answer until a chosen moment.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { useLogStore } from '@/shell/log/store'
import { bluetoothDevices } from '../deviceTables'
import { BrowserBluetooth } from './browserBluetooth'

const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`

class ScriptedCharacteristic extends EventTarget {
  properties = { notify: true }
  notifying = false
  written: number[][] = []
  value?: DataView
  writing = Promise.resolve()

  constructor(readonly uuid: string) {
    super()
  }
  async startNotifications() {
    this.notifying = true
  }
  async stopNotifications() {
    this.notifying = false
  }
  async writeValue(bytes: Uint8Array) {
    this.written.push([...bytes])
    await this.writing
  }
  /** As browsers do, in the middle of a larger buffer that is used again. */
  notify(...bytes: number[]) {
    // For 36 and 77 the buffer is 9, 36, 77, 9, and the view covers two bytes from offset 1. A
    // receiver that ignores the offset would deliver the nines; one that keeps the view without
    // copying would end up with zeros, since the buffer is cleared right after the event.
    const buffer = Uint8Array.of(9, ...bytes, 9)
    this.value = new DataView(buffer.buffer, 1, bytes.length)
    this.dispatchEvent(new Event('characteristicvaluechanged'))
    buffer.fill(0)
  }
}

class ScriptedModule extends EventTarget {
  id = 'module'
  name = 'BT-11'
  services: Record<string, ScriptedCharacteristic[]> = {}
  gatt = {
    connected: false,
    device: this,
    connect: async () => {
      this.gatt.connected = true
    },
    // The event is dispatched inside this call, so the transport's handler has already taken the
    // module off its list when `disconnect` returns. It also fires when nothing was connected.
    disconnect: () => {
      this.gatt.connected = false
      this.dispatchEvent(new Event('gattserverdisconnected'))
    },
    getPrimaryServices: async () =>
      Object.entries(this.services).map(([uuid, characteristics]) => ({
        uuid,
        getCharacteristics: async () => characteristics,
      })),
  }
}

const requestDevice = vi.fn()
let module: ScriptedModule
let write: ScriptedCharacteristic
let read: ScriptedCharacteristic
let link: BrowserBluetooth
let events: unknown[]

beforeEach(async () => {
  module = new ScriptedModule()
  write = new ScriptedCharacteristic(uuid('ffe1'))
  read = new ScriptedCharacteristic(uuid('ffe2'))
  // The service that the device table does not know comes first, so setup has to look past it to
  // find the serial one.
  module.services = { [uuid('180a')]: [], [uuid('ffe0')]: [write, read] }
  // Set anew for each test, because one of them makes the shared chooser mock return another
  // module.
  requestDevice.mockResolvedValue(module)
  vi.stubGlobal('navigator', { bluetooth: { requestDevice } })
  link = new BrowserBluetooth()
  events = []
  for (const event of ['connect', 'disconnect', 'receive', 'removedDevice'] as const) {
    // The detail of `removedDevice` is left out to keep the comparisons short; the order of events
    // is what counts.
    link.on(event, (detail) => events.push(event === 'removedDevice' ? event : [event, detail]))
  }
  // Puts the module on the transport's list. Without this, opening `bluetooth_module` would find
  // no device.
  await link.requestPermissionDevice()
})

const open = () => link.connect('bluetooth_module', { baudRate: 115200 })

it('finds out how the module takes and gives bytes', async () => {
  await open()
  read.notify(36, 77)
  expect(await link.send(Uint8Array.of(1, 2))).toEqual({ bytesSent: 2 })
  expect(write.written).toEqual([[1, 2]])
  expect(await link.disconnect()).toBe(true)
  // Comes after the close, so it must leave no trace in `events`: the listener has to be gone by
  // then.
  read.notify(1)
  expect(events).toEqual([
    ['connect', true],
    ['receive', Uint8Array.of(36, 77)],
    'removedDevice',
    ['disconnect', true],
  ])
  expect(read.notifying).toBe(false)
  // A disconnected module leaves the list and has to be chosen again.
  expect(await link.getDevices()).toEqual([])
})

it('uses one characteristic for both ways where a module has no other', async () => {
  // The module now lacks the characteristic that the profile names for reading, so setup falls
  // back to the one for writing, which can notify.
  module.services = { [uuid('ffe0')]: [write] }
  await open()
  write.notify(5)
  expect(events).toEqual([
    ['connect', true],
    ['receive', Uint8Array.of(5)],
  ])
})

// Each row makes setup stop at a different check: no matching profile, no characteristic for
// writing, or one for reading that cannot notify.
it.each<[string, (module: ScriptedModule) => void]>([
  ['an unknown service', (module) => (module.services = { [uuid('180a')]: [] })],
  ['no characteristic to write to', (module) => (module.services[uuid('ffe0')] = [read])],
  ['a characteristic that cannot notify', () => (read.properties.notify = false)],
])('does not open a module with %s, which can be tried again', async (_, spoil) => {
  expectErrors(/Error connecting/)
  spoil(module)
  await open()
  expect(events).toEqual([['connect', false]])
  // Failed setup does not disconnect the GATT server, so no drop event removes the module from the
  // list.
  expect(await link.getDevices()).toHaveLength(1)
})

it('says why a module cannot be opened that drops the link meanwhile', async () => {
  expectErrors(/Error connecting: .* disconnected/)
  // A fresh store, so that the log entry read at the end belongs to this test.
  setActivePinia(createPinia())
  module.gatt.getPrimaryServices = async () => {
    module.gatt.disconnect()
    throw new Error('GATT Server is disconnected.')
  }
  await open()
  // The drop arrives while the link is not yet open, so its handler just removes the module. The
  // failure itself is reported by the open, once.
  expect(events).toEqual(['removedDevice', ['connect', false]])
  expect(useLogStore().entries.at(-1)?.message).toBe('bluetoothConnectionError')
})

it('lets go of a module whose open was canceled', async () => {
  // Deliberately not awaited: the disconnect has to meet an open that is still under way.
  const opening = open()
  expect(await link.disconnect()).toBe(true)
  await opening
  expect(module.gatt.connected).toBe(false)
  expect(events).toContainEqual(['connect', false])
  expect(events).not.toContainEqual(['connect', true])
})

it('keeps its link when an attempt from before the module had power succeeds, too', async () => {
  // Holds one resolver for each call of `gatt.connect`, so the test decides which attempt finishes
  // first: index 0 is the abandoned one, index 1 its successor.
  const waiting: (() => void)[] = []
  module.gatt.connect = async () => {
    await new Promise<void>((resolve) => waiting.push(resolve))
    module.gatt.connected = true
  }
  const { disconnect } = module.gatt
  // Stays silent while nothing is connected. The fake's own version would report a drop when the
  // first attempt is canceled, which would take the module off the list and make the second open
  // fail.
  module.gatt.disconnect = () => module.gatt.connected && disconnect()
  const attempts = [open()]
  await vi.waitFor(() => expect(waiting).toHaveLength(1))
  await link.disconnect()
  attempts.push(open())
  await vi.waitFor(() => expect(waiting).toHaveLength(2))
  // The later one is through before the first goes on.
  waiting[1]?.()
  await attempts[1]
  waiting[0]?.()
  await attempts[0]
  read.notify(5)
  expect(events).toEqual([
    ['connect', true],
    ['receive', Uint8Array.of(5)],
  ])
  // The abandoned attempt ends late on the same module. It must neither report a second connect,
  // nor deliver the 5 twice, nor shut down what the later attempt set up.
  expect([module.gatt.connected, read.notifying]).toEqual([true, true])
})

it('lets go of a module that answers once another one is open', async () => {
  expectErrors(/Error connecting: .* Another module/)
  let answer: (() => void) | undefined
  module.gatt.connect = async () => {
    await new Promise<void>((resolve) => (answer = resolve))
    module.gatt.connected = true
  }
  const late = open()
  // The resolver exists once the open has reached `gatt.connect`; canceling earlier would test a
  // different case.
  await vi.waitFor(() => expect(answer).toBeDefined())
  await link.disconnect()
  const other = new ScriptedModule()
  other.id = 'other'
  const own = new ScriptedCharacteristic(uuid('ffe1'))
  other.services = { [uuid('ffe0')]: [own] }
  requestDevice.mockResolvedValue(other)
  await link.requestPermissionDevice()
  await link.connect('bluetooth_other', { baudRate: 115200 })
  answer?.()
  await late
  // What matters from here on is the traffic after the late answer, not how the links came about.
  events.length = 0
  await link.send(Uint8Array.of(1))
  read.notify(5)
  // The byte sent goes to the second module alone, and a notification from the first one is no
  // longer heard.
  expect([own.written, write.written, events]).toEqual([[[1]], [], []])
  expect([module.gatt.connected, other.gatt.connected]).toEqual([false, true])
})

it('hands over again a link that was kept through a reboot, with each byte once', async () => {
  await open()
  // The link is still up. It has to be announced again, but a listener attached twice would show
  // the 7 twice.
  await open()
  read.notify(7)
  expect(events).toEqual([
    ['connect', true],
    ['connect', true],
    ['receive', Uint8Array.of(7)],
  ])
})

it('closes when the module drops the link', async () => {
  await open()
  module.gatt.disconnect()
  // The drop handler starts the close without waiting for it, so the event comes a little later.
  await vi.waitFor(() => expect(events).toContainEqual(['disconnect', true]))
  expect(link.connected).toBe(false)
})

it('waives the checksum that this module is known to spoil, and no other', async () => {
  // No module is open yet, so there is no device description to grant an exception. Once open,
  // 0xff with 37 passes, while 0xfe with 37 and 0xff with 0xff do not.
  expect(link.shouldBypassCrc(0xff, 37)).toBe(false)
  await open()
  expect(link.shouldBypassCrc(0xff, 37)).toBe(true)
  expect(link.shouldBypassCrc(0xfe, 37)).toBe(false)
  expect(link.shouldBypassCrc(0xff, 0xff)).toBe(false)
})

it('asks for no service that the browser would refuse', async () => {
  // The table is shared with the other tests. The entry is taken out again before the assertion,
  // so a failure cannot leave it behind, and the expected list is the table without it.
  bluetoothDevices.push({
    name: 'X',
    serviceUuid: 'FFE0?',
    writeCharacteristic: '',
    readCharacteristic: '',
  })
  await link.requestPermissionDevice()
  bluetoothDevices.pop()
  const { optionalServices } = requestDevice.mock.lastCall?.[0] ?? {}
  expect(optionalServices).toEqual(bluetoothDevices.map(({ serviceUuid }) => serviceUuid))
})
