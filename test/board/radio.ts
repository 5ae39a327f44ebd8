import { readU16, readU32, u16, u32 } from './bytes'
import type { Board } from './core'
import type { Settings } from './state'

/** What the receiver hears after so many milliseconds, in the order of MSP_RC; the rest stays. */
export type Radio = (ms: number) => number[]

/** Sticks that circle, and twelve switches that each flip in a rhythm of their own. */
export const busyRadio: Radio = (ms) => [
  ...[3, 4, 5, 7].map((seconds) => 1500 + 400 * Math.sin((2 * Math.PI * ms) / 1000 / seconds)),
  ...Array.from({ length: 12 }, (_, aux) => (Math.floor(ms / (700 + 110 * aux)) % 2 ? 1900 : 1100)),
]

/** The modes that the switches turn on, by their place in MSP_BOXIDS. */
function activeModes(settings: Settings): number {
  const [ids, ranges, links] = [settings.read(119), settings.read(34), settings.read(238)]
  const channels = settings.read(105)
  const slots = Array.from({ length: ranges.length / 4 }, (_, i) => {
    const [id = 0, aux = 0, start = 0, end = 0] = ranges.subarray(i * 4)
    const [, logic = 0, linkedTo = 0] = links.subarray(1 + i * 3)
    const step = (readU16(channels, 8 + aux * 2) - 900) / 25
    return { id, logic, linkedTo, isEmpty: start >= end, holds: step >= start && step < end }
  })

  function isOn(id: number, isLinked = false): boolean {
    const own = slots.filter((slot) => slot.id === id && (slot.linkedTo || !slot.isEmpty))
    // A link to a mode that is itself linked leads no further: it might lead in a circle.
    const holds = own.map(({ logic, linkedTo, holds }) => ({
      logic,
      holds: linkedTo ? !isLinked && isOn(linkedTo, true) : holds,
    }))
    const any = holds.filter(({ logic }) => logic === 0)
    return (
      own.length > 0 &&
      holds.every(({ logic, holds }) => logic === 0 || holds) &&
      (any.length === 0 || any.some(({ holds }) => holds))
    )
  }
  const mayArm = readU32(settings.read(150), 20) === 0
  return [...ids.subarray(0, 32)].reduce(
    (mask, id, place) => (isOn(id) && (id !== 0 || mayArm) ? mask + 2 ** place : mask),
    0,
  )
}

/** Brings the channels up to date, and the modes that they turn on. */
export function hearRadio({ options: { radio }, settings, now }: Board) {
  if (!radio) return
  settings.read(105).set(radio(now).flatMap(u16))
  settings.read(150).set(u32(activeModes(settings)), 6)
}
