import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { MspTextType } from '@/msp/protocol/textField'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { withMspLink } from './ownLink'

/** The first version that names the board. */
const firstWithNames = '1.39.0'

/**
 * Asks the board on a port for its name. With it the board tells what its firmware was built with,
 * which is then what the pilot is offered again.
 */
export async function detectBoard(path: string, baudRate: number): Promise<string> {
  const board = useFlightControllerStore()
  await withMspLink(path, baudRate, async () => {
    writeAppLog(i18n.getMessage('apiVersionReceived', board.config.apiVersion))
    if (board.isApiVersionLessThan(firstWithNames)) return
    await MSP.promise(MspCode.MSP_FC_VARIANT)
    const isOurs = board.config.flightControllerIdentifier === 'DRVL'
    if (isOurs && board.isApiVersionSupported(API_VERSION_1_45)) {
      await MSP.promise(
        MspCode.MSP2_GET_TEXT,
        mspHelper.crunch(MspCode.MSP2_GET_TEXT, MspTextType.BUILDKEY),
      )
      await MSP.promise(
        MspCode.MSP2_GET_TEXT,
        mspHelper.crunch(MspCode.MSP2_GET_TEXT, MspTextType.CRAFT_NAME),
      )
      await MSP.promise(MspCode.MSP_BUILD_INFO)
    }
    await MSP.promise(MspCode.MSP_BOARD_INFO)
  })
  return board.config.boardName
}
