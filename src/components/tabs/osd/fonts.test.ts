// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { drawFont, fonts } from '../../../../scripts/osd-fonts.js'
import { getCharGeometry, glyphToSvgDataUrl, parseMCMFontFile } from './fontFile'
import { cutLogo, findWrongColour, logoSize } from './logo'
import { FONT_TYPES } from './osdFont'
import { osdSymbols } from './symbols'

const text = drawFont('default')
/**
 * Counts rectangles, each a run of one colour, not single pixels. The quote after the 1 keeps out
 * the svg element's own height of 12 or 18.
 */
const pixelsOf = (url: string) => [...url.matchAll(/width="(\d+)" height="1"/g)].length

it.each(FONT_TYPES)('the font $file has all that previews show', ({ file }) => {
  expect(fonts).toHaveProperty(file)
  const font = parseMCMFontFile(file, drawFont(file))
  const ascii = Array.from({ length: 63 }, (_, i) => 33 + i)
  const arrows = Array.from({ length: 16 }, (_, i) => 96 + i)
  const bars = Array.from({ length: 9 }, (_, i) => 128 + i)
  const codes = [...ascii, ...arrows, ...bars, ...Object.values(osdSymbols)]
  const unseen = codes.filter((code) => pixelsOf(glyphToSvgDataUrl(font, code)) === 0)
  // The corner of the logo is empty.
  expect(unseen.filter((code) => code !== osdSymbols.LOGO)).toEqual([osdSymbols.BLANK])
})

it('tells the size of small characters', () => {
  const small = parseMCMFontFile('small', drawFont('FBsmallone'))
  expect(getCharGeometry(small, 5)).toMatchObject({ charWidth: 8, glyphWidth: 8, glyphHeight: 12 })
  // The third and fourth bit of the second byte.
  small.bytes[1] = 0b1100
  // Code 5 has its mode in byte 1, shifted by 2 × (5 & 3) = 2, so 0b1100 gives mode 3. The cell
  // stays 8 wide although the glyph is now 16.
  expect(getCharGeometry(small, 5)).toMatchObject({ charWidth: 8, glyphWidth: 16, glyphHeight: 12 })
  expect(getCharGeometry(small, 160)).toMatchObject({ charWidth: 12, glyphHeight: 18 })
})

it('takes files from Windows, and no damaged ones', () => {
  expect(parseMCMFontFile('', `${text.replaceAll('\n', '\r\n')}\r\n`).bytes).toHaveLength(16384)
  // The heading is matched by case. Nine characters are one line with its break, which leaves
  // 16383 lines. A space in the middle survives the trim, so that line is no longer just eight
  // digits.
  for (const [damaged, reason] of [
    [text.replace('MAX7456', 'max7456'), 'header'],
    [text.slice(0, -9), 'incomplete'],
    [text.replace('\n01010101\n', '\n01010101 \n'), 'incomplete'],
    ['<!doctype html>', 'header'],
  ] as const) {
    expect(() => parseMCMFontFile('', damaged), reason).toThrow(reason)
  }
})

it('cuts a logo into glyphs, and finds the pixel that fits none', () => {
  const green = [0, 255, 0, 255]
  const pixels = Uint8ClampedArray.from(
    Array.from({ length: logoSize.width * logoSize.height }, () => green).flat(),
  )
  const set = (x: number, y: number, colour: number[]) =>
    pixels.set(colour, (y * logoSize.width + x) * 4)
  // 0x55 is four transparent pixels. The ten bytes behind each tile's 54 must hold it too.
  expect(new Set(cutLogo(pixels))).toEqual(new Set([0x55]))

  // The top right tile, and the one below the top left one.
  set(276, 0, [255, 255, 255, 255])
  set(3, 18, [0, 0, 0, 255])
  const bytes = cutLogo(pixels)
  // 276 is 23 × 12, so white (10) is the first pixel of tile 23, in the highest bits. Black (00)
  // is the fourth pixel of tile 24, in the lowest.
  expect([bytes[23 * 64], bytes[24 * 64]]).toEqual([0b10010101, 0b01010100])
  expect(findWrongColour(pixels)).toBeUndefined()

  // Colours must match exactly: a green of 254 is already wrong.
  set(7, 3, [0, 254, 0, 255])
  expect(findWrongColour(pixels)).toEqual({ valueR: 0, valueG: 254, valueB: 0, posX: 7, posY: 3 })
})
