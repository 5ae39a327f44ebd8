import { tabAdapters } from '@/shell/tabs/view'
import { MspCode, mspCodeName } from '../protocol/codes'
import { MspDataView } from '../protocol/dataView'
import { MspCrcError } from '../protocol/errors'
import type { MspError } from '../protocol/errors'
import { useFlightControllerStore } from '../board/flightController'
import { mspReplyDecoders } from './'

/** The board's answer, as the one who asked gets it. */
export interface MspReply {
  command: number
  data: MspDataView
  length: number
  crcError: boolean
  /** 1 when the board refused the request. */
  unsupported: number
}

export type MspCallback = (reply?: MspReply, error?: MspError) => void

/** A request that waits for its answer. */
export interface PendingRequest {
  code: number
  /** Runs until the request is sent again, or given up. */
  timer?: ReturnType<typeof setTimeout>
  callback?: MspCallback
  /** Its callback is told of failures. */
  errorAware: boolean
}

/** A frame that has just come in whole, and who waits for it. */
export interface MspFrame {
  code: number
  dataView: MspDataView
  crcError: boolean
  unsupported: number
  callbacks: PendingRequest[]
  _release_parked?(code: number): void
}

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

function invokeMspCallback(callback: MspCallback, errorAware: boolean, frame: MspFrame) {
  const { code, dataView, crcError, unsupported } = frame
  try {
    if (errorAware && crcError) callback(undefined, new MspCrcError(code))
    else {
      const { buffer, byteOffset, byteLength: length } = dataView
      // Whoever reads the payload himself reads it from its start.
      const data = new MspDataView(buffer, byteOffset, length)
      callback({ command: code, data, length, crcError, unsupported })
    }
  } catch (error) {
    console.error(`callback for code ${code} threw:`, error)
  }
}

/** One reply answers all who wait for its code, the newest first. */
function settleCallbacks(frame: MspFrame) {
  // All leave the list before the first is called: he may ask again at once, and must not join the old.
  const settled: PendingRequest[] = []
  for (let i = frame.callbacks.length - 1; i >= 0; i--) {
    if (frame.callbacks[i]?.code === frame.code) settled.push(...frame.callbacks.splice(i, 1))
  }
  for (const { timer } of settled) clearTimeout(timer)
  for (const { callback, errorAware } of settled) {
    if (callback) invokeMspCallback(callback, errorAware, frame)
  }
}

/** The listener of a connection: what every complete frame goes through. */
export function process_data(frame: MspFrame) {
  decodeFrame(frame)
  settleCallbacks(frame)
  frame._release_parked?.(frame.code)
}
