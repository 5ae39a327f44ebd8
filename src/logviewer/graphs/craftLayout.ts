import { getFrameNumber, type Frame } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useSettingsStore } from '@/logviewer/stores/settings'

/** Draws a craft on its own canvas as it is at one moment. */
export interface CraftRenderer {
  render(frame: Frame, fields: ReadonlyMap<string, number>): void
  /** In pixels of the page, for each of which the screen has so many dots. */
  resize(width: number, height: number, dots?: number): void
  destroy?(): void
}

interface CraftLayout {
  /** Which motor sits in each position. */
  motorOrder: readonly number[]
  /** In radians. */
  yawOffset: number
}

const layouts: Record<number, CraftLayout> = {
  3: { motorOrder: [0, 1, 2], yawOffset: -Math.PI / 2 },
  4: { motorOrder: [1, 3, 2, 0], yawOffset: Math.PI / 4 },
  6: { motorOrder: [4, 1, 3, 5, 2, 0], yawOffset: 0 },
  8: { motorOrder: [5, 1, 4, 0, 7, 3, 6, 2], yawOffset: Math.PI / 8 },
}

/** The pilot's own layout, else the usual one for so many motors. */
export function getCraftLayout(motorCount: number): CraftLayout {
  const { customMix } = useSettingsStore().userSettings
  const inOrder = Array.from({ length: motorCount }, (_, motor) => motor)
  return customMix ?? layouts[motorCount] ?? { motorOrder: inOrder, yawOffset: 0 }
}

/** What share of its range a motor gives; above 1 when it exceeds it, 0 when the log lacks it. */
export function motorShare(
  log: FlightLog,
  frame: Frame,
  fields: ReadonlyMap<string, number>,
  motor: number,
): number {
  const index = fields.get(`motor[${motor}]`)
  if (index === undefined) return 0
  const [low, high] = log.getMotorOutputRange()
  return Math.max(0, (getFrameNumber(frame, index) - low) / (high - low)) || 0
}
