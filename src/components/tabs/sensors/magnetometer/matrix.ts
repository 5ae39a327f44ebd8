import { degToRad, radToDeg } from '@/shell/utilities'

/** Vectors and 3 × 3 matrices, for a chip's place on the craft. */

export interface Vector {
  x: number
  y: number
  z: number
}
type Row = readonly [number, number, number]
export type Matrix = readonly [Row, Row, Row]

export const origin: Vector = { x: 0, y: 0, z: 0 }

export const minus = (a: Vector, b: Vector): Vector => ({
  x: a.x - b.x,
  y: a.y - b.y,
  z: a.z - b.z,
})
export const plus = (a: Vector, b: Vector): Vector => ({
  x: a.x + b.x,
  y: a.y + b.y,
  z: a.z + b.z,
})
export const dot = (a: Vector, b: Vector) => a.x * b.x + a.y * b.y + a.z * b.z
export const length = ({ x, y, z }: Vector) => Math.hypot(x, y, z)
export const scaled = ({ x, y, z }: Vector, by: number): Vector => ({
  x: x * by,
  y: y * by,
  z: z * by,
})
export function meanOf(points: readonly Vector[]): Vector {
  return scaled(points.reduce(plus, origin), 1 / points.length)
}

const asVector = ([x, y, z]: Row): Vector => ({ x, y, z })
const mapRows = (map: (i: 0 | 1 | 2) => Row): Matrix => [map(0), map(1), map(2)]

export const transpose = (m: Matrix) => mapRows((i) => [m[0][i], m[1][i], m[2][i]])

export const times = (m: Matrix, v: Vector): Vector => ({
  x: dot(asVector(m[0]), v),
  y: dot(asVector(m[1]), v),
  z: dot(asVector(m[2]), v),
})

export function multiply(a: Matrix, b: Matrix): Matrix {
  const columns = transpose(b)
  return mapRows((i) => {
    const { x, y, z } = times(columns, asVector(a[i]))
    return [x, y, z]
  })
}

/** Turns by roll first, then pitch, then yaw, about the axes that stay; in degrees. */
export function eulerToMatrix(roll: number, pitch: number, yaw: number): Matrix {
  const [cr, sr] = [Math.cos(degToRad(roll)), Math.sin(degToRad(roll))]
  const [cp, sp] = [Math.cos(degToRad(pitch)), Math.sin(degToRad(pitch))]
  const [cy, sy] = [Math.cos(degToRad(yaw)), Math.sin(degToRad(yaw))]
  return [
    [cy * cp, cy * sp * sr - sy * cr, cy * sp * cr + sy * sr],
    [sy * cp, sy * sp * sr + cy * cr, sy * sp * cr - cy * sr],
    [-sp, cp * sr, cp * cr],
  ]
}

/** Where down is for a craft held so. The board counts its pitch positive with the nose down. */
export function downward({ roll, pitch }: { roll: number; pitch: number }): Vector {
  const [r, p] = [degToRad(roll), degToRad(pitch)]
  return { x: Math.sin(p), y: Math.cos(p) * Math.sin(r), z: Math.cos(p) * Math.cos(r) }
}

export interface Angles {
  roll: number
  pitch: number
  yaw: number
}

export function matrixToEuler([[m00, m01], [m10, m11], [m20, m21, m22]]: Matrix): Angles {
  const pitch = -Math.asin(Math.min(1, Math.max(-1, m20)))
  // With the nose straight up or down, roll and yaw turn about the same axis.
  const upright = Math.abs(Math.cos(pitch)) <= 1e-6
  const roll = upright ? 0 : Math.atan2(m21, m22)
  const yaw = upright ? Math.atan2(-m01, m11) : Math.atan2(m10, m00)
  return { roll: radToDeg(roll), pitch: radToDeg(pitch), yaw: radToDeg(yaw) }
}

/**
 * The unknowns of a system of linear equations, each row with its right side last; nothing when
 * they cannot be told.
 */
export function solveLinear(rows: readonly (readonly number[])[]): number[] | null {
  const system = rows.map((row) => Float64Array.from(row))
  const n = system.length
  const at = (row: number, column: number) => system[row]?.[column] ?? 0
  for (let column = 0; column < n; column++) {
    let pivot = column
    for (let row = column + 1; row < n; row++) {
      if (Math.abs(at(row, column)) > Math.abs(at(pivot, column))) pivot = row
    }
    if (!(Math.abs(at(pivot, column)) >= 1e-12)) return null
    const [a, b] = [system[column], system[pivot]]
    if (a && b) [system[column], system[pivot]] = [b, a]
    for (let row = column + 1; row < n; row++) {
      const factor = at(row, column) / at(column, column)
      system[row]?.forEach((value, i, cells) => (cells[i] = value - factor * at(column, i)))
    }
  }
  const solution = new Array<number>(n).fill(0)
  for (let row = n - 1; row >= 0; row--) {
    const known = solution.reduce((sum, value, i) => sum + (i > row ? value * at(row, i) : 0), 0)
    solution[row] = (at(row, n) - known) / at(row, row)
  }
  return solution
}

/** Sums the products of all pairs of terms: the equations of a least-squares fit. */
export function normalEquations(rows: Iterable<readonly number[]>, terms: number): number[][] {
  // The last term of a row is its right side.
  const sums = Array.from({ length: terms }, () => new Array<number>(terms + 1).fill(0))
  for (const row of rows) {
    sums.forEach((sum, i) => {
      const factor = row[i] ?? 0
      for (let j = 0; j <= terms; j++) sum[j] = (sum[j] ?? 0) + factor * (row[j] ?? 0)
    })
  }
  return sums
}
