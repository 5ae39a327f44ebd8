/*
 * Moves the failsafe settings between the board, the flight controller store and the tab. After
 * loading, readSettings copies four groups out of the store, so the tab can be edited or left
 * without touching it. Sending puts the groups back into the store and only then names the
 * messages to go out.
 */
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { read, send } from '../shared/saveRoad'

/** How the failsafe tab and the board exchange settings. */

export const loadFailsafeData = () =>
  read([
    MspCode.MSP_RX_CONFIG,
    MspCode.MSP_FAILSAFE_CONFIG,
    MspCode.MSP_GPS_RESCUE,
    MspCode.MSP_RXFAIL_CONFIG,
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_BOXNAMES,
    MspCode.MSP_BOXIDS,
    MspCode.MSP_RC,
    MspCode.MSP_RSSI_CONFIG,
    MspCode.MSP_MODE_RANGES,
  ])

/** The tab's working copy. */
export const readSettings = ({
  rxConfig: { rx_min_usec, rx_max_usec },
  failsafeConfig,
  gpsRescue,
  rxFailConfig,
}: FlightController) => ({
  pulses: { rx_min_usec, rx_max_usec },
  failsafe: { ...failsafeConfig },
  rescue: { ...gpsRescue },
  channels: rxFailConfig.map((channel) => ({ ...channel })),
})
export type FailsafeSettings = ReturnType<typeof readSettings>

export async function sendFailsafeData(settings: FailsafeSettings): Promise<void> {
  const board = useFlightControllerStore()
  // Sets just the two pulse limits; the other receiver settings stay as they were.
  Object.assign(board.rxConfig, settings.pulses)
  Object.assign(board.failsafeConfig, settings.failsafe)
  Object.assign(board.gpsRescue, settings.rescue)
  // New objects again, or later edits of a channel in the tab would show in the store.
  board.rxFailConfig = settings.channels.map((channel) => ({ ...channel }))

  // The features are not among the settings, so nothing here changes them before their message
  // goes.
  await send(
    MspCode.MSP_SET_RX_CONFIG,
    MspCode.MSP_SET_FAILSAFE_CONFIG,
    MspCode.MSP_SET_RXFAIL_CONFIG,
    MspCode.MSP_SET_FEATURE_CONFIG,
    MspCode.MSP_SET_GPS_RESCUE,
  )
}
