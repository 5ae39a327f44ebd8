import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { lookupIpLocation } from '../../shared/ipLocation'

/** Where the craft is: as its own receiver says, or else this device, or its network. */
export interface Position {
  lat: number
  lon: number
}

/** Units of the board's positions in a degree. */
export const GPS_COORDINATE_SCALE = 10_000_000

export function boardFix(): Position | null {
  const { fix, latitude, longitude } = useFlightControllerStore().gpsData
  if (!fix) return null
  return { lat: latitude / GPS_COORDINATE_SCALE, lon: longitude / GPS_COORDINATE_SCALE }
}

export async function readBoardPosition(): Promise<Position | null> {
  try {
    await MSP.promise(MspCode.MSP_RAW_GPS)
    return boardFix()
  } catch {
    return null // The next source may know.
  }
}

async function isAllowed(): Promise<boolean> {
  try {
    return (await navigator.permissions.query({ name: 'geolocation' })).state === 'granted'
  } catch {
    return false // Pages served over plain http may not even ask.
  }
}

/** Without `ask`, only when the pilot has allowed it before. */
async function readDevicePosition(ask: boolean): Promise<Position | null> {
  if (!('geolocation' in navigator) || !(ask || (await isAllowed()))) return null
  return new Promise((resolve) => {
    // Some browsers never answer while their question is open.
    setTimeout(() => resolve(null), 15_000)
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude: lat, longitude: lon } }) =>
        resolve(Number.isFinite(lat) && Number.isFinite(lon) ? { lat, lon } : null),
      () => resolve(null),
      { timeout: 5000, maximumAge: 300_000 },
    )
  })
}

/** With `ask`, the pilot may be asked for his consent; but not when he has gone elsewhere. */
export async function findPosition(ask: boolean, isOver: () => boolean): Promise<Position | null> {
  for (const source of [readBoardPosition, readDevicePosition, lookupIpLocation]) {
    const position = await source(ask)
    if (position || isOver()) return position
  }
  return null
}

/** Latitude and longitude as one types them. */
export function parseLatLon(text: string): Position | null {
  const [, lat, lon] =
    /^([+-]?\d+(?:\.\d+)?)[,\s]+([+-]?\d+(?:\.\d+)?)$/.exec(text.trim())?.map(Number) ?? []
  if (lat === undefined || lon === undefined) return null
  return Math.abs(lat) <= 90 && Math.abs(lon) <= 180 ? { lat, lon } : null
}
