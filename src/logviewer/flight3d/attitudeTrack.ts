import { Quaternion } from 'three'
import { binarySearchPrevious } from '@/logviewer/model/utilities'
import type { Series } from './readings'

const quaternionScale = 32767
/** The craft turns to its next attitude so late, as it does while it is logged more often. */
const blendTime = 20_000

export interface AttitudeTrack {
  /** Into `target`, when there is one. */
  at(tUs: number, target?: Quaternion): Quaternion
}

/** The logged parts in the scene's axes: north, up and east in place of north, west and up. */
function toScene(x: number, y: number, z: number, target: Quaternion): Quaternion {
  const square = x * x + y * y + z * z
  // Rounding may have made the parts too long, which leaves nothing for the fourth.
  const length = Math.max(Math.sqrt(square), 1)
  return target.set(x / length, z / length, -y / length, Math.sqrt(Math.max(1 - square, 0)))
}

/** Nothing without readings. */
export function buildAttitudeTrack({ times, values }: Series): AttitudeTrack | undefined {
  if (times.length === 0) return undefined
  const part = (place: number) => (values[place] ?? 0) / quaternionScale
  const read = (i: number, target: Quaternion) =>
    toScene(part(3 * i), part(3 * i + 1), part(3 * i + 2), target)
  const next = new Quaternion()
  return {
    at(tUs, target = new Quaternion()) {
      const i = binarySearchPrevious(times, tUs)
      read(i, target)
      const [from = 0, to = NaN] = [times[i], times[i + 1]]
      const start = Math.max(from, to - blendTime)
      return tUs > start ? target.slerp(read(i + 1, next), (tUs - start) / (to - start)) : target
    },
  }
}
