/*
 * Hands reboot, save and reset requests to the board, and answers each at once. A reboot without a
 * kind counts as 0.
 */
import type { Subject } from '../state'
import { resetSettings } from './identity'

const BOOTLOADERS = [1, 4]
const MASS_STORAGE = [2, 3]

export const subject = (): Subject => ({
  messages: {
    // MSP_REBOOT
    68([kind = 0], board) {
      board.reboot(BOOTLOADERS.includes(kind) ? 'away' : undefined)
      return [kind, MASS_STORAGE.includes(kind) && 1]
    },
    // MSP_EEPROM_WRITE
    250(_, board) {
      board.storeSettings()
      return []
    },
    // MSP_RESET_CONF
    208(_, board) {
      resetSettings(board.settings)
      // Comes after the reset, so the reset values get stored.
      board.storeSettings()
      return []
    },
  },
})
