/** Font files, and the pictures in them. */

export const glyphCount = 256
/** Of which the last ten say nothing, and are not sent to the board. */
export const glyphFieldSize = 64
export const glyphSize = 54
export const logoStart = 160

export type FontFormat = 'max7456' | 'fbsmall'

export interface OsdFont {
  /** The file that it came from, or "custom" once it has another logo. */
  name: string
  format: FontFormat
  /** Glyph after glyph. Each byte has four pixels, the first in its highest bits. */
  bytes: Uint8Array
}

const formats: Record<string, FontFormat> = { MAX7456: 'max7456', FBOSD_SMALL: 'fbsmall' }

/** Reads a font: a heading, then one line of eight binary digits for each byte. */
export function parseMCMFontFile(name: string, text: string): OsdFont {
  const [heading = '', ...lines] = text.trim().split(/\r?\n/)
  const format = formats[heading.trim()]
  if (!format) throw new Error('that font file doesnt have a valid header, giving up')
  if (
    lines.length !== glyphCount * glyphFieldSize ||
    !lines.every((line) => /^[01]{8}$/.test(line))
  ) {
    throw new Error('that font file has invalid or incomplete character data, giving up')
  }
  return { name, format, bytes: Uint8Array.from(lines, (line) => parseInt(line, 2)) }
}

/** The glyph's own size, and that of the cell it is seen in. */
interface Geometry {
  charWidth: number
  charHeight: number
  glyphWidth: number
  glyphHeight: number
}

const normalGeometry = { charWidth: 12, charHeight: 18, glyphWidth: 12, glyphHeight: 18 }
const smallModes = [
  { glyphWidth: 8, glyphHeight: 8 },
  { glyphWidth: 8, glyphHeight: 12 },
  { glyphWidth: 16, glyphHeight: 8 },
  { glyphWidth: 16, glyphHeight: 12 },
]

/** In a small font, the first glyph tells the sizes of the others: two bits each. */
export function getCharGeometry({ format, bytes }: OsdFont, code: number): Geometry {
  if (format !== 'fbsmall' || code >= logoStart) return normalGeometry
  const mode = ((bytes[code >> 2] ?? 0) >> (2 * (code & 3))) & 3
  return { charWidth: 8, charHeight: 12, glyphWidth: 8, glyphHeight: 8, ...smallModes[mode] }
}

const colours = ['black', undefined, 'white', undefined]

/** Runs of pixels of one colour become one rectangle. */
function drawRow({ bytes }: OsdFont, code: number, row: number, width: number): string {
  const colourAt = (x: number) => {
    const pixel = row * width + x
    const four = bytes[code * glyphFieldSize + (pixel >> 2)] ?? 0
    return colours[(four >> (6 - 2 * (pixel & 3))) & 3]
  }
  let drawn = ''
  for (let start = 0, x = 1; x <= width; x++) {
    const colour = colourAt(start)
    if (x < width && colourAt(x) === colour) continue
    if (colour) {
      drawn += `<rect x="${start}" y="${row}" width="${x - start}" height="1" fill="${colour}"/>`
    }
    start = x
  }
  return drawn
}

export function glyphToSvgDataUrl(font: OsdFont, code: number): string {
  const { charWidth, charHeight, glyphWidth, glyphHeight } = getCharGeometry(font, code)
  let drawn = ''
  if (font.format !== 'fbsmall' || code !== 0) {
    for (let row = 0; row < glyphHeight; row++) drawn += drawRow(font, code, row, glyphWidth)
  }
  return `data:image/svg+xml;utf8,<svg xmlns="http://www.w3.org/2000/svg" width="${charWidth}" height="${charHeight}" viewBox="0 0 ${charWidth} ${charHeight}" shape-rendering="crispEdges">${drawn}</svg>`
}
