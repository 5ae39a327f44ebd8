/*
 * Checks how a board's mounting is worked out, with simulated motion instead of a real craft. An
 * attitude and a known mounting are turned into accelerometer and gyro values. These go either
 * straight to the solver, which must give the mounting back, or sample by sample to a gesture
 * tracker, which must move through its phases by itself. One test joins both and solves what the
 * tracker has gathered.
 */
import { expect, it } from 'vitest'
import { acceleration, type Attitude, rotation } from '../../../../../test/board/motion'
import type { Angles } from '../magnetometer/matrix'
import { alignmentPollMs, createGestureTracker } from './gestures'
import { mountingMatrix, snapAngle, solveBoardAlignment } from './solveBoardAlignment'

const level = { roll: 0, pitch: 0, yaw: 0 }
const still: Attitude = { roll: 0, pitch: 0, heading: 0 }

// Halves go up: -22.5 / 45 is -0.5 and becomes 0, -157.5 / 45 is -3.5 and becomes -3, which is
// -135. Half a turn has one name, 180.
it.each([
  [22.5, 45],
  [-22.5, 0],
  [-157.5, -135],
  [-180, 180],
])('%d degrees are %i', (degrees, snapped) => {
  expect(snapAngle(degrees)).toBe(snapped)
})

const eighths = [0, 45, 90, 135, 180, 225, 270, 315]
/**
 * The jitter tips the craft slightly about the other axis too. The yaw of 30 degrees stays above
 * the 20 below which confidence drops.
 */
const gesturesOn = (mounting: Angles, current: Angles, jitter = 0) => ({
  flatAccel: acceleration({ ...still, roll: jitter }, mounting, current),
  pitchAccel: acceleration({ ...still, pitch: 40, roll: -jitter }, mounting, current),
  rollAccel: acceleration({ ...still, roll: 40, pitch: jitter }, mounting, current),
  yawIntegral: 30,
  currentAlignment: current,
})

it.each([level, { roll: 0, pitch: 0, yaw: 90 }, { roll: 180, pitch: 45, yaw: 0 }])(
  'finds every mounting while the board goes by %o',
  (current) => {
    for (const roll of eighths) {
      // Pitch beyond 90 would add no mounting: turning roll and yaw by half a turn reaches the
      // same ones.
      for (const pitch of [-90, -45, 0, 45, 90]) {
        for (const yaw of eighths) {
          const mounting = { roll, pitch, yaw }
          const found = solveBoardAlignment(gesturesOn(mounting, current, 2))
          if (found.error) throw new Error(`${found.error} at ${roll}/${pitch}/${yaw}`)
          // Several triples of angles mean the same mounting.
          const difference = mountingMatrix(found).flat()
          // At a pitch of 90 the solver gives roll 0 and leaves the whole turn to yaw, so the
          // angles may differ where the matrices agree.
          mountingMatrix(mounting)
            .flat()
            .forEach((value, i) => expect(difference[i]).toBeCloseTo(value, 6))
        }
      }
    }
  },
)

it('tells a wrong gesture, and how sure it is', () => {
  const right = gesturesOn(level, level)
  expect(solveBoardAlignment(right)).toMatchObject({ ...level, confidence: 'high' })
  expect(solveBoardAlignment({ ...right, yawIntegral: 10 })).toMatchObject({ confidence: 'medium' })
  // Across the up axis this leaves 0.5 forward and 0.2 sideways. The agreement is 0.2 / 0.54,
  // about 0.37, and below 0.5 it is low.
  const skew = { x: 0.5, y: 0.2, z: 0.8 }
  expect(solveBoardAlignment({ ...right, rollAccel: skew })).toMatchObject({ confidence: 'low' })
  const rolledLeft = acceleration({ ...still, roll: -40 }, level, level)
  for (const [wrong, error] of [
    [{ rollAccel: rolledLeft }, 'gesture_direction_mismatch'],
    [{ pitchAccel: right.flatAccel }, 'no_pitch_tilt'],
    [{ rollAccel: right.flatAccel }, 'no_roll_tilt'],
    [{ flatAccel: { x: 0, y: 0, z: 0 } }, 'no_gravity'],
    [{ rollAccel: undefined }, 'missing_samples'],
  ] as const) {
    expect(solveBoardAlignment({ ...right, ...wrong })).toEqual({ error })
  }
})

/** A tracker, and a craft that is held in one way after the other. */
function pilot() {
  const tracker = createGestureTracker(0)
  let now = 0
  const spoken = new Array<string | undefined>()
  // The attitude is a function of the part of the hold that has passed, from 0 to just under 1, so
  // a craft can also move during it.
  const hold = (ms: number, attitude: (part: number) => Partial<Attitude> = () => ({})) => {
    const at = (time: number) => ({ ...still, ...attitude(time / ms) })
    for (let time = 0; time < ms; time += alignmentPollMs) {
      now += alignmentPollMs
      const [accel, gyro] = [
        acceleration(at(time), level, level),
        rotation(at(time), at(time + 10), level, level),
      ]
      tracker.feel(accel, gyro, now)
      if (tracker.spoken !== spoken.at(-1)) spoken.push(tracker.spoken)
    }
    return tracker.phase
  }
  return { tracker, hold, spoken }
}

it('goes through the four gestures by itself', () => {
  const { tracker, hold, spoken } = pilot()
  // The mean needs six samples, so steadiness counts from 300 ms and its 1500 ms end at 1800,
  // within the next hold.
  expect(hold(1500)).toBe('await_flat')
  expect(hold(500)).toBe('confirmed_flat')
  expect(hold(900)).toBe('await_pitch')
  expect(hold(1500, () => ({ pitch: 20 }))).toBe('await_pitch')
  hold(500)
  // Far enough, but not held.
  expect(hold(1200, (part) => ({ pitch: 60 * part }))).toBe('await_pitch')
  // The ramp before rose 2.5 degrees a sample, so eight samples spread over 17.5, more than the 8
  // allowed. Held at 40, they come together.
  expect(hold(800, () => ({ pitch: 40 }))).toBe('await_level_1')
  // Level ends at 12 degrees, so 14 is not yet level, though far below the 22 that count as
  // tilted.
  expect(hold(1500, () => ({ pitch: 14 }))).toBe('await_level_1')
  expect(hold(1000)).toBe('confirmed_pitch')
  hold(700)
  expect(hold(1000, () => ({ roll: 40 }))).toBe('await_level_2')
  hold(1000)
  expect(hold(800)).toBe('await_yaw')
  // This turn adds up to 20 degrees at most, short of the 25 that end the gesture.
  expect(hold(1000, (part) => ({ heading: 20 * part }))).toBe('await_yaw')
  expect(hold(500, (part) => ({ heading: 20 + 20 * part }))).toBe('await_level_3')
  expect(hold(1000)).toBe('confirmed_yaw')
  expect(hold(800)).toBe('computing')
  expect(solveBoardAlignment({ ...tracker.gestures, currentAlignment: level })).toMatchObject(level)

  const tilt = ['AxisDetected', 'HintLevel', 'Confirmed']
  expect(spoken.map((key) => key?.replace('boardAlignmentWizard-', ''))).toEqual(
    // prettier-ignore
    [
      'HintFlat', 'Confirmed', 'HintPitchDown', ...tilt, 'HintRollRight', ...tilt,
      'HintYawCW', 'HintLevel', 'Confirmed', undefined,
    ],
  )
})

it('starts anew when the craft is shaken while it should lie still', () => {
  const { tracker } = pilot()
  const feel = (gyro: number, now: number) =>
    tracker.feel({ x: 0, y: 0, z: 1 }, { x: gyro, y: 0, z: 0 }, now)
  for (let now = 0; now < 1400; now += 50) feel(0, now)
  feel(600, 1400)
  expect(tracker.detail).toContain('gyro 600.0 > 500')
  // The shake at 1400 undid the steady time since 250. It counts anew from 1450, so 1500 ms are
  // full at 2950, not at 2900.
  for (let now = 1450; now < 2900; now += 50) feel(0, now)
  expect(tracker.phase).toBe('await_flat')
  feel(0, 2950)
  expect(tracker.phase).toBe('confirmed_flat')
})
