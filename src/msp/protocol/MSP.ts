import { markRaw } from 'vue'
import { serial } from '@/connection/serial'
import { fromAbove } from '@/shell/fromAbove'
import { decoder_states } from './decoder'
import * as framing from './framing'
import { RequestQueue } from './requestQueue'

/**
 * The protocol's one end on this side: what the board is asked, and what it says. All of it can be
 * tried from the browser's console.
 */
export const MSP = markRaw(
  Object.assign(new RequestQueue(serial), framing, {
    decoder_states,
    SDCARD_STATE_NOT_PRESENT: 0,
    SDCARD_STATE_FATAL: 1,
    SDCARD_STATE_CARD_INIT: 2,
    SDCARD_STATE_FS_INIT: 3,
    SDCARD_STATE_READY: 4,
  }),
)

Object.assign(globalThis, { MSP })
fromAbove.cancelRequests = () => MSP.callbacks_cleanup()
