/*
 * Runs the real EspLoader, and the library under it, against a simulated chip on a simulated port,
 * and compares the chip's flash with the image. Each test attaches a new chip, and has to connect
 * before it writes or asks about a file, since the library knows its chip only from then on.
 * Faults are handed to the chip and strike at a named command.
 */
import { expect, it, vi } from 'vitest'
import { EspChip, EspPort } from '../../test/board/chip/esp'
import type { EspFault } from '../../test/board/chip/esp'
import { anyFirmware } from '../../test/board/chip/hexFile'
import { EspLoader } from './espLoader'

/**
 * More than one piece of 131072 bytes: the second holds the remaining 68929.
 */
const image = anyFirmware(200_001)

function attach(fault?: EspFault) {
  const chip = new EspChip(fault)
  const port = new EspPort(chip) as EspPort & SerialPort
  return { chip, port, loader: new EspLoader(port, 460_800) }
}

it('writes an image, and has the chip start it', async () => {
  const { chip, port, loader } = attach()
  expect(await loader.connect()).toContain('ESP32-C3')
  const progress: number[] = []
  await loader.write(image, (share) => progress.push(share))
  // Each of the two pieces reports its start and its end, as (piece + sent / total) / 2. The end
  // of the first and the start of the second are both 0.5.
  expect(progress).toEqual([0, 0.5, 0.5, 1])
  expect(image.findIndex((byte, at) => byte !== chip.flash[at])).toBe(-1)
  // What lies behind the image stays as it was.
  expect(chip.flash[49 * 4096]).toBe(0x55)

  await loader.restart()
  expect([chip.running, chip.starts]).toEqual(['firmware', 1])
  await loader.disconnect()
  expect(port.readable).toBeNull()
})

it('goes on writing while nobody sees the page, whose own timers then stand still', async () => {
  const { chip, loader } = attach()
  await loader.connect()
  // Kept from before the stub, so that the worker below still has a timer that runs.
  const { setTimeout } = globalThis
  class Timer {
    onmessage?: (event: { data: number }) => void
    postMessage([data, time]: [number, number]) {
      setTimeout(() => this.onmessage?.({ data }), time)
    }
  }
  vi.stubGlobal('Worker', Timer)
  vi.stubGlobal('document', { hidden: true })
  // Never calls back: whatever waits for a timer of the page would hang here.
  vi.stubGlobal('setTimeout', () => 0)
  // The stubs go even when writing fails, or the disconnect and later tests would be left without
  // timers.
  await loader.write(image, () => {}).finally(vi.unstubAllGlobals)
  expect(image.findIndex((byte, at) => byte !== chip.flash[at])).toBe(-1)
  await loader.disconnect()
})

it.each([
  { what: 'for this chip', start: [0xe9], chip: 5, isForOther: false },
  { what: 'for another one', start: [0xe9], chip: 9, isForOther: true },
  { what: 'of a whole flash', start: [255, 255, 0xe9], chip: 5, isForOther: false },
  { what: 'of the whole flash of another one', start: [255, 0xe9], chip: 0, isForOther: true },
  { what: 'that does not say so', start: [1, 0xe9], chip: 9, isForOther: false },
])('refuses a file $what: $isForOther', async ({ start, chip, isForOther }) => {
  const { loader } = attach()
  await loader.connect()
  // The 0xe9 ends each start, so 11 zeros put the chip number 12 bytes behind it, wherever the
  // firmware begins. The connected chip has number 5.
  const image = Uint8Array.from([...start, ...new Uint8Array(11), chip, 0])
  expect(loader.isForOtherChip(image)).toBe(isForOther)
  await loader.disconnect()
})

it('has started a chip that takes its port along', async () => {
  const { port, loader } = attach()
  vi.spyOn(port, 'setSignals').mockImplementation(async ({ requestToSend }) => {
    // Strikes only when the line is let go, the last step of the reset; calls that do not name
    // requestToSend pass.
    if (requestToSend === false) throw new Error('The device has been lost.')
  })
  await expect(loader.restart()).resolves.toBeUndefined()
})

// The fields "on" and "what" make up the fault; "text" is a part of the error that write has to
// reject with.
it.each([
  { on: 'FLASH_DEFL_DATA', what: 'unplug', text: 'lost' },
  { on: 'FLASH_DEFL_END', what: 'flipped bit', text: 'does not match' },
  { on: 'SPI_FLASH_MD5', what: 'refusal', text: 'md5' },
] as const)('says so when the image does not arrive: $what', async ({ text, ...fault }) => {
  const { loader } = attach(fault)
  await loader.connect()
  await expect(loader.write(image, () => {})).rejects.toThrow(text)
  await loader.disconnect()
})
