import { useFlightControllerStore } from './flightController'
import { API_VERSION_1_47 } from './versions'

/** The speeds of a GPS receiver's port, as the command line writes them. */
export const GPS_BAUD_RATES = ['9600', '19200', '38400', '57600', '115200', '230400']

/** The kinds of GPS receivers; the place of each is the `provider` that selects it. */
export function gpsProtocolList(hasDronecan = false): string[] {
  const older = ['NMEA', 'UBLOX', 'MSP']
  if (!useFlightControllerStore().isApiVersionSupported(API_VERSION_1_47)) return older
  return [...older, 'VIRTUAL', ...(hasDronecan ? ['DRONECAN'] : [])]
}
