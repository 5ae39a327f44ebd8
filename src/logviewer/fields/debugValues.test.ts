/*
 * Runs raw debug values through both the text and the number conversion, and back again, against a
 * made-up board with easy scales. One table of cases covers fields that are known by their mode; a
 * separate test covers fields that the log describes itself. The last test ties the labels to the
 * mode lists, so that a mode added to a list without labels fails here.
 */
import { describe, expect, it } from 'vitest'
import { debugModeLists } from '@/msp/board/debugModeLists'
import { getDebugFieldLabels } from './debugLabels'
import type { DebugUnitContext } from './debugUnits'
import { convertDebugValue, formatDebugValue } from './debugValues'

/**
 * With these scales 2048 raw steps are 1 g, four are 1 °/s, and throttle runs from 1000 to 2000
 * for 0 to 100 %.
 */
const board: DebugUnitContext = {
  motorPoles: 14,
  accRawToGs: (raw) => raw / 2048,
  gyroRawToDegreesPerSecond: (raw) => raw / 4,
  rcCommandRawToThrottle: (raw) => (raw - 1000) / 10,
  // Needed for the way back in the MIXER case: the throttle scale has an offset, and 50.4 % must
  // return to 1504.
  throttleToRcCommandRaw: (percent) => percent * 10 + 1000,
  fftCalcSteps: ['FIRST', 'SECOND'],
}

// mode, field, API version, raw value, text, value in the text's units
const cases: [string, number, string | undefined, number, string, number][] = [
  ['NONE', 1, undefined, 1013, '1013 hPa', 1013],
  ['AIRMODE', 2, undefined, 2150, '21.50 °C', 21.5],
  ['BATTERY', 1, undefined, 168, '16.8 V', 16.8],
  ['BATTERY', 2, undefined, 95, '95 %', 95],
  ['BATTERY', 5, undefined, 3, '3', 3],
  ['CYCLETIME', 0, undefined, 125, '125μS', 125],
  ['CYCLETIME', 1, undefined, 12, '12 %', 12],
  ['PIDLOOP', 7, undefined, 125, '125 μS', 125],
  ['ACCELEROMETER', 0, undefined, 1024, '0.50 g', 0.5],
  ['ACCELEROMETER', 3, undefined, 2048, '100.00 g/s', 100],
  ['MIXER', 6, undefined, 1504, '50 %', 50.4],
  ['ALTITUDE', 0, '1.48.0', 100, '100', 100],
  ['ALTITUDE', 0, '1.49.0', 100, '1.00 m', 1],
  ['ALTITUDE', 6, '1.49.0', 981, '9.81 m/s/s', 9.81],
  ['FFT_TIME', 0, undefined, 1, 'SECOND', 1],
  ['FFT_TIME', 0, undefined, 9, '9', 9],
  ['FFT_FREQ', 3, '1.46.0', 400, '100 °/s', 100],
  ['FFT_FREQ', 0, '1.46.0', 400, '400 Hz', 400],
  ['FFT_FREQ', 0, '1.47.0', 400, '100 °/s', 100],
  ['FFT_FREQ', 3, '1.47.0', 400, '400 Hz', 400],
  ['DSHOT_RPM_TELEMETRY', 7, undefined, 700, '10000 rpm / 167 hz', 10000],
  ['RPM_FILTER', 0, undefined, 10, '600rpm / 10 Hz', 600],
  ['DYN_IDLE', 3, undefined, 25, '150 rpm / 3 hz', 150],
  ['GPS_RESCUE_TRACKING', 4, undefined, 1234, '123.4 °', 123.4],
  ['GPS_RESCUE_TRACKING', 4, '1.49.0', 1234, '1234 °', 1234],
  ['GPS_CONNECTION', 3, undefined, 1152, '115200', 115200],
  ['GPS_DOP', 0, undefined, 12, '12', 12],
  ['OPTICALFLOW', 0, '1.47.0', 1500, '1500', 1500],
  ['OPTICALFLOW', 0, '1.48.0', 1500, '1.5', 1.5],
  ['EZLANDING', 0, undefined, 5000, '50.00 %', 5000],
  ['VELOCITY', 0, undefined, 5, '', 5],
  ['GYRO_SCALED', 0, '1.49.0', -402, '-100 °/s', -100.5],
  ['MULTI_GYRO_SCALED', 4, undefined, 40, '40 %', 40],
  ['DUAL_GYRO_SCALED', 0, undefined, 400, '100 °/s', 100],
  ['UNHEARD_OF', 0, undefined, -12.5, '-13', -12.5],
]

describe('debug values', () => {
  it.each(cases)('%s [%i] API %s: %d reads "%s"', (mode, field, apiVersion, raw, text, display) => {
    // The API version decides the meaning of a field: ALTITUDE field 0 reads "100" under 1.48.0
    // but "1.00 m" under 1.49.0.
    const context = { ...board, apiVersion }
    const name = `debug[${field}]`
    expect(formatDebugValue(mode, name, raw, context)).toBe(text)
    // The number is not rounded as the text is: -402 gives -100.5 here, while the text reads "-100
    // °/s".
    expect(convertDebugValue(mode, name, true, raw, context)).toBeCloseTo(display, 9)
    // Starts from the unrounded number, so the raw value must come back whole: 10000 rpm with 14
    // poles is 10000 * 14 / 200 = 700. Closeness is enough because of floating-point rounding.
    expect(convertDebugValue(mode, name, false, display, context)).toBeCloseTo(raw, 9)
  })

  it('follow the log where it describes the field, whatever the mode', () => {
    const context: DebugUnitContext = {
      ...board,
      modeName: 'BATTERY',
      headerFields: {
        1: { label: 'Speed', unit: 'cm/s', scale: 1 },
        2: { label: 'State', unit: null, scale: 1, flags: ['ON', 'LOW'] },
        3: { label: 'Count', unit: null, scale: 0.1 },
      },
    }
    // The unit's factor of 0.01 turns 250 cm/s into 2.50 m/s.
    expect(formatDebugValue('FFT', 'debug[1]', 250, context)).toBe('2.50 m/s')
    expect(convertDebugValue('FFT', 'debug[1]', true, 250, context)).toBe(2.5)
    // The value 3 has bits 0 and 1 set, so both flag names appear.
    expect(formatDebugValue('FFT', 'debug[2]', 3, context)).toBe('ON | LOW')
    expect(formatDebugValue('FFT', 'debug[3]', 25, context)).toBe('2.5')
    // The log does not describe field 6, so the mode decides. It is the BATTERY of the context
    // that counts, not the FFT of the argument.
    expect(formatDebugValue('FFT', 'debug[6]', 168, context)).toBe('16.8 V')
  })

  it('have labels for every mode that a board can offer', () => {
    // `arrayContaining` lets the labels know more modes than the list, but none fewer.
    for (const [version, names] of Object.entries(debugModeLists))
      expect(Object.keys(getDebugFieldLabels(version))).toEqual(expect.arrayContaining(names))
  })
})
