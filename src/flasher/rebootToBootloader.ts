import { dfuProtocol, DFUAuthRequiredError } from '@/connection/dfuProtocol'
import type { DeviceRecord } from '@/connection/transport'
import { REBOOT_TYPES } from '@/msp/board/firmwareTables'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { demandBoard, OtherBoardError } from './boardDetector'
import type { FlashReport } from './flashReport'
import { LinkFailure, withMspLink } from './ownLink'

/** A running board is told to restart into its bootloader, where it comes back as a DFU device. */

export interface RebootOptions {
  /** Told which board is attached. Gives whether to go on. */
  confirmBoard: (attached: string) => Promise<boolean>
  /** The number of the board whose settings were saved. No other is flashed without its own. */
  deviceIdentifier?: string
  /** Has the pilot grant the device, which takes a click. */
  requestDfuPermission: () => Promise<DeviceRecord | undefined>
}

/** Restarts the board. One that is gone before it has answered does just that. */
async function restart(type: number) {
  await pause(100)
  try {
    await MSP.promise(MspCode.MSP_REBOOT, [type])
  } catch (error) {
    if (!isMspCancelledError(error) || error.reason !== 'disconnected') throw error
  }
}

/** Speaks to the board until it restarts, and says before how it will. */
async function sendToBootloader(
  options: RebootOptions,
  onRestart: (how: 'to bootloader' | 'as it was') => void,
): Promise<void> {
  const board = useFlightControllerStore()
  writeAppLog(i18n.getMessage('apiVersionReceived', board.config.apiVersion), { quiet: true })
  if (options.deviceIdentifier) await demandBoard(options.deviceIdentifier)
  await MSP.promise(MspCode.MSP_BOARD_INFO)
  if (!(await options.confirmBoard(board.config.boardName || 'UNKNOWN'))) {
    onRestart('as it was')
    return restart(REBOOT_TYPES.FIRMWARE)
  }
  const hasOwn = board.boardHasFlashBootloader()
  const target = hasOwn ? 'deviceRebooting_flashBootloader' : 'deviceRebooting_romBootloader'
  writeAppLog(i18n.getMessage(target), { quiet: true })
  onRestart('to bootloader')
  return restart(hasOwn ? REBOOT_TYPES.BOOTLOADER_FLASH : REBOOT_TYPES.BOOTLOADER)
}

/**
 * Gives the board as a DFU device; "declined" when the pilot has thought better of it, "silent" when the
 * board does not answer, "not opened" when its port is held by another program, "not found" when it waits
 * in its bootloader and the pilot has not chosen it, and "other" when it is not the one whose settings were
 * saved.
 */
export async function rebootToBootloader(
  path: string,
  baudRate: number,
  options: RebootOptions,
  report: FlashReport,
): Promise<
  DeviceRecord | 'declined' | 'silent' | 'not opened' | 'not found' | 'other' | undefined
> {
  report.flashingMessage(t('stm32RebootingToBootloader'), 'NEUTRAL')
  // The device may be there before the port has closed, or before anybody looks for it.
  let arrived: DeviceRecord | undefined
  let tellArrival = () => {}
  const arrival = new Promise<void>((resolve) => (tellArrival = resolve))
  const arrive = (device: DeviceRecord) => {
    arrived = device
    tellArrival()
  }
  let restarts: 'to bootloader' | 'as it was' | undefined

  async function search() {
    try {
      await withMspLink(path, baudRate, () =>
        sendToBootloader(options, (how) => {
          restarts = how
          if (how === 'to bootloader') dfuProtocol.on('addedDevice', arrive)
        }),
      )
    } catch (error) {
      // A board that restarts takes its link with it.
      const isExpected = error instanceof LinkFailure && error.reason === 'lost'
      if (!restarts || !isExpected) throw error
    }
    if (restarts === 'as it was') return 'declined'
    try {
      return await dfuProtocol.waitForDfu(4000, 500)
    } catch (error) {
      if (arrived) return arrived
      if (!(error instanceof DFUAuthRequiredError)) throw error
      writeAppLog(t('stm32UsbDfuNotFound'), { quiet: true })
      const device = await dfuProtocol.requestNewDevice()
      return device ?? (await options.requestDfuPermission()) ?? 'not found'
    }
  }

  try {
    return await Promise.race([arrival.then(() => arrived), search()])
  } catch (error) {
    if (error instanceof OtherBoardError) return 'other'
    const reason = error instanceof LinkFailure ? error.reason : undefined
    if (reason === 'silent') writeAppLog(i18n.getMessage('noConfigurationReceived'))
    if (reason === 'silent' || reason === 'not opened') return reason
    console.error('[STM32] The board has not restarted into its bootloader:', error)
    return undefined
  } finally {
    dfuProtocol.off('addedDevice', arrive)
  }
}
