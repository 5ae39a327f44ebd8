// Draws the fonts of the OSD: white strokes in a black outline, on a transparent cell of 12 × 18
// pixels. Every build makes the files anew.

/**
 * Strokes from point to point, on a grid of 5 × 7: "06002040" goes from column 0, row 6 to column 0,
 * row 0 and on. A blank lifts the pen.
 */
/** @type {Record<string, string>} */
// prettier-ignore
const letters = {
  '!': '2024 26', '"': '1012 3032', '#': '1016 3036 0242 0444', $: '413010010213334445361605 2026',
  '%': '0010110100 4006 3545463635', '&': '46121120310405162644', "'": '2022', '(': '30212536',
  ')': '10212516', '*': '2125 0244 0442', '+': '2125 0343', ',': '252616', '-': '0343', '.': '26',
  '/': '4006', 0: '100105163645413010', 1: '112026 1636', 2: '01103041420646',
  3: '01103041423313 334445361605', 4: '36300444', 5: '400003334445361605',
  6: '4130100105163645443303', 7: '0040412326', 8: '1001021333444536160504133342413010',
  9: '0516364541301001021343', ':': '22 25', ';': '22 252616', '<': '410345', '=': '0242 0444',
  '>': '014305', '?': '01103041422324 26', '@': '3616050110304144342223',
  A: '0602204246 0444', B: '00063645443303 0030414233', C: '4130100105163645',
  D: '00063645413000', E: '40000646 0333', F: '400006 0333', G: '41301001051636454323',
  H: '0006 4046 0343', I: '1030 2026 1636', J: '4045361605', K: '0006 400346', L: '000646',
  M: '0600224046', N: '06004640', O: '100105163645413010', P: '06003041423303',
  Q: '100105163645413010 2446', R: '06003041423303 2346', S: '413010010213334445361605',
  T: '0040 2026', U: '000516364540', V: '002640', W: '0006244640', X: '0046 4006',
  Y: '002340 2326', Z: '00400646', '[': '30101636', '\\': '0046', ']': '10303616', '^': '032043',
  _: '0646',
}

/** The digits of a display with seven segments. @type {Record<string, string>} */
// prettier-ignore
const segments = {
  0: '0006464000', 1: '4046', 2: '004043030646', 3: '00404606 0343', 4: '000343 4046',
  5: '400003434606', 6: '400006464303', 7: '004046', 8: '0006464000 0343', 9: '430300404606',
}

/** @param {string} level */
const battery = (level) => `25959f2f25 #4374${level && ` #4${level}7d`}`

/** The icons, on the pixels of their cell: 0 to 9 and a to h count up to 17. "#" fills a rectangle. */
/** @type {Record<number, string>} */
// prettier-ignore
const icons = {
  1: '6f65 2267a222', 2: 'a549ad', 3: '15791d', 4: '2eae 6e65 #4283', 8: '4272754542',
  9: '47777a4a47', 10: '4c7c7f4f4c', 11: '09b9 606h', 16: '2272a5af2f22 4888 4b8b',
  17: '1962a9 393f8f89', 19: '3989', 20: '1da5 191d5d a9a565', 21: '19a9 366396 3c6f9c',
  22: '606h', 23: '09b9', 28: '656d', 29: '686d', 30: '15757c1c15 454c 79b9',
  31: '06363b0b 3858 55a5ac5c55 858c',
  112: '1e194575a9ae 5e89', 113: '2f2aaaa4 #1e3g #92b4', 114: '39b9',
  115: '0919 a9b9 47777b4b47', 116: '0989', 117: '6e64 376497', 118: '646e 3b6e9b',
  119: '29a9 65a96d', 120: 'a929 65296d', 122: '5a53737a 5a3c3e5g7g9e9c7a #5c7e',
  123: '#0d1f #3a4f #677f #94af', 127: '1gag 6d62 366296',
  138: 'b3232ebe', 139: '03b3 0ebe #05bc', 140: '03b3 0ebe #057c', 141: '03b3 0ebe',
  142: '03b3 0ebe #053c', 143: '03939e0e #a7ba',
  144: battery('7'), 145: battery('8'), 146: battery('9'), 147: battery('a'), 148: battery('b'),
  149: battery('c'), 150: battery('9'), 151: battery(''),
  155: '44262b4e7e9b9674 #5268', 156: '19a37e5a19 5aa3',
}
/** Firmware that draws what no application knows of gets a small box. */
const box = '37878c3c37'

/** Units and names, in rows of small letters. */
/** @type {Record<number, string>} */
// prettier-ignore
const words = {
  6: 'V', 7: 'MA H', 12: 'M', 13: 'F', 14: 'C', 15: 'FT', 24: 'N', 25: 'S', 26: 'E', 27: 'W',
  125: 'KM', 126: 'MI', 137: 'LA T', 152: 'LO N', 153: 'FT S', 154: 'A', 157: 'MP H', 158: 'KM H',
  159: 'M S',
}

/**
 * @typedef {object} Style
 * @property {number} [stroke] How thick letters are.
 * @property {number} [width] Of letters, in pixels.
 * @property {number} [height] Of letters, in pixels.
 * @property {number} [slant] How far they lean to the right, for each pixel of height.
 * @property {Record<string, string>} [digits]
 * @property {number} [lines] How thick icons are.
 * @property {boolean} [small] In cells of 8 × 12 pixels, save the logo.
 */

/** @type {Record<string, Style>} */
export const fonts = {
  default: { stroke: 2, width: 8, height: 12 },
  bold: { stroke: 3, width: 9, height: 13, lines: 2 },
  large: { stroke: 2, width: 9, height: 15 },
  extra_large: { stroke: 2, width: 10, height: 16, lines: 2 },
  dravolinex: { stroke: 2, width: 9, height: 11, slant: 0.1, lines: 2 },
  digital: { stroke: 2, width: 8, height: 13, digits: segments },
  clarity: { stroke: 1, width: 7, height: 11 },
  vision: { stroke: 2, width: 7, height: 12, slant: 0.2 },
  impact: { stroke: 3, width: 8, height: 15 },
  impact_mini: { stroke: 2, width: 6, height: 10 },
  FBsmallone: { stroke: 1, width: 6, height: 9, small: true },
}

const [black, transparent, white] = [0, 1, 2]

class Picture {
  /** @param {number} width @param {number} height */
  constructor(width, height) {
    this.width = width
    this.height = height
    this.pixels = new Uint8Array(width * height).fill(transparent)
  }

  /** @param {number} x @param {number} y */
  at(x, y) {
    return this.pixels[y * this.width + x] ?? transparent
  }

  /** @param {number} left @param {number} top @param {number} right @param {number} bottom */
  fill(left, top, right, bottom) {
    for (let y = Math.max(0, top); y <= Math.min(bottom, this.height - 1); y++) {
      for (let x = Math.max(0, left); x <= Math.min(right, this.width - 1); x++) {
        this.pixels[y * this.width + x] = white
      }
    }
  }

  /** @param {number} left @param {number} top @param {number} width @param {number} height */
  cut(left, top, width, height) {
    const part = new Picture(width, height)
    part.pixels = part.pixels.map((_, i) =>
      this.at(left + (i % width), top + Math.floor(i / width)),
    )
    return part
  }

  /** With a square pen, whose top left corner goes from one point to the other. */
  /** @param {number[]} from @param {number[]} to @param {number} pen */
  line([x0 = 0, y0 = 0], [x1 = 0, y1 = 0], pen) {
    const steps = Math.max(Math.abs(x1 - x0), Math.abs(y1 - y0), 0.5) * 2
    for (let step = 0; step <= steps; step++) {
      const x = Math.round(x0 + ((x1 - x0) * step) / steps)
      const y = Math.round(y0 + ((y1 - y0) * step) / steps)
      this.fill(x, y, x + pen - 1, y + pen - 1)
    }
  }

  /** Strokes as in the tables above, with each point put in its place. */
  /** @param {string} strokes @param {(x: number, y: number) => number[]} place @param {number} pen */
  draw(strokes, place, pen) {
    for (const stroke of strokes.split(' ')) {
      const isFilled = stroke.startsWith('#')
      const points = (stroke.match(/[0-9a-h]{2}/g) ?? []).map((point) =>
        place(parseInt(point[0] ?? '', 18), parseInt(point[1] ?? '', 18)),
      )
      if (isFilled) {
        const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = points.flat().map(Math.round)
        this.fill(x0, y0, x1, y1)
      } else points.forEach((point, i) => this.line(points[i - 1] ?? point, point, pen))
    }
    return this
  }

  /** A letter in a box. */
  /** @param {string} strokes @param {{ left: number, top: number, width: number, height: number, slant?: number }} frame @param {number} pen */
  write(strokes, { left, top, width, height, slant = 0 }, pen) {
    const place = (/** @type {number} */ x, /** @type {number} */ y) => [
      left + (x * (width - pen)) / 4 + slant * height * (0.5 - y / 6),
      top + (y * (height - pen)) / 6,
    ]
    return this.draw(strokes, place, pen)
  }

  /** Puts black around all that is white. */
  outline() {
    const whites = this.pixels.slice()
    whites.forEach((pixel, i) => {
      if (pixel !== white) return
      const [x, y] = [i % this.width, Math.floor(i / this.width)]
      for (let dy = -1; dy <= 1; dy++) {
        for (let dx = -1; dx <= 1; dx++) {
          const isInside = x + dx >= 0 && x + dx < this.width && y + dy >= 0 && y + dy < this.height
          if (isInside && this.at(x + dx, y + dy) === transparent) {
            this.pixels[(y + dy) * this.width + x + dx] = black
          }
        }
      }
    })
    return this
  }
}

/** Sixteen directions, from down against the clock. */
/** @param {Picture} picture @param {number} direction */
function drawArrow(picture, direction) {
  const { width, height } = picture
  const length = width * 0.42
  const turn = (direction * Math.PI) / 8
  const at = (/** @type {number} */ angle, /** @type {number} */ distance) => [
    width / 2 - 1 + Math.sin(angle) * distance,
    height / 2 - 1 + Math.cos(angle) * distance,
  ]
  const tip = at(turn, length)
  picture.line(at(turn + Math.PI, length), tip, width > 8 ? 2 : 1)
  for (const side of [turn + 1.25, turn - 1.25]) picture.line(at(side, length * 0.8), tip, 1)
}

/** @param {number} code @param {Style} style */
function drawGlyph(code, { stroke = 2, width = 8, height = 12, lines = 1, slant, digits, small }) {
  const picture = small ? new Picture(8, 12) : new Picture(12, 18)
  const [scaleX, scaleY] = [picture.width / 12, picture.height / 18]
  const letter = String.fromCharCode(code)
  const strokes = digits?.[letter] ?? letters[letter]
  if (strokes) {
    const left = Math.floor((picture.width - width) / 2)
    const top = Math.floor((picture.height - height) / 2)
    return picture.write(strokes, { left, top, width, height, slant }, stroke).outline()
  }
  if (code >= 96 && code <= 111) drawArrow(picture, code - 96)
  else if (code >= 128 && code <= 136) {
    const top = Math.round((code - 128) * 2 * scaleY)
    picture.fill(0, top, picture.width, small ? top : top + 1)
  } else if (words[code]) {
    const rows = words[code].split(' ')
    const isLetter = words[code].length === 1
    rows.forEach((row, y) =>
      [...row].forEach((each, x) => {
        const frame = {
          left: Math.round((isLetter ? 2 : x * 6) * scaleX),
          top: Math.round((rows.length === 1 ? 4 : 2 + y * 8) * scaleY),
          width: Math.round((isLetter ? 8 : 5) * scaleX),
          height: Math.round((rows.length === 1 ? 10 : 6) * scaleY),
        }
        picture.write(letters[each] ?? '', frame, 1)
      }),
    )
  } else if (code !== 32) {
    const place = (/** @type {number} */ x, /** @type {number} */ y) => [x * scaleX, y * scaleY]
    picture.draw(icons[code] ?? box, place, small ? 1 : lines)
  }
  return picture.outline()
}

/** Four pixels to a byte. The rest of the glyph's 64 bytes is transparent. */
/** @param {Picture} picture */
function pack({ pixels }) {
  const bytes = new Uint8Array(64).fill(0x55)
  pixels.forEach((pixel, i) => {
    const shift = 6 - 2 * (i & 3)
    bytes[i >> 2] = ((bytes[i >> 2] ?? 0) & ~(3 << shift)) | (pixel << shift)
  })
  return bytes
}

/** The application's emblem and name, four rows of 24 glyphs. */
const logo = (() => {
  const picture = new Picture(288, 72)
  const rotors = [[6, 6], [46, 6], [6, 46], [46, 46]] // prettier-ignore
  for (const [left = 0, top = 0] of rotors) {
    picture.write('10304145361605011030', { left, top, width: 20, height: 20 }, 3)
  }
  picture.line([22, 22], [46, 46], 4)
  picture.line([46, 22], [22, 46], 4)
  ;[...'DRAVOLINEX'].forEach((letter, i) => {
    picture.write(letters[letter] ?? '', { left: 80 + i * 20, top: 20, width: 16, height: 32 }, 4)
  })
  picture.outline()
  return Array.from({ length: 96 }, (_, i) =>
    pack(picture.cut((i % 24) * 12, Math.floor(i / 24) * 18, 12, 18)),
  )
})()

/** @param {string} name */
export function drawFont(name) {
  const style = fonts[name] ?? {}
  const glyphs = Array.from({ length: 160 }, (_, code) => pack(drawGlyph(code, style)))
  // In a small font, the first glyph tells the sizes of the others: 8 × 12 pixels, all of them.
  if (style.small) glyphs[0]?.fill(0x55)
  const lines = [...glyphs, ...logo].flatMap((glyph) =>
    Array.from(glyph, (byte) => byte.toString(2).padStart(8, '0')),
  )
  return [style.small ? 'FBOSD_SMALL' : 'MAX7456', ...lines, ''].join('\n')
}

const folder = 'resources/osd/2'

/** Puts the fonts beside the application, or serves them. @returns {import('vite').Plugin} */
export const osdFonts = () => ({
  name: 'osd-fonts',
  generateBundle() {
    for (const name of Object.keys(fonts)) {
      this.emitFile({ type: 'asset', fileName: `${folder}/${name}.mcm`, source: drawFont(name) })
    }
  },
  configureServer: (server) => {
    server.middlewares.use((request, response, next) => {
      const name = request.url?.match(/\/resources\/osd\/2\/(\w+)\.mcm$/)?.[1]
      if (name && name in fonts) response.end(drawFont(name))
      else next()
    })
  },
})
