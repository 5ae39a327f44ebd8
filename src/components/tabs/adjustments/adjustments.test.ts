/*
 * Checks the way of adjustment slots from the board into editable rows and back, and how the
 * choice of a function or mode shows in the centre value.
 */
import { expect, it } from 'vitest'
import {
  adjustmentMode,
  chooseFunction,
  chooseMode,
  enable,
  readAdjustments,
  usedAdjustments,
  writeAdjustments,
} from './adjustments'

const slot = (start: number, end: number, rest = {}) => ({
  slotIndex: 0,
  auxChannelIndex: 0,
  range: { start, end },
  adjustmentFunction: 0,
  auxSwitchChannelIndex: 0,
  adjustmentCenter: 0,
  adjustmentScale: 0,
  ...rest,
})

// Equal ends mean a slot is off. The fourth, at 1500 to 1500, is therefore written back blank,
// without its function 4. Once enabled it still has that function, because only the range is
// replaced.
it('keeps each slot in its place, and empties those that are switched off', () => {
  const used = slot(1300, 1700, { slotIndex: 3, adjustmentFunction: 1, adjustmentCenter: 30 })
  const slots = [slot(900, 900), used, slot(900, 900), slot(1500, 1500, { adjustmentFunction: 4 })]
  const rows = readAdjustments(slots)
  // The first row is off, but offered as the free one.
  expect(usedAdjustments(rows)).toEqual([rows[0], rows[1]])
  expect(writeAdjustments(rows)).toEqual([slots[0], used, slots[2], slot(900, 900)])
  for (const row of rows) enable(row, !row.enabled)
  expect(writeAdjustments(rows)).toEqual([
    slot(1300, 1700),
    slot(900, 900),
    slot(1300, 1700),
    slot(1300, 1700, { adjustmentFunction: 4 }),
  ])
})

it('changes in steps, around a centre, or chooses', () => {
  const [row] = readAdjustments([slot(1300, 1700)])
  if (!row) throw new Error('There is no row.')
  chooseMode(row, 'absolute')
  expect([adjustmentMode(row), row.adjustmentCenter]).toEqual(['absolute', 50])
  chooseFunction(row, 12)
  // Choosing a selection function also clears the centre of 50.
  expect([adjustmentMode(row), row.adjustmentCenter]).toEqual(['selection', 0])
  chooseFunction(row, 1)
  expect(adjustmentMode(row)).toBe('step')
})
