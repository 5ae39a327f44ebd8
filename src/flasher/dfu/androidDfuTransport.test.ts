// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { DfuChip, Refusal } from '../../../test/board/chip/dfu'
import type { DfuOptions } from '../../../test/board/chip/dfu'
import { smallFlash } from '../../../test/board/chip/flash'
import type { Memory } from '../../../test/board/chip/flash'
import { anyFirmware } from '../../../test/board/chip/hexFile'
import { expectErrors } from '../../../test/console'
import { AndroidDfuTransport } from '@/connection/dfu/androidDfuTransport'
import { DfuProtocol } from '@/connection/dfuProtocol'
import { bytesToHex, hexToBytes } from '@/shell/bytes'
import type { ParsedHex } from '../hexImage'
import { DfuFlasher } from './dfuFlasher'

const start = 0x08000000
const data = anyFirmware(700)

beforeEach(() => {
  setActivePinia(createPinia())
  // The clock jumps to the next timer, so the pauses and time limits of a run cost no real time.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  return () => vi.useRealTimers()
})

/**
 * One control transfer as the shell gets it. Its data crosses over as hex text, which is turned
 * into bytes for the chip and back again.
 */
interface Transfer {
  request: number
  value: number
  length: number
  data: string
}

/** The plugin of the Android shell, with one chip on the phone's cable. */
async function attach(options: Partial<DfuOptions> = {}, refuses?: string) {
  const chip = new DfuChip(options)
  // The deviceId comes back in the path of the device, here as "usb_1002".
  const info = { deviceId: 1002, vendorId: 0x0483, productId: 0xdf11 }
  const handlers: Record<string, (device: object) => void> = {}
  // One list for the whole life of the plugin: plugIn fills it, onGone empties it in place, and
  // both getDevices and requestPermission hand it out.
  const devices: object[] = []

  function transfer({ request, value, length, data }: Partial<Transfer>) {
    try {
      const answer = chip.transfer(request ?? 0, value ?? 0, length ?? 0, hexToBytes(data))
      return { status: 'ok', data: bytesToHex(answer) }
    } catch (error) {
      // A refusal by the chip reaches the transport as a status in an ordinary answer, not as a
      // rejected promise. Any other error is a mistake in the test setup and is thrown on.
      if (error instanceof Refusal) return { status: error.how }
      throw error
    }
  }
  // Without a name in refuses, each operation succeeds; with "open" or "claim", just that one
  // answers with success false.
  const succeeds = (operation: string) => async () => ({ success: operation !== refuses })
  const plugin = {
    addListener: async (event: string, handler: () => void) => void (handlers[event] = handler),
    getDevices: async () => ({ devices }),
    requestPermission: async () => ({ devices }),
    openDevice: succeeds('open'),
    claimInterface: succeeds('claim'),
    releaseInterface: async () => {},
    closeDevice: async () => {},
    controlTransferIn: async (setup: Transfer) => transfer(setup),
    controlTransferOut: async (setup: Transfer) => transfer(setup),
    getInterfaceDescriptors: async () => ({ status: 'ok', descriptors: chip.settings() }),
    getFunctionalDescriptor: async () => ({
      status: 'ok',
      descriptor: { wTransferSize: chip.options.transferSize },
    }),
  }
  vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => plugin })
  const protocol = new DfuProtocol(new AndroidDfuTransport())
  // The listeners are added asynchronously. A device that is plugged in before they are there
  // would be announced to nobody, since plugIn skips a handler that is missing.
  await vi.waitFor(() => expect(Object.keys(handlers)).toHaveLength(2))

  function plugIn() {
    chip.powerUp()
    devices.push(info)
    handlers.deviceAttached?.(info)
    // Set anew with each plugging in. Tests also call it themselves, to pull the cable.
    chip.onGone = () => {
      devices.length = 0
      handlers.deviceDetached?.(info)
    }
  }
  const messages: string[] = []
  const flasher = new DfuFlasher(protocol)
  const flash = async (...addresses: number[]) => {
    const blocks = addresses.map((address) => ({ address, data, bytes: data.length }))
    // The cast stands in for the fields of a parsed file that are left out here.
    const image = { data: blocks, bytes_total: blocks.length * data.length } as unknown as ParsedHex
    // Asked anew for each run, so that a device that was plugged in again is found. With none on
    // the cable, the run gets an empty path and has to fail by itself.
    const [device = { path: '' }] = await protocol.getDevices()
    return flasher.connect(device, image, {
      flashingMessage: (text, type) => text && messages.push(`${type} ${text}`),
      flashProgress() {},
    })
  }
  plugIn()
  return { chip, protocol, plugIn, flash, messages }
}

/**
 * The 700 bytes of firmware need both pages of 512 bytes, and three pieces of at most 256. So
 * small a chip keeps the number of requests low, which matters because the test below repeats the
 * run for each of them.
 */
const tiny: Partial<DfuOptions> = {
  memories: [{ name: 'Internal Flash', start, pages: [[2, 512, 'g']] }, ...smallFlash.slice(1)],
  transferSize: 256,
}

it.each(['unplug', 'mute', 'stall', 'flipped bit'] as const)(
  'flashes a board, at the latest with the run after this: %s',
  async (what) => {
    if (what !== 'flipped bit') expectErrors(/^\[USB DFU\]/)
    // A run without any fault comes first: its count of requests tells at which places a fault can
    // strike.
    const whole = await attach(tiny)
    expect(await whole.flash(start)).toBe('success')
    expect([whole.chip.started, whole.chip.problems]).toEqual([start, []])
    for (let at = 1; at <= whole.chip.requests; at++) {
      const { chip, flash, plugIn } = await attach({ ...tiny, fault: { at, what } })
      await flash(start)
      // A run that has ended asks no more of a device that is gone or mute.
      if (what === 'unplug') expect(chip.requests).toBe(at)
      // The board has not started, so the run broke off before its end. The pilot would now pull
      // the cable and try again, and that second run has to succeed.
      if (chip.started === undefined) {
        chip.onGone()
        plugIn()
        expect(await flash(start)).toBe('success')
      }
      // Holds on both ways: a board that did start after a fault must have the whole firmware,
      // too.
      expect(chip.flash.read(start, data.length)).toEqual(data)
    }
  },
)

it('refuses an image for two alternate settings before anything is erased', async () => {
  const outside = 0x90000000
  const external: Memory = { name: 'External Flash', start: outside, pages: [[1, 4096, 'g']] }
  const { chip, flash, messages } = await attach({ memories: [...smallFlash, external] })
  // Put there beforehand, so that an erase would show in the comparison at the end.
  chip.flash.write(start, data)
  expect(await flash(start, outside)).toBe('failed')
  expect(messages).toEqual(['INVALID dfu_hex_alt_switch_unsupported'])
  expect(chip.flash.read(start, data.length)).toEqual(data)
})

// Both failures come out of the same step of the flasher, the opening, and therefore give the
// pilot the same text.
it.each(['open', 'claim'])('says so when the shell cannot %s the device', async (operation) => {
  expectErrors(/Failed to open USB device/)
  const { flash, messages } = await attach({}, operation)
  expect(await flash(start)).toBe('failed')
  expect(messages).toEqual(['INVALID dfuDeviceOpenFailed'])
})

it('announces a device once, also when the pilot grants it', async () => {
  const { chip, protocol, plugIn } = await attach()
  const announced = vi.fn()
  protocol.on('addedDevice', announced)
  // The device was already there before anybody listened. It has to leave and come again for its
  // arrival to be heard; the grant that follows is for the same device and must not count as a
  // second arrival.
  chip.onGone()
  plugIn()
  expect(await protocol.requestNewDevice()).toMatchObject({ path: 'usb_1002' })
  expect(announced).toHaveBeenCalledTimes(1)
})
