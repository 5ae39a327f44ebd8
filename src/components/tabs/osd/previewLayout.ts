import type { DisplayItem, ScreenSize } from './osdConfig'
import type { Preview, SymbolCell } from './previews'

/** How elements share the screen, and where they may stand. */

/** One character of the screen, and the element that it belongs to. */
export interface PreviewCell {
  field: DisplayItem | null
  charCode: number
}

export interface Bounds {
  minX: number
  maxX: number
  minY: number
  maxY: number
}

const isText = (preview: unknown): preview is string => typeof preview === 'string'
const isRows = (preview: Preview): preview is readonly string[] => isText(preview[0] ?? '')

/** How far an element reaches from where it stands. Texts end before their greatest values, icons at them. */
export function previewBounds(preview: Preview = ''): Bounds {
  if (isText(preview)) return { minX: 0, maxX: [...preview].length, minY: 0, maxY: 0 }
  if (isRows(preview)) {
    const longest = Math.max(0, ...preview.map((row) => [...row].length))
    return { minX: 0, maxX: longest, minY: 0, maxY: preview.length }
  }
  const [xs, ys] = [preview.map(({ x }) => x), preview.map(({ y }) => y)]
  return {
    minX: Math.min(...xs),
    maxX: Math.max(...xs),
    minY: Math.min(...ys),
    maxY: Math.max(...ys),
  }
}

const textCells = (text: string, y = 0): SymbolCell[] =>
  Array.from(text, (character, x) => ({ x, y, sym: character.codePointAt(0) ?? 32 }))

/** Its characters, each in columns and rows from where it stands. */
export function previewCells(preview: Preview): readonly SymbolCell[] {
  if (isText(preview)) return textCells(preview)
  return isRows(preview) ? preview.flatMap((row, y) => textCells(row, y)) : preview
}

export const wrapPosition = (position: number, total: number) =>
  ((position % total) + total) % total

/** An order always covers none; of two orders the higher one shows, and of equal ones the later. */
function placePreviewCell(
  buffer: PreviewCell[],
  index: number,
  field: DisplayItem,
  charCode: number,
) {
  const cell = buffer[index]
  if (!cell) return
  const { drawOrder } = cell.field ?? {}
  if (drawOrder !== undefined && drawOrder > (field.drawOrder ?? -1)) return
  buffer[index] = { field, charCode }
}

/** The screen with all elements that show in a profile. A text goes on in the next row. */
export function drawScreen(
  items: readonly DisplayItem[],
  previews: readonly (Preview | undefined)[],
  profile: number,
  size: ScreenSize,
): PreviewCell[] {
  const buffer = Array.from({ length: size.total }, (): PreviewCell => ({
    field: null,
    charCode: 32,
  }))
  items.forEach((item, i) => {
    const preview = previews[i]
    if (!preview || !item.isVisible[profile]) return
    const start = wrapPosition(item.position, size.total)
    for (const { x, y, sym } of previewCells(preview)) {
      placePreviewCell(buffer, start + x + y * size.x, item, sym)
    }
  })
  return buffer
}

const within = (value: number, lowest: number, highest: number) =>
  Math.min(Math.max(value, lowest), highest)

/** In the row where it was dropped, with all of its characters. */
function clampTextPosition(preview: Preview, position: number, size: ScreenSize, row: number) {
  const y = within(row, 0, size.y - 1)
  const x = within(position - y * size.x, 0, Math.max(0, size.x - previewBounds(preview).maxX))
  return y * size.x + x
}

/** One whose left edge would cross that of the screen goes to the start of the next row. */
function clampTextRowsPosition(position: number, size: ScreenSize, column: number, bounds: Bounds) {
  if (position < 0) return undefined
  let x = position % size.x
  let y = Math.floor(position / size.x)
  if (x > column) {
    x = 0
    y++
  } else x -= Math.max(0, x + bounds.maxX - size.x)
  y -= Math.max(0, y + bounds.maxY - size.y)
  return y * size.x + x
}

function clampSymbolPosition(position: number, size: ScreenSize, bounds: Bounds) {
  const shift = (value: number, least: number, greatest: number, length: number) => {
    if (value + least < 0) return -least
    return greatest > 0 && value + greatest >= length ? length - 1 - greatest : value
  }
  const column = wrapPosition(position, size.x)
  const x = shift(column, bounds.minX, bounds.maxX, size.x)
  const y = shift(Math.floor(position / size.x), bounds.minY, bounds.maxY, size.y)
  const clamped = y * size.x + x
  return clamped < 0 ? wrapPosition(clamped, size.x) : clamped
}

/** Where an element was taken, and where it stood then. */
export interface Grab {
  start: number
  cell: number
}

/** Where an element lands when the character by which it was taken is dropped on a cell, if it may. */
export function computeDropPosition(
  item: Pick<DisplayItem, 'ignoreSize'>,
  preview: Preview,
  { start, cell }: Grab,
  target: number,
  size: ScreenSize,
): number | undefined {
  const position = start + target - cell
  const column = target % size.x
  if (item.ignoreSize) return wrapPosition(position, size.total)
  if (isText(preview)) return clampTextPosition(preview, position, size, (target - column) / size.x)
  const bounds = previewBounds(preview)
  return isRows(preview)
    ? clampTextRowsPosition(position, size, column, bounds)
    : clampSymbolPosition(position, size, bounds)
}

type Align = (room: number, length: number) => number
const half = (value: number) => Math.floor(value / 2)
const third = (value: number) => Math.floor(value / 3)

const first: Align = () => 1
const last: Align = (room, length) => Math.max(1, room - length - 1)
const centred: Align = (room, length) => half(room - length)

const columns = [first, centred, last]
/** Where the place is taken, the search goes on into the screen. */
const rows: { align: Align; step: number }[] = [
  { align: first, step: 1 },
  { align: (room, length) => third(room) - half(length), step: 1 },
  { align: centred, step: 1 },
  { align: (room, length) => third(2 * room) - half(length), step: -1 },
  { align: (room, length) => room - length - 1, step: -1 },
]

/** The places that an element can be sent to, row by row: top or bottom, middle, left, centre, right. */
export const anchors = [
  ...(['TL', 'TC', 'TR', 'TML', 'TMC', 'TMR', 'LMC', 'CTR'] as const),
  ...(['RMC', 'BML', 'BMC', 'BMR', 'BL', 'BC', 'BR'] as const),
]
export type Anchor = (typeof anchors)[number]

/** The free place nearest to an anchor, one character off every edge. Pictures neither block nor are blocked. */
export function findAnchorPosition(
  item: DisplayItem,
  preview: Preview,
  anchor: Anchor,
  buffer: readonly PreviewCell[],
  size: ScreenSize,
  isPicture: (item: DisplayItem) => boolean,
): number | undefined {
  const place = anchors.indexOf(anchor)
  const row = rows[Math.floor(place / 3)]
  const column = columns[place % 3]
  if (!row || !column) return undefined

  const { minX, maxX, minY, maxY } = previewBounds(preview)
  const width = maxX - minX
  const height = isText(preview) ? 1 : maxY - minY
  const x = within(column(size.x, width), 1, Math.max(1, size.x - width - 1))
  let y = within(row.align(size.y, height), 1, Math.max(1, size.y - height - 1))

  const isTaken = (index: number) => {
    const other = buffer[index]?.field
    return other && other.index !== item.index && !isPicture(other)
  }
  const isFree = () => {
    if (!isText(preview)) return true
    for (let i = 0; i < width; i++) if (isTaken(y * size.x + x + i)) return false
    return true
  }
  for (; y >= 1 && y + height <= size.y - 1 && x + width <= size.x - 1; y += row.step) {
    if (isFree()) return (y - minY) * size.x + x - minX
  }
  return undefined
}
