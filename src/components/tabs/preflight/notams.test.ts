/*
 * Covers the pure steps between a provider's raw fields and a sorted list: reading times,
 * classifying codes, writing limits, mapping a whole notice and ordering the results. Nothing here
 * asks a service, and the current time is passed in, so results depend on neither network nor
 * clock.
 */
import { expect, it } from 'vitest'
import {
  classifyNotamType,
  formatAirspaceLimit,
  mapFaaNotam,
  notamTimeStatus,
  parseNotamDate,
  sortNotams,
} from './notams'
import type { NotamItem } from './notams'

it.each([
  ['2403151230', '2024-03-15T12:30:00.000Z'],
  // Fields beyond their range carry over.
  ['2412312460', '2025-01-01T01:00:00.000Z'],
  ['2026-06-21T09:00:00+02:00', '2026-06-21T07:00:00.000Z'],
  // Notices are in UTC, wherever they are read.
  ['2026-06-21T09:00:00', '2026-06-21T09:00:00.000Z'],
  ['2026-06-21 09:00', '2026-06-21T09:00:00.000Z'],
  ['2026-06-21', '2026-06-21T00:00:00.000Z'],
  ['PERM 2024', null],
  ['', null],
  ['soon', null],
])('reads the time "%s"', (text, expected) => {
  const time = parseNotamDate(text)
  // A null time skips the conversion and is compared as it is.
  expect(time && new Date(time).toISOString()).toBe(expected)
})

// Codes are found anywhere in the text and in either case; what matches none falls back to NOTAM.
it.each([
  ['xQRTCAx', 'TFR'],
  ['qrsas', 'SUA'],
  ['QSNTW', 'SNOWTAM'],
  ['an ashtam', 'ASHTAM'],
  ['QOBCE', 'NOTAM'],
])('knows "%s" as %s', (code, type) => expect(classifyNotamType(code)).toBe(type))

// Zero is the surface only when measured from the ground: above the sea it stays "0ft MSL". Flight
// levels drop their datum.
it.each([
  [{ value: 0, unit: 1, referenceDatum: 2 }, 'SFC'],
  [{ value: 0, unit: 1, referenceDatum: 1 }, '0ft MSL'],
  [{ value: 95, unit: 6, referenceDatum: 3 }, 'FL95'],
  [{ value: 2500, unit: 1, referenceDatum: 1 }, '2500ft MSL'],
  [{ value: 500, unit: 1, referenceDatum: 0 }, '500ft AGL'],
  [{ value: 300, unit: 0, referenceDatum: 1 }, '300m MSL'],
  [{ unit: 1 }, null],
  [undefined, null],
])('writes the limit %o', (limit, text) => expect(formatAirspaceLimit(limit)).toBe(text))

it('reads a notice from whichever fields hold it', () => {
  const icao = { type: 'ICAO', simpleText: ' RWY CLSD ' }
  const local = { type: 'LOCAL_FORMAT', simpleText: 'Runway closed' }
  // The numeric 0 must come out as '0', not as a missing limit, and "perm" gives no end time but
  // sets isPermanent.
  const notam = {
    number: 'A1/26',
    affectedFIR: 'LSAS',
    effectiveStart: '2601010000',
    effectiveEnd: 'perm',
    minimumFL: 0,
    text: 'E) closed',
  }
  const read = (notamTranslation: unknown) =>
    mapFaaNotam({ coreNOTAMData: { notam, notamTranslation } })
  // ICAO wins although it is listed second.
  expect(read([local, icao])).toEqual({
    id: 'A1/26',
    type: 'NOTAM',
    location: 'LSAS',
    startTime: Date.UTC(2026, 0, 1),
    endTime: null,
    isPermanent: true,
    lowerAlt: '0',
    upperAlt: null,
    body: 'RWY CLSD',
    source: 'faa',
  })
  expect(read([local]).body).toBe('Runway closed')
  expect(read(null).body).toBe('E) closed')
  expect(mapFaaNotam({}).id).toBe('Unknown')
})

it('puts first what holds now, then what will', () => {
  // The cast leaves out fields that neither sorting nor the status reads.
  const item = (id: string, startTime: number | null, endTime: number | null) =>
    ({ id, startTime, endTime, isPermanent: false }) as NotamItem
  // An end equal to now still counts as active, so "since 50" is not over; a missing start sorts
  // before every known one.
  const now = 100
  const items = [
    item('over', 10, 99),
    item('later', 300, 400),
    item('soon', 101, null),
    item('since 50', 50, 100),
    item('always', null, null),
  ]
  expect(sortNotams(items, now).map(({ id }) => id)).toEqual(
    ['always', 'since 50', 'soon', 'later', 'over'], // prettier-ignore
  )
  // Without isPermanent, an end of 99 would be expired at 100.
  expect(notamTimeStatus({ ...item('for good', 10, 99), isPermanent: true }, now)).toBe('active')
})
