/*
 * Checks which filters are read from a log's settings, and which groups of them appear for a given
 * choice and field name. Both tests go through `find`, which lays a few settings over a fresh
 * configuration, so no row affects another.
 */
import { expect, it } from 'vitest'
import { createSysConfig, type SysConfig } from '@/logviewer/model/settings'
import { findFilters } from './filters'
import { filterOverdrawTypes } from './spectrumData'

const { ALL_FILTERS, AUTO, GYRO_FILTERS, HIDE_FILTERS } = filterOverdrawTypes

/**
 * `shown` is a plain number because the table rows below widen the choices to that; the cast turns
 * it back.
 */
const find = (settings: Partial<SysConfig>, shown = ALL_FILTERS as number, field = 'Gyro [roll]') =>
  findFilters(Object.assign(createSysConfig(), settings), shown as typeof ALL_FILTERS, field)

it.each<[string, Partial<SysConfig>, object[]]>([
  [
    'a dynamic low-pass',
    { gyro_lowpass_dyn_hz: [250, 500], gyro_lowpass_dyn_expo: 5, gyro_soft_type: 0 },
    [{ kind: 'dynamic', label: 'GYRO LPF (PT1) Dyn cutoff', from: 250, to: 500, expo: 5 }],
  ],
  [
    'a static one in its place',
    { gyro_lowpass_dyn_hz: [0, 0], gyro_lowpass_hz: 250, gyro_soft_type: 9 },
    [{ kind: 'lowpass', label: 'GYRO LPF cutoff', cutoff: 250 }],
  ],
  ['one that does not move', { gyro_lowpass_dyn_hz: [250, 250] }, []],
  ['filters set to 0', { gyro_lowpass_hz: 0, gyro_lowpass2_hz: 0, gyro_notch_hz: 0 }, []],
  [
    'notches, of which one has no cutoff',
    { gyro_notch_hz: [400, 300, 200], gyro_notch_cutoff: [300, 0, 100] },
    [
      { kind: 'notch', label: 'GYRO Notch', center: 400, cutoff: 300 },
      { kind: 'notch', label: 'GYRO Notch', center: 200, cutoff: 100 },
    ],
  ],
  [
    'a single notch',
    { gyro_notch_hz: 400, gyro_notch_cutoff: 300 },
    [{ kind: 'notch', center: 400, cutoff: 300 }],
  ],
  ['a list of notches with a single cutoff', { gyro_notch_hz: [400], gyro_notch_cutoff: 300 }, []],
])('reads %s from the header', (_, settings, filters) => {
  // Notches are cleared first and a row's own settings spread last, so only rows that name notches
  // can get them. The gyro group is the first one returned.
  const [gyro = []] = find({ gyro_notch_hz: null, gyro_notch_cutoff: null, ...settings })
  expect(gyro).toHaveLength(filters.length)
  // Matches only the properties listed, so the colours need not be repeated here.
  expect(gyro).toMatchObject(filters)
})

// Counts are for gyro, yaw and D-term in turn. 'PID D [yaw]' fits two groups at once, while a
// fixed choice such as `GYRO_FILTERS` ignores the field.
it.each([
  [ALL_FILTERS, 'Gyro [yaw]', [1, 1, 1]],
  [GYRO_FILTERS, 'Motor [1]', [1, 0, 0]],
  [HIDE_FILTERS, 'Gyro [yaw]', [0, 0, 0]],
  [AUTO, 'PID D [yaw]', [0, 1, 1]],
  [AUTO, 'Unfiltered Gyro [roll]', [1, 0, 0]],
])('shows with choice %i and the field %s the groups %j', (shown, field, counts) => {
  // One low-pass for each group, so that a shown group counts 1 and a hidden one 0.
  const settings = { gyro_lowpass_hz: 250, yaw_lpf_hz: 100, dterm_lpf_hz: 150 }
  expect(find(settings, shown, field).map(({ length }) => length)).toEqual(counts)
})
