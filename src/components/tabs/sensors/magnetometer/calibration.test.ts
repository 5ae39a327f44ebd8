/*
 * Tests magnetometer calibration from the single fits up to the full run, on made-up samples whose
 * right answer is known. Points scattered over spheres and ellipsoids go to the fits and the
 * spread checks, and the presets are held against a fixed table of angles. For the full run,
 * `tumble` turns a craft in a known field and distorts what its chip feels; `calibrate` then has
 * to find the mounting and the offsets again. Both share one inclination, and without that the
 * solved angles would not match.
 */
import { expect, test } from 'vitest'
import { randomSeries } from '../../../../../test/logs/generator'
import { MAG_ALIGNMENT_PRESETS, magAlignmentMatrix, snapToPreset } from './alignment'
import { runFullMagCalibration, supportsCustomMagAlignment, type MagSample } from './calibration'
import { checkCoverage3d, computeFaceCoverage, FACE_DIRECTIONS, fitSphere } from './coverage'
import { fitEllipsoid } from './ellipsoid'
import { eulerToMatrix, matrixToEuler, times, transpose, type Matrix, type Vector } from './matrix'

const scatter = (count: number, radii = [1, 1, 1], center = [0, 0, 0]): Vector[] => {
  const random = randomSeries(3)
  return Array.from({ length: count }, () => {
    // An even height and an even turn spread points evenly over a sphere, as slices of equal
    // height have equal areas. The radii stretch that sphere afterwards, and the center shifts it.
    const z = 2 * random() - 1
    const turn = 2 * Math.PI * random()
    const ring = Math.sqrt(1 - z * z)
    const [x = 0, y = 0, height = 0] = [ring * Math.cos(turn), ring * Math.sin(turn), z].map(
      (value, i) => value * (radii[i] ?? 1) + (center[i] ?? 0),
    )
    return { x, y, z: height }
  })
}

test('finds the sphere that the points lie on', () => {
  const fit = fitSphere(scatter(60, [500, 500, 500], [100, -50, 20]))
  expect(fit?.center.x).toBeCloseTo(100, 6)
  expect(fit?.center.y).toBeCloseTo(-50, 6)
  expect(fit?.radius).toBeCloseTo(500, 6)
  expect(fit?.residual).toBeLessThan(1e-6)
  // Three points are one too few for the four unknowns: three of the center, one of the radius.
  expect(fitSphere(scatter(3))).toBeNull()
})

test.each([1, 100])('finds an ellipsoid, with a field %i times as strong', (strength) => {
  const radii = [400 * strength, 500 * strength, 600 * strength]
  const fit = fitEllipsoid(scatter(80, radii, [30, -700, 90]))
  const diagonal = [fit?.W_inv[0][0], fit?.W_inv[1][1], fit?.W_inv[2][2]]
  // `W_inv` shrinks the ellipsoid to a sphere of radius 1, so its diagonal holds 1 / radius: 1/400
  // times 400 is 1. A missing fit counts as 0 and fails here.
  diagonal.forEach((value, i) => expect((value ?? 0) * (radii[i] ?? 0)).toBeCloseTo(1, 6))
  expect(fit?.center.y).toBeCloseTo(-700, 3)
  expect(fit?.residual).toBeLessThan(1e-6)
  expect(fitEllipsoid(scatter(8, radii))).toBeNull()
})

test('refuses samples that lie in one plane', () => {
  // Without z the directions do not spread across the plane at all, so the smallest eigenvalue is
  // 0.
  const flat = scatter(40).map((point) => ({ ...point, z: 0 }))
  expect(checkCoverage3d(flat).reason).toMatch(/^Tumble too planar \(eigenvalue ratio 0\.000\)/)
  expect(checkCoverage3d(scatter(40)).ok).toBe(true)
  expect(checkCoverage3d(scatter(19)).reason).toMatch('Not enough samples')
})

test('counts a face from its third sample on', () => {
  // Faces get 0, 1, 2 or 3 samples in turn. Of the twenty, those at 3, 7, 11, 15 and 19 reach
  // three: 5 / 20 = 0.25.
  const points = FACE_DIRECTIONS.flatMap((face, i) => Array<Vector>(i % 4).fill(face))
  expect(computeFaceCoverage(points, { x: 0, y: 0, z: 0 })).toMatchObject({
    covered: 5,
    fraction: 0.25,
  })
})

test('every preset turns as its angles say', () => {
  const angles = MAG_ALIGNMENT_PRESETS.map(({ matrix }) => matrixToEuler(matrix))
  // `Math.round` can give -0, which `toEqual` tells from 0; adding 0 removes the sign.
  const rounded = angles.map(({ roll, pitch, yaw }) =>
    [roll, pitch, yaw].map((a) => Math.round(a) + 0),
  )
  expect(rounded).toEqual([
    [0, 0, 0],
    [0, 0, -90],
    [0, 0, 180],
    [0, 0, 90],
    [180, 0, 180],
    [180, 0, 90],
    [180, 0, 0],
    [180, 0, -90],
  ])
})

test.each([
  [0.05, 7],
  [0.15, 9],
])('a matrix %d beside preset 7 gives %i', (distance, alignment) => {
  // Preset 7 is a half turn about x, so its first row is [1, 0, 0] and a single element is off by
  // the distance. At 0.05 that still snaps to 7, at 0.15 it is custom, which is 9.
  const [, ...rest] = MAG_ALIGNMENT_PRESETS[6]?.matrix ?? []
  const near = [[1, distance, 0], ...rest] as unknown as Matrix
  expect(snapToPreset(near).alignment).toBe(alignment)
})

test('an alignment that no firmware knows counts as the default', () => {
  // 0 and 12 fall back to the first preset; 9 is custom, which has no matrix without angles.
  expect(magAlignmentMatrix(0, null)).toEqual(MAG_ALIGNMENT_PRESETS[0]?.matrix)
  expect(magAlignmentMatrix(12, null)).toEqual(MAG_ALIGNMENT_PRESETS[0]?.matrix)
  expect(magAlignmentMatrix(9, null)).toBeNull()
})

const inclination = 64
const hardIron = { x: 120, y: -60, z: 35 }

/** A craft that is turned about, and what a chip that sits so on it feels. */
function tumble(mounting: Matrix, count: number): MagSample[] {
  const random = randomSeries(9)
  const dip = (inclination * Math.PI) / 180
  // North and down, about 210 and 431. East is 0, so the heading counts from magnetic north.
  const field = { x: 480 * Math.cos(dip), y: 0, z: 480 * Math.sin(dip) }
  return Array.from({ length: count }, (_, i) => {
    const [roll, pitch, heading] = [random() * 360 - 180, random() * 180 - 90, random() * 360]
    // The board's pitch is positive with the nose down.
    const felt = times(transpose(eulerToMatrix(roll, -pitch, heading)), field)
    // The mounting turns from chip to craft, so its transpose, the inverse of a rotation, leads
    // back to the chip.
    const { x, y, z } = times(transpose(mounting), felt)
    // Uneven scales make the sphere of readings an ellipsoid, and the hard iron, in the chip's
    // axes, moves its center.
    const chip = { x: x * 1.1 + hardIron.x, y: y + hardIron.y, z: z * 0.95 + hardIron.z }
    return { ...chip, roll, pitch, heading, timestamp: i * 50 }
  })
}
const calibrate = (samples: MagSample[]) =>
  runFullMagCalibration({
    samples,
    currentMatrix: eulerToMatrix(0, 0, 0),
    inclinationRad: (inclination * Math.PI) / 180,
  })

test.each(MAG_ALIGNMENT_PRESETS)('finds a chip that is mounted $label', ({ label, matrix }) => {
  const result = calibrate(tumble(matrix, 300))
  expect(result).toMatchObject({ ok: true, label })
  // The offsets are told in the frame of the new alignment.
  const wanted = times(matrix, hardIron)
  // Offsets are rounded, so the fit may be off by less than half a unit. For preset 7 the wanted
  // ones are 120, 60 and -35.
  expect(result).toMatchObject({ offsets: { x: wanted.x + 0, y: wanted.y + 0, z: wanted.z + 0 } })
})

test('finds a chip that is mounted at an angle', () => {
  const result = calibrate(tumble(eulerToMatrix(10, 5, 30), 300))
  if (!result.ok) throw new Error(result.error)
  expect(result).toMatchObject({ preset: 9, label: 'CUSTOM' })
  const { roll, pitch, yaw } = result.euler_zyx_deg
  expect(roll).toBeCloseTo(10, 1)
  expect(pitch).toBeCloseTo(5, 1)
  expect(yaw).toBeCloseTo(30, 1)
})

test('asks for more samples', () => {
  // 39 is one short of the limit, which is checked before any fit is tried.
  expect(calibrate(tumble(eulerToMatrix(0, 0, 0), 39))).toEqual({
    ok: false,
    error: 'Not enough samples — need at least 40. Spin longer.',
  })
})

test.each([
  ['2026.6.0', true],
  ['2026.06.0', true],
  ['2026.6.1-dev', true],
  ['4.5.4', false],
  ['', false],
  [undefined, false],
])('firmware %s turns custom angles the right way: %s', (version, supported) => {
  expect(supportsCustomMagAlignment(version)).toBe(supported)
})
