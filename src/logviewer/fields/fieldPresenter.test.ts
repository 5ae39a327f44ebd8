/*
 * Checks that field values read as expected and that the number behind each text converts back to
 * the raw value. The logs are real `LogConversions` with chosen settings and fixed cell and motor
 * counts, so the cases cover the scaling of the log as well as the presentation. Further tests
 * cover the user's units and missing values.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it } from 'vitest'
import { LogConversions } from '@/logviewer/model/conversions'
import { createSysConfig, type SysConfig } from '@/logviewer/model/settings'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { ConvertFieldValue, decodeFieldToFriendly } from './fieldPresenter'

/**
 * The firmware of every log here unless a case overrides it; version and type decide how voltage,
 * for one, is scaled.
 */
const firmware45 = { firmwareType: 3, firmwareVersion: '4.5.0', apiVersion: '1.46.0' }

/** A log of four cells and four motors with these settings. */
function logOf(settings: Partial<SysConfig> = {}, motors = 4) {
  // Later arguments win, so a case's settings replace the defaults and the firmware above.
  const config = Object.assign(createSysConfig(), firmware45, settings)
  // The presenter needs these two counts beside the conversions; they feed the shares per cell and
  // per motor.
  return Object.assign(new LogConversions(config), {
    getNumCellsEstimate: () => 4,
    getNumMotors: () => motors,
  })
}

beforeEach(() => {
  // The presenter reads the user's units from a store, which needs an active Pinia. A new one for
  // each test gives it a new store.
  setActivePinia(createPinia())
})

describe('field values', () => {
  // Field, raw value, text and settings. The same input can appear with other settings to show
  // what they change: bit 6 of the flight modes is FAILSAFE in 4.5.0 but CHIRP in 2025.12.0.
  it.each<[string, number, string, Partial<SysConfig>?]>([
    ['time', 61_234_000, '01:01.234'],
    ['gyroADC[0]', 100, '100 °/s', { gyroScale: Math.PI / 180 / 1_000_000 }],
    [
      'gyroADC[0]',
      1005,
      '100.5 °/s',
      { gyroScale: Math.PI / 180 / 1_000_000, blackbox_high_resolution: 1 },
    ],
    ['rcCommands[0]', 6667, '666.7 °/s', { blackbox_high_resolution: 1 }],
    ['rcCommands[3]', 75.5, '75.5%'],
    ['rcCommand[0]', 1234, '1623.4 us', { blackbox_high_resolution: 1 }],
    ['rcCommand[0]', 123, '1623 us'],
    ['rcCommand[3]', 1500, '1500 us'],
    ['motor[7]', 1047.5, '50.00 %'],
    ['eRPM[0]', 70, '1000 rpm / 16.7 hz', { motor_poles: 14 }],
    ['axisSum[0]', 123, '12.3 %'],
    ['accSmooth[2]', 2048, '1.00 g'],
    ['vbatLatest', 1624, '16.24V, 4.06 V/cell'],
    ['vbatLatest', 162, '16.20V, 4.05 V/cell', { firmwareVersion: '3.5.0' }],
    ['vbatLatest', 1365, '12.10V, 3.02 V/cell', { firmwareType: 1 }],
    ['amperageLatest', 1000, '10.00A, 2.50 A/motor'],
    ['heading[1]', Math.PI / 2, '90.0°'],
    ['flightModeFlags', 3, 'ARM|ANGLE'],
    ['flightModeFlags', 1 << 6, 'FAILSAFE'],
    ['flightModeFlags', 1 << 6, 'CHIRP', { firmwareVersion: '2025.12.0' }],
    ['failsafePhase', 2, 'LANDING'],
    ['failsafePhase', 7, '7'],
    ['rssi', 32, '3.13 %'],
    ['GPS_numSat', 12, '12'],
    ['GPS_coord[1]', -1234567890, '-123.45679'],
    ['GPS_speed', 1000, '10.00 m/s'],
    ['GPS_velned[2]', -250, '-2.5 m/s'],
    ['pitot[1]', 12.34, '12.3 Pa'],
    ['servo[3]', 1500.4, '1500'],
    ['constructor', 1.5, '2'],
    ['debug[1]', 168, '16.8 V', { debug_mode: 2 }],
    ['debug[1]', 168, '1.68 m', { debug_mode_name: 'ALTITUDE' }],
  ])('%s %d reads %s', (field, value, text, settings) => {
    const log = logOf(settings)
    expect(decodeFieldToFriendly(log, field, value)).toBe(text)
    const shown = ConvertFieldValue(log, field, true, value)
    // Starts from the unrounded number, not the text. With an offset, as in `rcCommand`, 123
    // becomes 1623 and must return to 123.
    expect(ConvertFieldValue(log, field, false, shown)).toBeCloseTo(value, 6)
  })

  it('follow the units of the user', () => {
    const { userSettings } = useSettingsStore()
    // The numbers are keys of separate tables: 2 means feet for altitudes but kph for speeds.
    Object.assign(userSettings, { altitudeUnits: 2, speedUnits: 2 })
    expect(decodeFieldToFriendly(logOf(), 'baroAlt', 1000)).toBe('32.80 ft')
    // The same raw 1000 is 10 m for the barometer but 100 m for GPS, hence ten times as many feet.
    expect(decodeFieldToFriendly(logOf(), 'GPS_altitude', 1000)).toBe('328.00 ft')
    expect(decodeFieldToFriendly(logOf(), 'GPS_speed', 1000)).toBe('36.00 kph')
    expect(ConvertFieldValue(logOf(), 'baroAlt', false, 32.8)).toBeCloseTo(1000, 9)
    // There is no altitude unit 3, so the text is empty rather than in some default unit.
    userSettings.altitudeUnits = 3
    expect(decodeFieldToFriendly(logOf(), 'baroAlt', 1000)).toBe('')
  })

  it('are converted as they are shown', () => {
    const fine = logOf({ blackbox_high_resolution: 1 })
    expect(ConvertFieldValue(fine, 'rcCommands[0]', true, 6667)).toBe(666.7)
    // With this firmware type the reading goes through the log's own voltage scaling; a fixed
    // divisor would not make 12.1 of 1365.
    expect(ConvertFieldValue(logOf({ firmwareType: 1 }), 'vbatLatest', true, 1365)).toBe(12.1)
    // A missing value gives 0 before any conversion, not the 1500 that a raw 0 would become.
    expect(ConvertFieldValue(logOf(), 'rcCommand[0]', true, undefined)).toBe(0)
  })

  it('leave out what the log does not tell', () => {
    // With no motors the share is left out, so nothing is divided by zero.
    expect(decodeFieldToFriendly(logOf({}, 0), 'amperageLatest', 1000)).toBe('10.00A')
    for (const nothing of [null, undefined, NaN])
      expect(decodeFieldToFriendly(logOf(), 'GPS_speed', nothing)).toBe('')
  })
})
