import { onScopeDispose } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { useIntervals } from '@/shell/timers'
import { degToRad, radToDeg } from '@/shell/utilities'
import { dot, downward, type Vector } from './matrix'

/** How the craft was held, in degrees, and when that was heard. */
export interface HeldAt {
  roll: number
  pitch: number
  heading: number
  at: number
}

const between = (a: number, b: number, part: number) => a + (b - a) * part

/** The least cosine between two attitudes that still tell what was between them. */
const leastCosine = Math.cos(degToRad(45))

/** How the craft was held at a moment between two others; nothing when it was turned too quickly. */
export function heldBetween(before: HeldAt, after: HeldAt, at: number): HeldAt | undefined {
  const part = Math.min(1, Math.max(0, (at - before.at) / (after.at - before.at || 1)))
  // Where down was has no place where it jumps, as the roll has.
  const [a, b] = [downward(before), downward(after)]
  if (dot(a, b) < leastCosine) return undefined
  const [x, y, z] = [between(a.x, b.x, part), between(a.y, b.y, part), between(a.z, b.z, part)]
  const turned = ((after.heading - before.heading + 540) % 360) - 180
  return {
    roll: radToDeg(Math.atan2(y, z)),
    pitch: radToDeg(Math.atan2(x, Math.hypot(y, z))),
    heading: (before.heading + turned * part + 360) % 360,
    at,
  }
}

/**
 * Asks the board for the field that it feels and for how it is held, both at once. Over a slow link, or
 * when others ask too, the two answers still belong to different moments. Both take equally long to get
 * here, so that the time at which they come says how far they lie apart.
 */
export function useMotionReadings(
  every: number,
  {
    onField,
    onSample,
  }: {
    /** At once. */
    onField: (field: Vector) => void
    /** As soon as it is known how the craft was held then. */
    onSample: (field: Vector, held: HeldAt) => void
  },
): void {
  const board = useFlightControllerStore()
  const connection = useConnectionStore()
  let isOver = false
  let isAsking = false
  let last: HeldAt | undefined
  let waiting: { field: Vector; at: number } | undefined

  const ask = async (code: number, onReply: () => void) => {
    await MSP.promise(code, undefined, { notifyTimeout: false })
    if (!isOver) onReply()
  }

  function takeAttitude() {
    const [roll = 0, pitch = 0, heading = 0] = board.sensorData.kinematics
    const held = { roll, pitch, heading, at: performance.now() }
    const then = waiting && heldBetween(last ?? held, held, waiting.at)
    if (waiting && then) onSample(waiting.field, then)
    last = held
    waiting = undefined
  }

  function takeField() {
    const [x = 0, y = 0, z = 0] = board.sensorData.magnetometer
    if (x === 0 && y === 0 && z === 0) return // it feels nothing
    waiting = { field: { x, y, z }, at: performance.now() }
    onField(waiting.field)
  }

  async function poll() {
    if (isAsking || connection.liveDataPaused) return
    isAsking = true
    try {
      await Promise.all([
        ask(MspCode.MSP_ATTITUDE, takeAttitude),
        ask(MspCode.MSP_RAW_IMU, takeField),
      ])
    } catch (error) {
      // What comes next belongs to another time.
      last = waiting = undefined
      if (!isMspCancelledError(error)) console.warn('The board does not tell how it moves:', error)
    }
    isAsking = false
  }

  onScopeDispose(() => (isOver = true))
  useIntervals().addInterval('mag_samples', poll, every, true)
}
