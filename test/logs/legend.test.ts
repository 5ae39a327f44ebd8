// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import { ConvertFieldValue, decodeFieldToFriendly } from '@/logviewer/fields/fieldPresenter'
import { getFrameValue } from '@/logviewer/model/frame'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { writeLog } from './generator'
import { opened, servedRows } from './served'

// One test changes the altitude unit; empty storage and a fresh store keep that choice from
// reaching another test.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

/**
 * The texts hold for the units in force before any setting is changed. The battery's 16.00 V at
 * 4.00 V a cell means four cells.
 */
const legend: [field: string, raw: number, name: string, text: string][] = [
  ['gyroADC[0]', 250, 'Gyro [roll]', '250 °/s'],
  ['accSmooth[2]', 2048, 'Accel. [Z]', '1.00 g'],
  ['vbatLatest', 1600, 'Battery volt.', '16.00V, 4.00 V/cell'],
  ['motor[0]', 2047, 'Motor [1]', '100.00 %'],
  ['rssi', 512, 'RSSI', '50.00 %'],
  ['baroAlt', 2500, 'Barometer', '25.00 m'],
]

const headers = { vbatref: 1653, vbatcellvoltage: '330,350,430' }

/** What the legend says of each field of a log at one time. */
function readLegend() {
  const fields = legend.map(([name, raw]) => ({
    name,
    intra: [0, 0] as [number, number],
    inter: [1, 0] as [number, number],
    // The value is constant, so row 100 is as good as any other row.
    value: () => raw,
  }))
  const log = opened(writeLog({ seconds: 1, fields, headers }).bytes)
  const frame = servedRows(log)[100] ?? new Float64Array()
  return legend.map(([name]) => {
    const raw = getFrameValue(frame, log.getMainFieldIndexByName(name) ?? -1)
    const shown = ConvertFieldValue(log, name, true, raw)
    // Converting back has to return the raw number. A missing one becomes NaN, which no number is
    // close to, so the test fails.
    expect(ConvertFieldValue(log, name, false, shown)).toBeCloseTo(raw ?? NaN, 6)
    return [name, raw, fieldNameToFriendly(name), decodeFieldToFriendly(log, name, raw)]
  })
}

test('the legend shows the values of a log with their names and units', () => {
  expect(readLegend()).toEqual(legend)
  // The barometer is the last entry: 25.00 m times 3.28 gives 82.00 ft.
  useSettingsStore().userSettings.altitudeUnits = 2
  expect(readLegend().at(-1)?.at(-1)).toBe('82.00 ft')
})
