import type { Triple } from './frame'
import { resolutionOf, type SysConfig } from './settings'
import { clampValue } from './utilities'

/** A direction in the craft's own frame. */
interface Vector {
  X: number
  Y: number
  Z: number
}

/** In radians. */
export interface Attitude {
  roll: number
  pitch: number
  heading: number
}

/** In radians per microsecond and logged gyro unit. */
export const loggedGyroScale = (config: SysConfig): number =>
  config.gyroScale / resolutionOf(config)

/** How many gyro steps weigh as much as one accelerometer sample. */
const accBlendWeight = 600

/**
 * Follows the craft's attitude from gyro and accelerometer samples, for logs that have none. The
 * gyro turns the estimate; the accelerometer pulls it level while it feels little but gravity.
 */
export class AttitudeEstimator {
  /** Where gravity acts, in accelerometer units. */
  private readonly estimateGyro: Vector
  /** Where the craft's nose pointed at the start of the log. */
  private readonly EstN: Vector
  private previousTime?: number

  constructor(state?: AttitudeEstimator) {
    this.estimateGyro = { ...(state?.estimateGyro ?? { X: 0, Y: 0, Z: 0 }) }
    this.EstN = { ...(state?.EstN ?? { X: 1, Y: 0, Z: 0 }) }
    this.previousTime = state?.previousTime
  }

  /** Takes the next sample; `gyroScale` is in radians per microsecond and gyro unit. */
  updateEstimatedAttitude(
    gyro: Triple,
    acc: Triple,
    time: number,
    acc_1G: number,
    gyroScale: number,
  ) {
    const turn = (time - (this.previousTime ?? time - 1)) * gyroScale
    this.previousTime = time
    this.rotateByGyroAngles(gyro[0] * turn, gyro[1] * turn, gyro[2] * turn)

    // Between 0.85 and 1.15 g the craft hardly accelerates, so this is gravity.
    const squaredG = (acc[0] ** 2 + acc[1] ** 2 + acc[2] ** 2) / acc_1G ** 2
    if (squaredG > 0.72 && squaredG < 1.33) {
      const { estimateGyro } = this
      estimateGyro.X = (estimateGyro.X * accBlendWeight + acc[0]) / (accBlendWeight + 1)
      estimateGyro.Y = (estimateGyro.Y * accBlendWeight + acc[1]) / (accBlendWeight + 1)
      estimateGyro.Z = (estimateGyro.Z * accBlendWeight + acc[2]) / (accBlendWeight + 1)
    }
    normalizeVector(this.EstN)
  }

  get attitude(): Attitude {
    const { X, Y, Z } = this.estimateGyro
    const roll = Math.atan2(Y, Z)
    const pitch = Math.atan2(-X, Math.sqrt(Y ** 2 + Z ** 2))
    return { roll, pitch, heading: calculateHeading(this.EstN, roll, pitch) }
  }

  private rotateByGyroAngles(roll: number, pitch: number, yaw: number) {
    const cr = Math.cos(roll)
    const sr = Math.sin(roll)
    const cp = Math.cos(pitch)
    const sp = Math.sin(pitch)
    const cy = Math.cos(yaw)
    const sy = Math.sin(yaw)
    for (const vector of [this.estimateGyro, this.EstN]) {
      const { X, Y, Z } = vector
      vector.X = X * cy * cp + Y * (sy * cr + cy * sr * sp) + Z * (sy * sr - cy * cr * sp)
      vector.Y = -X * cp * sy + Y * (cy * cr - sy * sr * sp) + Z * (cy * sr + sy * cr * sp)
      vector.Z = X * sp - Y * sr * cp + Z * cp * cr
    }
  }
}

function normalizeVector(vector: Vector) {
  const length = Math.sqrt(vector.X ** 2 + vector.Y ** 2 + vector.Z ** 2)
  if (length === 0) return
  vector.X /= length
  vector.Y /= length
  vector.Z /= length
}

/** The heading, in (0, 2π], that a north direction means for a craft rolled and pitched so. */
function calculateHeading(north: Vector, roll: number, pitch: number): number {
  const { X, Y, Z } = north
  const sr = Math.sin(roll)
  const cr = Math.cos(roll)
  const x = X * Math.cos(pitch) + (Y * sr + Z * cr) * Math.sin(pitch)
  const heading = Math.atan2(Y * cr - Z * sr, x) + 2 * Math.PI
  return heading > 2 * Math.PI ? heading - 2 * Math.PI : heading
}

/** The attitude that a logged quaternion stands for, given its vector part in 1/32767. */
export function attitudeOfQuaternion(vector: Triple): Attitude {
  let x = vector[0] / 32767
  let y = vector[1] / 32767
  let z = vector[2] / 32767
  let w = 0
  const squared = x ** 2 + y ** 2 + z ** 2
  if (squared < 1) w = Math.sqrt(1 - squared)
  else {
    const length = Math.sqrt(squared)
    x /= length
    y /= length
    z /= length
  }
  const heading = 0 - Math.atan2(2 * (w * z + x * y), 1 - 2 * (y ** 2 + z ** 2))
  return {
    roll: Math.atan2(2 * (w * x + y * z), 1 - 2 * (x ** 2 + y ** 2)),
    // Rounding may take the sine a little beyond 1 when the nose points straight up or down.
    pitch: Math.asin(clampValue(2 * (w * y - x * z), -1, 1)),
    heading: heading < 0 ? heading + 2 * Math.PI : heading,
  }
}
