import {
  eulerToMatrix,
  matrixToEuler,
  minus,
  multiply,
  plus,
  times,
  transpose,
  type Angles,
  type Matrix,
  type Vector,
} from '../../src/components/tabs/sensors/magnetometer/matrix'

/** What the chips of a board feel while it is moved about, and what it makes of that. */

/** In degrees; the pitch is positive with the nose down. */
export interface Attitude {
  roll: number
  pitch: number
  heading: number
}

export interface Compass {
  /** Turns what the chip feels to forward, right and down. */
  mounting: Matrix
  /** The magnetism of the craft, as the chip feels it. */
  hardIron: Vector
  /** How much of the field passes, along each of the chip's axes. */
  softIron: Vector
  /** How steeply the field dips into the ground, in degrees, and its strength. */
  inclination: number
  strength: number
}

const wave = (ms: number, seconds: number) => Math.sin((2 * Math.PI * ms) / 1000 / seconds)

/** It rocks, and turns once a minute. */
export const rocking = (ms: number): Attitude => ({
  roll: 20 * wave(ms, 5),
  pitch: 10 * wave(ms, 7),
  heading: (ms * 0.006) % 360,
})

/** The board counts its yaw the other way. */
const turn = ({ roll, pitch, yaw }: Angles) => eulerToMatrix(roll, pitch, -yaw)

/**
 * How the board thinks that it is held: rightly, if it has been told how it is mounted. The axes are
 * forward, left and up.
 */
function reportedTurn({ roll, pitch, heading }: Attitude, mounting: Angles, alignment: Angles) {
  const craft = turn({ roll, pitch, yaw: heading })
  return multiply(craft, multiply(turn(mounting), transpose(turn(alignment))))
}

export function reported(attitude: Attitude, mounting: Angles, alignment: Angles): Attitude {
  const { roll, pitch, yaw } = matrixToEuler(reportedTurn(attitude, mounting, alignment))
  return { roll, pitch, heading: (360 - yaw) % 360 }
}

/** In g. */
export function acceleration(...held: Parameters<typeof reportedTurn>): Vector {
  const [, , [x, y, z]] = reportedTurn(...held)
  return { x, y, z }
}

/** In degrees a second, from how it is held now and ten milliseconds later. */
export function rotation(
  now: Attitude,
  next: Attitude,
  ...mounted: [mounting: Angles, alignment: Angles]
): Vector {
  const [[, xy, xz], [yx, , yz], [zx, zy]] = multiply(
    transpose(reportedTurn(now, ...mounted)),
    reportedTurn(next, ...mounted),
  )
  const rate = (a: number, b: number) => (((a - b) / 2) * 180 * 100) / Math.PI
  return { x: rate(zy, yz), y: rate(xz, zx), z: rate(yx, xy) }
}

/** What the board reports of the field, with its own alignment and offsets. */
export function magneticField(
  { roll, pitch, heading }: Attitude,
  { mounting, hardIron, softIron, inclination, strength }: Compass,
  alignment: Matrix,
  offsets: Vector,
): Vector {
  const dip = (inclination * Math.PI) / 180
  const field = { x: strength * Math.cos(dip), y: 0, z: strength * Math.sin(dip) }
  const felt = times(transpose(eulerToMatrix(roll, -pitch, heading)), field)
  const { x, y, z } = times(transpose(mounting), felt)
  const chip = plus({ x: x * softIron.x, y: y * softIron.y, z: z * softIron.z }, hardIron)
  return minus(times(alignment, chip), offsets)
}
