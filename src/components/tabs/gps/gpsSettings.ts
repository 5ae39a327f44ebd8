import { hasBuildOption, hasSensor } from '@/msp/board/boardParts'
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_46 } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { send, sendFeatures } from '../shared/saveRoad'

/** How the GPS tab and the board exchange settings. */

export const readSettings = (board: FlightController) => ({
  features: board.features.features?.copy(),
  gps: { ...board.gpsConfig },
})
export type GpsSettings = ReturnType<typeof readSettings>

/** The feature goes first, as it switches the rest on. */
export async function sendGpsSettings({ features, gps }: GpsSettings): Promise<void> {
  if (features) await sendFeatures(features)
  Object.assign(useFlightControllerStore().gpsConfig, gps)
  await send(MspCode.MSP_SET_GPS_CONFIG)
}

/** The board has a compass, and tells how far it is off true north. */
export const hasCompass = ({ config, isApiVersionSupported }: FlightController) =>
  isApiVersionSupported(API_VERSION_1_46) &&
  hasSensor(config.activeSensors, 'mag') &&
  hasBuildOption(config, 'USE_MAG')

/** By the number that stands for each. */
export const sbasModes = [
  'gpsSbasAutoDetect',
  'gpsSbasEuropeanEGNOS',
  'gpsSbasNorthAmericanWAAS',
  'gpsSbasJapaneseMSAS',
  'gpsSbasIndianGAGAN',
  'gpsSbasNone',
] as const
