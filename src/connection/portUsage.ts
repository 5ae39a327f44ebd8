import { reactive } from 'vue'
import { serial } from './serial'

/** A byte takes ten bits on the line: a start bit, its eight, and a stop bit. */
const bitsPerByte = 10

/** The share of the link's capacity that went by in a second. Counters start again with each link. */
function usage(previous: number, now: number, bitrate: number): number {
  const bytes = now < previous ? now : now - previous
  return Math.trunc((bytes * bitsPerByte * 100) / bitrate)
}

/** How busy the link has been in the last second, in percent of its baud rate. */
export const PortUsage = reactive({
  previous_received: 0,
  previous_sent: 0,
  port_usage_down: 0,
  port_usage_up: 0,

  initialize() {
    setInterval(() => this.update(), 1000)
  },

  update() {
    const link = serial._protocol
    if (!link?.bitrate) {
      this.port_usage_down = 0
      this.port_usage_up = 0
      return
    }
    this.port_usage_down = usage(this.previous_received, link.bytesReceived, link.bitrate)
    this.port_usage_up = usage(this.previous_sent, link.bytesSent, link.bitrate)
    this.previous_received = link.bytesReceived
    this.previous_sent = link.bytesSent
  },

  reset() {
    this.previous_received = 0
    this.previous_sent = 0
    this.port_usage_down = 0
    this.port_usage_up = 0
  },
})
