/*
 * Fits a sphere to points and tells how well they surround it. Two measures serve different ends:
 * `computeFaceCoverage` sorts directions into twenty faces and gives a fraction that
 * `coverageQuality` grades, while `checkCoverage3d` compares the spread along the principal axes
 * and can refuse the samples. Both first take off a center and scale to length 1, so that
 * direction counts and strength does not. The functions share no changing state.
 */
import { degToRad } from '@/shell/utilities'
import {
  dot,
  length,
  meanOf,
  minus,
  normalEquations,
  origin,
  plus,
  scaled,
  solveLinear,
} from './matrix'
import type { Vector } from './matrix'

export interface SphereFit {
  center: Vector
  radius: number
  /** How far the points lie off the sphere, as a root mean square. */
  residual: number
}

/**
 * An empty list gives NaN, as it divides 0 by 0.
 */
export const rootMeanSquare = (values: readonly number[]) =>
  Math.sqrt(values.reduce((sum, value) => sum + value * value, 0) / values.length)

/** The sphere that comes closest to all points, or nothing when they lie on none. */
export function fitSphere(points: readonly Vector[]): SphereFit | null {
  if (points.length < 4) return null
  const mean = meanOf(points)
  // Fitting around the mean keeps the numbers in the equations small when the sphere lies far from
  // the origin; the mean is added back at the end.
  const centred = points.map((point) => minus(point, mean))
  // A point on the sphere obeys |p|² = 2 p·c + d with d = r² - |c|², which is linear in the center
  // c and in d. The last column is the right-hand side.
  const rows = centred.map((p) => [2 * p.x, 2 * p.y, 2 * p.z, 1, dot(p, p)])
  const solution = solveLinear(normalEquations(rows, 4))
  if (!solution) return null
  const [x = 0, y = 0, z = 0, d = 0] = solution
  const center = { x, y, z }
  // Undoes d = r² - |c|². For a radius of 5 and a center 3 off the mean, d is 16, and 16 + 9 gives
  // 25.
  const squared = d + dot(center, center)
  // Written as a negation so that NaN is refused, too.
  if (!(squared > 0)) return null
  const radius = Math.sqrt(squared)
  const residual = rootMeanSquare(centred.map((point) => length(minus(point, center)) - radius))
  return { center: plus(center, mean), radius, residual }
}

const phi = (1 + Math.sqrt(5)) / 2
const signs = [-1, 1]

/** Twenty directions, evenly spread: the corners of a dodecahedron. */
export const FACE_DIRECTIONS: readonly Vector[] = [
  ...signs.flatMap((x) => signs.flatMap((y) => signs.map((z) => ({ x, y, z })))),
  ...signs.flatMap((outer) =>
    signs.flatMap((inner) => {
      // Together with the eight corners of a cube, these twelve have the length √3, which the last
      // step scales to 1.
      const [a, b] = [outer / phi, inner * phi]
      return [
        { x: 0, y: a, z: b },
        { x: a, y: b, z: 0 },
        { x: b, y: 0, z: a },
      ]
    }),
  ),
].map((direction) => scaled(direction, 1 / length(direction)))

export interface FaceCoverage {
  covered: number
  totalFaces: number
  fraction: number
  faceCounts: number[]
  uniform: number
}

/** The position in `FACE_DIRECTIONS` that a direction is closest to. */
export function nearestFace(direction: Vector): number {
  let nearest = 0
  // Below any cosine, so the first face is taken at once. On a tie the earlier face stays.
  let best = -2
  FACE_DIRECTIONS.forEach((face, i) => {
    const closeness = dot(face, direction)
    if (closeness <= best) return
    best = closeness
    nearest = i
  })
  return nearest
}

export function computeFaceCoverage(
  points: readonly Vector[],
  center: Vector,
  minimumPerFace = 3,
): FaceCoverage {
  const faceCounts = FACE_DIRECTIONS.map(() => 0)
  for (const point of points) {
    const direction = minus(point, center)
    const distance = length(direction)
    // A point at the center has no direction; it counts for no face.
    if (distance < 1e-9) continue
    const face = nearestFace(scaled(direction, 1 / distance))
    faceCounts[face] = (faceCounts[face] ?? 0) + 1
  }
  const covered = faceCounts.filter((count) => count >= minimumPerFace).length
  const fraction = covered / FACE_DIRECTIONS.length
  return { covered, totalFaces: FACE_DIRECTIONS.length, fraction, faceCounts, uniform: fraction }
}

/** Where the craft's nose points; degrees. */
export function noseDirection({ pitch, heading }: { pitch: number; heading: number }): Vector {
  const [p, h] = [degToRad(pitch), degToRad(heading)]
  return { x: Math.cos(p) * Math.cos(h), y: Math.cos(p) * Math.sin(h), z: Math.sin(p) }
}

export const attitudeCoverage = (samples: readonly { pitch: number; heading: number }[]) =>
  computeFaceCoverage(samples.map(noseDirection), origin)

/**
 * Of twenty faces, 16 covered ones are good and 10 are fair.
 */
export const QUALITY_GOOD_FRACTION = 0.8
export const QUALITY_FAIR_FRACTION = 0.5

export function coverageQuality(fraction: number): 'good' | 'fair' | 'poor' {
  if (fraction >= QUALITY_GOOD_FRACTION) return 'good'
  return fraction >= QUALITY_FAIR_FRACTION ? 'fair' : 'poor'
}

interface SpreadCheck {
  ok: boolean
  reason?: string
  /** Of the smallest spread to the largest. */
  ratio?: number
}

/** Refuses samples that lie too flat to tell an ellipsoid from. */
export function checkCoverage3d(points: readonly Vector[], center = origin): SpreadCheck {
  const count = points.length
  if (count < 20) return { ok: false, reason: 'Not enough samples for 3D coverage check.' }
  // Points on the center are dropped before the division by their length.
  const directions = points
    .map((point) => minus(point, center))
    .filter((direction) => length(direction) >= 1e-6)
    .map((direction) => scaled(direction, 1 / length(direction)))
  const mean = scaled(directions.reduce(plus, origin), 1 / count)
  const spread = directions.map((direction) => minus(direction, mean))
  const covariance = (a: keyof Vector, b: keyof Vector) =>
    spread.reduce((sum, direction) => sum + direction[a] * direction[b], 0) / count

  const eigenvalues = symmetricEigenvalues(
    [covariance('x', 'x'), covariance('y', 'y'), covariance('z', 'z')],
    [covariance('x', 'y'), covariance('x', 'z'), covariance('y', 'z')],
  )
  const largest = Math.max(...eigenvalues)
  if (largest < 1e-10) return { ok: false, reason: 'Degenerate sample distribution.' }
  // Evenly spread directions have three like eigenvalues and a ratio near 1; in a plane the
  // smallest is 0. Below a tenth the samples are refused.
  const ratio = Math.min(...eigenvalues) / largest
  if (ratio >= 0.1) return { ok: true, ratio }
  const reason = `Tumble too planar (eigenvalue ratio ${ratio.toFixed(3)}). Tilt the drone through more orientations (barrel rolls, front/back flips).`
  return { ok: false, ratio, reason }
}

type Triple = [number, number, number]

/** Of a symmetric 3 × 3 matrix, given by its diagonal and by the elements xy, xz and yz beside it. */
function symmetricEigenvalues([xx, yy, zz]: Triple, [xy, xz, yz]: Triple): Triple {
  const beside = xy * xy + xz * xz + yz * yz
  // Already diagonal, so the eigenvalues stand there, in no set order. This also keeps `p` above
  // zero for the divisions below.
  if (beside < 1e-12) return [xx, yy, zz]
  const q = (xx + yy + zz) / 3
  // Shifting by the mean `q` and scaling by `p` leaves a matrix whose eigenvalues are 2 cos of
  // three angles, 120° apart. Half its determinant is the cosine of three times the first angle.
  const p = Math.sqrt(((xx - q) ** 2 + (yy - q) ** 2 + (zz - q) ** 2 + 2 * beside) / 6)
  const [a, b, c] = [(xx - q) / p, (yy - q) / p, (zz - q) / p]
  const [d, e, f] = [xy / p, xz / p, yz / p]
  const determinant = a * (b * c - f * f) - d * (d * c - f * e) + e * (d * f - b * e)
  // Rounding can push the cosine just past 1, where `acos` would give NaN.
  const angle = Math.acos(Math.min(1, Math.max(-1, determinant / 2))) / 3
  const first = q + 2 * p * Math.cos(angle)
  const last = q + 2 * p * Math.cos(angle + (2 * Math.PI) / 3)
  // The three add up to the trace, 3q, which gives the middle one. A diagonal of 2, 2, 2 with xy =
  // 1 has q = 2 and an angle of 30°, and so 3, 2 and 1.
  return [first, 3 * q - first - last, last]
}
