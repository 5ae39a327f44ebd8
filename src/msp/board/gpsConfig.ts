import { MspCode } from '../protocol/codes'
import { useFlightControllerStore } from './flightController'
import { MSP } from '../protocol/MSP'
import { crunch } from '../messages/mspHelper'
import { API_VERSION_1_47 } from './versions'

/** The speeds of a GPS receiver's port, as the command line writes them. */
export const GPS_BAUD_RATES = ['9600', '19200', '38400', '57600', '115200', '230400']

/** The kinds of GPS receivers; the place of each is the `provider` that selects it. */
export const gpsProtocolList = (): string[] => [
  'NMEA',
  'UBLOX',
  'MSP',
  ...(useFlightControllerStore().isApiVersionSupported(API_VERSION_1_47) ? ['VIRTUAL'] : []),
]

export const useGpsConfigSender = () => ({
  /** Sends what the store holds of GPS. The feature goes first, as it switches the rest on. */
  async sendGpsConfig(): Promise<void> {
    for (const code of [MspCode.MSP_SET_FEATURE_CONFIG, MspCode.MSP_SET_GPS_CONFIG]) {
      await MSP.promise(code, crunch(code))
    }
  },
})
