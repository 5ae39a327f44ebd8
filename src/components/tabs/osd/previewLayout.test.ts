/*
 * Checks how previews are laid over each other on a grid and where an element may land when it is
 * dragged or sent to an anchor. Everything runs on plain numbers and hand-made items, with no
 * store or board. The tables give cells as column and row, which one helper turns into the linear
 * positions that the layout functions take and return.
 */
import { expect, it } from 'vitest'
import type { DisplayItem } from './osdConfig'
import { computeDropPosition, drawScreen, findAnchorPosition } from './previewLayout'
import type { Anchor } from './previewLayout'
import { horizonSidebars } from './previews'
import type { Preview } from './previews'

/**
 * 30 columns by 16 rows, so the total must stay 480. The helper below multiplies by the same 30:
 * column 4 in row 4 is 124.
 */
const size = { x: 30, y: 16, total: 480 }
const at = (x: number, y: number) => y * 30 + x

/**
 * Visible in profile 0 alone, which is why the tests draw that one. Without a draw order the item
 * covers what earlier ones drew, unless those have an order.
 */
const item = (index: number, position: number, drawOrder?: number): DisplayItem => ({
  name: `element ${index}`,
  label: () => '',
  help: () => '',
  draw: '',
  ignoreSize: false,
  isVisible: [true],
  variant: 0,
  index,
  position,
  drawOrder,
})

// An order of 0 still beats a missing one, which counts as -1 against it. Equal orders go to the
// later element.
it.each([
  { orders: [20, 10], shown: 'A' },
  { orders: [10, 20], shown: 'B' },
  { orders: [10, 10], shown: 'B' },
  { orders: [0, undefined], shown: 'A' },
  { orders: [undefined, undefined], shown: 'B' },
])('of two elements with the orders $orders, $shown shows', ({ orders, shown }) => {
  const items = orders.map((order, i) => item(i, at(4, 4), order))
  const cell = drawScreen(items, ['A', 'B'], 0, size)[at(4, 4)]
  expect(String.fromCodePoint(cell?.charCode ?? 0)).toBe(shown)
})

// ABC starts at 478, so its third character would be cell 480 and is dropped. XY starts at 89 and
// goes on at 90, the first column of row 3. Position 487 wraps to 7.
it('a text goes on in the next row, and a place beyond the screen is one on it', () => {
  const screen = drawScreen([item(0, at(28, 15)), item(1, at(29, 2))], ['ABC', 'XY'], 0, size)
  const used = screen.flatMap(({ field }, i) => (field ? i : []))
  expect(used).toEqual([at(29, 2), at(0, 3), at(28, 15), at(29, 15)])
  expect(drawScreen([item(0, 480 + 7)], ['A'], 0, size)[7]?.field).not.toBeNull()
})

/**
 * Four columns wide by its longest row and three rows high. Dropped at column 28 of row 15 it
 * moves back by 2 and up by 2, to column 26 of row 13.
 */
const rows = ['1234', '1', '2']

// The character by which an element is taken follows the pointer.
it.each<{ what: string; preview: Preview; start: number; cell: number; to: number; lands?: number }>([
  { what: 'a text', preview: 'ABCDE', start: at(5, 5), cell: at(7, 5), to: at(12, 9), lands: at(10, 9) },
  { what: 'a text at the right edge', preview: 'ABCDE', start: at(5, 5), cell: at(5, 5), to: at(28, 9), lands: at(25, 9) },
  { what: 'a text at the left edge', preview: 'ABCDE', start: at(5, 5), cell: at(9, 5), to: at(1, 9), lands: at(0, 9) },
  { what: 'rows over the left edge', preview: rows, start: at(5, 5), cell: at(8, 5), to: at(1, 9), lands: at(0, 9) },
  { what: 'rows at the bottom', preview: rows, start: at(5, 5), cell: at(5, 5), to: at(28, 15), lands: at(26, 13) },
  { what: 'rows before the first cell', preview: rows, start: at(5, 5), cell: at(8, 5), to: at(1, 0), lands: undefined },
  { what: 'sidebars at the left edge', preview: horizonSidebars, start: at(14, 7), cell: at(14, 7), to: at(3, 0), lands: at(7, 3) },
  { what: 'sidebars at the right edge', preview: horizonSidebars, start: at(14, 7), cell: at(14, 7), to: at(29, 15), lands: at(22, 12) },
])('$what', ({ preview, start, cell, to, lands }) => {
  expect(computeDropPosition({ ignoreSize: false }, preview, { start, cell }, to, size)).toBe(lands)
}) // prettier-ignore

it('an element of unknown size stays on the screen', () => {
  // 0 + 0 - 3 is -3, which wraps around the whole screen to 477.
  const grab = { start: at(0, 0), cell: at(3, 0) }
  expect(computeDropPosition({ ignoreSize: true }, 'UNKNOWN 1', grab, 0, size)).toBe(477)
})

// For BR, five characters start at column 30 - 5 - 1 = 24 and row 16 - 1 - 1 = 14. An element at
// column 26 overlaps them there, so the search steps up to row 13. With rows 0 to 14 all taken at
// the centre, nothing is found.
it.each<{ anchor: Anchor; others: number[]; found?: number }>([
  { anchor: 'BR', others: [], found: at(24, 14) },
  { anchor: 'BR', others: [at(26, 14)], found: at(24, 13) },
  { anchor: 'TL', others: [at(1, 1), at(1, 2)], found: at(1, 3) },
  { anchor: 'CTR', others: [], found: at(12, 7) },
  { anchor: 'TC', others: Array.from({ length: 15 }, (_, y) => at(12, y)), found: undefined },
])('$anchor beside $others.length others', ({ anchor, others, found }) => {
  // It is drawn too, but its own cells do not block it, because they carry its index.
  const placed = item(0, 0)
  const items = [placed, ...others.map((position, i) => item(i + 1, position))]
  const screen = drawScreen(items, items.map((_, i) => (i ? 'OTHER' : 'ABCDE')), 0, size) // prettier-ignore
  expect(findAnchorPosition(placed, 'ABCDE', anchor, screen, size, () => false)).toBe(found)
})
