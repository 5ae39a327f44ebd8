import type { Subject } from '../state'

export const subject = (): Subject => ({
  messages: {
    // MSP_OSD_CANVAS
    189: [53, 20],
  },
})
