/*
 * Checks the cell count, the legend and the look of the battery icon against tables of readings.
 */
import { expect, it } from 'vitest'
import { batteryLegend, batteryLook, estimateCellCount } from './battery'

// 13.05 V at 4.35 V is three full cells despite rounding; 13.06 V needs a fourth. Unusable numbers
// give one cell.
it.each([
  [16.8, 4.2, 4],
  [13.05, 4.35, 3],
  [13.06, 4.35, 4],
  [3.3, 4.2, 1],
  [0, 4.2, 1],
  [16.8, 0, 1],
  [NaN, 4.2, 1],
])('%d V at up to %d V per cell come from %d cells', (voltage, maximum, cells) => {
  expect(estimateCellCount(voltage, maximum)).toBe(cells)
})

/**
 * 15.4 / 4.2 is 3.67, so four cells: the warning level is 14 V, full is 16.8 V, and 15.4 V lies
 * halfway. With five cells the warning level is 17.5 V, and the same voltage counts as empty.
 */
const pack = { voltage: 15.4, vbatmaxcellvoltage: 4.2, vbatwarningcellvoltage: 3.5 }

it.each([
  [{ voltage: 16.8 }, '16.80V (4S)', 'state-ok', 100],
  [{}, '15.40V (4S)', 'state-ok', 50],
  [{ voltage: 13.2 }, '13.20V (4S)', 'state-empty state-warning', 100],
  [{ cellCount: 5 }, '15.40V (5S)', 'state-empty state-warning', 100],
  [{ voltage: 0 }, '0.00V (USB)', 'state-warning', 100],
  [{ cellCount: 0, batteryState: 0 }, '15.40V (4S)', 'state-ok', 50],
  [{ batteryState: 1 }, '15.40V (4S)', 'state-warning', 50],
  [{ batteryState: 3 }, '15.40V (4S)', 'state-not-present', 100],
  [{ batteryState: 4 }, '15.40V (4S)', 'state-init', 100],
  // Before the board has sent its limits.
  [{ vbatmaxcellvoltage: 0, vbatwarningcellvoltage: 0 }, '15.40V (1S)', 'state-ok', 100],
])('a battery of %o reads %s', (reported, legend, classes, fill) => {
  const battery = { ...pack, ...reported }
  const look = batteryLook(battery)
  expect(batteryLegend(battery)).toBe(legend)
  expect(look.classes.filter(Boolean).join(' ')).toBe(classes)
  expect(look.fill).toBeCloseTo(fill)
})
