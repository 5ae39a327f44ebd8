/*
 * Checks the labels offered for several API versions against fixed counts and names. The field
 * metadata is replaced by two modes under one version, so the last test can tell the metadata's
 * labels from those of the mode table.
 */
import { describe, expect, it, vi } from 'vitest'
import { getDebugFieldLabels } from './debugLabels'

vi.mock('./debugFieldMetadata', async (load) => ({
  ...(await load<object>()),
  debugFieldMetadata: {
    '1.49.0': {
      PITOT: { 2: { label: 'Pressure', unit: 'Pa', scale: 1 } },
      NEW_MODE: { 0: { label: 'News', unit: null, scale: 1 } },
    },
  },
}))

/**
 * The title under "debug[all]" is not counted. A missing mode gives 0 - 1 = -1, so the 0 expected
 * for SDIO means a mode with a title and no labelled fields.
 */
const fieldCount = (version: string | undefined, mode: string) =>
  Object.keys(getDebugFieldLabels(version)[mode] ?? {}).length - 1

describe('debug labels', () => {
  it.each([
    [undefined, 'GPS_RESCUE_THROTTLE_PID', 4],
    ['1.45.0', 'BATTERY', 2],
    ['1.46.0', 'BATTERY', 8],
    ['1.46.0', 'ATTITUDE', 8],
    ['1.46.0', 'GPS_CONNECTION', 8],
    ['1.46.0', 'GPS_RESCUE_THROTTLE_PID', 8],
    ['1.46.0', 'GPS_RESCUE_HEADING', 7],
    ['1.47.0', 'ITERM_RELAX', 4],
    ['1.48.0', 'ITERM_RELAX', 3],
    ['1.48.0', 'GYRO_SAMPLE', 5],
    ['1.44.0', 'SDIO', 0],
  ])('API %s labels the fields of %s: %i', (version, mode, count) => {
    expect(fieldCount(version, mode)).toBe(count)
  })

  it('leave out the modes that a firmware no longer has', () => {
    const base = getDebugFieldLabels('1.44.0')
    expect(Object.keys(base)).toHaveLength(98) // 97 and D_MIN, by its later name
    expect(base.D_MIN).toBe(base.D_MAX)

    const api147 = getDebugFieldLabels('1.47.0')
    for (const gone of ['GYRO_SCALED', 'GPS_RESCUE_THROTTLE_PID', 'DUAL_GYRO_RAW', 'GYRO'])
      expect(api147).not.toHaveProperty(gone)
    expect(api147.MULTI_GYRO_RAW).toEqual(base.DUAL_GYRO_RAW)
    expect(api147.FFT_FREQ?.['debug[0]']).toBe('Gyro Pre Dyn Notch [dbg-axis]')
    expect(base.FFT_FREQ?.['debug[3]']).toBe('Gyro Pre Dyn Notch [dbg-axis]')
    expect(getDebugFieldLabels('1.48.0')).not.toHaveProperty('AUTOPILOT_POSITION')
  })

  it('follow the firmware where it describes a mode itself', () => {
    const labels = getDebugFieldLabels('1.50.0')
    // The title still comes from the mode table, but the table's own labels for fields 0, 1 and 3
    // must be gone: a described mode is replaced whole, not merged field by field.
    expect(labels.PITOT).toEqual({ 'debug[all]': 'Pitot', 'debug[2]': 'Pressure' })
    expect(labels.NEW_MODE).toEqual({ 'debug[all]': 'Debug New Mode', 'debug[0]': 'News' })
  })
})
