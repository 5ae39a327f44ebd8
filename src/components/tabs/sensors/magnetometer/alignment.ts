import { degToRad, radToDeg } from '@/shell/utilities'
import {
  downward,
  eulerToMatrix,
  length,
  matrixToEuler,
  multiply,
  normalEquations,
  solveLinear,
} from './matrix'
import type { Angles, Matrix, Vector } from './matrix'

/** How the chip sits on the craft. Each matrix turns what it feels to forward, right and down. */
// prettier-ignore
export const MAG_ALIGNMENT_PRESETS: readonly { label: string; matrix: Matrix }[] = [
  { label: 'CW 0°', matrix: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] },
  { label: 'CW 90°', matrix: [[0, 1, 0], [-1, 0, 0], [0, 0, 1]] },
  { label: 'CW 180°', matrix: [[-1, 0, 0], [0, -1, 0], [0, 0, 1]] },
  { label: 'CW 270°', matrix: [[0, -1, 0], [1, 0, 0], [0, 0, 1]] },
  { label: 'CW 0° flip', matrix: [[-1, 0, 0], [0, 1, 0], [0, 0, -1]] },
  { label: 'CW 90° flip', matrix: [[0, 1, 0], [1, 0, 0], [0, 0, -1]] },
  { label: 'CW 180° flip', matrix: [[1, 0, 0], [0, -1, 0], [0, 0, -1]] },
  { label: 'CW 270° flip', matrix: [[0, -1, 0], [-1, 0, 0], [0, 0, -1]] },
]
const unturned: Matrix = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]

/** The value of an alignment that is given by its angles. Those before it are the presets, from 1. */
export const ALIGNMENT_CUSTOM = 9

const presetMatrix = (alignment: number) => MAG_ALIGNMENT_PRESETS[alignment - 1]?.matrix

/** The alignment that a board uses; its default is the first preset. */
export function magAlignmentMatrix(alignment: number, custom: Angles | null): Matrix | null {
  if (alignment !== ALIGNMENT_CUSTOM) return presetMatrix(alignment) ?? unturned
  return custom && eulerToMatrix(custom.roll, custom.pitch, custom.yaw)
}

interface Snap {
  alignment: number
  customAngles?: Angles
  /** The distance to the nearest preset. Two presets are at least 2 apart. */
  frobNorm: number
}

export function snapToPreset(matrix: Matrix, limit = 0.1): Snap {
  const distances = MAG_ALIGNMENT_PRESETS.map((preset) =>
    Math.hypot(
      ...preset.matrix.flatMap((row, i) => row.map((value, j) => value - (matrix[i]?.[j] ?? 0))),
    ),
  )
  const frobNorm = Math.min(...distances)
  return frobNorm < limit
    ? { alignment: distances.indexOf(frobNorm) + 1, frobNorm }
    : { alignment: ALIGNMENT_CUSTOM, customAngles: matrixToEuler(matrix), frobNorm }
}

export interface AlignmentSolution {
  preset: number
  label: string
  euler_zyx_deg: Angles
  quality: { cost: number; meanResidualDeg: number; sampleCount: number; frobNorm: number }
}

/** A corrected measurement, and how the craft was held at that moment, in degrees. */
export interface AlignmentSample {
  m_cal: readonly [number, number, number]
  roll: number
  pitch: number
}

export function solutionMatrix(
  { preset, euler_zyx_deg: angles }: Pick<AlignmentSolution, 'preset' | 'euler_zyx_deg'>,
  fallback = unturned,
): Matrix {
  if (preset === ALIGNMENT_CUSTOM) return eulerToMatrix(angles.roll, angles.pitch, angles.yaw)
  return presetMatrix(preset) ?? fallback
}

const freeError = degToRad(3)
const dearestError = degToRad(15)

const unit = (vector: Vector): [number, number, number] => {
  const by = length(vector) || 1
  return [vector.x / by, vector.y / by, vector.z / by]
}

/**
 * The angle between the turned field and the vertical has a cosine that is linear in the turning
 * matrix. Its nine factors are all that the search needs of a sample.
 */
function toFactors(samples: readonly AlignmentSample[]): Float64Array {
  return Float64Array.from(
    samples.flatMap(({ m_cal: [x, y, z], roll, pitch }) => {
      const field = unit({ x, y, z })
      const down = downward({ roll, pitch })
      return [down.x, down.y, down.z].flatMap((along) => field.map((part) => along * part))
    }),
  )
}

/** The cosines under one matrix, one after the other. */
function cosineAt(factors: Float64Array, first: number, matrix: Float64Array): number {
  let sum = 0
  for (let i = 0; i < 9; i++) sum += (factors[first + i] ?? 0) * (matrix[i] ?? 0)
  return Math.min(1, Math.max(-1, sum))
}

/** The cosines of the angles that are at most so far from the expected one. */
function cosinesWithin(expected: number, error: number): [lowest: number, highest: number] {
  const [least, most] = [Math.max(0, expected - error), Math.min(Math.PI, expected + error)]
  return [Math.cos(most), Math.cos(least)]
}

/** Tells what an alignment costs; infinite as soon as it costs more than `worth`. */
function priceAlignments(factors: Float64Array, expected: number) {
  // Of most samples the cosine is enough to know the price, and spares the search its slowest step.
  const [free, dear] = [cosinesWithin(expected, freeError), cosinesWithin(expected, dearestError)]
  const highest = (dearestError - freeError) ** 2

  return ({ roll, pitch, yaw }: Angles, worth: number): number => {
    const matrix = Float64Array.from(eulerToMatrix(roll, pitch, yaw).flat())
    let cost = 0
    for (let first = 0; first < factors.length; first += 9) {
      const cosine = cosineAt(factors, first, matrix)
      if (cosine >= free[0] && cosine <= free[1]) continue
      if (cosine < dear[0] || cosine > dear[1]) cost += highest
      else cost += (Math.abs(Math.acos(cosine) - expected) - freeError) ** 2
      if (cost > worth) return Infinity
    }
    return cost
  }
}

const steps = (from: number, to: number, by: number) =>
  Array.from({ length: (to - from) / by + 1 }, (_, i) => from + i * by)

interface Candidate extends Angles {
  cost: number
}

/** The cheapest of all coarse turns, the cheapest first and of equals the first. */
function searchCoarsely(costOf: (angles: Angles, worth: number) => number): Candidate[] {
  const best: Candidate[] = []
  for (const roll of steps(-180, 180, 15)) {
    for (const pitch of steps(-90, 90, 15)) {
      for (const yaw of steps(0, 345, 15)) {
        const worth = best[7]?.cost ?? Infinity
        const cost = costOf({ roll, pitch, yaw }, worth)
        if (best.length === 8 && cost >= worth) continue
        const place = best.findIndex((candidate) => candidate.cost > cost)
        best.splice(place === -1 ? best.length : place, 0, { roll, pitch, yaw, cost })
        best.length = Math.min(best.length, 8)
      }
    }
  }
  return best
}

function refine(start: Candidate, costOf: (angles: Angles, worth: number) => number): Candidate {
  const around = steps(-12, 12, 2)
  let best = start
  for (const roll of around) {
    for (const pitch of around) {
      for (const yaw of around) {
        const angles = { roll: start.roll + roll, pitch: start.pitch + pitch, yaw: start.yaw + yaw }
        const cost = costOf(angles, best.cost)
        if (cost < best.cost) best = { ...angles, cost }
      }
    }
  }
  return best
}

/**
 * The search takes steps of two degrees, and small errors cost it nothing: a chip that sits straight can
 * come out as one that does not. So the last degrees are those of the least squares.
 */
function settle(start: Matrix, factors: Float64Array, expected: number): Matrix {
  const [lowest, highest] = cosinesWithin(expected, dearestError)
  let matrix = start
  for (let round = 0; round < 8; round++) {
    const flat = Float64Array.from(matrix.flat())
    const rows: number[][] = []
    for (let first = 0; first < factors.length; first += 9) {
      const cosine = cosineAt(factors, first, flat)
      if (cosine < lowest || cosine > highest) continue
      // How the cosine changes when the field is turned a little further about each axis.
      const along = (down: number, axis: number) =>
        [0, 1, 2].reduce(
          (sum, i) => sum + (factors[first + 3 * down + i] ?? 0) * (flat[3 * axis + i] ?? 0),
          0,
        )
      const slopes = [
        along(2, 1) - along(1, 2),
        along(0, 2) - along(2, 0),
        along(1, 0) - along(0, 1),
      ]
      rows.push([...slopes, Math.cos(expected) - cosine])
    }
    const turn = solveLinear(normalEquations(rows, 3))
    if (!turn) return matrix
    const [x = 0, y = 0, z = 0] = turn.map(radToDeg)
    matrix = multiply(eulerToMatrix(x, y, z), matrix)
    if (Math.hypot(x, y, z) < 0.001) break
  }
  return matrix
}

export const toHundredths = (value: number) => Math.round(value * 100) / 100

/**
 * Finds how the chip is mounted: under the right turn, the field dips as much in every sample as it
 * does at this place on earth.
 */
export function solveMagAlignment(
  samples: readonly AlignmentSample[],
  inclination: number,
): AlignmentSolution | null {
  if (samples.length < 20) return null
  const expected = Math.PI / 2 - inclination
  const every = Math.ceil(samples.length / 300)
  const factors = toFactors(samples.filter((_, i) => i % every === 0))
  const costOf = priceAlignments(factors, expected)
  const best = searchCoarsely(costOf)
    .map((candidate) => refine(candidate, costOf))
    .reduce((cheapest, candidate) => (candidate.cost <= cheapest.cost ? candidate : cheapest))

  const found = settle(eulerToMatrix(best.roll, best.pitch, best.yaw), factors, expected)
  const { alignment, customAngles, frobNorm } = snapToPreset(found)
  const matrix = presetMatrix(alignment) ?? found
  const angles = customAngles ?? matrixToEuler(matrix)

  const all = toFactors(samples)
  const flat = Float64Array.from(matrix.flat())
  const errors = samples.map((_, i) => Math.abs(Math.acos(cosineAt(all, 9 * i, flat)) - expected))
  const meanError = errors.reduce((sum, error) => sum + error, 0) / errors.length
  return {
    preset: alignment,
    label: MAG_ALIGNMENT_PRESETS[alignment - 1]?.label ?? 'CUSTOM',
    euler_zyx_deg: {
      roll: toHundredths(angles.roll),
      pitch: toHundredths(angles.pitch),
      yaw: toHundredths(angles.yaw),
    },
    quality: {
      cost: best.cost,
      meanResidualDeg: toHundredths(radToDeg(meanError)),
      sampleCount: samples.length,
      frobNorm,
    },
  }
}
