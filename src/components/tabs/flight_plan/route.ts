import type { Place } from '@/shell/map/tiles'
import { degToRad, radToDeg } from '@/shell/utilities'
import type { Waypoint } from './waypoint'

/** Ways over the Earth, taken as a sphere. */

const earthRadius = 6_371_000
const metresPerMile = 1852

/** In metres. */
export function distanceBetween(from: Place, to: Place): number {
  const [a, b] = [degToRad(from.latitude), degToRad(to.latitude)]
  const turn = degToRad(to.longitude - from.longitude)
  const half = Math.sin((b - a) / 2) ** 2 + Math.cos(a) * Math.cos(b) * Math.sin(turn / 2) ** 2
  // Rounding can take the way to the other side of the Earth beyond 1.
  return 2 * earthRadius * Math.asin(Math.min(1, Math.sqrt(half)))
}

/** The point after a fraction of the shortest way. */
export function pointBetween(from: Place, to: Place, fraction: number): Place {
  const distance = distanceBetween(from, to)
  if (distance < 0.001) return { latitude: from.latitude, longitude: from.longitude }
  const angle = distance / earthRadius
  const [near, far] = [Math.sin((1 - fraction) * angle), Math.sin(fraction * angle)]
  const [x, y, z] = [from, to]
    .map(({ latitude, longitude }) => [degToRad(latitude), degToRad(longitude)] as const)
    .map(([lat, lon]) => [
      Math.cos(lat) * Math.cos(lon),
      Math.cos(lat) * Math.sin(lon),
      Math.sin(lat),
    ])
    .reduce((a, b) => a.map((part, i) => part * near + (b[i] ?? 0) * far)) as [
    number,
    number,
    number,
  ]
  return {
    latitude: radToDeg(Math.atan2(z, Math.hypot(x, y))),
    longitude: radToDeg(Math.atan2(y, x)),
  }
}

/** Two waypoints in a row, and the way flown before. */
export interface Leg {
  from: Waypoint
  to: Waypoint
  length: number
  start: number
}

export function legsOf(waypoints: readonly Waypoint[]): Leg[] {
  let start = 0
  return waypoints.slice(1).map((to, i) => {
    const from = waypoints[i] ?? to
    const leg = { from, to, length: distanceBetween(from, to), start }
    start += leg.length
    return leg
  })
}

/** Hours and minutes. A waypoint's speed holds for the leg that starts there. */
export function flightTime(legs: readonly Leg[]): string {
  const hours = legs.reduce(
    (sum, { from, length }) => sum + length / metresPerMile / (from.speed > 0 ? from.speed : 1),
    0,
  )
  const minutes = Math.round(hours * 60)
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
}
