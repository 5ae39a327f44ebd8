import { LED_BASE_FUNCTIONS, LED_FUNCTION_BITS } from '@/msp/messages/ledStripWord'
import type { LedRecord } from '@/msp/messages/ledStripWord'
import type { BoardState } from '@/msp/board/state'

/** The plan of the craft on which the pilot places his lights, and the strip that the board keeps. */

/** One place of the plan. Only a light with a number and a function goes to the board. */
export interface LedCell {
  /** Its place on the strip. */
  wireNumber: number | null
  functions: string[]
  directions: string[]
  colorIndex: number
  /** Nothing here changes these. */
  parameters?: number
  unnamed?: number
  /** Further lights in the same place, which are edited with it. */
  others?: LedCell[]
}
export type LedColor = BoardState['ledColors'][number]
export type LedModeColor = BoardState['ledModeColors'][number]

export const GRID_SIDE = 16

export const emptyCell = (): LedCell => ({
  wireNumber: null,
  functions: [],
  directions: [],
  colorIndex: 0,
})

/** Strips from elsewhere may have several in one place, one looking up and one down. */
export const lightsOf = (cell: LedCell): LedCell[] => [cell, ...(cell.others ?? [])]

export const getGridPosition = (index: number) => ({
  x: index % GRID_SIDE,
  y: Math.floor(index / GRID_SIDE),
})

/** The board has as many lights as it has room for, and fills the rest with these. */
const isUnused = ({ x, y, color, functions, directions, parameters, unnamed }: LedRecord) =>
  !(x || y || color || directions.length || parameters || unnamed) && functions.join() === 'c'

export function buildGridFromLedStrip(strip: readonly LedRecord[]): LedCell[] {
  const grid = Array.from({ length: GRID_SIDE ** 2 }, emptyCell)
  strip.forEach((light, wireNumber) => {
    const { x, y, color: colorIndex, functions, directions, ...rest } = light
    const cell = grid[y * GRID_SIDE + x]
    if (!cell || isUnused(light)) return
    const own = { wireNumber, functions: [...functions], directions: [...directions], colorIndex }
    if (cell.wireNumber === null) Object.assign(cell, own, rest)
    else cell.others = [...(cell.others ?? []), { ...own, ...rest }]
  })
  return grid
}

export const baseFunctionOf = ({ functions }: LedCell) =>
  functions.find((letter) => LED_BASE_FUNCTIONS.includes(letter)) ?? ''

/** Its modifiers alone do not count: the board has no "None", and would take it for "Color". */
const hasFunction = (light: LedCell) =>
  baseFunctionOf(light) !== '' || ((light.unnamed ?? 0) & LED_FUNCTION_BITS) > 0

export function buildLedStripFromGrid(grid: readonly LedCell[], length: number): LedRecord[] {
  const strip = Array.from({ length }, (): LedRecord => {
    return { x: 0, y: 0, functions: [], directions: [], color: 0 }
  })
  grid.forEach((cell, index) => {
    for (const light of lightsOf(cell)) {
      const { wireNumber, functions, directions, colorIndex: color, parameters, unnamed } = light
      if (wireNumber === null || !hasFunction(light)) continue
      const place = getGridPosition(index)
      strip[wireNumber] = { ...place, functions, directions, color, parameters, unnamed }
    }
  })
  return strip
}

/** The first gap in the numbers, or the one after the last. */
export function getNextWireNumber(grid: readonly LedCell[]): number {
  const used = new Set(grid.flatMap(lightsOf).map(({ wireNumber }) => wireNumber))
  let next = 0
  while (used.has(next)) next++
  return next
}

/** A light has one function; its modifiers and overlays stay. */
export const withBaseFunction = (functions: readonly string[], base: string) => [
  ...(base ? [base] : []),
  ...functions.filter((letter) => !LED_BASE_FUNCTIONS.includes(letter)),
]

export const withLetter = (letters: readonly string[], letter: string, isOn: boolean) => [
  ...letters.filter((other) => other !== letter),
  ...(isOn ? [letter] : []),
]

interface Point {
  x: number
  y: number
}

/** The cells that a rectangle touches. Its corners are counted in cells. */
export function cellsBetween(from: Point, to: Point): number[] {
  const span = (a: number, b: number) => {
    const first = Math.floor(Math.max(0, Math.min(a, b)))
    // One that ends on a line does not touch what lies behind it.
    const last = Math.max(first, Math.ceil(Math.min(GRID_SIDE, Math.max(a, b))) - 1)
    return Array.from({ length: last - first + 1 }, (_, i) => first + i)
  }
  const columns = span(from.x, to.x)
  return span(from.y, to.y).flatMap((row) => columns.map((column) => row * GRID_SIDE + column))
}

/** With `isToggling`, what is covered changes sides, and the rest of the selection before stays. */
export function selectCells(
  before: ReadonlySet<number>,
  covered: readonly number[],
  isToggling: boolean,
): Set<number> {
  if (!isToggling) return new Set(covered)
  const selection = new Set(before)
  for (const index of covered) if (!selection.delete(index)) selection.add(index)
  return selection
}

/** A colour as pages write it. The board's saturation runs the other way: 255 is white. */
export function hsvToColor(color: LedColor | undefined): string {
  if (!color || (color.s === 0 && color.v === 0)) return ''
  const saturation = 1 - color.s / 255
  const value = color.v / 255
  const lightness = ((2 - saturation) * value) / 2
  const isGrey = lightness === 0 || lightness === 1
  const range = lightness < 0.5 ? 2 * lightness : 2 - 2 * lightness
  const percent = isGrey ? 0 : ((saturation * value) / range) * 100
  return `hsl(${color.h}, ${percent}%, ${lightness * 100}%)`
}

const findModeColor = (colors: readonly LedModeColor[], mode: number, direction: number) =>
  colors.find((entry) => entry.mode === mode && entry.direction === direction)

export const getModeColor = (colors: readonly LedModeColor[], mode: number, direction: number) =>
  findModeColor(colors, mode, direction)?.color ?? 3

/** Gives whether the board has such a colour. */
export function setModeColor(
  colors: readonly LedModeColor[],
  mode: number,
  direction: number,
  color: number,
): boolean {
  const entry = findModeColor(colors, mode, direction)
  if (entry) entry.color = color
  return entry !== undefined
}

// Which controls a function has.
export const areModifiersActive = (base: string) => 'caf'.includes(base || '-')
export const areOverlaysActive = (base: string) => base !== ''
export const isWarningActive = (base: string) => !'lsg'.includes(base || '-')
export const isVtxActive = areModifiersActive
