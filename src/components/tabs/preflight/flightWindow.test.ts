/*
 * Checks the light of a day at real places and dates: sun times, days of 23 to 25 hours, the order
 * of the light periods, polar days, a skipped midnight and input without a day. Most tests go
 * through windowOf, which throws if there is no window; the refusals call computeFlightWindow
 * directly.
 */
import { expect, it } from 'vitest'
import { computeFlightWindow } from './flightWindow'
import type { FlightWindow } from './flightWindow'

const hour = 3_600_000
const windowOf = (...place: Parameters<typeof computeFlightWindow>): FlightWindow => {
  const window = computeFlightWindow(...place)
  if (!window) throw new Error('There is no such day')
  return window
}
const berlin = [52.52, 13.405] as const
/**
 * Takes hour and minute in UTC out of the ISO text; seconds are cut off, not rounded.
 */
const clock = (time = 0) => new Date(time).toISOString().slice(11, 16)

// In UTC, by the PyEphem library: sunrise and sunset of the upper limb, at 34 arc minutes of refraction.
it.each([
  ['2026-06-21', 24, '02:43', '19:33'],
  ['2026-03-29', 23, '04:48', '17:35'],
  ['2026-10-25', 25, '05:49', '15:50'],
])('knows the sun of Berlin on %s, a day of %i hours', (date, hours, sunrise, sunset) => {
  const { start, end, sunEvents, ticks, periods } = windowOf(...berlin, date, 'Europe/Berlin')
  expect(end - start).toBe(hours * hour)
  expect(sunEvents.map(({ time }) => clock(time))).toEqual([sunrise, sunset])
  expect([ticks[0]?.label, ticks.at(-1)?.label]).toEqual(['00:00', '24:00'])
  // Half past two comes twice in October, and never in March.
  const names = ticks.map(({ label }) => label)
  // A day of 23 hours has no such tick, one of 24 has one and one of 25 has two.
  expect(names.filter((label) => label === '02:00')).toHaveLength(hours - 23)
  // Without a gap.
  expect([start, ...periods.map((period) => period.end)]).toEqual(
    [...periods.map((period) => period.start), end], // prettier-ignore
  )
})

it('names light by its height and by whether the sun rises', () => {
  const { periods } = windowOf(...berlin, '2026-03-10', 'Europe/Berlin')
  // Cuts the nine letters of "preflight" off the phase; an empty phase leaves a space, which trim
  // removes.
  expect(periods.map(({ kind, phase }) => `${kind} ${phase.slice(9)}`.trim())).toEqual([
    'night',
    'blue Morning',
    'golden Morning',
    'day',
    'golden Evening',
    'blue Evening',
    'night',
  ])
})

it('splits golden light at noon, where the sun gets no higher', () => {
  const { periods, sunEvents } = windowOf(65, 20, '2026-12-21', 'Europe/Stockholm')
  // At noon the sun stays below the 6 degrees where day begins, so golden light meets itself there
  // and only the phase parts it.
  const golden = periods.filter(({ kind }) => kind === 'golden')
  expect(golden.map(({ phase }) => phase)).toEqual(['preflightMorning', 'preflightEvening'])
  expect(sunEvents).toHaveLength(2)
})

it('knows days without a sunset', () => {
  const { periods, sunEvents, daylight } = windowOf(85, 0, '2026-06-21', 'UTC')
  // A single period fills the whole day, and so has no phase.
  expect(periods).toMatchObject([{ kind: 'day', phase: '' }])
  expect([sunEvents.length, daylight.length]).toEqual([0, 1])
  expect(windowOf(85, 0, '2026-12-21', 'UTC').daylight).toEqual([])
})

it('begins a day at one where midnight is skipped', () => {
  const { start, end, ticks } = windowOf(33.9, 35.5, '2026-03-29', 'Asia/Beirut')
  // The first instant with this date already reads 01:00, which leaves 23 hours.
  expect([end - start, ticks[0]?.label]).toEqual([23 * hour, '01:00'])
})

it.each([
  [91, 0, '2026-06-21', 'UTC'],
  [NaN, 0, '2026-06-21', 'UTC'],
  [0, 0, '2025-02-30', 'UTC'],
  [0, 0, 'today', 'UTC'],
  [0, 0, '2026-06-21', 'Mars/Olympus'],
  // Samoa went from the 29th to the 31st.
  [-13.8, -171.8, '2011-12-30', 'Pacific/Apia'],
])('has no light for %d, %d on %s in %s', (...place) => {
  // The day that Samoa skipped passes the checks of the input; it is refused because its start
  // equals its end.
  expect(computeFlightWindow(...place)).toBeUndefined()
})
