// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { matchLines } from '../matchLines'
import { groupHeaders, listGroups } from './groups'
import { headerPanes, panesAsText } from './panes'

/**
 * 4.4.0 lies past the changes of 4.3.0 and before those of 2025.12.0, which `newest` reaches.
 */
const ours = { firmwareType: 3, firmwareVersion: '4.4.0' }
const newest = { ...ours, firmwareVersion: '2025.12.0' }
/**
 * Undefined stands for a missing row as well as for a missing pane.
 */
const valueOf = (settings: object, pane: string, name: string, hidden: string[] = []) =>
  headerPanes(settings as Record<string, unknown>, hidden)
    .flatMap((each) => (each.name === pane && each.kind === 'params' ? each.rows : []))
    .find((row) => row.name === name)?.value

// The same number reads differently by firmware and by rates type: 3500 is 3.500 in 4.2.0 and 3500
// in 4.4.0, and a rate of 70 is 0.70 here but 700 with firmware type 4. An expected undefined
// means that the row is left out, as for weights of 0 or an axis whose expo is null.
test.each([
  [
    { ...ours, firmwareVersion: '4.2.0', anti_gravity_gain: 3500 },
    'PID Controller',
    'AG Gain',
    '3.500',
  ],
  [{ ...ours, anti_gravity_gain: 3500 }, 'PID Controller', 'AG Gain', '3500'],
  [{ ...ours, rates: [70, 70, 70] }, 'Rates', 'Roll Rate', '0.70'],
  [{ ...ours, rates_type: 3, rates: [67, 67, 67] }, 'Rates', 'Roll Rate', '670'],
  [{ ...ours, rates_type: 3, rc_rates: [7, 7, 7] }, 'Rates', 'RC Roll Rate', '70'],
  [{ ...ours, rates_type: 4, rc_rates: [120, 7, 7] }, 'Rates', 'RC Roll Rate', '1.20'],
  [{ ...ours, debug_mode: 3, debug_mode_name: 'CHIRP' }, 'Parameters', 'Debug Mode', 'CHIRP'],
  [{ ...ours, debug_mode: 3 }, 'Parameters', 'Debug Mode', 'GYRO_FILTERED'],
  [{ firmwareType: 4, rates: [70, 70, 70] }, 'Rates', 'Roll Rate', '700'],
  [{ ...ours, vbatscale: 110 }, 'Parameters', 'Vbat Scale', '110'],
  [
    { ...ours, gyro_rpm_notch_harmonics: 3, rpm_filter_weights: 0 },
    'RPM Filter',
    'Weights',
    undefined,
  ],
  [{ ...ours, rc_expo: [null, 3, 4] }, 'Rates', 'RC Roll Expo', undefined],
  // As the log's reader gives it.
  [{ ...ours, motor_idle: 5.5 }, 'Motor / ESC', 'Motor Idle', '5.50'],
])('%j reads in "%s" as %s: %s', (settings, pane, name, value) => {
  expect(valueOf(settings, pane, name)).toBe(value)
})

test('a hidden setting that decides on rows takes none of them with it', () => {
  const wing = {
    ...ours,
    tpa_curve_type: 1,
    tpa_speed_type: 0,
    yaw_type: 1,
    tpa_speed_basic_delay: 9,
  }
  const panes = headerPanes(wing, [])
  // The TPA pane has the speed type, the delay and the yaw type; gravity is not set and gives no
  // row. The curve pane has its type alone.
  expect(panes.map(({ rows }) => rows.length)).toEqual([3, 1])
  expect(headerPanes(wing, ['tpa_curve_type', 'tpa_speed_type'])).toEqual(panes)
})

test('a copy has the order in which pilots compare it', () => {
  // The D-term filters come after the dynamic notch on screen but before it in the copy. Roll has
  // three gains and no S, so its last two gains read "-" and S is not mentioned, while yaw has
  // both.
  const settings = { ...newest, dyn_notch_q: 300, dterm_lpf_hz: 90, rollPID: [1, 2, 3], s_yaw: 5 }
  expect(panesAsText(headerPanes({ ...settings, yawPID: [4, 5, 6, 7, 8] }, []))).toBe(
    `PID Settings
  Roll: P=1 I=2 D=3 DMax=- FF=-
  Yaw: P=4 I=5 D=6 DMax=7 FF=8 S=5

D-Term Filters
  LPF Hz: 90

Dynamic Notch
  Q: 300
`,
  )
})

test('the lower D of older firmware is not called its maximum', () => {
  // The fourth number of the array, 23, is the D that changed its meaning; the label follows the
  // version.
  const text = panesAsText(headerPanes({ ...ours, rollPID: [45, 80, 40, 23, 120] }, []))
  expect(text).toBe('PID Settings\n  Roll: P=45 I=80 D=40 DMin=23 FF=120\n')
})

test('a hidden setting leaves its pane and the copy, and stays in the list', () => {
  const settings = { ...newest, rollPID: [45, 80, 40, 46, 120], pitchPID: [47, 84, 46] }
  const text = panesAsText(headerPanes(settings, ['pitchPID']))
  expect(text).toBe('PID Settings\n  Roll: P=45 I=80 D=40 DMax=46 FF=120\n')
  // groupHeaders takes no list of hidden names, so `pitchPID` is still there.
  expect(groupHeaders(settings)).toMatchObject([
    {
      name: 'PID Settings',
      fields: [
        { name: 'rollPID', value: '45, 80, 40, 46, 120' },
        { name: 'pitchPID', value: '47, 84, 46' },
      ],
    },
  ])
})

test('features are named as the firmware of the log had them', () => {
  // Bit 18 has two entries with version ranges that meet at 3.0.0, so one mask gives one name in
  // each firmware.
  const names = (firmwareVersion: string) =>
    headerPanes({ firmwareType: 3, firmwareVersion, features: 1 << 18 }, []).flatMap((pane) =>
      pane.kind === 'bits' ? pane.rows.map(({ name }) => name) : [],
    )
  expect(names('2.8.0')).toEqual(['ONESHOT125'])
  expect(names('4.4.0')).toEqual(['OSD'])
})

test.each([
  [' pt1', ['gyro_soft_type', 'dterm_filter_type']],
  ['OSD', ['features']],
  ['on-screen', ['features']],
  ['freeze', ['spa_yaw_mode']],
  ['0.7', ['rates']],
  ['90', ['dterm_lpf_hz']],
  ['boost', ['ff_boost']],
])('finds a header by name, by value and by what the panes make of it: "%s"', (filter, found) => {
  const types = { gyro_soft_type: 0, gyro_soft2_type: 1, dterm_filter_type: 0 }
  // "0.7" is nowhere in the stored "70, 70, 65"; it matches the 0.70 of the Rates pane. "OSD"
  // likewise comes from bit 18 of `features`, whose stored value is a plain number.
  const others = { dterm_lpf_hz: 90, ff_boost: 15, features: 1 << 18, rates: [70, 70, 65] }
  const wing = { spa_roll_mode: 0, spa_yaw_mode: 1 }
  const groups = groupHeaders({ ...newest, ...types, ...others, ...wing })
  const listed = listGroups(groups, { filter, sortFields: false, sortGroups: false })
  // Both sides are sorted, as only the set of names matters here.
  expect(listed.flatMap(({ fields }) => fields.map(({ name }) => name)).toSorted()).toEqual(
    found.toSorted(),
  )
})

test('marks the last match of a line, and nothing for half a pattern', () => {
  const lines = ['set reset = 1\r', 'dump <all>']
  // "set" occurs twice, at the start and inside "reset"; the later one is marked, and the carriage
  // return is gone from the rest.
  expect(matchLines(lines, 'SET')).toEqual([{ before: 'set re', match: 'set', after: ' = 1' }])
  expect(matchLines(lines, '(')).toEqual([])
  // An empty pattern keeps both lines.
  expect(matchLines(lines, '')).toHaveLength(2)
})
