import { glyphCount, glyphFieldSize, logoStart } from './fontFile'
import type { OsdFont } from './fontFile'

/** The picture that the OSD shows when it starts: the last glyphs of its font, row by row. */

const [tileWidth, tileHeight] = [12, 18]
const tilesAcross = 24
export const logoSize = { width: tilesAcross * tileWidth, height: 4 * tileHeight }

/** Red, green, blue and opacity of each pixel, row by row. */
export type Pixels = Uint8ClampedArray

/** Green stands for what is transparent. */
const colourCodes = new Map([
  ['0-255-0', 1],
  ['0-0-0', 0],
  ['255-255-255', 2],
])
const codeAt = (pixels: Pixels, x: number, y: number) =>
  colourCodes.get(
    pixels
      .subarray((y * logoSize.width + x) * 4)
      .slice(0, 3)
      .join('-'),
  )

/** The first pixel that no glyph can show. */
export function findWrongColour(pixels: Pixels) {
  for (let y = 0; y < logoSize.height; y++) {
    for (let x = 0; x < logoSize.width; x++) {
      if (codeAt(pixels, x, y) !== undefined) continue
      const [valueR, valueG, valueB] = pixels.subarray((y * logoSize.width + x) * 4)
      return { valueR, valueG, valueB, posX: x, posY: y }
    }
  }
  return undefined
}

/** The logo as the bytes of its glyphs, each filled up with transparent pixels. */
export function cutLogo(pixels: Pixels): Uint8Array {
  const bytes = new Uint8Array((glyphCount - logoStart) * glyphFieldSize).fill(0x55)
  for (let tile = 0; tile < glyphCount - logoStart; tile++) {
    const left = (tile % tilesAcross) * tileWidth
    const top = Math.floor(tile / tilesAcross) * tileHeight
    for (let pixel = 0; pixel < tileWidth * tileHeight; pixel++) {
      const x = left + (pixel % tileWidth)
      const y = top + Math.floor(pixel / tileWidth)
      const code = codeAt(pixels, x, y) ?? 1
      const at = tile * glyphFieldSize + (pixel >> 2)
      const shift = 6 - 2 * (pixel & 3)
      bytes[at] = ((bytes[at] ?? 0) & ~(3 << shift)) | (code << shift)
    }
  }
  return bytes
}

export function replaceLogoInFont(font: OsdFont, pixels: Pixels): OsdFont {
  const bytes = font.bytes.slice()
  bytes.set(cutLogo(pixels), logoStart * glyphFieldSize)
  return { ...font, name: 'custom', bytes }
}
