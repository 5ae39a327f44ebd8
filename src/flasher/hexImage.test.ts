/*
 * Feeds hand-built Intel HEX lines to parseHex and compares what comes back. The good files show
 * how records join into blocks or stay apart, and which totals and start address go with them. The
 * damaged ones must give undefined, since half an image must not pass for a whole one.
 */
import { expect, it } from 'vitest'
import { hexFile, record } from '../../test/board/chip/hexFile'
import { parseHex } from './hexImage'

const end = record(1, 0)
const base = (high: number) => record(4, 0, [high >> 8, high & 255])
/**
 * The empty string adds a last line without digits, which has to be skipped like a remark. A
 * refused file gives undefined here, not an empty list.
 */
const blocks = (lines: string[]) =>
  parseHex([...lines, end, ''].join('\n'))?.data.map(({ address, data }) => [address, ...data])

// In the doubled stretch, the records at 1 and 2 join into one block: 2, 3, 4 from address 1. The
// block at 0 reaches up to 3, so two equal bytes are dropped and 4 remains at address 3.
it.each([
  { what: 'one stretch', lines: [record(0, 8, [1, 2]), record(0, 10, [3])], is: [[8, 1, 2, 3]] },
  {
    what: 'a gap',
    lines: [record(0, 0, [1]), record(0, 2, [2])],
    is: [
      [0, 1],
      [2, 2],
    ],
  },
  {
    what: 'a 64 KiB boundary',
    lines: [base(0x800), record(0, 0xffff, [1]), base(0x801), record(0, 0, [2])],
    is: [
      [0x0800ffff, 1],
      [0x08010000, 2],
    ],
  },
  {
    what: 'a new base behind which the offset goes on',
    lines: [base(0x800), record(0, 0, [1]), base(0x9000), record(0, 1, [2])],
    is: [
      [0x08000000, 1],
      [0x90000001, 2],
    ],
  },
  {
    what: 'stretches in any order',
    lines: [record(0, 4, [2]), record(0, 0, [1])],
    is: [
      [0, 1],
      [4, 2],
    ],
  },
  {
    what: 'a stretch that is there twice',
    lines: [record(0, 0, [1, 2, 3]), record(0, 1, [2]), record(0, 2, [3, 4])],
    is: [
      [0, 1, 2, 3],
      [3, 4],
    ],
  },
  { what: 'remarks', lines: ['', 'made by hand', record(0, 0, [1]) + '\r'], is: [[0, 1]] },
  { what: 'a record of an unknown type', lines: [record(9, 0, [1])], is: [] },
  { what: 'a record without data', lines: [record(0, 64)], is: [] },
])('reads $what', ({ lines, is }) => {
  expect(blocks(lines)).toEqual(is)
})

it('knows how large the image is and where it starts', () => {
  const text = hexFile([{ address: 0x08000000, data: Uint8Array.of(1, 2, 3) }])
  const start = record(5, 0, [0x08, 0, 1, 0x89])
  expect(parseHex(`${start}\n${text}`)).toMatchObject({
    bytes_total: 3,
    end_of_file: true,
    start_linear_address: 0x08000189,
  })
})

// Wrong digits show in the sum: 1 + 2 + 0xFE is 0x101, no multiple of 256. Missing digits make it
// NaN.
it.each([
  ['with two values for one place', [record(0, 0, [1, 2]), record(0, 1, [3]), end]],
  ['without its end', [record(0, 0, [1])]],
  ['with another digit in its data', [':0100000002FE', end]],
  ['with another digit in a base address', [base(0x800).replace('0800', '0900'), end]],
  ['with data under another type', [':0100000601FE', end]],
  ['whose last digits are missing', [record(0, 0, [0, 0, 0]).slice(0, -4), end]],
])('refuses a file %s', (_, lines) => {
  expect(parseHex(lines.join('\n'))).toBeUndefined()
})
