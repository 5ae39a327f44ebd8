// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { anyFirmware, parsedHex as image } from '../../test/board/chip/hexFile'
import { UartChip } from '../../test/board/chip/uart'
import type { UartOptions } from '../../test/board/chip/uart'
import { UartPort } from '../../test/board/chip/uartPort'
import { scriptedSerial } from '../../test/board/page/serial'
import { expectErrors } from '../../test/console'
import type { ParsedHex } from './hexImage'

// The port has to be there before the application looks for it.
const port = new UartPort()
scriptedSerial({ connect: port.connect })
const { serial } = await import('@/connection/serial')
const { flashOverUart } = await import('./flashOverUart')

const start = 0x08000000
const pageSize = 1024

beforeEach(() => {
  setActivePinia(createPinia())
  // Nobody waits: time goes on as soon as nothing else is left to do.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  // Vitest runs a function that beforeEach returns as the cleanup after the test.
  return () => vi.useRealTimers()
})

/** A chip that holds old firmware in all its pages, on a cable. */
function attach(options: Partial<UartOptions> = {}) {
  const chip = new UartChip(options)
  const isOld = (address: number, length: number) =>
    chip.flash.read(address, length).every((byte) => byte === 0x55)
  // 128 pages of 1024 bytes are the 131072 bytes that flashOverUart knows for this kind of chip.
  // The filling lets isOld tell untouched pages from erased or written ones.
  chip.flash.write(start, new Uint8Array(128 * pageSize).fill(0x55))
  port.plugIn(chip)

  const messages: string[] = []
  const progress: number[] = []
  const flash = (firmware: ParsedHex, eraseChip = false) =>
    flashOverUart('serial_0', 115200, firmware, eraseChip, {
      flashingMessage: (text, type) => messages.push(`${type} ${text}`),
      flashProgress: (percent) => progress.push(percent),
    })
  return { chip, messages, progress, flash, isOld }
}

it.each<{ options: Partial<UartOptions>; eraseChip: boolean; erase: string }>([
  { options: {}, eraseChip: false, erase: 'NEUTRAL stm32LocalErase' },
  { options: { bytewise: true }, eraseChip: true, erase: 'NEUTRAL stm32GlobalErase' },
  { options: { extendedErase: true }, eraseChip: false, erase: 'ERASING stm32LocalEraseExtended' },
  { options: { extendedErase: true }, eraseChip: true, erase: 'ERASING stm32GlobalEraseExtended' },
])('flashes a chip: $erase', async ({ options, eraseChip, erase }) => {
  const { chip, flash, messages, progress, isOld } = attach(options)
  const data = anyFirmware(pageSize)
  const rest = anyFirmware(301, 9)
  const second = start + 2 * pageSize
  // The higher block comes first and page 1 is left as a gap, so the count of pages cannot lean on
  // the order of the blocks or on the number of bytes.
  const firmware = image({ address: second, data: rest }, { address: start, data })
  expect(await flash(firmware, eraseChip)).toBe('success')

  expect(messages).toEqual([
    'NEUTRAL stm32ContactingBootloader',
    erase,
    'FLASHING stm32Flashing',
    'VERIFYING stm32Verifying',
    'VALID stm32ProgrammingSuccessful',
  ])
  expect(chip.flash.read(start, data.length)).toEqual(data)
  expect(chip.flash.read(second, rest.length)).toEqual(rest)
  // The image ends 2 * 1024 + 301 = 2349 bytes into the flash, which takes 3 pages. The other 125
  // keep the old firmware, unless the whole chip is erased.
  expect(isOld(start + 3 * pageSize, 125 * pageSize)).toBe(!eraseChip)
  expect(chip.started).toBe(start)
  expect(progress).toEqual([...progress].sort((a, b) => a - b))
  // Writing fills the first half, so the bar stands at 50 when all 1325 bytes are written and none
  // is read back.
  expect(progress).toContain(50)
  // Reading reports before each packet. Ahead of the last 256 bytes, 2394 of 2650 are moved, which
  // gives 90.
  expect(progress.at(-1)).toBeLessThan(100)
})

it('waits for as long as a chip needs to erase all its pages', async () => {
  const { flash } = attach({ pageTime: 40 })
  // Four bytes in the last page make the run erase all 128 pages, although the image itself is
  // tiny.
  expect(await flash(image({ address: start + 127 * pageSize, data: anyFirmware(4) }))).toBe(
    'success',
  )
})

const part = { address: start, data: anyFirmware(100) }
// A case without a text fails with a plain Error, which goes to the console but not to the pilot.
// The image as large as the chip passes the check of addresses, as it ends exactly at the limit,
// and is stopped by the check of its size.
it.each<{ what: string; firmware: ParsedHex; options?: Partial<UartOptions>; text?: string }>([
  { what: 'without data', firmware: image(), text: 'stm32InvalidHex' },
  {
    what: 'with a part outside of the chip',
    firmware: image(part, { address: start + 128 * pageSize, data: part.data }),
    text: 'dfu_hex_address_errors',
  },
  {
    what: 'as large as the chip',
    firmware: image({ address: start, data: anyFirmware(128 * pageSize) }),
  },
  { what: 'for a chip of unknown size', firmware: image(part), options: { id: 0x413 } },
])('refuses an image $what, and leaves the old firmware', async ({ firmware, options, text }) => {
  expectErrors(/The run has ended early/)
  const { flash, messages, isOld } = attach(options)
  expect(await flash(firmware)).toBe('failed')
  // The first message is that the bootloader is contacted, which comes before the image is
  // checked.
  expect(messages.slice(1)).toEqual(text ? [`INVALID ${text}`] : [])
  expect(isOld(start, 128 * pageSize)).toBe(true)
})

// The number in "at" says which answer of the chip is spoiled, counted from 1. The same silence
// reads differently at the first answer, while contact is being made, than at the fourth.
it.each<{ options: Partial<UartOptions>; text: string }>([
  { options: { fault: { at: 1, what: 'mute' } }, text: 'stm32ResponseBootloaderFailed' },
  { options: { fault: { at: 1, what: 'flipped bit' } }, text: 'stm32ContactingBootloaderFailed' },
  { options: { fault: { at: 4, what: 'mute' } }, text: 'stm32TimedOut' },
  { options: { isProtected: true }, text: 'stm32WrongResponse' },
])('says what has gone wrong: $text', async ({ options, text }) => {
  expectErrors(/The run has ended early/)
  const { flash, messages } = attach(options)
  expect(await flash(image(part))).toBe('failed')
  expect(messages.at(-1)).toBe(`INVALID ${text}`)
})

it.each(['unplug', 'mute', 'refusal', 'short answer', 'flipped bit'] as const)(
  'whatever answer meets this, the next run flashes the board: %s',
  async (what) => {
    expectErrors(/The run has ended early/)
    const data = anyFirmware(700)
    const firmware = image({ address: start, data })
    // A run without a fault tells how many answers there are, so that the loop can spoil each of
    // them once.
    const whole = attach()
    await whole.flash(firmware)
    // Gathers the numbers of the answers instead of stopping at the first, so that a failure shows
    // all of them.
    const falseSuccesses: number[] = []
    for (let at = 1; at <= whole.chip.answers; at++) {
      const { chip, flash, messages } = attach({ fault: { at, what } })
      const outcome = await flash(firmware)
      // Failed or not, a run has to give the link back, or the next could not open the port.
      expect(serial.connected).toBe(false)
      const isWritten = chip.flash.read(start, data.length).every((byte, i) => byte === data[i])
      if (outcome === 'success' && !isWritten) falseSuccesses.push(at)
      // A chip that was not started still waits for firmware, so it is unplugged, plugged in again
      // and flashed once more. One that was started gets no second run, and must hold the whole
      // image already.
      if (chip.started === undefined) {
        const said = messages.length
        chip.onGone()
        port.plugIn(chip)
        expect(await flash(firmware)).toBe('success')
        // Nothing of the run before speaks into this one.
        expect(messages.slice(said).filter((text) => text.startsWith('INVALID'))).toEqual([])
      }
      // Holds for both ways: started by the first run, or flashed again by the second.
      expect(chip.flash.read(start, data.length)).toEqual(data)
    }
    expect(falseSuccesses).toEqual([])
  },
)
