/*
 * Puts a configuration text into parsed firmware images and checks what becomes of them. The
 * images are made by hand: eight bytes at 0x08002800 give the start and the end of the room, and a
 * second block stands for whatever else the firmware holds. By moving these addresses, the cases
 * lead insertConfig to a write, to a plain false or to an error. It changes the image that it is
 * given, so the image is looked at as well as the result.
 */
import { expect, it } from 'vitest'
import { hasCustomDefaultsArea, insertConfig } from './customDefaults'
import type { ParsedHex } from './hexImage'

const block = (address: number, data: Uint8Array) => ({ address, bytes: data.length, data })

/** Firmware that keeps some room for a configuration, with something else behind it. */
function imageWith(start: number, end: number, behind = 0x08100000): ParsedHex {
  const pointer = new Uint8Array(8)
  // Low byte first, as readWord expects it: 0x08004000 lies there as 00 40 00 08.
  new DataView(pointer.buffer).setUint32(0, start, true)
  new DataView(pointer.buffer).setUint32(4, end, true)
  const data = [block(0x08002800, pointer), block(behind, new Uint8Array(4))]
  return { data, bytes_total: 12, end_of_file: true, start_linear_address: 0 }
}

const start = 0x08004000
const header = '# Dravolinex\n'

it('writes a configuration into its room, in blocks that ascend', () => {
  // The text has 13 characters of header, 2000 lines of 10 and a closing zero, 20014 in all. That
  // makes one full block of 16384 bytes and one of 3630.
  const image = imageWith(start, start + 32768)
  const config = 'set a = 1\n'.repeat(2000)
  expect(insertConfig(image, config)).toBe(true)
  expect(image.data.map(({ address, bytes }) => [address, bytes])).toEqual([
    [0x08002800, 8],
    [start, 16384],
    [start + 16384, 20014 - 16384],
    [0x08100000, 4],
  ])
  expect(image.bytes_total).toBe(12 + 20014)
  const written = Buffer.concat(image.data.slice(1, 3).map(({ data }) => data)).toString('latin1')
  expect(written).toBe(`${header}${config}\0`)
})

it.each([
  { what: 'no pointer', image: { ...imageWith(start, start), data: [] } },
  { what: 'an empty area', image: imageWith(start, start) },
])('does without when the firmware has $what', ({ image }) => {
  expect(hasCustomDefaultsArea(image)).toBe(false)
  expect(insertConfig(image, 'x')).toBe(false)
})

/**
 * With the header and the closing zero this gives 4095 characters, the most that 4096 bytes of
 * room accept, as the text has to stay below the size.
 */
const longest = 'x'.repeat(4095 - header.length - 1)

it.each([
  { image: imageWith(start, start + 4096), config: longest, error: undefined },
  {
    image: imageWith(start, start + 4096),
    config: `${longest}x`,
    error: 'Custom defaults area too small (4096 bytes), 4097 bytes needed.',
  },
  {
    image: imageWith(start, start + 4096, start - 2),
    config: 'x',
    error: 'Configuration area in firmware not free.',
  },
  {
    image: imageWith(start, start + 65536, start + 20000),
    config: 'x'.repeat(20000),
    error: 'Aborting data generation, free area too small.',
  },
])('puts in all or nothing: $error', ({ image, config, error }) => {
  // A copy, because an error thrown halfway could otherwise leave blocks or a raised byte count
  // behind unseen.
  const before = structuredClone(image)
  if (!error) return expect(insertConfig(image, config)).toBe(true)
  expect(() => insertConfig(image, config)).toThrow(error)
  expect(image).toEqual(before)
})
