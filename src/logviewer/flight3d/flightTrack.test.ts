/*
 * Feeds made-up fixes, barometer heights and throttle spans through `buildFlightTrack`, then asks
 * the track for positions, gaps and heights; the last test does the same with attitudes. Tests
 * think in seconds and metres, while the track counts microseconds. Its positions count from the
 * first fix, so each flight begins at north 0 for `n` to equal the metres given.
 */
import { expect, it } from 'vitest'
import { coordinates } from '../../../test/logs/craft'
import { buildAttitudeTrack } from './attitudeTrack'
import { buildFlightTrack } from './flightTrack'
import type { FlightReadings, GpsFix } from './readings'

const seconds = (count: number) => count * 1e6

/** A fix so many metres north of home. */
function fix(at: number, north: number, altM = 0, heldUntil = at): GpsFix {
  const [lat = 0, lon = 0] = coordinates({ north, east: 0 }).map((degrees) => degrees / 1e7)
  return { tUs: seconds(at), lat, lon, altM, heldUntilUs: seconds(heldUntil) }
}

/** Five fixes per second; `north` and `altitude` are in metres, by seconds. */
const fixes = (end: number, north: (at: number) => number, altitude = (at: number) => 0 * at) =>
  Array.from({ length: end * 5 + 1 }, (_, i) => fix(i / 5, north(i / 5), altitude(i / 5)))

/**
 * Readings that a test leaves out are empty, and the throttle is undefined.
 */
const build = (readings: Partial<FlightReadings>) => {
  const none = { times: [], values: [] }
  return buildFlightTrack({ fixes: [], baro: none, attitude: none, ...readings })
}

it('passes each fix at its time, 25 times per second, and is lost in gaps', () => {
  // Sampling starts anew at each fix: 100 ms in steps of 40 gives 0, 40 and 80, then 100 itself.
  // The 3 s without a fix exceed the 2 s limit, so sample 6, at 200 ms, is marked as a gap.
  const track = build({ fixes: [fix(0, 0), fix(0.1, 1), fix(0.2, 2), fix(3.2, 9), fix(3.3, 10)] })
  expect(track?.times.map((tUs) => tUs / 1000)).toEqual([
    0, 40, 80, 100, 140, 180, 200, 3200, 3240, 3280, 3300,
  ])
  expect([...(track?.gapAfter ?? [])]).toEqual([0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0])
  const northAt = (at: number) => track?.positionAt(seconds(at))?.n
  expect(northAt(0.1)).toBeCloseTo(1)
  expect(northAt(0.06)).toBeCloseTo(0.6)
  expect(northAt(0.5)).toBeUndefined()
  // Before the first fix and after the last, the craft is taken to stand there.
  expect(northAt(-5)).toBeCloseTo(0)
  expect(northAt(9)).toBeCloseTo(10)
})

it('stays where the receiver gave the same position again, until the craft moved on', () => {
  // The median interval gives a step of 0.2 s, so the third fix is repeated until 10.2 s. Without
  // these copies, the 10 s up to the next fix would be a gap.
  const held = [fix(0, 0), fix(0.2, 1), fix(0.4, 2, 0, 10.3), fix(10.4, 7), fix(10.6, 8)]
  const track = build({ fixes: held })
  expect(track?.positionAt(seconds(10))?.n).toBeCloseTo(2, 1)
  expect(track?.gapAfter).not.toContain(1)
})

it.each([
  ['a jump that no craft can fly', [fix(0, 0), fix(0.2, 1), fix(1.2, 1001), fix(1.4, 3)], 3],
  ['a clock that went back', [fix(0, 0), fix(1, 5), fix(0.5, 90), fix(1.2, 6)], 6],
])('leaves out %s', (_, fixes, farthest) => {
  // Speed is measured from the last accepted fix: 1000 m in 1 s is dropped, yet the fix after it
  // still fits the one at 1 m.
  expect(build({ fixes })?.bounds.maxN).toBeCloseTo(farthest)
})

it.each([[[]], [[fix(0, 0)]], [[fix(0, 0), fix(0.2, 500)]]])(
  'is none without two fixes that fit together',
  (fixes) => expect(build({ fixes })).toBeUndefined(),
)

/** Stands for five seconds, flies for ten, and stands for five more. */
const throttle = { firstUs: 0, lastUs: seconds(20), takeOffUs: seconds(5), lastUpUs: seconds(15) }
/**
 * The share of the flight that is done: 0 until 5 s, 0.5 at 10 s, 1 from 15 s.
 */
const flown = (at: number) => Math.min(Math.max((at - 5) / 10, 0), 1)

it.each([
  ['both', 'comes back', 0, throttle],
  ['start', 'lands elsewhere', 40, throttle],
  ['none', 'flies already when the log begins', 0, { ...throttle, takeOffUs: 0 }],
  ['none', 'has no throttle in its log', 0, undefined],
] as const)('pins %s to the ground when the craft %s', (pinned, _, end, throttle) => {
  const times = Array.from({ length: 401 }, (_, i) => seconds(i / 20))
  // Twelve metres up and down, while the weather lifts all by one.
  const height = (at: number) => 100 + at / 20 + 12 * Math.sin(Math.PI * flown(at))
  const track = build({
    fixes: fixes(20, (at) => end * flown(at)),
    baro: { times, values: times.map((tUs) => height(tUs / 1e6)) },
    throttle,
  })
  // With nothing pinned, the ground is the height of the first sample, which need not be 0.
  const heightAt = (at: number) =>
    (track?.positionAt(seconds(at))?.u ?? NaN) - (track?.groundU ?? NaN)
  expect(track?.pinned).toBe(pinned)
  // By 18 s the weather has added 0.9 m, which stays unless the landing is pinned too.
  const drift = pinned === 'both' ? 0 : 0.8
  expect(Math.abs(heightAt(2))).toBeLessThan(0.2)
  expect(Math.abs(heightAt(10) - 12)).toBeLessThan(1)
  expect(Math.abs(heightAt(18) - drift)).toBeLessThan(0.2)
})

it('takes the height from the GPS where the barometer is stuck', () => {
  const climbing = fixes(
    10,
    (at) => at,
    (at) => 5 * at,
  )
  // Equal values have no spread, so the GPS heights are used, smoothed forwards and backwards so
  // that the lags cancel.
  const baro = { times: [0, 1, 2].map(seconds), values: [7, 7, 7] }
  const track = build({ fixes: climbing, baro })
  expect(track?.positionAt(seconds(5))?.u).toBeCloseTo(25, 0)
})

it('does not take the wash of starting propellers for a jump into the air', () => {
  const times = Array.from({ length: 401 }, (_, i) => seconds(i / 20))
  // The wash lasts 0.4 s, a minority in the 1 s median around a quiet take-off, but would fill the
  // usual 0.16 s.
  const hasWash = (tUs: number) => tUs >= seconds(5) && tUs < seconds(5.4)
  const track = build({
    fixes: fixes(20, (at) => 30 * flown(at)),
    baro: { times, values: times.map((tUs) => (hasWash(tUs) ? -8 : flown(tUs / 1e6))) },
    throttle,
  })
  expect(track?.bounds.minU).toBeGreaterThan(-0.5)
})

it('holds an attitude and turns to the next in its last 20 ms', () => {
  const quarter = 32767 * Math.SQRT1_2
  // A turn to the left, seen from above, about the axis that points up.
  const attitude = buildAttitudeTrack({ times: [0, 100_000], values: [0, 0, 0, 0, 0, quarter] })
  const degreesAt = (tUs: number) => {
    // The fallback has x = 1, so a missing attitude fails the next check.
    const { x, y, z, w } = attitude?.at(tUs) ?? { x: 1, y: 0, z: 0, w: 0 }
    // `toEqual` tells -0 from 0, and negating a part can give -0.
    expect([x, z].map(Math.abs)).toEqual([0, 0])
    return (2 * Math.atan2(y, w) * 180) / Math.PI
  }
  // The turn starts at 80 ms, so 90 ms is halfway, at 45 degrees. After the last reading there is
  // nothing to turn to, and it holds.
  const turned = [-1, 0, 80_000, 90_000, 100_000, 999_999].map(degreesAt)
  for (const [i, degrees] of [0, 0, 0, 45, 90, 90].entries()) expect(turned[i]).toBeCloseTo(degrees)
  expect(buildAttitudeTrack({ times: [], values: [] })).toBeUndefined()
})
