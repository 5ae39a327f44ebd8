/*
 * Checks what becomes of a finished calibration: the command lines for the board, the model handed
 * to other programs, and, apart from these, how typed coordinates are read. The first two start
 * from one shared result and field, and cases that need other values spread them into a copy, so
 * no test changes what another sees. The model is looked at only after a trip through JSON, which
 * drops keys whose value is undefined.
 */
import { expect, it, vi } from 'vitest'
import type { CalibrationResult } from './calibration'
import { calibrationCommands, type Calibration } from './calibrationCommands'
import { buildCharacterizationModel } from './characterizationModel'
import { parseLatLon } from './position'

// Vitest lifts this call above the imports, so position.ts loads with an empty MSP instead of the
// real protocol. parseLatLon needs nothing from it.
vi.mock('@/msp/protocol/MSP', () => ({ MSP: {} }))

const result: Calibration = {
  ok: true,
  preset: 3,
  label: 'CW 180°',
  euler_zyx_deg: { roll: 0, pitch: 0, yaw: 180 },
  offsets: { x: 12, y: -40, z: 7 },
  ellipsoid: {
    center: { x: 12, y: -40, z: 7 },
    W_inv: [
      [1 / 400, 0, 0],
      [0, 1 / 500, 0],
      [0, 0, 1 / 600],
    ],
    radius: 1,
    residual: 0.01,
  },
  quality: { cost: 0, meanResidualDeg: 0.4, sampleCount: 300, frobNorm: 0 },
} satisfies CalibrationResult
/**
 * An inclination of 90° puts the whole field on one axis: 48 000 nT are 0.48 gauss down. The
 * cosine of 90° is not quite zero in floating point, hence closeTo for north and east.
 */
const field = { declination: 2.46, inclination: 90, fieldStrength: 48_000 }

it('gives the commands that set a calibration', () => {
  const preset = ['set align_mag = CW180', 'set mag_calibration = 12,-40,7']
  // The declination is sent in tenths of a degree: 2.46° makes 24.6, rounded to 25.
  expect(calibrationCommands(result, field, '2026.6.0')).toEqual([
    ...preset,
    'set mag_declination = 25',
    'save',
  ])
  expect(calibrationCommands(result, null, '2026.6.0')).toEqual([...preset, 'save'])

  // The angles are sent in tenths too. The pitch lands on a half: -2.5 must become -2, as
  // Math.round gives, and not -3.
  const custom = { ...result, preset: 9, euler_zyx_deg: { roll: 1.234, pitch: -0.25, yaw: 30 } }
  const [warning, ...commands] = calibrationCommands(custom, null, '4.5.4')
  expect(warning).toMatch(/^# WARNING: firmware 4\.5\.4 .*2026\.6\.0\+.*INVERSE/)
  expect(commands.slice(0, 4)).toEqual([
    'set align_mag = CUSTOM',
    'set mag_align_roll = 12',
    'set mag_align_pitch = -2',
    'set mag_align_yaw = 300',
  ])
  expect(calibrationCommands(custom, null, '2026.6.0')[0]).toBe('set align_mag = CUSTOM')
})

/** As it is read from the file. */
const modelOf = (inputs = {}): ReturnType<typeof buildCharacterizationModel> =>
  JSON.parse(
    JSON.stringify(
      buildCharacterizationModel({
        result,
        field,
        fix: null,
        alignment: 6,
        customAngles: { roll: 1, pitch: 2, yaw: 3 },
        offsets: null,
        ...inputs,
      }),
    ),
  )

it('describes a calibration for other programs', () => {
  const model = modelOf()
  // Custom angles are passed in, yet null is expected for them under alignment 6.
  expect(model).toMatchObject({
    $schema: 'https://dravolinex.example/blackbox/mag-characterization-model/2.2',
    captured_under: { alignment: 6, custom_angles: null, mag_zero: null, mag_zero_known: false },
    geo_reference: { latitude_deg: null, longitude_deg: null, field_strength_nt: 48_000 },
    alignment: { preset: 3, euler_zyx_deg: { roll: 0, pitch: 0, yaw: 180 } },
    downstream_fusion: {
      gauss_per_corrected_unit: 0.48,
      earth_field_ned_gauss: { n: expect.closeTo(0), e: expect.closeTo(0), d: 0.48 },
      mag_noise_gauss: { sigma: expect.closeTo(0.0048), sigma_xy: null },
      quality_bounds: { field_strength_mg: 480, soft_iron_offdiag_ratio: 0, bounds_ok: true },
    },
  })
  // 1.5 is 1/400 over 1/600, the largest to the smallest diagonal entry of W_inv.
  expect(model.downstream_fusion.quality_bounds.soft_iron_anisotropy).toBeCloseTo(1.5)
  const weak = modelOf({ field: { ...field, fieldStrength: 14_900 } }).downstream_fusion
  expect(weak.quality_bounds).toMatchObject({ field_strength_ok: false, bounds_ok: false })
})

it('has null for what is unknown, and leaves no key out', () => {
  const { geo_reference, downstream_fusion } = modelOf({ field: null })
  expect(Object.values(geo_reference)).toEqual([null, null, null, null, null])
  // An undefined value would have lost its key in JSON, so the count shows that unknowns are
  // written as null.
  expect(Object.keys(downstream_fusion.quality_bounds)).toHaveLength(7)
  expect(downstream_fusion).toMatchObject({
    nt_per_corrected_unit: null,
    earth_field_ned_gauss: null,
    quality_bounds: { field_strength_ok: null, bounds_ok: false },
  })
})

// A comma separates and is no decimal sign, so "47,5" is two numbers.
it.each([
  [' 47.37, 8.54 ', { lat: 47.37, lon: 8.54 }],
  ['47.37 8.54', { lat: 47.37, lon: 8.54 }],
  ['47,5', { lat: 47, lon: 5 }],
  ['-47.5,,  +8', { lat: -47.5, lon: 8 }],
  ['95, 8', null],
  ['47, 181', null],
  ['47.37', null],
  ['47N 8E', null],
  ['', null],
])('reads "%s" as a place, or not', (text, position) => {
  expect(parseLatLon(text)).toEqual(position)
})
