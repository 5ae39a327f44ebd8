// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { getDebugModeIndex } from '@/logviewer/fields/debugModes'
import { FlightLog } from '@/logviewer/model/flightLog'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { getDefaultCurveForField, getDefaultSmoothingForField } from './defaultCurves'

// The settings live in a Pinia store, which needs an active instance outside a component; a new
// one for each test keeps settings from leaking into the next.
beforeEach(() => setActivePinia(createPinia()))

const debug = [0, 1, 2, 3, 4, 5, 6, 7].map((i) => `debug[${i}]`)
/**
 * In the order of a frame's values. The first two come from the frame's number and time, the rest
 * from a row below.
 */
const names = ['loopIteration', 'time', 'eRPM[0]', 'eRPM[1]', 'baroAlt', 'magADC[0]', ...debug]

function openLog(settings: Record<string, string> = {}) {
  // The same field has the value `low` in the first frame and `high` in the second.
  const rows = [
    [10, 20, -100, 5, ...debug.map((_, i) => -10 * i)],
    [30, 40, 300, 5, ...debug.map((_, i) => 20 * i)],
  ]
  const frames = rows.map((values, i) => frame('I', i, i * 1000, ...values))
  // The settings come last so that a test can replace the default rates.
  const log = new FlightLog(smallLog({ I: names }, frames, { rates: '67,67,45', ...settings }))
  log.openLog(0)
  return log
}

const rangeOf = (log: FlightLog, name: string) => {
  // Rounded to three decimals, so that the expected ranges can be written as plain numbers.
  const { min, max } = getDefaultCurveForField(log, name).MinMax
  return [min, max].map((end) => Number(end.toFixed(3)))
}

// The ranges follow from the two frames or the rates. 804 is 67 × 10 × 1.2, from the largest rate.
// The eRPM fields together span 10 to 40, shown as 2000 to 8000, though eRPM[1] alone starts at
// 20.
it.each([
  ['motor[2]', 5000, [0, 100]],
  ['motorRaw[0]', 5000, [-500, 500]],
  ['servo[5]', 5000, [1000, 2000]],
  ['gyroADC[1]', 3000, [-804, 804]],
  ['axisError[0]', 3000, [-804, 804]],
  ['axisSum[1]', 3000, [-100, 100]],
  ['accSmooth[0]', 3000, [-16, 16]],
  ['rcCommands[3]', 0, [0, 100]],
  ['rcCommands[0]', 0, [-804, 804]],
  ['rcCommand[3]', 0, [1000, 2000]],
  ['heading[2]', 0, [0, 360]],
  ['heading[0]', 0, [-180, 180]],
  ['rssi', 0, [0, 100]],
  // The motors share their range.
  ['eRPM[1]', 0, [2000, 8000]],
  ['baroAlt', 0, [-1, 3]],
  ['magADC[0]', 0, [0.5, 0.5]],
  ['nothing', 0, [-500, 500]],
])('knows smoothing and range of %s', (name, smoothing, range) => {
  const log = openLog({ rates_type: '3' })
  expect(getDefaultSmoothingForField(log, name)).toBe(smoothing)
  expect(rangeOf(log, name)).toEqual(range)
})

it('takes the fastest turn from the rate curves where the rates do not name it', () => {
  const settings = { rates_type: '0', rc_rates: '100,100,100', rc_expo: '0,0,0' }
  const log = openLog({ 'Firmware revision': 'Dravolinex 4.5.0', ...settings })
  const fullStick = Math.max(...[0, 1, 2].map((i) => log.rcCommandRawToDegreesPerSecond(500, i)))
  // Makes sure that the next line does not compare with a turn of almost nothing.
  expect(fullStick).toBeGreaterThan(300)
  expect(rangeOf(log, 'gyroADC[0]')[1]).toBeCloseTo(fullStick * 1.2, 3)
})

// The raw values of field i are -10 × i and 20 × i. For D_MAX, fields 2 and 3 together span -30 to
// 60, which is -3 to 6 in display units.
it.each([
  ['FEEDFORWARD', '1.47.0', 4, [-100, 100]],
  ['FEEDFORWARD', '1.47.0', 5, [0, 10]],
  ['ALTITUDE', '1.49.0', 0, [-10, 10]],
  ['ALTITUDE', '1.48.0', 0, [-200, 200]],
  ['BATTERY', '1.47.0', 3, [0, 26]],
  // Both share a scale.
  ['D_MAX', '1.47.0', 3, [-3, 6]],
  // Without a rule a field has its own range.
  ['AUTOPILOT_PID', '1.48.0', 5, [-50, 100]],
  ['ADC_INTERNAL', '1.48.0', 2, [-20, 40]],
])('knows the range of debug fields: %s of %s, field %i', (mode, api, field, range) => {
  // A mode's number depends on the API version, so it is looked up for the same version that the
  // log is given afterwards.
  const log = openLog({ debug_mode: String(getDebugModeIndex(mode, api)) })
  Object.assign(log.getSysConfig(), { apiVersion: api })
  expect(rangeOf(log, `debug[${field}]`)).toEqual(range)
})

it('believes a log that describes its debug fields', () => {
  const log = openLog({ debug_mode: '5' })
  const flags = ['a', 'b', 'c']
  Object.assign(log.getSysConfig(), { debugFields: { 2: { label: 'Flags', scale: 1, flags } } })
  // Three flags take three bits, and all of them set make 1 + 2 + 4 = 7.
  expect(rangeOf(log, 'debug[2]')).toEqual([0, 7])
})
