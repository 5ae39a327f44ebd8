import { bitCheck } from '../board/bits'

/** One light of the strip. What it does and where it points are one-letter codes. */
export interface LedRecord {
  x: number
  y: number
  functions: string[]
  color: number
  directions: string[]
  /** Only boards before API 1.46 have them. */
  parameters?: number
  /** Bits that no letter stands for: functions and overlays of newer firmware. */
  unnamed?: number
}

export const LED_BASE_FUNCTIONS = ['c', 'f', 'a', 'l', 's', 'g', 'r', 'p', 'e', 'u']
/** Where a word has the number of its base function. */
export const LED_FUNCTION_BITS = 0xf00
export const LED_OVERLAYS = ['t', 'y', 'o', 'b', 'v', 'i', 'w']
export const LED_OVERLAYS_LEGACY = LED_OVERLAYS.filter((letter) => letter !== 'y')
export const LED_DIRECTIONS = ['n', 'e', 's', 'w', 'u', 'd']

/** Where the 32 bits of a light hold what. */
export interface LedStripWordLayout {
  overlays: string[]
  colorShift: number
  directionShift: number
  hasParameters: boolean
}

export const LED_STRIP_WORD_LAYOUT: LedStripWordLayout = {
  overlays: LED_OVERLAYS,
  colorShift: 22,
  directionShift: 26,
  hasParameters: false,
}

/** Before API 1.46. */
export const LED_STRIP_WORD_LAYOUT_LEGACY: LedStripWordLayout = {
  overlays: LED_OVERLAYS_LEGACY,
  colorShift: 18,
  directionShift: 22,
  hasParameters: true,
}

const lettersOf = (bits: number, letters: string[]) =>
  letters.filter((_, bit) => bitCheck(bits, bit))
const bitsOf = (chosen: string[], letters: string[]) =>
  letters.reduce((bits, letter, bit) => bits | (Number(chosen.includes(letter)) << bit), 0)

export function decodeLedStripWord(word: number, layout: LedStripWordLayout): LedRecord {
  const led: LedRecord = {
    x: (word >>> 4) & 0xf,
    y: word & 0xf,
    functions: [
      ...LED_BASE_FUNCTIONS.slice((word >>> 8) & 0xf).slice(0, 1),
      ...lettersOf(word >>> 12, layout.overlays),
    ],
    color: (word >>> layout.colorShift) & 0xf,
    directions: lettersOf(word >>> layout.directionShift, LED_DIRECTIONS),
    ...(layout.hasParameters && { parameters: word >>> 28 }),
  }
  const unnamed = word ^ encodeLedStripWord(led, layout)
  return unnamed === 0 ? led : { ...led, unnamed }
}

export function encodeLedStripWord(led: LedRecord, layout: LedStripWordLayout): number {
  const base = led.functions.find((letter) => LED_BASE_FUNCTIONS.includes(letter))
  const word =
    led.y |
    (led.x << 4) |
    ((base ? LED_BASE_FUNCTIONS.indexOf(base) : 0) << 8) |
    (bitsOf(led.functions, layout.overlays) << 12) |
    (led.color << layout.colorShift) |
    (bitsOf(led.directions, LED_DIRECTIONS) << layout.directionShift) |
    (layout.hasParameters ? (led.parameters ?? 0) << 28 : 0) |
    (led.unnamed ?? 0)
  return word >>> 0
}
