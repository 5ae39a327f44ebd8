import { expect, it, vi } from 'vitest'
import { EspChip, EspPort } from '../../test/board/chip/esp'
import type { EspFault } from '../../test/board/chip/esp'
import { anyFirmware } from '../../test/board/chip/hexFile'
import { EspLoader } from './espLoader'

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
  expect(progress).toEqual([0, 0.5, 0.5, 1])
  expect(image.findIndex((byte, at) => byte !== chip.flash[at])).toBe(-1)
  // What lies behind the image stays as it was.
  expect(chip.flash[49 * 4096]).toBe(0x55)

  await loader.restart()
  expect([chip.running, chip.starts]).toEqual(['firmware', 1])
  await loader.disconnect()
  expect(port.readable).toBeNull()
})

it.each([
  { what: 'of its own', bytes: { 0: 0xe9, 12: 5 }, fits: true },
  { what: 'of another chip', bytes: { 0: 0xe9, 12: 9 }, fits: false },
  { what: 'that is no firmware', bytes: {}, fits: false },
])('knows a file $what', async ({ bytes, fits }) => {
  const { loader } = attach()
  await loader.connect()
  expect(loader.fits(Object.assign(new Uint8Array(16), bytes))).toBe(fits)
  await loader.disconnect()
})

it('has started a chip that takes its port along', async () => {
  const { port, loader } = attach()
  vi.spyOn(port, 'setSignals').mockImplementation(async ({ requestToSend }) => {
    if (requestToSend === false) throw new Error('The device has been lost.')
  })
  await expect(loader.restart()).resolves.toBeUndefined()
})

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
