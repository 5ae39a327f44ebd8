/*
 * Reads a fixed list of messages for the modes tab, and on sending turns the edited settings into
 * slots that go to the board by way of the flight controller store.
 */
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../shared/saveFailure'
import { read } from '../shared/saveRoad'
import { entriesToModeRanges } from './modes'
import type { ModeSettings } from './modes'

/** How the modes tab and the board exchange settings. */

export const loadModesData = () =>
  read([
    MspCode.MSP_BOXNAMES,
    MspCode.MSP_MODE_RANGES,
    MspCode.MSP_MODE_RANGES_EXTRA,
    MspCode.MSP_BOXIDS,
    MspCode.MSP_RSSI_CONFIG,
    MspCode.MSP_RC,
    MspCode.MSP2_COMMON_SERIAL_CONFIG,
  ])

export async function sendModesData(settings: ModeSettings): Promise<void> {
  const { usedCount, ...slots } = entriesToModeRanges(settings)
  Object.assign(useFlightControllerStore(), slots)
  try {
    await mspHelper.sendModeRanges()
  } catch (error) {
    // With enough slots, their number cannot be the cause, and the error goes on unchanged. A
    // usedCount of 21 for a slotCount of 20 gets the message instead.
    if (usedCount <= settings.slotCount) throw error
    const message = i18n.getMessage('auxiliaryTooManySlots', [settings.slotCount, usedCount])
    throw withSaveFailureMessage(error, message)
  }
}
