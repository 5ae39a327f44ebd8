import { serial } from '@/connection/serial'
import type { SerialEvents } from '@/connection/serial'
import type { LinkOptions } from '@/connection/transport'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { process_data } from '@/msp/messages/dispatch'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { areMotorsForgotten, learnStop } from '@/msp/session/motorSafety'
import { claimDevice } from '@/msp/session/otherWindows'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'

/**
 * The flasher opens ports for itself: the rest of the application neither hears nor uses such a link,
 * and it ends with the work that it was opened for.
 */
export class LinkFailure extends Error {
  override readonly name = 'LinkFailure'

  constructor(readonly reason: 'busy' | 'not opened' | 'lost' | 'silent') {
    super(`The link is ${reason}`)
  }
}

/** Nothing here may disturb a board that somebody works with. */
function demandFreeLink() {
  if (useConnectionStore().isBusy || serial.connected) throw new LinkFailure('busy')
}

/** Does some work on a link of its own. When the link is lost, the work ends as a failure at once. */
export async function withLink<T>(
  path: string,
  options: LinkOptions,
  receive: (bytes: Uint8Array) => void,
  work: (isOpen: () => boolean) => Promise<T>,
): Promise<T> {
  demandFreeLink()
  const release = claimDevice(path)
  let isOpen = true
  let lose = () => {}
  const lost = new Promise<never>((_, reject) => {
    lose = () => reject(new LinkFailure('lost'))
  })
  const onReceive = ({ data }: SerialEvents['receive']) => receive(data)
  serial.on('receive', onReceive)
  let hasOpened = false
  try {
    hasOpened = Boolean(await serial.connect(path, options)) && serial.connected
    if (!hasOpened) {
      writeAppLog(i18n.getMessage('serialPortOpenFail'))
      throw new LinkFailure('not opened')
    }
    serial.on('disconnect', lose)
    return await Promise.race([work(() => isOpen), lost])
  } finally {
    isOpen = false
    serial.off('receive', onReceive)
    serial.off('disconnect', lose)
    const isClean = (await serial.disconnect()) !== false
    const text = isClean ? 'serialPortClosedOk' : 'serialPortClosedFail'
    if (hasOpened) writeAppLog(i18n.getMessage(text), { failure: !isClean, quiet: isClean })
    release()
  }
}

/**
 * The same with a board that speaks the protocol; its version is known when the work begins. What the
 * board has told is forgotten with it, unless somebody still needs that.
 */
export async function withMspLink<T>(
  path: string,
  baudRate: number,
  work: (isOpen: () => boolean) => Promise<T>,
  { remember = false, patience = 10_000 } = {},
): Promise<T> {
  demandFreeLink()
  const board = useFlightControllerStore()
  board.resetState()
  MSP.listen(process_data)
  try {
    const receive = (bytes: Uint8Array) => MSP.read(bytes)
    return await withLink(path, { baudRate }, receive, async (isOpen) => {
      if (areMotorsForgotten()) {
        const stopped = MSP.promise(MspCode.MSP_UID)
          .then(learnStop)
          .catch(() => undefined)
        await Promise.race([stopped, pause(4000)])
      }
      const version = MSP.promise(MspCode.MSP_API_VERSION, undefined, { patient: true })
      if (!(await Promise.race([version, pause(patience)]))) throw new LinkFailure('silent')
      return work(isOpen)
    })
  } finally {
    MSP.clearListeners()
    MSP.disconnect_cleanup()
    if (!remember) board.resetState()
  }
}
