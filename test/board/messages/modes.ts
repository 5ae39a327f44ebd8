/*
 * Tells which flight modes exist and holds the ranges that switch them, along with the adjustment
 * ranges. The API version decides which modes are known and whether an adjustment slot takes six
 * bytes or ten. Each mode range is split over two replies, 34 for channel and steps and 238 for
 * logic and link, and message 35 keeps the two in step by writing the same slot in both.
 */
import { chars, u16 } from '../bytes'
import { copyElement } from '../setCommands'
import type { Subject } from '../state'

/** Every mode with its lasting number. */
// prettier-ignore
const modes: [name: string, id: number][] = [
  ['ARM', 0], ['ANGLE', 1], ['HORIZON', 2], ['ALT_HOLD', 3], ['ANTI GRAVITY', 4], ['MAG', 5],
  ['HEADFREE', 6], ['HEADADJ', 7], ['CAMSTAB', 8], ['POS_HOLD', 11], ['PASSTHRU', 12],
  ['BEEPERON', 13], ['LEDLOW', 15], ['CALIB', 17], ['OSD DISABLE', 19], ['TELEMETRY', 20],
  ['SERVO1', 23], ['SERVO2', 24], ['SERVO3', 25], ['BLACKBOX', 26], ['FAILSAFE', 27],
  ['AIR MODE', 28], ['3D DISABLE', 29], ['FPV ANGLE MIX', 30], ['BLACKBOX ERASE', 31],
  ['CAMERA CONTROL 1', 32], ['CAMERA CONTROL 2', 33], ['CAMERA CONTROL 3', 34],
  ['FLIP OVER AFTER CRASH', 35], ['BOXPREARM', 36], ['BEEP GPS SATELLITE COUNT', 37],
  ['VTX PIT MODE', 39], ['USER1', 40], ['USER2', 41], ['USER3', 42], ['USER4', 43],
  ['PID AUDIO', 44], ['PARALYZE', 45], ['GPS RESCUE', 46], ['AUTOPILOT', 47], ['ACRO TRAINER', 48],
  ['VTX CONTROL DISABLE', 49], ['LAUNCH CONTROL', 50], ['MSP OVERRIDE', 51],
  ['STICK COMMANDS DISABLE', 52], ['BEEPER MUTE', 53], ['READY', 54], ['LAP TIMER RESET', 55],
  ['CHIRP', 56],
]
const newIn147 = ['ALT_HOLD', 'POS_HOLD', 'AUTOPILOT', 'CHIRP']

/** A list of fixed length, whose last places are free. */
const slots = (count: number, used: number[][]) =>
  Array.from({ length: count }, (_, i) => used[i] ?? Array<number>(used[0]?.length ?? 0).fill(0))

// prettier-ignore
export const subject = (api: number): Subject => {
  // Names and numbers are both drawn from this list, so the same position in either reply means
  // the same mode. The four left out before 1.47 take 9 + 9 + 10 + 6 = 34 bytes with their
  // semicolons, which is why the names grow from 494 to 528 bytes.
  const known = modes.filter(([name]) => api >= 47 || !newIn147.includes(name))
  // From 1.48 on, an adjustment has a centre and a scale.
  const adjustment = (slot: number[], centre: number, scale: number) =>
    api >= 48 ? [...slot, ...u16(centre), ...u16(scale)] : slot

  return {
    messages: {
      // MSP_BOXNAMES, MSP_BOXIDS
      116: known.map(([name]) => chars(`${name};`)),
      119: known.map(([, id]) => id),

      // MSP_MODE_RANGES (mode, channel, steps), MSP_MODE_RANGES_EXTRA (mode, logic, linked to)
      34: slots(20, [[0, 0, 32, 48], [1, 1, 4, 20], [13, 2, 30, 47], [35, 3, 31, 46]]),
      238: [20, slots(20, [[0, 0, 0], [1, 1, 0], [13, 0, 36], [35, 1, 0]])],
      // MSP_SET_MODE_RANGE writes both.
      35([index = 0, mode = 0, channel = 0, start = 0, end = 0, logic, linkedTo], { settings }) {
        // These two have no default, so a request that stops before them is refused here, before
        // either reply has changed.
        if (logic === undefined || linkedTo === undefined) throw new Error('wants 7 bytes')
        // Twenty slots of four bytes make 80, so index 19 is the last one taken and 20 is refused.
        if (index * 4 >= settings.read(34).length) return false
        settings.read(34).set([mode, channel, start, end], index * 4)
        // The leading count shifts every slot by one byte: index 2 starts at 8 in message 34, but
        // at 1 + 2 * 3 = 7 here.
        settings.read(238).set([mode, logic, linkedTo], 1 + index * 3)
        return []
      },

      // MSP_ADJUSTMENT_RANGES, MSP_SET_ADJUSTMENT_RANGE
      52: slots(16, [
        adjustment([0, 4, 12, 36, 1, 5], 30, 60),
        adjustment([0, 6, 16, 40, 12, 7], 120, 45),
      ]),
      53: copyElement(52, api >= 48 ? 10 : 6),
    },
  }
}
