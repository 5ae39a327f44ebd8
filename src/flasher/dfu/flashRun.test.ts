// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { DfuChip } from '../../../test/board/chip/dfu'
import type { DfuOptions } from '../../../test/board/chip/dfu'
import { anyFirmware, parsedHex as image } from '../../../test/board/chip/hexFile'
import { smallFlash } from '../../../test/board/chip/flash'
import type { Memory } from '../../../test/board/chip/flash'
import { ScriptedUsb } from '../../../test/board/chip/usb'
import type { Plug } from '../../../test/board/chip/usb'
import { expectErrors } from '../../../test/console'
import { BrowserUsbTransport } from '@/connection/dfu/browserUsbTransport'
import { DfuProtocol } from '@/connection/dfuProtocol'
import { useLogStore } from '@/shell/log/store'
import { DfuFlasher } from './dfuFlasher'

const start = 0x08000000
const pageSize = 16384

beforeEach(() => {
  setActivePinia(createPinia())
  // Nobody waits: time goes on as soon as nothing else is left to do.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  return () => vi.useRealTimers()
})

/** A chip that holds old firmware in all its pages, on a cable. */
function attach(options: Partial<DfuOptions> = {}, plug: Plug = {}) {
  const usb = new ScriptedUsb()
  // The user agent decides which advice a denied access gets: Linux has a text of its own.
  vi.stubGlobal('navigator', { usb, userAgent: 'Linux' })
  const protocol = new DfuProtocol(new BrowserUsbTransport())
  const flasher = new DfuFlasher(protocol)
  const chip = new DfuChip(options)
  // Neither an erased byte, which is 255, nor likely to fill a stretch of new firmware. So isOld
  // can tell an untouched page from one that was erased or written.
  const old = (length: number) => new Uint8Array(length).fill(0x55)
  for (const { start, pages } of chip.options.memories) {
    // Each memory is filled from end to end: its length is the sum of count times size, so two
    // pages of 512 bytes give 1024.
    chip.flash.write(start, old(pages.reduce((sum, [count, size]) => sum + count * size, 0)))
  }
  usb.plugIn(chip, plug)

  const messages: string[] = []
  const progress: number[] = []
  // Looks for the device in each run, so a chip that was plugged in again is found without a new
  // attach.
  async function flash(firmware: ReturnType<typeof image>, erase_chip = false) {
    const [device = { path: '' }] = await protocol.getDevices()
    return flasher.connect(device, firmware, {
      erase_chip,
      // A run begins by clearing the last message with null, which is left out here. The list goes
      // on growing over several runs of one chip.
      flashingMessage: (text, type) => text && messages.push(`${type} ${text}`),
      flashProgress: (percent) => progress.push(percent),
    })
  }
  /** Whether a stretch of the flash still holds the old firmware. */
  const isOld = (address: number, length: number) =>
    chip.flash.read(address, length).every((byte) => byte === 0x55)
  return { usb, chip, protocol, flasher, messages, progress, flash, isOld }
}

/**
 * All that the pilot is told in a run that succeeds, in this order. The first entry also serves
 * below as the sign that a device could be opened.
 */
const success = [
  'ERASING stm32Erase',
  'FLASHING stm32Flashing',
  'VERIFYING stm32Verifying',
  'VALID stm32ProgrammingSuccessful',
]

/**
 * The external memory stands first, so taking the first memory for whatever address comes would
 * not pass.
 */
const external: Memory[] = [
  { name: 'External Flash ', start: 0x90000000, pages: [[8, 4096, 'g']] },
  ...smallFlash,
]

it.each<{ what: string; options: Partial<DfuOptions> }>([
  { what: 'that says all it should', options: {} },
  {
    what: 'that does not name its transfer size',
    options: { tellsTransferSize: false, transferSize: 1024 },
  },
  { what: 'that takes its time', options: { pollTime: 3 } },
  { what: 'that stays busy after an erase', options: { staysBusy: true } },
  { what: 'that says nothing while it erases', options: { eraseTime: 4000 } },
  { what: 'without option bytes', options: { memories: smallFlash.slice(0, 1) } },
  { what: 'with fewer option bytes than it names', options: { optionBytes: 8 } },
])('flashes a chip $what, and nothing beside the image', async ({ options }) => {
  const { chip, flash, messages, progress, isOld } = attach(options)
  // Exactly one page, so the first block ends where the second page begins. The other block starts
  // in the third page, which leaves the second and the fourth to be spared.
  const data = anyFirmware(pageSize)
  const rest = anyFirmware(5000, 9)
  const second = start + 2 * pageSize
  expect(await flash(image({ address: start, data }, { address: second, data: rest }))).toBe(
    'success',
  )

  expect(messages).toEqual(success)
  expect(chip.flash.read(start, data.length)).toEqual(data)
  expect(chip.flash.read(second, rest.length)).toEqual(rest)
  // The first block ends with its page: the next one may hold the settings.
  expect(isOld(start + pageSize, pageSize)).toBe(true)
  expect(isOld(start + 3 * pageSize, pageSize)).toBe(true)
  expect(chip.started).toBe(start)
  expect(chip.problems).toEqual([])
  // Compared with a sorted copy: the progress may stand still, but never goes back. The copy is
  // needed because sort works in place.
  expect(progress).toEqual([...progress].sort((a, b) => a - b))
  expect(progress.at(-1)).toBe(100)
})

it('writes each group of bytes once, although blocks meet in it', async () => {
  const { chip, flash } = attach()
  // The blocks cover offsets 0 to 5003, 5010 to 5012 and 5015 to 5084. The second one ends and the
  // third one begins within the same four bytes, those from 5012 on, so writing block by block
  // would touch them twice.
  const [first, second, third] = [anyFirmware(5004), anyFirmware(3), anyFirmware(70)]
  const blocks = [
    { address: start, data: first },
    { address: start + 5010, data: second },
    { address: start + 5015, data: third },
  ]
  expect(await flash(image(...blocks))).toBe('success')
  // What lies between the blocks has to read as erased flash: 6 bytes, then 2, then the 915 up to
  // offset 6000.
  const open = (count: number) => new Uint8Array(count).fill(255)
  expect(Buffer.from(chip.flash.read(start, 6000))).toEqual(
    Buffer.concat([first, open(6), second, open(2), third, open(6000 - 5085)]),
  )
})

it('writes to the memory in which an address lies', async () => {
  const { chip, flash } = attach({ memories: external })
  const outside = { address: 0x90000000, data: anyFirmware(100, 3) }
  expect(await flash(image({ address: start, data: anyFirmware(100) }, outside))).toBe('success')
  expect(chip.flash.read(outside.address, 100)).toEqual(outside.data)
})

it('with a full erase, spares what the chip keeps for itself', async () => {
  // Only the middle page carries another letter than its neighbours.
  const pages: Memory['pages'] = [
    [1, pageSize, 'g'],
    [1, pageSize, 'a'],
    [1, pageSize, 'g'],
  ]
  const { chip, flash } = attach({ memories: [{ name: 'Internal Flash', start, pages }] })
  expect(await flash(image({ address: start, data: anyFirmware(100) }), true)).toBe('success')
  // The image needs no more than the first page. An empty third page therefore shows that the
  // erase covered the rest of the chip and was not stopped by the page in between.
  expect(chip.flash.read(start + 2 * pageSize, pageSize).every((byte) => byte === 255)).toBe(true)
})

it.each([
  { what: 'outside the chip', address: 0x08100000, length: 100, text: 'dfu_hex_address_errors' },
  { what: 'without data', address: start, length: 0, text: 'stm32InvalidHex' },
])('refuses an image $what, and has the old firmware start', async ({ address, length, text }) => {
  const { chip, flash, messages, isOld } = attach()
  expect(await flash(image({ address, data: anyFirmware(length) }))).toBe('failed')
  expect(messages).toEqual([`INVALID ${text}`])
  // An image is judged before the first erase, so a refused one costs the pilot nothing: all eight
  // pages are as they were.
  expect(isOld(start, 8 * pageSize)).toBe(true)
  expect(chip.started).toBe(start)
})

it.each(['short answer', 'wrong status'] as const)(
  'wipes no chip because of one odd answer: %s',
  async (what) => {
    if (what === 'wrong status') expectErrors(/^\[USB DFU\]/)
    const firmware = image({ address: start, data: anyFirmware(100) })
    // Run without a fault, just to learn how many requests there are to spoil.
    const whole = attach()
    await whole.flash(firmware)
    const wiped: number[] = []
    for (let at = 1; at <= whole.chip.requests; at++) {
      const { flash, isOld } = attach({ fault: { at, what } })
      await flash(firmware)
      // The image of 100 bytes stays within the first page. If the second one has changed, more
      // was erased than the image called for.
      if (!isOld(start + pageSize, pageSize)) wiped.push(at)
    }
    expect(wiped).toEqual([])
  },
)

it.each(['pointer', 'reading'] as const)('unlocks a protected chip (%s)', async (protection) => {
  expectErrors(/timed out/)
  const { usb, chip, flash, messages } = attach({ protection })
  const firmware = image({ address: start, data: anyFirmware(100) })
  // Neither a success nor a failure: the chip has been unlocked but holds no new firmware yet, and
  // the pilot has to unplug it before the next run.
  expect(await flash(firmware)).toBe('ended')
  expect(messages).toEqual(['ACTION stm32ReadProtected', 'ACTION stm32UnprotectUnplug'])

  // The same chip comes back, now without its protection, and takes the image that it could not
  // take before.
  chip.onGone()
  usb.plugIn(chip)
  expect(await flash(firmware)).toBe('success')
})

it('says when unlocking has had no effect', async () => {
  // Here the chip goes on answering after it was told to unlock, and the run has to report that as
  // a failure instead of asking the pilot to unplug.
  const { flash, messages } = attach({ protection: 'pointer', afterWipe: 'answers' })
  expect(await flash(image({ address: start, data: anyFirmware(100) }))).toBe('failed')
  expect(messages.at(-1)).toBe('INVALID stm32UnprotectFailed')
})

// The flasher tries six times to claim the interface. A device that is busy five times is had at
// the last attempt; one that is busy six times is given up. The two refusals by name differ in
// their text, because only a SecurityError means that access was denied.
it.each([
  { refuses: 'SecurityError', text: 'dfuDeviceAccessDeniedLinux' },
  { refuses: 'NetworkError', text: 'dfuDeviceOpenFailed' },
  { busy: 6, text: 'dfuDeviceOpenFailed' },
  { busy: 5, text: success[0] },
])('tries to get hold of a device: %o', async ({ text, ...plug }) => {
  if (text !== success[0]) expectErrors(/Failed to open USB device/)
  const { flash, messages } = attach({}, plug)
  await flash(image({ address: start, data: anyFirmware(100) }))
  // Just a part of the message is compared, as each begins with its type.
  expect(messages[0]).toContain(text)
})

it('takes one run at a time', async () => {
  const { flash } = attach()
  const firmware = image({ address: start, data: anyFirmware(100) })
  // The first call marks the flasher as running before it waits for anything, so the second finds
  // the mark and gives up without touching the device or the messages.
  expect(await Promise.all([flash(firmware), flash(firmware)])).toEqual(['success', 'failed'])
})

it('has a board start the firmware that it holds', async () => {
  const { chip, protocol, flasher, isOld } = attach()
  const [device = { path: '' }] = await protocol.getDevices()
  const report = { flashingMessage() {}, flashProgress() {} }
  expect(await flasher.exitDfu(device, report)).toBe('success')
  // Nothing but a start may happen: the first page still holds the old firmware.
  expect([chip.started, isOld(start, pageSize)]).toEqual([start, true])
})

it('flashes the board that has just come, although another one looks the same', async () => {
  const { usb, chip, protocol, flasher, isOld } = attach()
  const coming = protocol.waitForDfu()
  // Lets the wait get under way before the second chip arrives. The chip that is there already
  // must not be taken for the one that is coming.
  await vi.advanceTimersByTimeAsync(0)
  const restarted = new DfuChip()
  usb.plugIn(restarted)
  const report = { flashingMessage() {}, flashProgress() {} }
  const firmware = image({ address: start, data: anyFirmware(100) })
  // The very record that the wait has given is passed on. A new search by path could find the
  // first chip, which looks the same.
  expect(await flasher.connect(await coming, firmware, report)).toBe('success')
  expect([restarted.started, chip.started]).toEqual([start, undefined])
  // This looks at the first chip, which must be neither started nor written.
  expect(isOld(start, pageSize)).toBe(true)
})

it('says what to do when the device is gone', async () => {
  expectErrors(/The device was disconnected/, /The device is gone/)
  // By the fortieth request the device is open, so the loss is met during the flashing itself.
  // There the flasher sees that the protocol holds no device any more, and tells the pilot so
  // before it passes the error on.
  const { flash, messages } = attach({ fault: { at: 40, what: 'unplug' } })
  expect(await flash(image({ address: start, data: anyFirmware(9000) }))).toBe('failed')
  expect(messages.at(-1)).toBe('INVALID firmwareFlasherDeviceLost')
})

it('sees no failure in a device that has left before it was closed', async () => {
  const { protocol, flash } = attach()
  // Stands for a board that has restarted into its firmware and taken its USB device with it.
  const close = vi.spyOn(protocol.transport, 'close').mockRejectedValue(new Error('Gone'))
  expect(await flash(image({ address: start, data: anyFirmware(100) }))).toBe('success')
  // A run gives its outcome first and closes the device in the background, so close may not have
  // been called yet when flash returns.
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  const logged = useLogStore().entries.map(({ message }) => message)
  expect(logged).not.toContain('usbDeviceCloseFail')
})

it.each(['unplug', 'mute', 'stall', 'wrong status', 'short answer', 'flipped bit'] as const)(
  'whatever request meets this, the next run flashes the board: %s',
  async (what) => {
    if (!['short answer', 'flipped bit'].includes(what)) expectErrors(/^\[USB DFU\]/)
    const data = anyFirmware(700)
    const firmware = image({ address: start, data })
    // Two small pages and short transfers keep the requests few. Each request gets a round of its
    // own, with one or two whole runs in it.
    const tiny: Partial<DfuOptions> = {
      memories: [{ name: 'Internal Flash', start, pages: [[2, 512, 'g']] }, ...smallFlash.slice(1)],
      transferSize: 256,
    }
    const whole = attach(tiny)
    await whole.flash(firmware)
    const falseSuccesses: number[] = []
    for (let at = 1; at <= whole.chip.requests; at++) {
      // Each round has a fresh chip with old firmware, so no fault can profit from what an earlier
      // round has written.
      const { usb, chip, flash } = attach({ ...tiny, fault: { at, what } })
      const outcome = await flash(firmware)
      // Read before any second run, which would put right what the first one has left wrong.
      const isWritten = chip.flash.read(start, data.length).every((byte, i) => byte === data[i])
      // The worst that can happen is a board reported as flashed that is not. Such rounds are
      // collected, so that a failing test names all the requests concerned.
      if (outcome === 'success' && !isWritten) falseSuccesses.push(at)
      // A chip that has not started is still waiting in DFU mode or has gone silent. It is
      // unplugged and plugged in again, and the next run has to bring it to its end.
      if (chip.started === undefined) {
        chip.onGone()
        usb.plugIn(chip)
        expect(await flash(firmware)).toBe('success')
      }
      // Also checked when the first run did start the board but gave no success: whatever was
      // started has to be complete.
      expect(chip.flash.read(start, data.length)).toEqual(data)
    }
    expect(falseSuccesses).toEqual([])
  },
)
