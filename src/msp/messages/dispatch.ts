import { tabAdapters } from '@/shell/tabs/view'
import { MspCode, mspCodeName } from '../protocol/codes'
import type { RequestQueue } from '../protocol/requestQueue'
import { useFlightControllerStore } from '../board/flightController'
import { mspReplyDecoders } from './'

/** A frame that has just come in whole, and what it settles. */
export type MspFrame = Pick<
  RequestQueue,
  'code' | 'dataView' | 'crcError' | 'unsupported' | 'settleCallbacks' | '_release_parked'
>

const describe = (code: number) => `${code} (${mspCodeName(code)})`

// Not every board knows these; whoever asks for them looks at the answer.
const refusedQuietly: number[] = [MspCode.MSP2_CLI_SETTING, MspCode.MSP2_CLI_SETTING_INFO]

/** Takes a reply into the store. */
function decodeFrame({ code, dataView, crcError, unsupported }: MspFrame) {
  const decode = mspReplyDecoders.get(code)
  if (crcError) console.warn(`code: ${describe(code)} - crc failed`)
  else if (unsupported) {
    if (!refusedQuietly.includes(code)) {
      console.warn(`FC reports unsupported message error: ${describe(code)}`)
    }
    if (code === MspCode.MSP_REBOOT) tabAdapters.onboard_logging?.mscRebootFailedCallback?.()
  } else if (decode) decode(dataView, useFlightControllerStore())
  else console.warn(`Unknown code detected: ${describe(code)}`)
}

/** The listener of a connection: what every complete frame goes through. */
export function process_data(frame: MspFrame) {
  decodeFrame(frame)
  frame.settleCallbacks()
  frame._release_parked(frame.code)
}
