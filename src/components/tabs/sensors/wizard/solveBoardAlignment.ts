import { clamp, radToDeg } from '@/shell/utilities'
import {
  dot,
  eulerToMatrix,
  length,
  matrixToEuler,
  minus,
  multiply,
  scaled,
  type Angles,
  type Matrix,
  type Vector,
} from '../magnetometer/matrix'

/** How a board sits on its craft, from what it feels while the craft is tipped and rolled. */

export const unitVector = (v: Vector): Vector => {
  const by = length(v)
  return scaled(v, by < 1e-9 ? 0 : 1 / by)
}

/** In degrees; the axis is a unit vector. */
export const angleToAxis = (v: Vector, axis: Vector) =>
  radToDeg(Math.acos(clamp(dot(unitVector(v), axis), -1, 1)))

/** What of a vector stands at right angles to a unit vector. */
const perpendicularPart = (v: Vector, axis: Vector) => minus(v, scaled(axis, dot(v, axis)))

const cross = (a: Vector, b: Vector): Vector => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
})

/** A board counts its yaw the other way. */
export const mountingMatrix = ({ roll, pitch, yaw }: Angles) => eulerToMatrix(roll, pitch, -yaw)

/** To the nearest eighth of a turn, from above -180 to 180. */
export function snapAngle(degrees: number): number {
  const snapped = (((Math.round(degrees / 45) * 45) % 360) + 360) % 360
  return snapped > 180 ? snapped - 360 : snapped
}

/** The mounting, in eighths of a turn, as the board counts them. */
function snapToMounting(matrix: Matrix): Angles {
  const [[, m01], [, m11]] = matrix
  const { roll, pitch, yaw } = matrixToEuler(matrix)
  const snapped = snapAngle(pitch)
  // On a board that stands upright, roll and yaw turn about the same axis. Each alone is anything
  // then; what they add up to is certain.
  const isUpright = Math.abs(snapped) === 90
  const upright = radToDeg(Math.atan2(-m01, m11))
  return {
    roll: isUpright ? 0 : snapAngle(roll),
    pitch: snapped,
    yaw: (360 - snapAngle(isUpright ? upright : yaw)) % 360,
  }
}

export type AlignmentError =
  'missing_samples' | 'no_gravity' | 'no_pitch_tilt' | 'no_roll_tilt' | 'gesture_direction_mismatch'

export type Confidence = 'high' | 'medium' | 'low'

/** What the accelerometer felt in each gesture, forward, left and up, and how far the craft turned. */
export interface Gestures {
  flatAccel?: Vector
  pitchAccel?: Vector
  rollAccel?: Vector
  /** Degrees. */
  yawIntegral: number
  /** The alignment that the board went by. */
  currentAlignment: Angles
}

export type AlignmentResult =
  | { error: AlignmentError }
  | (Angles & { error?: undefined; confidence: Confidence; rightAgreement: number })

function confidenceOf(agreement: number, yawIntegral: number): Confidence {
  if (agreement < 0.5) return 'low'
  return agreement < 0.85 || Math.abs(yawIntegral) < 20 ? 'medium' : 'high'
}

export function solveBoardAlignment(gestures: Gestures): AlignmentResult {
  const { flatAccel, pitchAccel, rollAccel, yawIntegral, currentAlignment } = gestures
  if (!flatAccel || !pitchAccel || !rollAccel) return { error: 'missing_samples' }
  const up = unitVector(flatAccel)
  if (length(up) < 0.5) return { error: 'no_gravity' }
  const tipped = perpendicularPart(pitchAccel, up)
  if (length(tipped) < 0.05) return { error: 'no_pitch_tilt' }
  const rolled = perpendicularPart(rollAccel, up)
  if (length(rolled) < 0.05) return { error: 'no_roll_tilt' }

  const forward = unitVector(scaled(tipped, -1))
  const side = cross(up, forward)
  const rightAgreement = dot(side, unitVector(rolled))
  if (rightAgreement < 0) return { error: 'gesture_direction_mismatch' }

  const felt: Matrix = [
    [forward.x, forward.y, forward.z],
    [side.x, side.y, side.z],
    [up.x, up.y, up.z],
  ]
  return {
    ...snapToMounting(multiply(felt, mountingMatrix(currentAlignment))),
    confidence: confidenceOf(rightAgreement, yawIntegral),
    rightAgreement,
  }
}
