import { u32 } from '../bytes'
import { replace } from '../setCommands'
import type { Subject } from '../state'

const bit = (position: number) => u32(1 << position)

// prettier-ignore
export const subject = (): Subject => ({
  messages: {
    // MSP2_COMMON_SERIAL_CONFIG, MSP2_COMMON_SET_SERIAL_CONFIG: port, functions, four speeds
    4105: [
      6,
      [20, bit(0), 5, 4, 0, 5], // USB: MSP
      [0, bit(6), 5, 4, 0, 5], // UART1: receiver
      [1, bit(1), 6, 5, 1, 7], // UART2: GPS
      [2, bit(11), 4, 3, 2, 9], // UART3: video transmitter
      [3, bit(10), 7, 2, 3, 8], // UART4: ESC telemetry
      [5, bit(17), 5, 4, 0, 10], // UART6: digital video
    ],
    4106: replace(4105),
    // MSP_TM_SERIAL_CONFIG is the same with room for fewer functions.
    54(_, { settings }) {
      const [count = 0, ...ports] = settings.read(4105)
      return Array.from({ length: count }, (_, i) => {
        const port = ports.slice(i * 9, i * 9 + 9)
        return [...port.slice(0, 3), ...port.slice(5)]
      })
    },
  },
})
