// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { FlightLog } from '@/logviewer/model/flightLog'
import {
  circle,
  flightState,
  gpsFix,
  gpsHome,
  homeDegrees,
  motionFields,
} from '../../../test/logs/craft'
import { joined, startTime, writeLog } from '../../../test/logs/generator'
import { altitudeColors, colourByAltitude, cutTrack, findHome, findTrack } from './flightTrack'
import { MapGrapher } from './mapGrapher'

const map = { showTrack: vi.fn(), placeCraft: vi.fn(), updateSize: vi.fn(), destroy: vi.fn() }
// The factory gives a function that reads `map` only when called. The mock is hoisted above the
// declaration of `map`, so reading it at once would fail.
vi.mock('./trackMap', () => ({ createTrackMap: () => map }))

const flight = { seconds: 30, looptime: 1000, fields: motionFields, slow: flightState }
const withGps = writeLog({ ...flight, gps: gpsFix, home: gpsHome })
const without = writeLog({ ...flight, seconds: 1 })

function openLog(bytes: Uint8Array) {
  const log = new FlightLog(bytes)
  log.openLog(0)
  return log
}

// `MapGrapher` gets a new container and store for each test, so that no class or setting carries
// over from the one before.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  document.body.innerHTML = '<div id="mapContainer"></div>'
})

/** Metres from home, well enough for a few of them. */
const fromHome = ({ latitude, longitude }: { latitude: number; longitude: number }) =>
  Math.hypot(
    (latitude - homeDegrees.latitude) * 110_940,
    (longitude - homeDegrees.longitude) * 92_500,
  )

it('finds the whole way of a flight from the first fix on, and its home', () => {
  const log = openLog(withGps.bytes)
  const track = findTrack(log)
  // A fix comes each tenth of a second; a few fall between two chunks.
  expect(track.length).toBeGreaterThan(200)
  // The craft circles its home, so each point must lie one radius away, give or take a metre. A
  // point from before the first fix would be far off.
  for (const point of track) expect(Math.abs(fromHome(point) - circle.radius)).toBeLessThan(1)
  expect(track[0]?.altitude).toBe(circle.altitude)
  expect(fromHome(findHome(log) ?? { latitude: 0, longitude: 0 })).toBeLessThan(0.1)
  // A log without GPS gives an empty track and no home, and does not throw.
  const bare = openLog(without.bytes)
  expect([findTrack(bare), findHome(bare)]).toEqual([[], undefined])
})

it('draws no line over a pause of the recorder', () => {
  const pauses = [{ at: 5, seconds: 10 }]
  // Ten seconds is well over `shortPause`, so the first point after the gap is marked and starts a
  // part of its own.
  const log = openLog(writeLog({ ...flight, gps: gpsFix, home: gpsHome, pauses }).bytes)
  // With one colour throughout, only the pause can cut the track.
  const parts = cutTrack(findTrack(log), () => 'blue')
  expect(parts).toHaveLength(2)
  for (const { points } of parts)
    points.slice(1).forEach((point, i) => {
      // At nine metres a second.
      const [from, to] = [points[i] ?? point, point].map(({ latitude }) => latitude * 110_940)
      // Fixes a tenth of a second apart lie about 0.9 metres from each other, which leaves room
      // for a few lost ones. A line across the pause could stand for some 90 metres of flight.
      expect(Math.abs((to ?? 0) - (from ?? 0))).toBeLessThan(5)
    })
})

it('colours a track by seven bands of altitude, in one part each', () => {
  // The span of 70 makes seven bands of 10, each including its upper end: 10 is still in band 0,
  // 10.5 is in band 1, and both 69 and 70 are in band 6.
  const altitudes = [0, 5, 10, 10.5, 10.5, 69, 70, 0]
  // The latitude carries the index, so the result shows which points each part holds. A part
  // repeats the last point of the one before, to leave no gap in the line.
  const track = altitudes.map((altitude, i) => ({ altitude, latitude: i, longitude: 0 }))
  const parts = colourByAltitude(track).map(({ color, points }) => [
    altitudeColors.findIndex((other) => other.color === color),
    points.map(({ latitude }) => latitude),
  ])
  expect(parts).toEqual([
    [0, [0, 1, 2]],
    [1, [2, 3, 4]],
    [6, [4, 5, 6]],
    [0, [6, 7]],
  ])
  // On a level track the step is 0 and the division gives NaN, which falls back to band 0.
  const level = track.map((point) => ({ ...point, altitude: 3 }))
  expect(colourByAltitude(level)).toHaveLength(1)
})

it('shows the track of the open log alone, with the craft on it', async () => {
  // Two logs in one file: the first has GPS data, the second has none.
  const log = openLog(joined([withGps.bytes, without.bytes]))
  const grapher = new MapGrapher()
  grapher.setFlightLog(log)
  grapher.setCurrentTime(startTime + 10e6)
  expect(map.showTrack).not.toHaveBeenCalled()
  grapher.initialize()
  await vi.waitFor(() => expect(map.showTrack).toHaveBeenCalledTimes(1))
  const [points, home] = map.showTrack.mock.lastCall ?? []
  expect([points.length > 200, fromHome(home) < 0.1]).toEqual([true, true])
  const [craft, course] = map.placeCraft.mock.lastCall ?? []
  expect(Math.abs(fromHome(craft) - circle.radius)).toBeLessThan(1)
  // With -1 digits the course may be off by just under 5 degrees.
  expect(course).toBeCloseTo(180, -1)
  // A new time within the same log must not draw the track again.
  grapher.setCurrentTime(startTime + 11e6)
  expect(map.showTrack).toHaveBeenCalledTimes(1)

  log.openLog(1)
  grapher.setFlightLog(log)
  expect(map.showTrack).toHaveBeenLastCalledWith([], undefined, false)
  expect(map.placeCraft).toHaveBeenLastCalledWith(undefined, 0)
  const { classList } = document.body.children[0] ?? document.body
  expect(classList.contains('no-gps-data')).toBe(true)
  grapher.setFlightLog(openLog(withGps.bytes))
  expect(classList.contains('no-gps-data')).toBe(false)
})

it('finds the home of a craft that was armed before it knew one', () => {
  // Raw values are in ten-millionths of a degree. Each range reaches to 0, where the home stood
  // before it was known, so the end farther from 0 is taken: 400,000,000 gives 40 and
  // -1,000,000,000 gives -100.
  const field = [
    { min: 0, max: 400_000_000 },
    { min: -1_000_000_000, max: 0 },
  ]
  const log = { getStats: () => ({ frame: { H: { field } } }) } as unknown as FlightLog
  expect(findHome(log)).toMatchObject({ latitude: 40, longitude: -100 })
})
