/*
 * Checks how the memory descriptions of a DFU device are read, from a single segment through whole
 * settings to the question whether a block fits, with tables of literal inputs and results.
 */
import { expect, it } from 'vitest'
import { isBlockUsable, readChipInfo } from './memory'
import { parseDfuSegment } from './segment'

it.each([
  ['04*016Kg', { num_pages: 4, page_size: 16384, writable: true }],
  ['01*4096 g', { num_pages: 1, page_size: 4096, writable: true }],
  ['02*2Mg', { num_pages: 2, page_size: 2097152, writable: true }],
  ['01*064Ka', { num_pages: 1, page_size: 65536, writable: false }],
  ['04*016Kc', { num_pages: 4, page_size: 16384, writable: false }],
  ['128Kg', undefined],
  ['1*2*3', undefined],
  ['04*0Kg', undefined],
  ['*16Kg', undefined],
])('reads the memory segment %s', (text, segment) => {
  expect(parseDfuSegment(text)).toEqual(segment)
})

/** Each region as its start and its runs of pages. */
const regions = (...settings: string[]) =>
  Object.entries(readChipInfo(settings)).map(([name, { start_address, alt, sectors }]) => [
    name,
    start_address,
    alt,
    ...sectors.map(({ num_pages, page_size, writable }) =>
      [num_pages, page_size, writable ? 'w' : 'r'].join(' '),
    ),
  ])

// In the last table entry only the fourth setting survives: it loses its control character, its
// start is read as decimal 16, and it keeps alternate 3 because skipped settings still count.
it.each([
  {
    what: 'two memories in one setting',
    settings: ['@Internal Flash /0x08000000/04*016Kg,01*064Ka@Option Bytes /0x1FFFC000/01*016 e'],
    is: [
      ['internal_flash', 0x08000000, 0, '4 16384 w', '1 65536 r'],
      ['option_bytes', 0x1fffc000, 0, '1 16 w'],
    ],
  },
  {
    what: 'memories that are known to be described wrongly',
    settings: [
      '@External Flash /0x90000000/1001*128Kg,3*128Kg,20*128Ka',
      '@Option byte   /0x1FFFC000/01*512 g',
      '@InternalFlash /0x08000000/01*2Mg',
    ],
    is: [
      ['external_flash', 0x90000000, 0, '998 131072 w', '1 131072 w', '4 131072 w', '21 131072 r'],
      ['option_bytes', 0x1fffc000, 1, '1 512 w'],
      ['internal_flash', 0x08000000, 2, '1 2097152 w'],
    ],
  },
  {
    what: 'the rest beside what makes no sense',
    settings: ['@A /0x0/128Kg', 'B /0x0/1*1Kg', '@C /0x0', '@D\x01 /16/1*001Kg/more', ''],
    is: [['d', 16, 3, '1 1024 w']],
  },
])('reads $what', ({ settings, is }) => {
  expect(regions(...settings)).toEqual(is)
})

// The region spans 0 to 0x1fff in two pages. A block may cross the page border at 0x1000 but not
// the end, and even an empty block needs its start inside.
it.each([
  [0x0fff, 2, true],
  [0x1fff, 1, true],
  [0x1fff, 2, false],
  [0x2000, 0, false],
])('finds room for a block at %i of %i bytes: %s', (address, length, expected) => {
  const { a } = readChipInfo(['@A /0/2*4Kg'])
  // If the region were not parsed, the value would be undefined, which fails toBe(false) as well,
  // so the false cases cannot pass by accident.
  expect(a && isBlockUsable(address, length, a)).toBe(expected)
})
