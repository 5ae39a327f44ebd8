import { u16, u32 } from '../bytes'
import { copyElement, copyTo, replace } from '../setCommands'
import type { Subject } from '../state'

// prettier-ignore
export const subject = (api: number): Subject => ({
  messages: {
    // MSP_RX_CONFIG, MSP_SET_RX_CONFIG
    44: [
      9, // CRSF
      u16(1905), u16(1502), u16(1045), // stick ends and centre
      3, // pulses to bind a satellite receiver
      u16(885), u16(2115), // pulses that count
      0, 0,
      u16(1320), // throttle that switches air mode on
      4, u32(0x11223344), 8, // receiver on the board: protocol, number, channels
      25, // camera angle
      0, 0,
      // smoothing: setpoint, throttle (feedforward in older firmware)
      41, 38, api >= 47 ? 35 : 0,
      0,
      1, // joystick over USB
      30, 1, // smoothing
      api >= 45 && [31, 32, 33, 34, 36, 37], // binding phrase
      api >= 47 && 6, // model
    ],
    45: copyTo(44),
    // MSP_RX_MAP, MSP_SET_RX_MAP
    64: [1, 2, 3, 0, 4, 5, 6, 7],
    65: replace(64),
    // MSP_RSSI_CONFIG, MSP_SET_RSSI_CONFIG
    50: [9],
    51: copyTo(50),
    // MSP_RC_DEADBAND, MSP_SET_RC_DEADBAND
    125: [3, 5, 42, u16(50)],
    218: copyTo(125),
    // MSP_FAILSAFE_CONFIG, MSP_SET_FAILSAFE_CONFIG
    75: [15, 12, u16(1010), 1, u16(105), 2],
    76: copyTo(75),
    // MSP_RXFAIL_CONFIG, MSP_SET_RXFAIL_CONFIG: the sticks by themselves, then held or set
    77: Array.from({ length: 18 }, (_, i) => [i < 4 ? 0 : 1 + (i % 2), u16(1000 + 25 * i)]),
    78: copyElement(77, 3),
    // MSP2_DRAVOLINEX_BIND
    12288: [],
  },
})
