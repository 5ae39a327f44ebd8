import type { TextKeyWith } from '@/shell/i18n'
import { degToRad, radToDeg } from '@/shell/utilities'
import type { MagSample } from './calibration'
import { downward, length, meanOf, origin, scaled } from './matrix'

/**
 * The movements of a guided calibration. `side` is the one that is down, clockwise from the nose; `top`
 * tells whether the top is up.
 */
export const guidedSteps: readonly { text: TextKeyWith; side?: number; top?: 1 | -1 }[] = [
  { text: 'magCalibrationFullStep1', top: 1 },
  { text: 'magCalibrationFullStep2', side: 0 },
  { text: 'magCalibrationFullStep3', side: 180 },
  { text: 'magCalibrationFullStep4', side: 270 },
  { text: 'magCalibrationFullStep5', side: 90 },
  { text: 'magCalibrationFullStep6', top: -1 },
  { text: 'magCalibrationFullStep7' },
  { text: 'magCalibrationFullStep8' },
]
export const stepMs = 9000
/** What the pilot takes to read it and to move. */
const lagMs = 3000
/** Held less steeply, or not for long, nobody knows which side was meant. */
const leastTilt = 0.3
/** Of vectors that point the same way, as good as all is left in their mean. */
const leastAgreement = 0.9
/** Degrees by which a pilot may miss what he was asked for. */
const mostTurn = 30

/**
 * How far the craft's movements are turned against those of the steps, in degrees. On a board that goes by
 * a wrong alignment, compass and gravity agree all the same: only what the pilot was asked to do tells.
 * Nothing when they agree, or when he moves as he likes, or has not got that far.
 */
export function feltTurn(samples: readonly MagSample[], begunAt: number): number | undefined {
  const held = guidedSteps.map((step, i) => {
    const [from, to] = [begunAt + i * stepMs + lagMs, begunAt + (i + 1) * stepMs]
    const during = samples.filter(({ timestamp }) => timestamp >= from && timestamp < to)
    return { ...step, down: during.length > 0 ? meanOf(during.map(downward)) : origin }
  })
  const level = meanOf(held.flatMap(({ top, down }) => (top ? [scaled(down, top)] : [])))
  const sides = held.flatMap(({ side, down: { x, y } }) => {
    if (side === undefined || Math.hypot(x, y) < leastTilt) return []
    const turn = Math.atan2(y, x) - degToRad(side)
    return [{ x: Math.cos(turn), y: Math.sin(turn), z: 0 }]
  })
  const ahead = sides.length < 4 ? origin : meanOf(sides)
  const turns = [
    length(level) < leastAgreement ? 0 : Math.atan2(Math.hypot(level.x, level.y), level.z),
    length(ahead) < leastAgreement ? 0 : Math.atan2(ahead.y, ahead.x),
  ].map((turn) => radToDeg(Math.abs(turn)))
  return turns.find((turn) => turn > mostTurn)
}
