import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { MspTextType } from '@/msp/protocol/textField'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { LinkFailure, withMspLink } from './ownLink'

/** Older firmware does not know the name of its board. */
const oldestVersion = '1.39.0'

/** What a build of the own service knows of itself. Its options suit the next build, too. */
const ofOwnBuild: [code: number, text?: MspTextType][] = [
  [MspCode.MSP2_GET_TEXT, MspTextType.BUILDKEY],
  [MspCode.MSP2_GET_TEXT, MspTextType.CRAFT_NAME],
  [MspCode.MSP_BUILD_INFO],
]

const plain = (name: string) => name.trim().toLowerCase()

/** A board may write its name a little differently than the build service. */
export const isSameBoard = (one: string, other: string) => plain(one) === plain(other)

/** Gives the number of the attached board, unlike that of any other. Some tell none, or only zeros. */
async function readNumber(): Promise<string> {
  await MSP.promise(MspCode.MSP_UID)
  const { uid, deviceIdentifier } = useFlightControllerStore().config
  return uid.some((word) => word !== 0) ? deviceIdentifier : ''
}

interface ReadyBoard {
  deviceIdentifier: string
  /** It held half of a save, and goes back to what it has stored. */
  restarts: boolean
}

/** Makes a board ready to tell its settings, or gives why it cannot be asked for them. */
export async function prepareBackup(
  path: string,
  baudRate: number,
  patience?: number,
): Promise<ReadyBoard | LinkFailure['reason']> {
  let board: ReadyBoard | undefined
  async function prepare() {
    board = { deviceIdentifier: await readNumber(), restarts: holdsHalfSave() }
    if (board.restarts) await mspHelper.command(MspCode.MSP_REBOOT)
  }
  try {
    await withMspLink(path, baudRate, prepare, { patience })
  } catch (error) {
    console.warn('[BOARD_DETECTOR] The link has ended:', error)
    // A board that restarts takes its link with it.
    if (!board && error instanceof LinkFailure) return error.reason
  }
  return board ?? 'silent'
}

/** Gives the number of a board that the application is not connected to. */
export const readNumberOf = (path: string, baudRate: number): Promise<string> =>
  withMspLink(path, baudRate, readNumber, { patience: 3000 })

/** The attached board is not the one that it should be. */
export class OtherBoardError extends Error {
  override readonly name = 'OtherBoardError'

  constructor() {
    super(t('firmwareFlasherRestoreOtherBoard'))
  }
}

/** Boards of one make look alike until they are asked. Without a number, any will do. */
export async function demandBoard(deviceIdentifier?: string): Promise<void> {
  const attached = await readNumber()
  if (deviceIdentifier && attached !== deviceIdentifier) throw new OtherBoardError()
}

/** Gives the name of a board that the application is not connected to, if it tells one. */
export async function readBoardName(path: string, baudRate: number): Promise<string | undefined> {
  const board = useFlightControllerStore()
  async function ask() {
    writeAppLog(i18n.getMessage('apiVersionReceived', board.config.apiVersion), { quiet: true })
    if (!board.isApiVersionSupported(oldestVersion)) return
    await MSP.promise(MspCode.MSP_FC_VARIANT)
    const isOwn = board.config.flightControllerIdentifier === 'DRVL'
    if (isOwn && board.isApiVersionSupported(API_VERSION_1_45)) {
      for (const [code, text] of ofOwnBuild) {
        await MSP.promise(code, mspHelper.crunch(code, text))
      }
    }
    await MSP.promise(MspCode.MSP_BOARD_INFO)
  }
  try {
    // The options that it was built with are chosen for its next build, too.
    await withMspLink(path, baudRate, ask, { remember: true })
    return board.config.boardName
  } catch (error) {
    console.error('[BOARD_DETECTOR] The board has not said what it is:', error)
    return undefined
  }
}
