/*
 * Checks the way of a strip to the plan and back, the edits made in between, and the sending of
 * values that change quickly. The round trips compare whole records or encoded words, so that a
 * bit lost on the way shows up. Edits go through useLedSelection on a plain grid, without a
 * component or a board.
 */
import { expect, it } from 'vitest'
import {
  decodeLedStripWord,
  encodeLedStripWord,
  LED_STRIP_WORD_LAYOUT,
  LED_STRIP_WORD_LAYOUT_LEGACY,
} from '@/msp/messages/ledStripWord'
import type { LedRecord } from '@/msp/messages/ledStripWord'
import {
  buildGridFromLedStrip,
  buildLedStripFromGrid,
  cellsBetween,
  getNextWireNumber,
  hsvToColor,
  selectCells,
} from './ledGrid'
import { newestOnly } from './newestOnly'
import { useLedSelection } from './useLedSelection'

/**
 * A slot with nothing but 'c' counts as unused and gets no cell; it comes back as `unlit`, without
 * a function.
 */
const unused: LedRecord = { x: 0, y: 0, functions: ['c'], directions: [], color: 0 }
const unlit = { ...unused, functions: [] }
const light = (x: number, y: number, more: Partial<LedRecord> = {}): LedRecord => ({
  x,
  y,
  functions: ['f', 'w'],
  directions: ['n', 'e'],
  color: 7,
  ...more,
})

it('keeps each light with its number, and what nobody edits of it', () => {
  const strip = [light(15, 0), unused, light(0, 1, { parameters: 5 }), light(15, 15)]
  const grid = buildGridFromLedStrip(strip)
  const wired = grid.flatMap(({ wireNumber }, index) => (wireNumber === null ? [] : [index]))
  // A cell's index is y * 16 + x, so the light at (0, 1) is 16. The unused slot 1 is missing here,
  // yet the lights behind it keep their numbers 2 and 3.
  expect(wired).toEqual([15, 16, 255])
  expect(buildLedStripFromGrid(grid, 5)).toEqual([strip[0], unlit, strip[2], strip[3], unlit])
  expect(getNextWireNumber(grid)).toBe(1)

  const [, , , , , , , , , , , , , , , first, second] = grid
  if (first && second) {
    // Modifiers and overlays alone are no function, so this light drops out of the strip although
    // it keeps its number 0.
    first.functions = ['t', 'w']
    second.wireNumber = null
  }
  expect(buildLedStripFromGrid(grid, 4)).toEqual([unlit, unlit, unlit, strip[3]])
})

it('gives every word of a strip back as it was', () => {
  // One bit each, and then anything.
  const words = Array.from({ length: 256 }, (_, i) => (i < 32 ? 1 << i : i * 2654435761) >>> 0)
  // A single bit outside the position puts its light in cell 0, so many words share that cell and
  // come back only through `others`. The order holds because each light carries its own number.
  for (const layout of [LED_STRIP_WORD_LAYOUT, LED_STRIP_WORD_LAYOUT_LEGACY]) {
    const grid = buildGridFromLedStrip(words.map((word) => decodeLedStripWord(word, layout)))
    const strip = buildLedStripFromGrid(grid, 256)
    expect(strip.map((led) => encodeLedStripWord(led, layout))).toEqual(words)
  }
})

it('leaves lights where they are that share a cell, and edits them together', () => {
  const strip = [light(5, 5), light(5, 5, { directions: ['u'] }), light(5, 5, { unnamed: 1 << 20 })]
  const grid = buildGridFromLedStrip(strip)
  expect(buildLedStripFromGrid(grid, 3)).toEqual(strip)
  expect(getNextWireNumber(grid)).toBe(3)

  const selection = useLedSelection({ grid: () => grid, length: () => 3 })
  // Cell 85 holds all three lights, so one choice of colour reaches each of them.
  selection.select(new Set([5 * 16 + 5]))
  selection.chooseColor(9)
  expect(buildLedStripFromGrid(grid, 3)).toEqual(strip.map((led) => ({ ...led, color: 9 })))
  selection.unwireSelected()
  // Unwiring dropped the two further lights and freed every number, so the one that is left gets
  // 0.
  selection.finishSelection(true)
  expect(buildLedStripFromGrid(grid, 3)).toMatchObject([{ x: 5, y: 5 }, unlit, unlit])
})

it('keeps a function of newer firmware until another is chosen', () => {
  // The function is known only by its bits in `unnamed`; these alone keep the light on the strip.
  const strip = [light(2, 1, { functions: [], unnamed: 0xc00 })]
  const grid = buildGridFromLedStrip(strip)
  expect(buildLedStripFromGrid(grid, 1)).toEqual(strip)
  const selection = useLedSelection({ grid: () => grid, length: () => 1 })
  selection.select(new Set([18]))
  // The new function clears those bits, or the light would go out with two functions at once.
  selection.chooseFunction('a')
  expect(buildLedStripFromGrid(grid, 1)).toEqual([light(2, 1, { functions: ['a'], unnamed: 0 })])
})

it('selects what a rectangle touches; with Shift, that changes sides', () => {
  // Columns 1 to 2 and rows 1 to 2 are touched, whichever corner comes first.
  expect(cellsBetween({ x: 2.9, y: 2.1 }, { x: 1, y: 1.2 })).toEqual([17, 18, 33, 34])
  // A click without movement still covers one cell.
  expect(cellsBetween({ x: 3, y: 0 }, { x: 3, y: 0 })).toEqual([3])
  expect(cellsBetween({ x: 14.5, y: 15.5 }, { x: 99, y: 99 })).toEqual([254, 255])
  const before = new Set([1, 2, 3])
  // 2 was selected and leaves, 4 joins at the end. The order counts, as lights are numbered in it.
  expect([...selectCells(before, [2, 4], true)]).toEqual([1, 3, 4])
  expect([...selectCells(before, [2, 4], false)]).toEqual([2, 4])
})

it('shows colours as the strip does, whose saturation of 255 is white', () => {
  expect(hsvToColor({ h: 0, s: 0, v: 255 })).toBe('hsl(0, 100%, 50%)')
  expect(hsvToColor({ h: 0, s: 255, v: 255 })).toBe('hsl(0, 0%, 100%)')
  expect(hsvToColor({ h: 120, s: 0, v: 0 })).toBe('')
  expect(hsvToColor(undefined)).toBe('')
})

it('sends one value at a time, then the newest, and again what failed', async () => {
  let value = 0
  let answer: (word: 'yes' | 'no') => unknown = String
  const sent: number[] = []
  const sender = newestOnly(() => {
    sent.push(value)
    return new Promise<void>((resolve, reject) => {
      answer = (word) => (word === 'yes' ? resolve() : reject(new Error('refused')))
    })
  })
  // All three updates come while the first request is open, so they share one promise, and 2 is
  // never sent.
  const updates = [1, 2, 3].map((next) => {
    value = next
    return sender.update()
  })
  expect(sent).toEqual([1])
  answer('yes')
  await expect.poll(() => sent).toEqual([1, 3])
  answer('no')
  // The refused request fails every caller that waited, the first too, although its own value had
  // arrived.
  for (const update of updates) await expect(update).rejects.toThrow('refused')
  const settled = sender.settle()
  // The failure left the value due, so settling sends 3 again without a new update.
  expect(sent).toEqual([1, 3, 3])
  answer('yes')
  await settled
  // Nothing is due any more, so this sends nothing.
  await sender.settle()
  expect(sent).toHaveLength(3)
})
