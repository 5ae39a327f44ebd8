/*
 * Runs generated logs of a round trip through the readers and the track builder, then compares the
 * result with the course the generator flew. Variants of the same plan spoil one field each, to
 * show that no track comes of it.
 */
import { expect, it } from 'vitest'
import { flightState } from '../../../test/logs/craft'
import type { LogPlan, SideFrames } from '../../../test/logs/generator'
import { highest, place, roundTrip, tripFields, tripGps } from '../../../test/logs/roundTrip'
import { opened } from '../../../test/logs/served'
import { buildFlightTrack } from './flightTrack'
import { startReadings } from './readings'

/**
 * Feeds the chunks straight to the readers, without the pauses and the cache of `readFlight`.
 */
function readTrack(plan: Partial<LogPlan>) {
  const log = opened(roundTrip(plan).bytes)
  const { readings, add } = startReadings(log)
  for (const { frames } of log.walkChunks()) add(frames)
  return { track: buildFlightTrack(readings), start: log.getMinTime() }
}

it.each([
  ['plain', {}],
  ['high-resolution', { fields: tripFields(10), headers: { blackbox_high_resolution: 1 } }],
])('finds a flight from the ground and back in a %s log', (_, plan) => {
  const { track, start } = readTrack(plan)
  // This needs a rest at both ends, and a landing within 15 metres of the start.
  expect(track?.pinned).toBe('both')
  const positionAt = (seconds: number) => track?.positionAt(start + seconds * 1e6)
  // A missing position becomes NaN, which fails each comparison, so the test cannot pass without a
  // track.
  expect(Math.abs(positionAt(2)?.u ?? NaN)).toBeLessThan(0.3)
  expect(Math.abs(positionAt(27)?.u ?? NaN)).toBeLessThan(0.3)
  expect(Math.abs((track?.bounds.maxU ?? NaN) - highest)).toBeLessThan(1)
  const { n = NaN, e = NaN } = positionAt(9) ?? {}
  const { north, east } = place(9)
  // The receiver tells ten times per second, at ten metres per second.
  expect(Math.hypot(n - north, e - east)).toBeLessThan(1.5)
})

/**
 * Copies the frames with one field held at a constant, leaving the shared plan as it is.
 */
const withValue = (frames: SideFrames, name: string, value: number): SideFrames => ({
  ...frames,
  fields: frames.fields.map((field) =>
    field.name === name ? { ...field, value: () => value } : field,
  ),
})

// Four satellites are one fewer than the readers accept.
it.each([
  ['satellites', { gps: withValue(tripGps, 'GPS_numSat', 4) }],
  ['a fix', { slow: withValue(flightState, 'stateFlags', 1) }],
])('trusts no position without %s', (_, plan) => {
  // Until the first slow frame nobody can know.
  const gps = 'gps' in plan ? plan.gps : { ...tripGps, from: 1 }
  expect(readTrack({ ...plan, gps }).track).toBeUndefined()
})
