import { rootMeanSquare } from './coverage'
import {
  dot,
  length,
  meanOf,
  minus,
  normalEquations,
  plus,
  scaled,
  solveLinear,
  times,
  type Matrix,
  type Vector,
} from './matrix'

export interface EllipsoidFit {
  /** The magnetism of the craft itself, in the units of the points. */
  center: Vector
  /** Turns a point less the centre into one on the unit sphere. */
  W_inv: Matrix
  /** The mean length of the points so corrected: about 1. */
  radius: number
  residual: number
}

/** The ellipsoid that comes closest to all points, or nothing when they lie on none. */
export function fitEllipsoid(points: readonly Vector[]): EllipsoidFit | null {
  if (points.length < 9) return null
  const mean = meanOf(points)
  const centred = points.map((point) => minus(point, mean))
  // In units of their mean length: fields of 10,000 raw units would make the determinant vanish.
  const unit = centred.reduce((sum, point) => sum + length(point), 0) / centred.length
  if (!(unit > 0)) return null
  const scaledPoints = centred.map((point) => scaled(point, 1 / unit))

  const rows = scaledPoints.map(({ x, y, z }) => [
    x * x,
    y * y,
    z * z,
    2 * x * y,
    2 * x * z,
    2 * y * z,
    2 * x,
    2 * y,
    2 * z,
    1,
  ])
  const solution = solveLinear(normalEquations(rows, 9))
  if (!solution) return null
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0, i = 0] = solution
  const shape: Matrix = [
    [a, d, e],
    [d, b, f],
    [e, f, c],
  ]
  const inverse = invertSymmetric(shape)
  if (!inverse) return null
  const center = scaled(times(inverse, { x: g, y: h, z: i }), -1)
  const scale = 1 + dot(center, times(shape, center))
  const factor = scale > 0 ? choleskyTransposed(shape, 1 / scale) : null
  if (!factor) return null

  const lengths = scaledPoints.map((point) => length(times(factor, minus(point, center))))
  const [first, [, m11, m12], [, , m22]] = factor
  return {
    center: plus(scaled(center, unit), mean),
    W_inv: [
      [first[0] / unit, first[1] / unit, first[2] / unit],
      [0, m11 / unit, m12 / unit],
      [0, 0, m22 / unit],
    ],
    radius: lengths.reduce((sum, value) => sum + value, 0) / lengths.length,
    residual: rootMeanSquare(lengths.map((value) => value - 1)),
  }
}

function invertSymmetric([[a, d, e], [, b, f], [, , c]]: Matrix): Matrix | null {
  const [aa, dd, ee] = [b * c - f * f, e * f - d * c, d * f - e * b]
  const determinant = a * aa + d * dd + e * ee
  if (!(Math.abs(determinant) >= 1e-24)) return null
  const over = (...cofactors: [number, number, number]) =>
    cofactors.map((cofactor) => cofactor / determinant) as [number, number, number]
  return [
    over(aa, dd, ee),
    over(dd, a * c - e * e, d * e - a * f),
    over(ee, d * e - a * f, a * b - d * d),
  ]
}

/** The upper triangle whose square, transposed first, is the matrix times `scale`. */
function choleskyTransposed([[a, d, e], [, b, f], [, , c]]: Matrix, scale: number): Matrix | null {
  const l00 = Math.sqrt(a * scale)
  const [l10, l20] = [(d * scale) / l00, (e * scale) / l00]
  const l11 = Math.sqrt(b * scale - l10 * l10)
  const l21 = (f * scale - l20 * l10) / l11
  const l22 = Math.sqrt(c * scale - l20 * l20 - l21 * l21)
  if (![l00, l11, l22].every((root) => root > 0 && Number.isFinite(root))) return null
  return [
    [l00, l10, l20],
    [0, l11, l21],
    [0, 0, l22],
  ]
}
