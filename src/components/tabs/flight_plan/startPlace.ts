import type { Place } from '@/shell/map/tiles'
import { locateDevice } from '../shared/devicePosition'
import { lookupIpLocation } from '../shared/ipLocation'

/** Where a map starts when nobody tells where the pilot is. */
const fallback: Place = { latitude: -33.8523, longitude: 151.2108 }

/** Only the device itself may tell exactly where the pilot is. */
export type StartPlace = Place & { isExact?: boolean }

export async function findStartPlace(): Promise<StartPlace> {
  try {
    return await locateDevice()
  } catch (error) {
    console.warn(error)
  }
  const place = await lookupIpLocation(true)
  return place ? { latitude: place.lat, longitude: place.lon } : fallback
}
