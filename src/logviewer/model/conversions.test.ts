/*
 * Checks how raw log numbers are read under different settings and firmware versions. Each case
 * lays a few settings over the defaults, so values not named in a test, such as the throttle
 * range, come from createSysConfig. Expected values are often written as the calculation that
 * leads to them, with shifts where the conversion drops fractions.
 */
import { expect, test } from 'vitest'
import { LogConversions } from './conversions'
import { createSysConfig, type SysConfig } from './settings'

const conversions = (settings: Partial<SysConfig>) =>
  new LogConversions(Object.assign(createSysConfig(), settings))

const since3 = {
  firmwareType: 3,
  firmwareVersion: '4.5.0',
  rc_rates: [100, 100, 250],
  rc_expo: [0, 0, 0],
}

// In the steep case the rate of 2.5 is above 2 and grows to 2.5 + 14.54 * 0.5 = 9.77, so half
// stick gives 200 * 9.77 * 0.5 = 977. In the limit case the divisor would be 0 and is held at
// 0.01, which gives 20000 before the cut to 900.
test.each<[string, Partial<SysConfig>, number, number, number]>([
  ['full stick', { ...since3, rates: [70, 70, 0] }, 500, 0, 200 / 0.3],
  ['half stick', { ...since3, rates: [70, 70, 0] }, -250, 1, -100 / 0.65],
  ['steep rates', { ...since3, rates: [0, 0, 0] }, 250, 2, 977],
  ['expo', { ...since3, rates: [0, 0, 0], rc_expo: [50, 0, 0] }, 250, 0, 100 * (0.5 / 8 + 0.5)],
  ['the limit', { ...since3, rates: [100, 0, 0], rate_limits: [900, 0, 0] }, 500, 0, 900],
  ['the old controller', { ...since3, rates: [0, 0, 0], pidController: 0 }, -2.5, 0, -1],
  ['2.8', { firmwareType: 3, firmwareVersion: '2.8.0', rates: [70, 70, 70] }, 500, 0, 757],
  [
    '2.8 with super expo',
    { firmwareType: 3, firmwareVersion: '2.9.0', rates: [70, 70, 70], features: 1 << 23 },
    500,
    0,
    703,
  ],
])('turns the stick into a rate: %s', (_, settings, value, axis, rate) => {
  expect(conversions(settings).rcCommandRawToDegreesPerSecond(value, axis)).toBeCloseTo(rate, 6)
})

test('knows when super expo boosted the rates of old firmware', () => {
  const log = conversions({
    firmwareType: 1,
    rates: [50, 50, 50],
    superExpoFactor: 30,
    superExpoFactorYaw: 50,
    superExpoYawMode: 1,
  })
  const superExpo = 1 << 28
  // Without flags there is no boost. Flags of 0 are still flags, so the next line expects roll to
  // be divided by 1 - 0.3.
  expect(log.rcCommandRawToDegreesPerSecond(500, 0)).toBe((77 * 500) >> 6)
  expect(log.rcCommandRawToDegreesPerSecond(500, 0, 0)).toBe(((77 * 500) / 0.7) >> 6)
  expect(log.rcCommandRawToDegreesPerSecond(500, 2, 0)).toBe((97 * 500) >> 7)
  // Yaw mode 1 boosts only while the SuperExpo flag is set; a factor of 50 at full stick then
  // doubles the rate.
  expect(log.rcCommandRawToDegreesPerSecond(500, 2, superExpo)).toBe((97 * 500 * 2) >> 7)
})

test('reads motor values by protocol', () => {
  const digital = conversions({})
  // 48 is the lowest running value and 2047 the highest; values outside are clamped.
  expect([0, 48, 2047, 3000].map((value) => digital.rcMotorRawToPctPhysical(value))).toEqual([
    0, 0, 100, 100,
  ])
  expect(digital.PctPhysicalTorcMotorRaw(100)).toBe(2047)
  const analogue = conversions({ fast_pwm_protocol: 1 })
  expect([1000, 1500].map((value) => analogue.rcMotorRawToPctPhysical(value))).toEqual([0, 50])
  expect(analogue.PctPhysicalTorcMotorRaw(50)).toBe(1500)
})

test.each([
  [3, '4.0.0', 1600],
  [3, '3.1.0', 16000],
  [2, '2.0.0', 16000],
  [3, '3.0.0', (160 * 330 * 110) / 4095],
])(
  'knows the unit of the reference voltage of type %d, %s',
  (firmwareType, firmwareVersion, millivolts) => {
    const log = conversions({ firmwareType, firmwareVersion, vbatref: 160 })
    // The same 160 counts as hundredths of a volt, as tenths, or as a converter reading that still
    // needs vbatscale.
    expect(log.getReferenceVoltageMillivolts()).toBeCloseTo(millivolts, 9)
  },
)

test('knows which fields were left out', () => {
  const disabled = (firmwareVersion: string, fields_disabled_mask: number) => {
    const flags = conversions({
      firmwareType: 3,
      firmwareVersion,
      fields_disabled_mask,
    }).isFieldDisabled()
    return Object.entries(flags).flatMap(([name, isSet]) => (isSet ? [name] : []))
  }
  // The same two bits mean different groups by version: ATTITUDE takes bit 8 from 2025.12.0 on and
  // moves ACC up by one.
  expect(disabled('4.5.0', 0b1_1000_0000)).toEqual(['GYRO', 'ACC'])
  expect(disabled('2025.12.0', 0b1_1000_0000 | (1 << 16))).toEqual(['GYRO', 'ATTITUDE'])
  expect(disabled('2026.12.0', 1 << 16)).toEqual(['PITOT'])
  // Bitwise operators treat NaN as 0, so nothing counts as left out.
  expect(disabled('4.5.0', NaN)).toEqual([])
})

test('decodes flags by name', () => {
  const log = conversions({})
  expect(log.getFlightMode(1 << 28)).toMatchObject({ Arm: false, SuperExpo: true })
  expect(log.getFeatures((1 << 12) | (1 << 24))).toMatchObject({
    _3D: true,
    ANTI_GRAVITY: true,
    GPS: false,
  })
})
