import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { REBOOT_TYPES } from '@/msp/board/firmwareTables'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { sendAway } from '@/msp/session/boardLink'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { read } from '../shared/saveRoad'

/** What the setup tab asks of the board. */

const readOnce = [
  MspCode.MSP_ACC_TRIM,
  MspCode.MSP_STATUS_EX,
  MspCode.MSP2_MCU_INFO,
  MspCode.MSP_MIXER_CONFIG,
  MspCode.MSP_MOTOR_CONFIG,
  MspCode.MSP_SENSOR_ALIGNMENT,
  MspCode.MSP_ADVANCED_CONFIG,
]

/** Gives whether the tab is still there to show it. What the board does not tell stays as it was. */
export async function loadSetupData(): Promise<boolean> {
  try {
    await read(readOnce)
  } catch (error) {
    if (isMspCancelledError(error)) return false
    console.warn('Error during Setup initialize sequence:', error)
  }
  return true
}

export function rebootToBootloader(): void {
  const { BOOTLOADER, BOOTLOADER_FLASH } = REBOOT_TYPES
  const hasFlashBootloader = useFlightControllerStore().boardHasFlashBootloader()
  sendAway(hasFlashBootloader ? BOOTLOADER_FLASH : BOOTLOADER)
  const target = hasFlashBootloader ? 'flashBootloader' : 'romBootloader'
  writeAppLog(i18n.getMessage(`deviceRebooting_${target}`))
}
