/*
 * Checks how a debug field gets its description, unit conversion and range from a lookup, and how
 * the debug context follows from a log's settings. A lookup joins the header's annotations with an
 * API version and a mode name, by which a table is searched. That table is replaced by a small
 * one, and conversions use a fixed unit context, so the expected numbers can be worked out by
 * hand.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  formatDebugFlags,
  getDebugContext,
  getDebugFieldConverter,
  getDebugFieldInfo,
  getDebugFieldRange,
  makeDebugLookup,
  type DebugFieldInfo,
} from './debugFields'
import type { DebugUnitContext } from './debugUnits'

// Vitest hoists this above the imports, so the tested module already loads with the small table.
// The other exports stay real.
vi.mock('./debugFieldMetadata', async (load) => ({
  ...(await load<object>()),
  debugFieldMetadata: {
    '1.49.0': {
      D_MAX: {
        0: { label: 'Table 0', unit: 'Hz', scale: 1 },
        1: { label: 'Table 1', unit: 'Hz', scale: 1 },
        2: { label: 'Table 2', unit: 'Hz', scale: 2 },
      },
    },
  },
}))

const log: DebugUnitContext = {
  motorPoles: 14,
  // 2048 raw make 1 g.
  accRawToGs: (raw) => raw / 2048,
  gyroRawToDegreesPerSecond: (raw) => raw / 4,
  // Raw 1000 to 2000 is 0 to 100 %, and the next function must stay its exact inverse for the way
  // back to hold.
  rcCommandRawToThrottle: (raw) => (raw - 1000) / 10,
  throttleToRcCommandRaw: (percent) => percent * 10 + 1000,
}

/**
 * Describes field 0 only, as a plain number unless the case says otherwise.
 */
const described = (info: Partial<DebugFieldInfo>, apiVersion = '1.49.0') => ({
  apiVersion,
  headerFields: { 0: { label: 'Field', unit: null, scale: 1, ...info } },
})

describe('debug fields', () => {
  it.each<[Partial<DebugFieldInfo>, string, number, number, number]>([
    [{ unit: 'cm/s' }, 'm/s', 2, 1234, 12.34],
    [{ unit: 'V', scale: 0.25 }, 'V', 1, 10, 2.5],
    [{ unit: null, scale: 0.5 }, '', 0, 10, 5],
    [{ unit: 's', scale: 0.0001 }, 's', 3, 5000, 0.5],
    [{ unit: 'gyroADC', scale: 2 }, '°/s', 0, 100, 50],
    [{ unit: 'accADC' }, 'g', 2, 1024, 0.5],
    [{ unit: 'rcCommand' }, '%', 0, 1500, 50],
    [{ unit: 'eRPM', scale: 100 }, 'rpm', 0, 70, 1000],
  ])('%o converts both ways', (info, suffix, decimals, raw, display) => {
    const converter = getDebugFieldConverter('debug[0]', described(info))
    expect(converter).toMatchObject({ suffix, decimals })
    // The scale applies before the unit: 70 × 100 is 7000 eRPM, which 14 poles, or 7 pairs, turn
    // into 1000 rpm.
    expect(converter?.toDisplay(raw, log)).toBeCloseTo(display, 9)
    expect(converter?.toRaw(display, log)).toBeCloseTo(raw, 9)
  })

  it('take their names from the enumeration that the log mentions, when this version knows it', () => {
    const phase = described({ enumTag: 'rescuePhase_e' })
    expect(getDebugFieldInfo('debug[0]', phase)?.values).toHaveLength(10)
    // Ten names give the values 0 to 9.
    expect(getDebugFieldRange('debug[0]', phase)).toEqual({ range: { min: 0, max: 9 } })
    // Neither lookup finds names: one has another API version, the other a tag that is merely an
    // inherited property. The range then falls back to a fit.
    for (const lookup of [
      described({ enumTag: 'rescuePhase_e' }, '1.48.0'),
      described({ enumTag: 'toString' }),
    ]) {
      expect(getDebugFieldInfo('debug[0]', lookup)?.values).toBeUndefined()
      expect(getDebugFieldRange('debug[0]', lookup)).toEqual({ fit: ['debug[0]'] })
    }
  })

  it('prefer the log to the table, field by field', () => {
    // The small table lists its fields under D_MAX, yet a lookup by D_MIN must reach them too.
    const lookup = { ...described({ unit: 'Hz' }), modeName: 'D_MIN' }
    expect(getDebugFieldInfo('debug[0]', lookup)?.label).toBe('Field')
    expect(getDebugFieldInfo('debug[1]', lookup)?.label).toBe('Table 1')
    // Fields 0 and 1 share unit and scale, though one comes from the header and the other from the
    // table, so they are fitted together. Field 2 has scale 2 and stands alone.
    expect(getDebugFieldRange('debug[1]', lookup)).toEqual({ fit: ['debug[0]', 'debug[1]'] })
    expect(getDebugFieldRange('debug[2]', lookup)).toEqual({ fit: ['debug[2]'] })
  })

  it.each(['debug[all]', 'debug[8]', 'gyroADC[0]', 'debug[3]'])('know nothing of %s', (name) => {
    expect(getDebugFieldInfo(name, { apiVersion: '1.49.0', modeName: 'D_MAX' })).toBeUndefined()
  })

  it.each<[Partial<DebugFieldInfo>, object]>([
    [{ flags: ['A', 'B', 'C'] }, { range: { min: 0, max: 7 } }],
    [{ values: ['ONLY'] }, { range: { min: 0, max: 1 } }],
    [{ unit: 'gyroADC' }, { dynamic: 'gyro' }],
    [{ unit: 'rcCommand' }, { range: { min: 0, max: 100 } }],
  ])('%o has the range %o', (info, range) => {
    // Three flags reach 7 with all bits set. A single name would span 0 to 0, so its range is
    // widened to 1.
    expect(getDebugFieldRange('debug[0]', described(info))).toEqual(range)
  })

  it.each([
    [5, 'A | C'],
    [5.9, 'A | C'],
    [0x10005, 'A | C'],
    [8, 'bit 3'],
    [-32768, 'bit 15'],
    [0, 'none'],
    [NaN, 'none'],
  ])('write the flags %s as %s', (value, text) => {
    // Fractions and bits above the sixteenth are dropped: 5.9 and 0x10005 both count as 5, bits 0
    // and 2. A set bit without a name is shown by its number.
    expect(formatDebugFlags(value, ['A', null, 'C'])).toBe(text)
  })
})

describe('the debug context of a log', () => {
  it('names the mode by its number unless the header names it', () => {
    const byNumber = getDebugContext({ apiVersion: '1.44.0', debug_mode: 6 })
    expect(byNumber).toMatchObject({ modeName: 'GYRO_SCALED', modeNameSource: 'table' })
    const byName = getDebugContext({ debug_mode: 99, debug_mode_name: 'CHIRP' })
    expect(byName).toMatchObject({ modeName: 'CHIRP', modeNameSource: 'header' })
    expect(byName.tableName).toBeUndefined()
    // The context's own mode name wins over the second argument, which serves only when there is
    // none.
    expect(makeDebugLookup(byName, 'FFT').modeName).toBe('CHIRP')
    expect(makeDebugLookup(undefined, 'FFT').modeName).toBe('FFT')
  })

  it('is made once for each settings object', () => {
    const settings = { debug_mode: 1 }
    // Identity matters here, not equality: the same settings object gives the same context, while
    // calls without settings share nothing.
    expect(getDebugContext(settings)).toBe(getDebugContext(settings))
    expect(getDebugContext()).not.toBe(getDebugContext())
  })
})
