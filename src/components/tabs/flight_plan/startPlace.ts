import type { Place } from '@/shell/map/tiles'
import { locateDevice } from '../shared/devicePosition'
import { hasDeclinedIpGeolocation, lookupIpLocation } from '../shared/ipLocation'

/** Where a map starts when nobody tells where the pilot is. */
const fallback: Place = { latitude: -33.8523, longitude: 151.2108 }

/** Only the device itself may tell exactly where the pilot is. */
export type StartPlace = Place & { isExact?: boolean }

/** Where the plan is, if there is one, comes before a guess that the pilot would be asked to allow. */
export async function findStartPlace(findPlan: () => Place | undefined): Promise<StartPlace> {
  try {
    return await locateDevice()
  } catch (error) {
    console.warn(error)
  }
  const planned = findPlan()
  if (planned) return planned
  const place = await lookupIpLocation(!hasDeclinedIpGeolocation())
  return place ? { latitude: place.lat, longitude: place.lon } : fallback
}
