import { addresses } from '@/shell/addresses'
import type { Place } from '@/shell/map/tiles'
import { pause } from '@/shell/pause'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { endsWithin, FEET_PER_METRE } from '@/shell/utilities'
import { pointBetween } from './route'
import type { Leg } from './route'
import type { Waypoint } from './waypoint'

/** How high the ground lies below a route. */

interface Ground {
  /** In metres along the route, or a leg of it. */
  distance: number
  /** In feet. */
  elevation: number
}
export interface GroundSample extends Ground {
  /** How high the ground may be there, in whole feet. */
  limit: number
}

/** The service takes so many places at a time, and wants a rest in between. */
const batchSize = 100
const rest = 100

/** Both ends, and between them a place every 50 metres, as long as they are not too many. */
function placesOf({ from, to, length }: Leg): (Place & { distance: number })[] {
  const between = Math.min(Math.floor(length / 50), 50)
  return Array.from({ length: between + 2 }, (_, i) => {
    const fraction = i / (between + 1)
    return { ...pointBetween(from, to, fraction), distance: fraction * length }
  })
}

/** From the shore of the Dead Sea to the top of Mount Everest. What lies beyond stands for "unknown". */
const isElevation = (metres: unknown): metres is number =>
  typeof metres === 'number' && metres > -500 && metres < 9000

/** In feet, for each place. Fails when the service does not know one: it may be the highest. */
async function askElevations(places: readonly Place[], signal: AbortSignal): Promise<number[]> {
  const answer = await fetch(`${addresses.ground}/api/v1/lookup`, {
    method: 'POST',
    headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
    body: JSON.stringify({
      locations: places.map(({ latitude, longitude }) => ({ latitude, longitude })),
    }),
    signal: endsWithin(15_000, signal),
  })
  if (!answer.ok) throw new Error(`HTTP error! status: ${answer.status}`)
  const { results } = ((await answer.json()) ?? {}) as {
    results?: ({ elevation?: unknown } | null)[]
  }
  return places.map((_, i) => {
    const elevation = results?.[i]?.elevation
    if (!isElevation(elevation)) throw new Error('The service does not know all of the ground')
    return Math.round(elevation * FEET_PER_METRE)
  })
}

/** In metres. Nobody climbs or lands along one straight line, so near its foot a bump does no harm. */
const bump = 10

/**
 * How high the ground may be at a waypoint. A craft takes off from it and lands there, however exactly
 * plan and service tell where that is.
 */
const limitAt = ({ type, altitude }: Waypoint, ground = altitude) =>
  type === 'land' || type === 'takeoff'
    ? Math.max(altitude, ground) + bump * FEET_PER_METRE
    : altitude

/** Adds how high the ground may be along the straight way from one waypoint to the next. */
function addLimits({ from, to, length, start }: Leg, samples: readonly Ground[]) {
  const first = limitAt(from, samples[0]?.elevation)
  const rise = limitAt(to, samples.at(-1)?.elevation) - first
  return samples.map(({ distance, elevation }) => ({
    distance: start + distance,
    elevation,
    limit: Math.round(first + rise * (distance / (length || 1))),
  }))
}

const hasMoved = (before: Place, now: Place) =>
  Math.abs(before.latitude - now.latitude) > 0.000001 ||
  Math.abs(before.longitude - now.longitude) > 0.000001

/** Looks up the ground below routes, and asks for each leg only once. Ends with the signal. */
export function createGroundLookup(signal: AbortSignal) {
  const known = new Map<string, Pick<Leg, 'from' | 'to'> & { samples: Ground[] }>()
  const keyOf = ({ from, to }: Leg) => `${from.uid}-${to.uid}`

  function isKnown(leg: Leg) {
    const before = known.get(keyOf(leg))
    return before && !hasMoved(before.from, leg.from) && !hasMoved(before.to, leg.to)
  }

  async function ask(legs: readonly Leg[]) {
    const places = legs.map(placesOf)
    const all = places.flat()
    const elevations: number[] = []
    while (elevations.length < all.length) {
      if (elevations.length > 0) await pause(rest)
      const batch = all.slice(elevations.length, elevations.length + batchSize)
      elevations.push(...(await askElevations(batch, signal)))
    }
    let next = 0
    for (const [i, { from, to }] of legs.entries()) {
      const samples = (places[i] ?? []).map(({ distance }) => ({
        distance,
        elevation: elevations[next++] ?? 0,
      }))
      known.set(`${from.uid}-${to.uid}`, { from, to, samples })
    }
  }

  return async function lookUp(legs: readonly Leg[]): Promise<GroundSample[]> {
    const unknown = legs.filter((leg) => !isKnown(leg))
    if (unknown.length > 0 && !(addresses.ground && isOnlineAndUnmetered()))
      throw new Error('The network is switched off')
    await ask(unknown)
    return legs.flatMap((leg) => addLimits(leg, known.get(keyOf(leg))?.samples ?? []))
  }
}
