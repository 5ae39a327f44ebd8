/*
 * Runs BrowserSerial against a scripted `navigator.serial` with real web streams, so that stream
 * locks and errors behave as in a browser. ScriptedBrowser supplies the permitted ports, the
 * chooser and the plug events, while a test plays the connected board through a port's `board`
 * controller and `written` list. Before each test, one port is listed, which makes it `serial_0`,
 * and the listeners are attached after that. `events` therefore holds just what the test itself
 * brings about.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import type { DeviceRecord } from '../transport'
import { BrowserSerial } from './browserSerial'

/** A port as strict as a real one: it opens once, and closes only when nobody holds its streams. */
class ScriptedPort extends EventTarget {
  readable?: ReadableStream<Uint8Array>
  writable?: WritableStream<Uint8Array>
  board?: ReadableStreamDefaultController<Uint8Array>
  written: number[][] = []
  options?: SerialOptions

  constructor(
    readonly usbVendorId?: number,
    readonly usbProductId?: number,
  ) {
    super()
  }

  getInfo = () => ({ usbVendorId: this.usbVendorId, usbProductId: this.usbProductId })

  async open(options: SerialOptions) {
    if (this.readable) throw new Error('The port is already open.')
    this.options = options
    this.readable = new ReadableStream({ start: (board) => void (this.board = board) })
    this.writable = new WritableStream({ write: (bytes) => void this.written.push([...bytes]) })
  }

  /** A framing error, as when a UART is touched: the stream ends, and there is a new one. */
  disturb() {
    // Erroring ends the stream that is being read. The `start` callback of the new one runs during
    // construction, so `board` already feeds the new stream when this method returns.
    this.board?.error(new DOMException('Framing error', 'FramingError'))
    this.readable = new ReadableStream({ start: (board) => void (this.board = board) })
  }

  async close() {
    // A reader or writer that was not released makes closing fail. Tests that find `readable`
    // undefined afterwards thereby show that both locks were given up.
    if (this.readable?.locked || this.writable?.locked) throw new Error('The port is in use.')
    this.readable = undefined
    this.writable = undefined
  }
}

/** The browser's side: the ports that the page may use, and its chooser. */
class ScriptedBrowser extends EventTarget {
  ports: ScriptedPort[] = []
  getPorts = async () => this.ports
  /**
   * Rejects by default, like a chooser that is closed without a choice. A test that needs a port
   * sets its own answer.
   */
  requestPort = vi.fn(async (): Promise<ScriptedPort> => {
    throw new Error('No port selected by the user.')
  })

  notify(event: 'connect' | 'disconnect', port: ScriptedPort) {
    const notice = new Event(event)
    // Dispatching on the browser object would make that the target, while a real event bubbles up
    // from the port. An own property hides the built-in one, so listeners see the port.
    Object.defineProperty(notice, 'target', { value: port })
    port.dispatchEvent(new Event(event))
    this.dispatchEvent(notice)
  }
}

let browser: ScriptedBrowser
let port: ScriptedPort
let link: BrowserSerial
let events: unknown[]

beforeEach(async () => {
  browser = new ScriptedBrowser()
  port = new ScriptedPort(0x0483, 0x5740)
  browser.ports = [port]
  // The user agent matters: how bytes are split for writing depends on the platform.
  vi.stubGlobal('navigator', { serial: browser, userAgent: 'Linux' })
  link = new BrowserSerial()
  await link.getDevices()
  events = []
  for (const event of ['connect', 'disconnect', 'receive'] as const) {
    link.on(event, (detail) => events.push([event, detail]))
  }
  for (const event of ['addedDevice', 'removedDevice'] as const) {
    link.on(event, ({ path }) => events.push([event, path]))
  }
})

const open = () => link.connect('serial_0', { baudRate: 115200 })

it('names the ports and keeps their paths', async () => {
  // The known port now comes last and still keeps `serial_0`, while the new ones get the next
  // numbers in their order. A port without ids is shown by its path.
  browser.ports = [new ScriptedPort(7, 8), new ScriptedPort(), port]
  const shown = ({ path, displayName }: DeviceRecord) => [path, displayName]
  expect((await link.getDevices()).map(shown)).toEqual([
    ['serial_1', 'Dravolinex VID:7 PID:8'],
    ['serial_2', 'serial_2'],
    ['serial_0', 'Dravolinex STM Electronics'],
  ])
})

it('lets no slow answer overwrite a newer one', async () => {
  // Keeps the resolver of the first listing, so that it can be answered after the second one is
  // complete.
  let answer: (ports: ScriptedPort[]) => void = () => {}
  browser.getPorts = () => new Promise((resolve) => (answer = resolve))
  const slow = link.getDevices()
  browser.getPorts = async () => []
  await link.getDevices()
  answer([port])
  // Even the slow call returns the newer, empty list rather than the port it was given.
  expect(await slow).toEqual([])
})

it('carries bytes both ways, and closes so that the port opens again', async () => {
  // The second round fails unless the first one released and closed the port completely, since the
  // scripted port refuses to open twice.
  for (const round of [1, 2]) {
    events.length = 0
    expect(await open()).toBe(true)
    port.board?.enqueue(Uint8Array.of(36, 77))
    expect(await link.send(Uint8Array.of(round, 2, 3))).toEqual({ bytesSent: 3 })
    // The same totals are expected in both rounds, so the counters have to start from zero at each
    // open.
    expect(link).toMatchObject({ connected: true, bytesReceived: 2, bytesSent: 3 })
    expect(await link.disconnect()).toBe(true)
    expect(port.readable).toBeUndefined()
    expect(events).toEqual([
      ['connect', { usbVendorId: 0x0483, usbProductId: 0x5740 }],
      ['receive', Uint8Array.of(36, 77)],
      ['disconnect', true],
    ])
  }
  expect(port.written).toEqual([
    [1, 2, 3],
    [2, 2, 3],
  ])
})

it('goes on after disturbances, and tells that bytes are missing', async () => {
  await open()
  for (const byte of [1, 2, 3]) {
    port.board?.enqueue(Uint8Array.of(byte))
    // The byte has to be read before the disturbance, because erroring a stream discards what is
    // still queued in it.
    await vi.waitFor(() => expect(events).toContainEqual(['receive', Uint8Array.of(byte)]))
    // Byte 1 comes before any disturbance, byte 2 after one, byte 3 after two. The last
    // disturbance is followed by no byte and still counts, which makes three.
    expect(link.gaps).toBe(byte - 1)
    port.disturb()
  }
  await vi.waitFor(() => expect(link.gaps).toBe(3))
  expect(await link.disconnect()).toBe(true)
  expect(port.readable).toBeUndefined()
  expect(await open()).toBe(true)
})

it('reports a port that is busy or gone, and can try again', async () => {
  expectErrors(/already open/, /Device not found/)
  // Opened past the transport, as if another user held the port, so the link's own attempt is
  // refused.
  await port.open({ baudRate: 9600 })
  expect(await open()).toBe(false)
  await port.close()
  expect(await link.connect('serial_9', { baudRate: 9600 })).toBe(false)
  expect(events).toEqual([
    ['connect', false],
    ['connect', false],
  ])
  expect(await open()).toBe(true)
})

it('closes when the cable is pulled, and lists the port again when it comes back', async () => {
  await open()
  // Unlike `disturb`, this puts no new stream in place, so reading cannot go on.
  port.board?.error(new Error('The device has been lost.'))
  browser.notify('disconnect', port)
  await vi.waitFor(() => expect(events).toContainEqual(['disconnect', true]))
  browser.notify('connect', port)
  // The slice drops the connect event of the open above. The same port object comes back under its
  // old path, so it can be opened again by that path.
  expect(events.slice(1)).toEqual([
    ['removedDevice', 'serial_0'],
    ['disconnect', true],
    ['addedDevice', 'serial_0'],
  ])
  expect(await open()).toBe(true)
})

it('lets go of the port at once when the page goes away', async () => {
  await open()
  events.length = 0
  link.forceClose()
  expect(link.connected).toBe(false)
  // One turn of the microtask queue is all that closing gets here, so the locks must already be
  // released when `forceClose` returns. A disconnect event is not expected.
  await Promise.resolve()
  expect(port.readable).toBeUndefined()
  expect(events).toEqual([])
})

it('speaks to the bootloader as the browser understands it', async () => {
  // The link's own words are translated for the browser: `parityBit` becomes `parity`, and the
  // stop bits "one" become the number 1.
  await link.connect('serial_0', { baudRate: 57600, parityBit: 'even', stopBits: 'one' })
  expect(port.options).toMatchObject({ baudRate: 57600, parity: 'even', stopBits: 1 })
})

// The first row splits 130 bytes into 63 + 63 + 4. The other two change the vendor or the platform
// alone and get a single write, so both conditions must hold for splitting.
it.each([
  ['Macintosh', 0x2e3c, [63, 63, 4]],
  ['Macintosh', 0x0483, [130]],
  ['Linux', 0x2e3c, [130]],
])('on %s, writes 130 bytes to vendor %i in pieces of %j', async (userAgent, vendor, pieces) => {
  vi.stubGlobal('navigator', { serial: browser, userAgent })
  browser.ports = [new ScriptedPort(vendor, 1)]
  // This port is not the one listed before the test, so its path is taken from the new listing.
  const [device] = await link.getDevices()
  await link.connect(device?.path ?? '', { baudRate: 115200 })
  // The values run from 0 to 129, so a piece that is lost, repeated or out of order shows when the
  // pieces are joined.
  const bytes = Uint8Array.from({ length: 130 }, (_, i) => i)
  expect(await link.send(bytes)).toEqual({ bytesSent: 130 })
  const { written = [] } = browser.ports[0] ?? {}
  expect(written.map(({ length }) => length)).toEqual(pieces)
  expect(written.flat()).toEqual([...bytes])
})

it('offers the known adapters to choose from, or all ports', async () => {
  expectErrors(/User didn't select any SERIAL device/)
  expect(await link.requestPermissionDevice(false)).toBeUndefined()
  const chosen = new ScriptedPort(0x0403, 0x6001)
  browser.requestPort.mockResolvedValue(chosen)
  const device = await link.requestPermissionDevice(true)
  // Choosing the same port again returns the existing record and announces no second device.
  expect(await link.requestPermissionDevice(true)).toBe(device)
  expect(events).toEqual([['addedDevice', device?.path]])
  // Without the wish for all ports, the request carries 30 filters, of which the count and the
  // first are checked. With it, the options are empty and the browser filters nothing.
  expect(browser.requestPort.mock.calls).toEqual([
    [
      {
        filters: expect.objectContaining({
          length: 30,
          0: { usbVendorId: 0x0403, usbProductId: 0x6001 },
        }),
      },
    ],
    [{}],
    [{}],
  ])
})
