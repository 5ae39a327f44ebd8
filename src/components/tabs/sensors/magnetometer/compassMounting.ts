import { createBoardNotes } from '@/msp/board/boardNotes'
import { clamp, radToDeg } from '@/shell/utilities'
import type { SensorSettings } from '../sensorsData'
import { mountingMatrix } from '../wizard/solveBoardAlignment'
import { multiply, transpose, type Angles } from './matrix'

/**
 * Guided calibration finds how the compass sits by how the craft is held, and that the board knows by
 * its own alignment. So a compass points north only under the board alignment that it was set up with:
 * this notes which one that was.
 */
const setUpWith = createBoardNotes<Angles>('magBoardAlignment')

/** The compass is right as the board now is. */
export const trustCompass = ({ roll, pitch, yaw }: Angles) => setUpWith.set({ roll, pitch, yaw })

/** How far one alignment is turned against the other, in degrees. */
function turnBetween(a: Angles, b: Angles): number {
  const [[x], [, y], [, , z]] = multiply(mountingMatrix(a), transpose(mountingMatrix(b)))
  return radToDeg(Math.acos(clamp((x + y + z - 1) / 2, -1, 1)))
}

/** With less, the compass is as good as before. */
const noticeable = 3

export function isCompassInDoubt(boardAlignment: Angles): boolean {
  const before = setUpWith.get()
  return before !== undefined && turnBetween(before, boardAlignment) >= noticeable
}

const mountingOf = ({ sensorAlignment: mag }: SensorSettings) =>
  [mag.align_mag, mag.mag_align_roll, mag.mag_align_pitch, mag.mag_align_yaw].join()
/** Whether the compass sits on the craft as before. */
export const isSameMounting = (a: SensorSettings, b: SensorSettings) =>
  mountingOf(a) === mountingOf(b)

/** To be called after a save. Whoever has set the mounting of the compass by hand knows what he does. */
export function followMounting(before: SensorSettings, after: SensorSettings): void {
  if (!isSameMounting(before, after)) trustCompass(after.boardAlignment)
  else if (!setUpWith.get()) trustCompass(before.boardAlignment)
}
