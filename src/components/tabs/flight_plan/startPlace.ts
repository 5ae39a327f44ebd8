import type { Place } from '@/shell/map/tiles'
import { lookupIpLocation } from '../shared/ipLocation'

/** Where a map starts when nobody tells where the pilot is. */
const fallback: Place = { latitude: -33.8523, longitude: 151.2108 }

/** The device's own position. While the browser asks the pilot, its own time-out does not run. */
function locateDevice(): Promise<Place> {
  const located = new Promise<Place>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, {
      enableHighAccuracy: true,
      timeout: 5000,
      maximumAge: 0,
    })
  })
  const given = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error('The pilot has not answered')), 15_000)
  })
  return Promise.race([located, given])
}

export async function findStartPlace(): Promise<Place> {
  try {
    const { latitude, longitude } = await locateDevice()
    return { latitude, longitude }
  } catch (error) {
    // The browser's own errors have no stack, and their text says it all.
    console.warn('Browser geolocation failed:', (error as Partial<Error>).message)
  }
  const place = await lookupIpLocation(true)
  return place ? { latitude: place.lat, longitude: place.lon } : fallback
}
