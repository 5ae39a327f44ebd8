import { u16, u32 } from '../bytes'
import { copyTo } from '../setCommands'
import type { Options } from '../core'
import type { Subject } from '../state'

/** How many debug modes the firmware of each API version knows. */
const debugModes = [71, 77, 96, 100, 103, 104]

const bits = (...positions: number[]) => positions.reduce((mask, bit) => mask | (1 << bit), 0)

// prettier-ignore
export const subject = (api: number, { gps }: Options): Subject => ({
  messages: {
    // MSP_ADVANCED_CONFIG, MSP_SET_ADVANCED_CONFIG
    90: [
      1, 2, // gyro and PID loop dividers
      1, 6, u16(480), // motors: unsynced, DShot300, PWM rate
      u16(550), // idle in hundredths of a percent
      0,
      1, // inverted PWM
      2, // both gyros
      1, 48, u16(125), u16(9), 3, // gyro: full scale, calibration, yaw offset, overflow
      6, debugModes[api - 44] ?? 71,
    ],
    91: copyTo(90, 19),
    // MSP_FEATURE_CONFIG, MSP_SET_FEATURE_CONFIG. The rangefinder is on, though nothing can use it.
    36: u32(bits(3, 9, 10, 16, 18, 22, 28) | (gps ? bits(7) : 0)),
    37: copyTo(36),
    // MSP_BEEPER_CONFIG, MSP_SET_BEEPER_CONFIG
    184: [u32(bits(4, 12, 17, 19)), 3, u32(bits(1))],
    185: copyTo(184),
    // MSP_ARMING_CONFIG, MSP_SET_ARMING_CONFIG
    61: [5, 0, 25, api >= 47 && 1],
    62: copyTo(61),
  },
})
