import { reorderFrames, type ReorderFrame } from '@/components/craft/reorderFrames'
import { getCraft, getDefaultMix } from '@/logviewer/fields/crafts'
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
  /** Where the positions are, if not evenly around the craft. */
  shape?: CraftShape
}

/** In the length of a quadcopter's arm. */
interface CraftShape {
  /** `x` to the right and `y` to the front. */
  places: readonly { x: number; y: number; isUpper: boolean }[]
  bladeRadius: number
}

/** A log does not tell the type of its craft, only the number of its motors. */
const usualTypes: Record<number, string> = {
  2: 'Bicopter',
  3: 'Tricopter',
  4: 'Quad X',
  6: 'Hex X',
  8: 'Octo X8',
}

/** From the middle of every craft to the end of its farthest propeller. */
const reach = 1.5

function findFrame(motorCount: number): ReorderFrame | undefined {
  const { customMix, mixerConfiguration } = useSettingsStore().userSettings
  if (!customMix) return reorderFrames[usualTypes[motorCount] ?? '']
  const { motorOrder, yawOffset } = getDefaultMix(mixerConfiguration)
  const isOfType =
    String(customMix.motorOrder) === String(motorOrder) && customMix.yawOffset === yawOffset
  return isOfType ? reorderFrames[getCraft(mixerConfiguration).name] : undefined
}

function layOutFrame({ Motors, PropRadius }: ReorderFrame): CraftLayout {
  // Of two on one arm, the lower propeller must still show how far it is filled.
  const blade = PropRadius * (Motors.some(({ side }) => side) ? 0.75 : 1)
  const scale = reach / (Math.max(...Motors.map(({ x, y }) => Math.hypot(x, y))) + blade)
  const placed = Motors.map(({ x, y, side }, motor) => ({
    motor,
    place: { x: x * scale, y: -y * scale, isUpper: side === 'top' },
  }))
  placed.sort((one, other) => Number(one.place.isUpper) - Number(other.place.isUpper))
  return {
    motorOrder: placed.map(({ motor }) => motor),
    yawOffset: 0,
    shape: {
      places: placed.map(({ place }) => place),
      bladeRadius: blade * scale,
    },
  }
}

/** That of the craft's type, or the pilot's own. */
export function getCraftLayout(motorCount: number): CraftLayout {
  const frame = findFrame(motorCount)
  if (frame) return layOutFrame(frame)
  const inOrder = Array.from({ length: motorCount }, (_, motor) => motor)
  return useSettingsStore().userSettings.customMix ?? { motorOrder: inOrder, yawOffset: 0 }
}

/** Places at the same distance from each other, the first to the right. */
export const spreadEvenly = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * i) / count
    return { x: Math.cos(angle), y: Math.sin(angle), isUpper: false }
  })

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
