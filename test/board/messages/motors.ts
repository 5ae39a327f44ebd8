import { readU16, u16, u32 } from '../bytes'
import type { Board } from '../core'
import { copyElement, copyTo, replace } from '../setCommands'
import type { Subject } from '../state'

/** How fast each motor turns, in steps of its output; in reverse below zero. */
export function motorSpeeds({ outputs, settings: { started } }: Board): number[] {
  const word = (code: number, at: number) => readU16(started[code] ?? new Uint8Array(), at)
  const protocol = started[90]?.[3] ?? 0
  const isDshot = protocol >= 5 && protocol <= 8
  const is3dOn = (word(36, 0) & (1 << 12)) !== 0
  const neutral = word(124, 4)
  if (is3dOn) {
    const rest = isDshot || neutral < 750 || neutral > 2250 ? 1500 : neutral
    return outputs.map((output) => output - rest)
  }
  const rest = isDshot ? 1000 : word(131, 4)
  return outputs.map((output) => Math.max(0, output - rest))
}

// prettier-ignore
export const subject = (api: number): Subject => ({
  messages: {
    // MSP_MOTOR_CONFIG, MSP_SET_MOTOR_CONFIG
    131: [
      u16(1070), u16(1990), u16(1005),
      4, // motors
      14, // magnets
      1, // DShot telemetry
      0, // ESC sensor
      api >= 49 && u16(1950),
    ],
    222: copyTo(131, 6, 9),
    // MSP_MOTOR_3D_CONFIG, MSP_SET_MOTOR_3D_CONFIG
    124: [u16(1406), u16(1514), u16(1460)],
    217: copyTo(124),
    // MSP_MIXER_CONFIG, MSP_SET_MIXER_CONFIG
    42: [3, 1],
    43: copyTo(42),
    // MSP2_MOTOR_OUTPUT_REORDERING, MSP2_SET_MOTOR_OUTPUT_REORDERING, MSP2_SEND_DSHOT_COMMAND
    12289: [4, [1, 0, 3, 2]],
    12290: replace(12289),
    12291: [],

    // MSP_SERVO_CONFIGURATIONS, MSP_SET_SERVO_CONFIGURATION, MSP_SERVO_MIX_RULES
    120: Array.from({ length: 8 }, (_, i) => [
      u16(1010 + i), u16(1990 - i), u16(1500 + i),
      i % 2 ? -50 - i : 90 + i, // rate
      i % 4 ? 255 : 4 + i, // channel to forward
      u32(1 + i),
    ]),
    212: copyElement(120, 12),
    241: [],
  },
})
