import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { dot, length, meanOf, type Vector } from '../magnetometer/matrix'
import { angleToAxis, unitVector, type Gestures } from './solveBoardAlignment'

/** Recognises the four gestures by which a pilot shows how his board is mounted. */

export const alignmentPollMs = 50

/** Each phase with the gesture that it belongs to, what it waits for, and its hint. */
const phases = {
  await_flat: [0, 'settle', 'boardAlignmentWizard-HintFlat'],
  confirmed_flat: [0, 'confirm', 'boardAlignmentWizard-HintFlat'],
  await_pitch: [1, 'tilt', 'boardAlignmentWizard-HintPitchDown'],
  await_level_1: [1, 'level', 'boardAlignmentWizard-HintLevel'],
  confirmed_pitch: [1, 'confirm', 'boardAlignmentWizard-HintPitchDown'],
  await_roll: [2, 'tilt', 'boardAlignmentWizard-HintRollRight'],
  await_level_2: [2, 'level', 'boardAlignmentWizard-HintLevel'],
  confirmed_roll: [2, 'confirm', 'boardAlignmentWizard-HintRollRight'],
  await_yaw: [3, 'turn', 'boardAlignmentWizard-HintYawCW'],
  await_level_3: [3, 'level', 'boardAlignmentWizard-HintLevel'],
  confirmed_yaw: [3, 'confirm', 'boardAlignmentWizard-HintYawCW'],
} as const

export type GesturePhase = keyof typeof phases
const order = Object.keys(phases) as GesturePhase[]

export function describePhase(phase: GesturePhase) {
  const [step, task, hint] = phases[phase]
  return { step, task, hint }
}

/** How far the directions of some vectors lie from their mean, in degrees. */
function driftOf(vectors: readonly Vector[]): number {
  const directions = vectors.filter((vector) => length(vector) > 0.01).map(unitVector)
  if (directions.length < 2) return 0
  const mean = unitVector(meanOf(directions))
  return length(mean) < 0.5 ? 0 : Math.max(...directions.map((each) => angleToAxis(each, mean)))
}

const withNumber = (text: string, number: string) => `${text} (${number})`

/** Fed with what the board feels, it goes through the phases by itself. */
export function createGestureTracker(start: number) {
  let phase: GesturePhase | 'computing' = 'await_flat'
  let detail = ''
  let isSilent = false
  /** The craft is tilted far enough. */
  let isHeld = false
  let since = start
  let steadySince: number | undefined
  let felt: Vector[] = []
  let tilts: number[] = []
  let up: Vector | undefined
  const gestures: Omit<Gestures, 'currentAlignment'> = { yawIntegral: 0 }

  function goOn(now: number) {
    if (phase !== 'computing') phase = order[order.indexOf(phase) + 1] ?? 'computing'
    since = now
    steadySince = undefined
    felt = []
    tilts = []
    detail = ''
    isHeld = false
  }

  function settle(mean: Vector, rate: number, now: number) {
    if (length(mean) < 0.001) {
      steadySince = undefined
      const { x, y, z } = mean
      const values = [x, y, z].map((value) => value.toFixed(4)).join(', ')
      detail = `No accel signal (${values}) — acc disabled?`
      return
    }
    const drift = driftOf(felt)
    if (rate > flat.maxRate || drift > flat.maxDrift) {
      steadySince = undefined
      const reason =
        rate > flat.maxRate
          ? `gyro ${rate.toFixed(1)} > ${flat.maxRate}`
          : `drift ${drift.toFixed(1)}° > ${flat.maxDrift}°`
      detail = withNumber(t('boardAlignmentWizard-HoldSteady'), reason)
      return
    }
    steadySince ??= now
    const remaining = Math.max(0, flat.ms - (now - steadySince))
    const seconds = `${(remaining / 1000).toFixed(1)}s`
    detail = remaining > 0 ? withNumber(t('boardAlignmentWizard-Settling'), seconds) : ''
    if (remaining > 0) return
    gestures.flatAccel = mean
    up = unitVector(mean)
    goOn(now)
  }

  function tilt(mean: Vector, angle: number, now: number) {
    const degrees = `${Math.round(angle)}°`
    isHeld ||= angle >= tilted.from
    if (angle < tilted.from) {
      detail = angle > 5 ? withNumber(t('boardAlignmentWizard-Tilting'), degrees) : ''
    } else if (tilts.length < tilted.samples) {
      detail = withNumber(t('boardAlignmentWizard-AxisDetected'), degrees)
    } else if (Math.max(...tilts) - Math.min(...tilts) > tilted.maxSpread) {
      detail = withNumber(t('boardAlignmentWizard-HoldSteady'), degrees)
    } else if (now - since >= tilted.ms) {
      gestures[phase === 'await_pitch' ? 'pitchAccel' : 'rollAccel'] = mean
      goOn(now)
    }
  }

  function level(angle: number, now: number) {
    if (angle > tilted.levelTo) {
      detail = withNumber(t('boardAlignmentWizard-LevelOut'), `${Math.round(angle)}°`)
    } else if (
      tilts.length === tilted.samples &&
      Math.max(...tilts) <= tilted.levelTo &&
      now - since >= tilted.ms
    ) {
      goOn(now)
    }
  }

  function turn(gyro: Vector, axis: Vector, now: number) {
    gestures.yawIntegral += (dot(gyro, axis) * alignmentPollMs) / 1000
    const turned = Math.abs(gestures.yawIntegral)
    detail = `${t('boardAlignmentWizard-YawProgress')}: ${Math.round(turned)}°`
    if (turned >= turnFrom) goOn(now)
  }

  return {
    gestures,
    get phase() {
      return phase
    },
    /** What the pilot is told about the gesture that he is making. */
    get detail() {
      return detail
    },
    /** The same for pilots who listen: each thing once, and no number, which would never end. */
    get spoken(): TextKeyWith | undefined {
      if (isSilent) return 'boardAlignmentWizard-Silent'
      if (phase === 'computing') return undefined
      const { task, hint } = describePhase(phase)
      if (task === 'confirm') return 'boardAlignmentWizard-Confirmed'
      return isHeld ? 'boardAlignmentWizard-AxisDetected' : hint
    },
    /** The board was silent: what it feels next does not follow what it felt before. */
    breakOff(now: number) {
      isSilent = true
      since = now
      steadySince = undefined
      felt = []
      tilts = []
      detail = t('boardAlignmentWizard-Silent')
    },
    /** Takes what the board feels, in g and degrees a second, and the time in milliseconds. */
    feel(accel: Vector, gyro: Vector, now: number) {
      isSilent = false
      if (phase === 'computing') return
      const { task } = describePhase(phase)
      if (task === 'confirm') {
        if (now - since >= confirmMs) goOn(now)
        return
      }
      felt = [...felt, accel].slice(-6)
      if (felt.length < 6) return
      const mean = meanOf(felt)
      if (task === 'settle') return settle(mean, length(gyro), now)
      if (!up) return
      if (task === 'turn') return turn(gyro, up, now)
      const angle = angleToAxis(mean, up)
      tilts = [...tilts, angle].slice(-tilted.samples)
      if (task === 'tilt') tilt(mean, angle, now)
      else level(angle, now)
    },
  }
}

const confirmMs = 800
/** Degrees a second, degrees, milliseconds. */
const flat = { maxRate: 500, maxDrift: 10, ms: 1500 }
const tilted = { from: 22, maxSpread: 8, levelTo: 12, ms: 400, samples: 400 / alignmentPollMs }
const turnFrom = 25
