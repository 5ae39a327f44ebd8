/*
 * Checks the ground lookup along a route together with the distances and times it builds on. A
 * fake elevation service answers from a function of the distance north, so each expected height
 * can be worked out by hand. It also records how many places each request asks for, which shows
 * what came from memory.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createGroundLookup } from './ground'
import { distanceBetween, flightTime, legsOf, pointBetween } from './route'
import { createWaypoint } from './waypoint'

vi.mock('@/shell/addresses', () => ({ addresses: { ground: 'https://ground' } }))
vi.mock('@/shell/settings', () => ({ isOnlineAndUnmetered: () => true }))
vi.mock('@/shell/pause', () => ({ pause: () => Promise.resolve() }))

/** So many degrees are a metre to the north. */
const metre = 180 / Math.PI / 6_371_000
const at = (metres: number, more = {}) => createWaypoint({ latitude: metres * metre, ...more })

/** In metres, by how far north a place lies. */
let elevationAt: (north: number) => number
const asked: number[] = []
/**
 * Cuts each answer to this many results, as a service with gaps would.
 */
let known = Infinity
beforeEach(() => {
  elevationAt = (north) => north / 10
  asked.length = 0
  known = Infinity
  vi.stubGlobal('fetch', (_: string, { body }: { body: string }) => {
    const { locations } = JSON.parse(body) as { locations: { latitude: number }[] }
    asked.push(locations.length)
    const results = locations.map(({ latitude }) => ({ elevation: elevationAt(latitude / metre) }))
    return Promise.resolve(Response.json({ results: results.slice(0, known) }))
  })
})
const createLookup = () => createGroundLookup(new AbortController().signal)

it('samples a leg every 50 metres, up to a limit', async () => {
  const lookUp = createLookup()
  const samples = await lookUp(legsOf([at(0), at(40), at(1040), at(4040)]))
  // A leg gets one sample per full 50 metres, at most 50, and two more: 40 m give 0 + 2, 1000 m
  // give 20 + 2, and 3000 m would give 60 but stop at 50 + 2.
  expect(samples).toHaveLength(2 + 22 + 52)
  expect(samples.at(-1)?.distance).toBeCloseTo(4040)
  expect(samples.at(-1)?.elevation).toBe(Math.round(404 * 3.28084))
})

it('knows where a route runs into the ground', async () => {
  const lookUp = createLookup()
  // The ground rises evenly, from 0 to 3281 ft.
  const lowest = async (first: number, last: number, type = 'flyover') => {
    const plan = [at(0, { altitude: first }), at(10_000, { altitude: last, type })]
    const samples = await lookUp(legsOf(plan))
    return Math.min(...samples.map(({ limit, elevation }) => limit - elevation))
  }
  // The end is the tightest spot: 3300 - 3281 leaves 19 ft.
  expect(await lowest(400, 3300)).toBe(19)
  expect(await lowest(400, 400)).toBe(400 - 3281)
  // Plain subtraction would give 3270 - 3281 = -11 ft. A landing is judged more mildly near its
  // end, so it stays above zero.
  expect(await lowest(400, 3270, 'land'), 'a landing').toBe(33)
})

it.each([
  // The straight way home is 6 m above the ground there, and 9 m of it do no harm.
  { rise: 14, north: 100, isHit: false },
  { rise: 17, north: 100, isHit: true },
  // Near the turn, it is 57 m above the ground.
  { rise: 56, north: 950, isHit: false },
  { rise: 59, north: 950, isHit: true },
])('flies out and home over a rise of $rise m, $north m away', async ({ rise, north, isHit }) => {
  elevationAt = (place) => (Math.abs(place - north) < 25 ? 100 + rise : 100)
  // Take-off and landing are on the ground at 100 m despite their altitude of 0. The turn at 160 m
  // is 60 m above it, so the way home is at 60 × 0.1 = 6 m and 60 × 0.95 = 57 m over the two
  // places.
  const home = { altitude: 0 }
  const plan = [
    at(0, { ...home, type: 'takeoff' }),
    at(1000, { altitude: 160 * 3.28084 }),
    at(0, { ...home, type: 'land' }),
  ]
  const samples = await createLookup()(legsOf(plan))
  expect(samples.some(({ elevation, limit }) => elevation > limit)).toBe(isHit)
})

it('asks only for the legs that are new or have moved', async () => {
  const lookUp = createLookup()
  const plan = Array.from({ length: 301 }, (_, i) => at(i * 40))
  const before = await lookUp(legsOf(plan))
  // 300 legs of 40 m have two samples each: 600 places in requests of 100.
  expect(asked).toEqual(Array(6).fill(100))

  const move = (metres: number) =>
    plan.map((waypoint, i) =>
      i === 150 ? { ...waypoint, latitude: waypoint.latitude + metres * metre } : waypoint,
    )
  asked.length = 0
  // Five centimetres do not count as a move. Five metres change the two legs that meet at the
  // waypoint, hence 2 × 2 places.
  expect(await lookUp(legsOf(move(0.05)))).toHaveLength(before.length)
  expect(asked).toEqual([])
  await lookUp(legsOf(move(5)))
  expect(asked).toEqual([4])
})

it('takes unknown ground neither for flat nor for known', async () => {
  const lookUp = createLookup()
  const route = legsOf([at(0), at(3000), at(6000)])
  known = 60
  await expect(lookUp(route)).rejects.toThrow('does not know')
  // The failed lookup must not be remembered, or this one would fail as well.
  known = Infinity
  expect(await lookUp(route)).toHaveLength(2 * 52)
  // Elevation models fill their gaps so.
  await expect(lookUp(legsOf([at(0), at(-327_680)]))).rejects.toThrow('does not know')
})

it('measures ways over the Earth', () => {
  // Over the pole.
  const here = { latitude: 60, longitude: 0 }
  const there = { latitude: 60, longitude: 180 }
  // 30 degrees up to the pole and 30 down make 60, a third of π. A quarter of the way is 15
  // degrees, so latitude 75.
  expect(distanceBetween(here, there)).toBeCloseTo((6_371_000 * Math.PI) / 3)
  expect(pointBetween(here, there, 0.5).latitude).toBeCloseTo(90)
  expect(pointBetween(here, there, 0.25).latitude).toBeCloseTo(75)
})

it.each([
  [[], '0:00'],
  [[10, 10, 10], '0:12'],
  [[0, 10], '1:00'],
  // 59.6 minutes are an hour.
  [[60 / 59.6, 10], '1:00'],
])('flies miles at %j knots in %s', (speeds, time) => {
  // Waypoints lie one nautical mile apart: two legs at 10 knots take 12 minutes. A speed of 0 is
  // timed like 1 knot, not as endless.
  const plan = speeds.map((speed, i) => at(i * 1852, { speed }))
  expect(flightTime(legsOf(plan))).toBe(time)
})
