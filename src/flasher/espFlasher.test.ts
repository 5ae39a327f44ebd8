// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import { serial } from '@/connection/serial'
import type { Transport } from '@/connection/transport'
import { flashEspBinary } from './espFlasher'

const image = new Uint8Array(3)
const port = {} as SerialPort
let messages: string[]
let progress: number[]
let calls: string[]

const flash = (path = 'serial_0') =>
  flashEspBinary(path, image, {
    flashingMessage: (text, type) => messages.push(`${type} ${text}`),
    flashProgress: (percent) => progress.push(percent),
  })

/** A loader of which one operation fails. */
function scriptLoader(fault?: string, isForOther = false) {
  // Notes the name before it throws, so a step that fails still stands in calls as the last one
  // tried.
  const step = (name: string) => {
    calls.push(name)
    if (name === fault) throw new Error(`no ${name}`)
  }
  // doMock works only for imports that come after it. That is enough here, as flashEspBinary
  // imports the loader in the middle of its run.
  vi.doMock('./espLoader', () => ({
    // A getter, so that a fault in "load" strikes when the run takes EspLoader out of the imported
    // module, before anything is constructed.
    get EspLoader() {
      step('load')
      return class {
        constructor() {
          step('create')
        }
        async connect() {
          step('connect')
          return 'ESP32'
        }
        isForOtherChip = () => isForOther
        async write(_: Uint8Array, onProgress: (share: number) => void) {
          for (const share of [1 / 3, 1]) onProgress(share)
          step('write')
        }
        async restart() {
          step('restart')
        }
        async disconnect() {
          step('disconnect')
        }
      }
    },
  }))
}

beforeEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  messages = []
  progress = []
  calls = []
  vi.stubGlobal('navigator', { serial: {} })
  vi.spyOn(serial, 'selectProtocol').mockReturnValue({
    getNativePort: (path: string) => (path === 'serial_0' ? port : undefined),
    disconnect: async () => calls.push('close link'),
  } as unknown as Transport)
})

const steps = ['close link', 'load', 'create', 'connect', 'write', 'restart', 'disconnect']

// A disconnect that fails is caught in the finally block of the run, so the outcome stays a
// success.
it.each([undefined, 'disconnect'])('flashes, whatever the port does then: %s', async (fault) => {
  scriptLoader(fault)
  expect(await flash()).toBe('success')
  expect(calls).toEqual(steps)
  // A third gives 33. The whole gives 99, since the run caps what writing reports, and 100 comes
  // only after the restart.
  expect(progress).toEqual([33, 99, 100])
  expect(messages.map((message) => message.split(' ')[0])).toEqual([
    'ACTION',
    'NEUTRAL',
    'FLASHING',
    'NEUTRAL',
    'VALID',
  ])
})

it.each(['load', 'create', 'connect', 'write', 'restart'])(
  'says so when it fails to %s, and lets go of the port',
  async (fault) => {
    expectErrors(/Flashing failed/)
    scriptLoader(fault)
    expect(await flash()).toBe('failed')
    expect(messages.at(-1)).toBe('INVALID firmwareFlasherEsp32Failed')
    expect(progress).not.toContain(100)
    // When loading or creating fails, the run has no loader yet and so nothing to disconnect. A
    // fault in "connect" gives close link, load, create, connect, disconnect.
    const isOpened = !['load', 'create'].includes(fault)
    expect(calls).toEqual([
      ...steps.slice(0, steps.indexOf(fault) + 1),
      ...(isOpened ? ['disconnect'] : []),
    ])
  },
)

// Only the write is left out: the chip already waits in its boot loader, and needs the restart to
// run its old firmware again.
it('leaves a chip as it was when the file is for another one', async () => {
  scriptLoader(undefined, true)
  expect(await flash()).toBe('failed')
  expect(messages.at(-1)).toBe('INVALID firmwareFlasherEsp32OtherChip')
  expect(calls).toEqual(steps.filter((step) => step !== 'write'))
})

// Both checks come before the link is closed, so calls stays empty. A case without a path falls
// back to serial_0, which has a port.
it.each([
  { what: 'in the desktop shell', page: { dravolinexDesktop: {} }, text: 'NotSupported' },
  { what: 'in a browser without serial ports', page: { navigator: {} }, text: 'NotSupported' },
  { what: 'without a serial port', path: 'usb_A', text: 'NoPort' },
])('refuses $what', async ({ page = {}, path, text }) => {
  // Only the missing port is logged as an error; the lack of support is a mere warning.
  if (text === 'NoPort') expectErrors(/No native serial port/)
  for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value)
  expect(await flash(path)).toBe('failed')
  expect([messages, calls]).toEqual([[`INVALID firmwareFlasherEsp32${text}`], []])
})
