import { u16 } from '../bytes'
import { copyTo } from '../setCommands'
import type { Subject } from '../state'

// prettier-ignore
export const subject = (): Subject => ({
  messages: {
    // MSP_GPS_CONFIG, MSP_SET_GPS_CONFIG
    132: [1, 2, 1, 1, 1, 1],
    223: copyTo(132),
    // MSP_GPS_RESCUE, MSP_SET_GPS_RESCUE
    135: [
      u16(40), u16(31), u16(22), u16(750), // angle, altitude, descent distance, speed
      u16(1120), u16(1700), u16(1285), // throttle: least, most, hover
      2, 8, // sanity checks, satellites
      u16(760), u16(150), // up and down
      1, 1, // arming without a fix, altitude mode
      u16(15), u16(12), // distance at the start, first climb
    ],
    225: copyTo(135),
  },
})
