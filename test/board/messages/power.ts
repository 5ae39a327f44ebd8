import { u16 } from '../bytes'
import { copyTo } from '../setCommands'
import type { Handler, Subject } from '../state'

/** Each meter is a frame of its own: length, number, kind, and then what can be set. */
const setMeter =
  (code: number): Handler =>
  ([id, ...values], { settings }) => {
    const reply = settings.read(code)
    for (let frame = 1; frame < reply.length; frame += 1 + (reply[frame] ?? 0)) {
      if (reply[frame + 1] !== id || reply[frame] !== values.length + 2) continue
      reply.set(values, frame + 3)
      return []
    }
    throw new Error('fits no meter')
  }

// prettier-ignore
export const subject = (): Subject => ({
  messages: {
    // MSP_BATTERY_CONFIG, MSP_SET_BATTERY_CONFIG
    32: [33, 43, 35, u16(1480), 1, 2, u16(330), u16(430), u16(350)],
    33: copyTo(32),
    // MSP_VOLTAGE_METER_CONFIG, MSP_SET_VOLTAGE_METER_CONFIG
    56: [2, [5, 10, 1, 110, 10, 1], [5, 20, 2, 112, 11, 3]],
    57: setMeter(56),
    // MSP_CURRENT_METER_CONFIG, MSP_SET_CURRENT_METER_CONFIG
    40: [2, [6, 10, 1, u16(402), u16(-15)], [6, 80, 2, u16(250), u16(80)]],
    41: setMeter(40),
  },
})
