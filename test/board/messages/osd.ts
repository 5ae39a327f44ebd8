import { u16, u32 } from '../bytes'
import type { Options } from '../core'
import type { Handler, Subject } from '../state'

const visible = 1 << 11
const at = (x: number, y: number) => (y << 5) | ((x & 32) << 5) | (x & 31)

/** What a new board shows in its first profile, by the number of the element. */
// prettier-ignore
const shown: Record<number, number> = {
  0: at(1, 1), 1: at(1, 14), 2: at(13, 7), 3: at(14, 3), 4: at(14, 7), 5: at(22, 1), 6: at(22, 2),
  7: at(13, 12), 8: at(10, 14), 13: at(1, 7), 14: at(1, 2), 15: at(23, 7), 21: at(9, 10),
}

const counts = (api: number, { buildOptions }: Options) => ({
  // With a flight plan, the newest have nine for its waypoints.
  elements:
    ({ 44: 62, 45: 77, 46: 80, 47: 86 } as Record<number, number>)[api] ??
    (buildOptions.includes('USE_FLIGHT_PLAN') ? 97 : 88),
  statistics: ({ 44: 24, 45: 26 } as Record<number, number>)[api] ?? 31,
  warnings: ({ 44: 17, 45: 18, 46: 19, 47: 19 } as Record<number, number>)[api] ?? 20,
})

export const subject = (api: number, options: Options): Subject => {
  const { elements, statistics, warnings } = counts(api, options)
  // Where each part of the reply begins.
  const words = 10
  const enabled = words + elements * 2 + 1
  const timers = enabled + statistics + 1
  const flags = timers + 4
  const profile = flags + 8

  /** MSP_SET_OSD_CONFIG: its first byte and its length tell what it is about. */
  const set: Handler = (request, { settings }) => {
    const reply = settings.read(84)
    const [index = 0, ...value] = request
    if (index === 255) {
      const length = 20 + (api >= 46 ? 2 : 0) + (api >= 47 ? 2 : 0)
      if (request.length !== length) throw new Error(`wants ${length} bytes, not ${request.length}`)
      reply.set(value.slice(0, 5), 1) // video system, units, two alarms
      reply.set(value.slice(7, 9), 8)
      reply.set(value.slice(9, 11), flags)
      reply.set(value.slice(11, 15), flags + 3)
      reply.set(value.slice(15), profile)
    } else if (index === 254) {
      if (request.length !== 4 || value[0] === undefined || value[0] > 1) return false
      reply.set(value.slice(1), timers + value[0] * 2)
    } else if (request.length === 3) {
      if (index >= elements) return false
      reply.set(value, words + index * 2)
    } else if (request.length === 4) {
      if (index >= statistics) return false
      reply[enabled + index] = value[0] ?? 0
    } else throw new Error('neither an element nor a statistic')
    return []
  }

  return {
    messages: {
      // MSP_OSD_CANVAS
      189: [53, 20],
      // MSP_OSD_CONFIG
      84: [
        0b110001, // an OSD with its own chip, which is there
        1, // PAL
        1, // metric
        ...[20, u16(1800), 0, elements, u16(100)],
        Array.from({ length: elements }, (_, i) =>
          u16(shown[i] === undefined ? 0 : shown[i] | visible),
        ),
        ...[statistics, Array.from({ length: statistics }, (_, i) => Number(i < 6))],
        ...[2, u16(0x0a00), u16(0x1401)],
        ...[u16(0b1111), warnings, u32(0b1111)],
        ...[3, 1, 2, 24, 11],
        api >= 46 ? u16(70) : [],
        api >= 47 ? u16(-60) : [],
      ],
      85: set,
      // MSP_OSD_CHAR_WRITE: the chip keeps its font by itself.
      87: ([glyph = 0, ...bytes], { settings }) => {
        if (bytes.length !== 54) throw new Error('wants 55 bytes')
        settings.live[`87/${glyph}`] = settings.stored[`87/${glyph}`] = Uint8Array.from(bytes)
        return []
      },
    },
  }
}
