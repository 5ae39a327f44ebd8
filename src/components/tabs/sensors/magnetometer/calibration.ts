import { isAtLeast } from '@/shell/versions'
import {
  ALIGNMENT_CUSTOM,
  magAlignmentMatrix,
  solveMagAlignment,
  solutionMatrix,
  type AlignmentSolution,
} from './alignment'
import { checkCoverage3d, fitSphere } from './coverage'
import { fitEllipsoid, type EllipsoidFit } from './ellipsoid'
import { minus, origin, plus, times, transpose } from './matrix'
import type { Angles, Matrix, Vector } from './matrix'

/** What the magnetometer felt, in raw units, and the craft's attitude at that moment, in degrees. */
export interface MagSample extends Vector {
  roll: number
  pitch: number
  heading: number
  /** Milliseconds. */
  timestamp: number
}

export type CalibrationResult =
  | (AlignmentSolution & { ok: true; offsets: Vector; ellipsoid: EllipsoidFit })
  | { ok: false; error: string }

/** The craft's own field in the frame of an alignment, as the board stores it. */
export function computeMagOffsets(
  ellipsoid: EllipsoidFit | null,
  matrix?: Matrix | null,
  extra = origin,
): Vector | null {
  if (!ellipsoid) return null
  const center = plus(ellipsoid.center, extra)
  const { x, y, z } = matrix ? times(matrix, center) : center
  return { x: Math.round(x), y: Math.round(y), z: Math.round(z) }
}

interface Recording {
  samples: readonly MagSample[]
  /** The alignment that the board applied while it was turned about. */
  currentMatrix: Matrix
  inclinationRad: number
}

export function runFullMagCalibration({
  samples,
  currentMatrix,
  inclinationRad,
}: Recording): CalibrationResult {
  const fail = (error: string): CalibrationResult => ({ ok: false, error })
  if (samples.length < 40) return fail('Not enough samples — need at least 40. Spin longer.')

  const toChip = transpose(currentMatrix)
  const vectors = samples.map((sample) => times(toChip, sample))
  const sphere = fitSphere(vectors)
  if (!sphere) return fail('Sphere fit failed — spin through more orientations.')
  const spread = checkCoverage3d(vectors, sphere.center)
  if (!spread.ok) return fail(spread.reason ?? '3D coverage check failed.')
  const ellipsoid = fitEllipsoid(vectors)
  if (!ellipsoid) return fail('Ellipsoid fit failed — spin through more orientations.')

  const corrected = vectors.map((vector) => {
    const { x, y, z } = times(ellipsoid.W_inv, minus(vector, ellipsoid.center))
    return [x, y, z] as const
  })
  const solution = solveMagAlignment(
    samples.map(({ roll, pitch }, i) => ({ m_cal: corrected[i] ?? [0, 0, 0], roll, pitch })),
    inclinationRad,
  )
  if (!solution) return fail('Alignment solve failed — ensure sufficient tilt diversity.')
  const offsets = computeMagOffsets(ellipsoid, solutionMatrix(solution))
  if (!offsets) return fail('Failed to compute calibration offsets.')
  return { ok: true, ...solution, offsets, ellipsoid }
}

/** Older firmware turns by the inverse of custom angles. */
export const CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE = '2026.6.0'

/** Its release candidates have it, too. */
export const supportsCustomMagAlignment = (firmwareVersion?: string | null): boolean =>
  isAtLeast(firmwareVersion, `${CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE}-0`)

/** The matrix by which firmware really turns what the chip feels. */
export function appliedMagAlignment(
  alignment: number,
  custom: Angles,
  firmwareVersion: string,
): Matrix | null {
  const matrix = magAlignmentMatrix(alignment, custom)
  const isInverse = alignment === ALIGNMENT_CUSTOM && !supportsCustomMagAlignment(firmwareVersion)
  return matrix && isInverse ? transpose(matrix) : matrix
}

/**
 * Degrees between the field in the samples and that of the place, on average. A good calibration stays
 * below two; with more than this, its north may be anywhere.
 */
const MOST_MEAN_ERROR = 4

export const isUsable = ({ quality }: Pick<AlignmentSolution, 'quality'>): boolean =>
  quality.meanResidualDeg <= MOST_MEAN_ERROR
