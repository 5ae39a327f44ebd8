/** How the recorder packs numbers. */

/** A number of any length, lowest seven bits first. */
export function unsigned(value: number): number[] {
  const rest = value >>> 0
  return rest < 128 ? [rest] : [(rest & 127) | 128, ...unsigned(rest >>> 7)]
}

/** The same with the sign in the lowest bit. */
export const signed = (value: number) => unsigned(value < 0 ? -2 * value - 1 : 2 * value)

export const littleEndian = (value: number, count: number) =>
  Array.from({ length: count }, (_, i) => (value >> (8 * i)) & 255)

const fits = (value: number, bits: number) => value >= -(2 ** (bits - 1)) && value < 2 ** (bits - 1)

/** Numbers of chosen widths one behind the other, highest bit first, filled up to whole bytes. */
function packed(parts: [width: number, value: number][]): number[] {
  const bits = parts
    .map(([width, value]) =>
      (value >>> 0)
        .toString(2)
        .padStart(32, '0')
        .slice(32 - width),
    )
    .join('')
  return (bits.match(/.{1,8}/g) ?? []).map((byte) => parseInt(byte.padEnd(8, '0'), 2))
}

/** Two bits for each selector, the first one lowest. */
const selectorByte = (selectors: number[]) =>
  selectors.reduce((bits, selector, i) => bits | (selector << (2 * i)), 0)

/** Three numbers in the first of three layouts that holds them, or else with a width for each. */
function triple(layouts: { widths: number[]; unused: number[] }[], values: number[]): number[] {
  const number = layouts.findIndex(({ widths }) =>
    values.every((value, i) => fits(value, widths[i] ?? 0)),
  )
  const layout = layouts[number]
  if (layout) {
    const fields = values.flatMap((value, i): [number, number][] => [
      [layout.unused[i] ?? 0, -1],
      [layout.widths[i] ?? 0, value],
    ])
    return packed([[2, number], ...fields])
  }
  const selectors = values.map((value) => [8, 16, 24, 32].findIndex((width) => fits(value, width)))
  return [
    0b11000000 | selectorByte(selectors),
    ...values.flatMap((value, i) => littleEndian(value, (selectors[i] ?? 0) + 1)),
  ]
}

const tripleLayouts = [
  { widths: [2, 2, 2], unused: [0, 0, 0] },
  { widths: [4, 4, 4], unused: [2, 0, 0] },
  { widths: [6, 6, 6], unused: [0, 2, 2] },
]
const tightTripleLayouts = [
  { widths: [2, 2, 2], unused: [0, 0, 0] },
  { widths: [5, 5, 4], unused: [0, 0, 0] },
  { widths: [8, 7, 7], unused: [0, 0, 0] },
]

/** Four numbers of 0, 4, 8 or 16 bits, packed without regard to byte borders. */
function quad(values: number[]): number[] {
  const widths = [0, 4, 8, 16]
  const selectors = values.map((value) => widths.findIndex((width) => fits(value, width)))
  const fields = values.map((value, i): [number, number] => [widths[selectors[i] ?? 0] ?? 0, value])
  return [selectorByte(selectors), ...packed(fields)]
}

/** The older layout: whole bytes, of which two neighbours of 4 bits share one. */
function alignedQuad(values: number[]): number[] {
  let header = 0
  const bytes: number[] = []
  for (let i = 0; i < 4; i++) {
    const [value = 0, next = 0] = values.slice(i)
    if (value === 0) continue
    if (fits(value, 4) && fits(next, 4)) {
      // The neighbour's own selector says something else, which a reader must not heed.
      header |= (0b1101 << (2 * i)) & 255
      bytes.push((value & 15) | ((next & 15) << 4))
      i++
    } else {
      const size = fits(value, 8) ? 1 : 2
      header |= (size + 1) << (2 * i)
      bytes.push(...littleEndian(value, size))
    }
  }
  return [header, ...bytes]
}

function optional(values: number[]): number[] {
  if (values.length === 1) return values.flatMap(signed)
  const header = values.reduce((bits, value, i) => bits | (value === 0 ? 0 : 1 << i), 0)
  return [header, ...values.filter((value) => value !== 0).flatMap(signed)]
}

/** A group of values in one of the numbered encodings. */
export function encoded(encoding: number, values: number[], dataVersion: number): number[] {
  switch (encoding) {
    case 0:
      return values.flatMap(signed)
    case 1:
      return values.flatMap(unsigned)
    case 3:
      return values.flatMap((value) => unsigned(-value & 0x3fff))
    case 6:
      return optional(values)
    case 7:
      return triple(tripleLayouts, values)
    case 8:
      return dataVersion < 2 ? alignedQuad(values) : quad(values)
    case 10:
      return triple(tightTripleLayouts, values)
    default:
      return []
  }
}

/** How many fields the first of these encodings takes together. */
export function groupSize(encodings: number[]): number {
  const [encoding] = encodings
  if (encoding === 7 || encoding === 10) return 3
  if (encoding === 8) return 4
  if (encoding !== 6) return 1
  const others = encodings.slice(0, 8).findIndex((other) => other !== 6)
  return others < 0 ? Math.min(8, encodings.length) : others
}
