import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { t } from '@/shell/i18n'
import { locateDevice } from '../../shared/devicePosition'
import { lookupIpLocation } from '../../shared/ipLocation'

/** Where the craft is, in degrees. */
export interface Position {
  lat: number
  lon: number
}

/** Units of the board's positions in a degree. */
export const GPS_COORDINATE_SCALE = 10_000_000

export function boardFix(): Position | null {
  const { fix, latitude, longitude } = useFlightControllerStore().gpsData
  // Some receivers report a fix before they know the place.
  if (!fix || (latitude === 0 && longitude === 0)) return null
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
  if (!ask && !(await isAllowed())) return null
  try {
    // Roughly is enough for the field, and so is a while ago.
    const { latitude, longitude } = await locateDevice({ timeout: 5000, maximumAge: 300_000 })
    return { lat: latitude, lon: longitude }
  } catch {
    return null // The next source may know.
  }
}

/** Those who may know, the surest first. */
const sources = [
  ['gps', readBoardPosition],
  ['device', readDevicePosition],
  ['network', lookupIpLocation],
] as const
export type PositionSource = (typeof sources)[number][0] | 'pilot'

/** A network can be a country away, and a typed minus is easily forgotten. */
export const isReliable = (source: PositionSource) => source === 'gps' || source === 'device'

/** With `ask`, the pilot may be asked for his consent; but not when he has gone elsewhere. */
export async function findPosition(
  ask: boolean,
  isOver: () => boolean,
): Promise<[Position, PositionSource] | null> {
  for (const [source, read] of sources) {
    const position = await read(ask)
    if (position) return [position, source]
    if (isOver()) return null
  }
  return null
}

/** As on a map, so that a missing minus is seen. */
export function describePosition({ lat, lon }: Position): string {
  const north = lat < 0 ? t('ledStripDirS') : t('ledStripDirN')
  const east = lon < 0 ? t('ledStripDirW') : t('ledStripDirE')
  return `${Math.abs(lat).toFixed(2)}° ${north}, ${Math.abs(lon).toFixed(2)}° ${east}`
}

/** Latitude and longitude as one types them. */
export function parseLatLon(text: string): Position | null {
  const [, lat, lon] =
    /^([+-]?\d+(?:\.\d+)?)[,\s]+([+-]?\d+(?:\.\d+)?)$/.exec(text.trim())?.map(Number) ?? []
  if (lat === undefined || lon === undefined) return null
  return Math.abs(lat) <= 90 && Math.abs(lon) <= 180 ? { lat, lon } : null
}
