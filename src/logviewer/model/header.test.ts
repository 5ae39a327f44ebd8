/*
 * Runs whole header texts through `LogParser` and checks the settings that come out, so splitting
 * lines, aliases, readers and the final steps of `readHeader` are covered together. `settingsOf`
 * turns a record of lines into a log and returns its `sysConfig`. The order of the keys matters,
 * since readers may depend on what earlier lines stored.
 */
import { expect, test } from 'vitest'
import { LogConversions } from './conversions'
import { LogParser } from './logParser'
import { smallLog, textBytes } from '../../../test/logs/smallLog'

const fields = { I: ['loopIteration', 'time'] }

function settingsOf(lines: Record<string, string>) {
  const data = smallLog(fields, [], lines)
  const parser = new LogParser(data)
  parser.parseHeader(0, data.length)
  return parser.sysConfig
}

const revision = (text: string) => ({ 'Firmware revision': text })

// The last row names no known firmware, so the type 2 from the "Firmware type" line stays; in the
// other rows the revision line that follows replaces it.
test.each([
  ['Dravolinex 4.5.1 (abc123) STM32F7X2', 3, '4.5.1', '1.46.0'],
  ['Dravolinex 2025.12.0-RC1', 3, '2025.12.0', '1.47.0'],
  ['Butterflight 3.06', 3, '3.6.0', '1.44.0'],
  ['Ostrowhale 1.13.0', 1, '1.13.0', '1.44.0'],
  ['INAV 7.1.2 (deadbeef) 8.0', 4, '8.0.0', '1.44.0'],
  ['Something 5.0.0', 2, '0.0.0', '1.44.0'],
])('recognises %s', (text, firmwareType, firmwareVersion, apiVersion) => {
  const config = settingsOf({ 'Firmware type': 'Tressmonark', ...revision(text) })
  expect(config).toMatchObject({ firmwareType, firmwareVersion, apiVersion })
})

// The same lines mean different things by firmware: 10000 becomes 100 for 3.0.0 but stays for
// 3.1.0, where `acc_limit` is divided by 1000 instead. The revision goes first because the readers
// look at the firmware stored so far.
test('reads old filter settings in hundredths', () => {
  const lines = { dterm_lowpass_hz: '10000', gyro_notch_hz: '40000,20000', acc_limit: '500' }
  expect(settingsOf({ ...revision('Dravolinex 3.0.0'), ...lines })).toMatchObject({
    dterm_lpf_hz: 100,
    gyro_notch_hz: 400,
    rateAccelLimit: 500,
  })
  expect(settingsOf({ ...revision('Dravolinex 3.1.0'), ...lines })).toMatchObject({
    dterm_lpf_hz: 10000,
    gyro_notch_hz: [40000, 20000],
    rateAccelLimit: 0.5,
  })
})

test('gathers settings that are spread over several lines', () => {
  // `d_min` and `ff_weight` append to the PID lists, so `rollPID` has to come before them. Pitch
  // has no line of its own here and keeps its three nulls in front.
  const config = settingsOf({
    rollPID: '45,80,30',
    d_min: '20,22,0',
    ff_weight: '100,105,80',
    rcRate: '90',
    rc_rate_yaw: '120',
    motorOutput: '48',
    maxthrottle: '2000',
    vbatcellvoltage: '33,35,43',
    currentSensor: '5,250',
  })
  expect(config).toMatchObject({
    rollPID: [45, 80, 30, 20, 100],
    pitchPID: [null, null, null, 22, 105],
    rc_rates: [90, 90, 120],
    motorOutput: [48, 2000],
    vbatmaxcellvoltage: 43,
    currentMeterScale: 250,
  })
})

test('starts every log from the defaults and tells them from what the header set', () => {
  // The result is dropped on purpose: this log would leave its numbers in the shared default lists
  // if a reader changed them in place.
  settingsOf({ d_min: '20,22,0', minthrottle: '1070' })
  const config = settingsOf({ looptime: '125' })
  expect(config).toMatchObject({
    rollPID: [null, null, null],
    motorOutput: [null, null],
    vbatref: 4095,
  })
  // Defaults are not own properties, which lets `readHeader` tell with `Object.hasOwn` whether a
  // line was there. `apiVersion` is always set at the end.
  expect(Object.keys(config)).toEqual(['Product', 'looptime', 'apiVersion'])
})

test('knows the scale of the gyro without its line', () => {
  const config = settingsOf({ 'Firmware revision': 'Dravolinex 4.5.0 (abc) STM32F7X2' })
  expect(new LogConversions(config).gyroRawToDegreesPerSecond(300)).toBeCloseTo(300)
})

test('keeps what it does not know, whatever its name', () => {
  // `constructor` would be found on a plain object used for the lookup. The odd field line is only
  // logged, so it is missing from the list below.
  const lines = { foo: 'bar:baz', constructor: '1', firmwareType: '3', 'Field I odd': '1' }
  const config = settingsOf(lines)
  expect(config.unknownHeaders).toEqual([
    { name: 'foo', value: 'bar:baz' },
    { name: 'constructor', value: '1' },
    { name: 'firmwareType', value: '3' },
  ])
  expect(config.firmwareType).toBe(0)
})

test('reads how the log describes its debug fields', () => {
  const config = settingsOf({
    debug_mode_name: ' GYRO_SCALED ',
    'debug_field[0]': 'Speed [unit:cm/s]',
    'debug_field[3]': 'Gyro [deg]',
  })
  expect(config.debug_mode_name).toBe('GYRO_SCALED')
  expect(config.debugFields).toEqual({ 0: { label: 'Speed', unit: 'cm/s', scale: 1 } })
  // The raw text is kept even when it cannot be parsed.
  expect(config.debugFieldsRaw?.[3]).toBe('Gyro [deg]')
  expect(config.debugFieldProblems).toMatchObject([{ index: 3, raw: 'Gyro [deg]' }])
})

test('takes lines of up to 1024 bytes and passes over damaged ones', () => {
  const filler = (length: number) => 'x'.repeat(length)
  // The limit counts name, colon and value: 1024 - 11 leaves 1013 characters. One byte more, or a
  // zero byte inside, drops the line and its setting stays null.
  const config = settingsOf({
    'Craft name': filler(1024 - 'Craft name:'.length),
    'Board information': filler(1025 - 'Board information:'.length),
    'Firmware date': 'cut\0 off',
  })
  expect(config['Craft name']).toHaveLength(1013)
  expect(config['Board information']).toBeNull()
  expect(config['Firmware date']).toBeNull()
})

test('refuses a log that does not say how its frames are written', () => {
  const text =
    'H Field I name:loopIteration,time\nH Field I predictor:0,0\nH Field I encoding:1,1\n'
  const data = Uint8Array.from(textBytes(text))
  expect(() => new LogParser(data).parseHeader(0, data.length)).toThrow(
    'Log is missing required definitions for P frames, header may be corrupt',
  )
  expect(() => new LogParser(data).parseHeader(0, 10)).toThrow('definitions for I frames')
})
