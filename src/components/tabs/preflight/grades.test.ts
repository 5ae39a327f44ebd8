/*
 * Pins the limits of the single grades and the way they add up to a launch status. The first table
 * feeds the graders values at and next to their limits. The second alters a fair day through sumUp
 * and looks at the overall label and the number of checks. The last tests are about age: an old
 * K-index may warn but not reassure, and hours that have passed are not offered.
 */
import { expect, it } from 'vitest'
import {
  getBatteryTempStatus,
  getDayLevel,
  getDensityAltitude,
  getDewPointRisk,
  getFogRisk,
  getGnssKpStatus,
  getGpsRescueStatus,
  getKpStatus,
  getPrecipitationStatus,
  getStormLevel,
  getUvStatus,
  getVisibilityStatus,
  getWindStatus,
} from './grades'
import { getLaunchStatus } from './launchStatus'
import type { Conditions } from './launchStatus'
import { isIndexOld } from './spaceWeather'
import { hoursAhead } from './weather'
import type { CurrentWeather, Forecast } from './weather'

// The graders run while the table is built, before the first test starts. A limit of the wind
// belongs to the worse grade, so 11 m/s is a warning and 10.99 is not; batteries at exactly 40 °C
// are still good.
it.each([
  ['the gusts decide', getWindStatus(4.9, 11), 'warning'],
  ['just below 11 m/s', getWindStatus(10.99, null), 'moderate'],
  ['14 m/s', getWindStatus(14, 3), 'danger'],
  ['no wind known', getWindStatus(null, null), 'unknown'],
  ['a calm', getWindStatus(0, null), 'good'],
  ['1000 m', getVisibilityStatus(1000), 'moderate'],
  ['999 m', getVisibilityStatus(999), 'danger'],
  ['no rain known', getPrecipitationStatus(null), 'unknown'],
  ['no rain', getPrecipitationStatus(0), 'good'],
  ['drizzle', getPrecipitationStatus(0.1), 'moderate'],
  ['rain', getPrecipitationStatus(1), 'warning'],
  ['heavy rain', getPrecipitationStatus(5), 'danger'],
  ['batteries at 10 °C', getBatteryTempStatus(10), 'good'],
  ['batteries at 40 °C', getBatteryTempStatus(40), 'good'],
  ['batteries at 40.1 °C', getBatteryTempStatus(40.1), 'warning'],
  ['batteries at 0 °C', getBatteryTempStatus(0), 'warning'],
  ['batteries in frost', getBatteryTempStatus(-0.1), 'danger'],
  ['Kp 3', getKpStatus(3), 'moderate'],
  ['Kp 3 for positions', getGnssKpStatus(3), 'good'],
  ['Kp 4 for positions', getGnssKpStatus(4), 'warning'],
  ['Kp 4 for the way home', getGpsRescueStatus(4), 'good'],
  ['Kp 5.3', getKpStatus(5.3), 'danger'],
  ['Kp 0', getKpStatus(0), 'good'],
  ['Kp unknown', getKpStatus(null), 'unknown'],
  ['still, wet air', getFogRisk(8, 7, 97, 2), 'danger'],
  ['wet air in the wind', getFogRisk(8, 7, 97, 3), 'warning'],
  ['air close to its dew point', getDewPointRisk(10, 8), 'danger'],
  ['a strong sun', getUvStatus(8), 'danger'],
])('grades %s', (_, { level }, expected) => {
  expect(level).toBe(expected)
})

it('grades storm scales and days by their worst', () => {
  // The text "none" parses to NaN, which counts as 0 and therefore as good.
  expect(['0', '2', '3', '5', 'none'].map(getStormLevel)).toEqual(
    ['good', 'moderate', 'warning', 'danger', 'good'], // prettier-ignore
  )
  // One cause is enough: gusts of 14, rain of 51 percent, wind of 8. Rain of exactly 30 percent
  // gets no mark, since the limit must be exceeded.
  expect([
    getDayLevel(3, 14, 0),
    getDayLevel(3, 4, 51),
    getDayLevel(8, null, null),
    getDayLevel(null, null, 30),
  ]).toEqual(['danger', 'warning', 'moderate', undefined])
})

it('works out how thin the air is', () => {
  // Standard air at sea level, where both corrections are zero.
  expect(getDensityAltitude(0, 1013.25, 15)).toBe(0)
  // 1500 m are 4921 feet, where the standard air has 5.16 °C. The 24.84 degrees above that add
  // 2981 feet, which makes 7902.
  expect(getDensityAltitude(1500, 1013.25, 30)).toBe(7902)
  // 13.25 hPa below standard pressure add 397.5 feet to the row above.
  expect(getDensityAltitude(1500, 1000, 30)).toBe(8300)
  expect(getDensityAltitude(null, 1000, 30)).toBeNull()
})

/**
 * Wind, visibility, rain and battery temperature each grade as good, and so does the density
 * altitude at 100 m, about 1014 feet. A row of the table therefore shows the effect of what it
 * changes.
 */
const fair = {
  windSpeed: 3,
  windGusts: 4,
  visibility: 20_000,
  precipitation: 0,
  temperature: 20,
  pressure: 1013,
  weatherCode: 1,
} as CurrentWeather

const sumUp = (weather: object | null, more: Partial<Conditions> = {}) => {
  // What a row brings comes last and so replaces these defaults.
  const here = { elevation: 100, kp: 1, isWeatherOld: false, isKpOld: false, ...more }
  // Null stays null and means no weather at all, while an empty object gives the fair day
  // unchanged.
  return getLaunchStatus({ weather: weather && { ...fair, ...weather }, ...here })
}

// Each row holds the changes to the weather, those to the other conditions, the end of the label
// and the number of checks. A fair day has six; an unknown elevation takes one away, and a
// thunderstorm or an unknown sky adds one.
it.each<[string, object | null, Partial<Conditions>, string, number]>([
  ['a fair day', {}, {}, 'Go', 6],
  ['a solar storm', {}, { kp: 6 }, 'NoGo', 6],
  ['an unknown visibility', { visibility: null }, {}, 'Go', 6],
  // Sea level is an elevation.
  ['strong wind at the sea', { windGusts: 12 }, { elevation: 0, kp: 3 }, 'Warning', 6],
  ['an unknown elevation', {}, { elevation: null, kp: 3 }, 'Caution', 5],
  ['a silent space weather service', {}, { kp: null }, 'Go', 6],
  ['a dry and calm thunderstorm', { weatherCode: 96 }, {}, 'NoGo', 7],
  ['quiet space weather alone', null, {}, 'NoData', 1],
  ['unquiet space weather alone', null, { kp: 3 }, 'Caution', 1],
  ['nothing known', null, { kp: null }, 'NoData', 0],
  ['an unknown wind', { windSpeed: null, windGusts: null }, {}, 'NoData', 6],
  [
    'a service that tells no gusts or temperature',
    { windGusts: null, temperature: null },
    {},
    'Go',
    5,
  ],
  ['an unknown rain', { precipitation: null }, {}, 'NoData', 6],
  ['an unknown sky', { weatherCode: null }, {}, 'NoData', 7],
  ['a sky that nobody has a name for', { weatherCode: -1 }, {}, 'NoData', 7],
  ['fog of an unknown depth', { visibility: null, weatherCode: 45 }, {}, 'NoGo', 6],
  ['an unknown wind in the rain', { windSpeed: null, windGusts: null, precipitation: 6 }, {}, 'NoGo', 6], // prettier-ignore
  ['the fair weather of before', {}, { isWeatherOld: true }, 'NoData', 6],
  ['the strong wind of before', { windGusts: 12 }, { isWeatherOld: true }, 'Warning', 6],
])('sums up %s', (_, weather, more, label, checks) => {
  const status = sumUp(weather, more)
  expect([status.label, status.checks.length]).toEqual([`preflightStatus${label}`, checks])
})

it('takes no comfort from an old K-index, but a warning', () => {
  // Space weather is the last of the checks, hence at(-1).
  const spaceWeather = (kp: number) => sumUp({}, { kp, isKpOld: true }).checks.at(-1)?.level
  expect([spaceWeather(1), spaceWeather(6)]).toEqual(['unknown', 'danger'])
  const isOldAt = (time: string, kpTimestamp: string | null = '2026-06-21 09:00:00.000') =>
    isIndexOld({ kpIndex: 1, kpTimestamp }, Date.parse(time))
  // The limit of age lies between these two times: an index of 09:00 still counts that evening,
  // but not the next morning.
  expect(isOldAt('2026-06-21T18:00Z')).toBe(false)
  expect(isOldAt('2026-06-22T09:00Z')).toBe(true)
  expect(isOldAt('2026-06-21T18:00Z', null), 'one of nobody knows when').toBe(true)
})

it('offers no hours of yesterday as those of today', () => {
  // These times name no zone; they are read in the zone of the forecast.
  const hourly = ['2026-06-20T23:00', '2026-06-21T13:00', '2026-06-21T14:00'].map((time) => ({
    time,
  }))
  const left = (timezone: string | null, now: string) =>
    hoursAhead({ hourly, timezone } as Forecast, Date.parse(now)).length
  // In Berlin it is 13:59 in summer. The hour that began at 13:00 still runs, so it counts along
  // with 14:00.
  expect(left('Europe/Berlin', '2026-06-21T11:59Z')).toBe(2)
  expect(left('Europe/Berlin', '2026-06-22T11:59Z')).toBe(0)
  // Without a zone nobody can tell which hours have passed, so all three stay.
  expect(left(null, '2026-06-22T11:59Z')).toBe(3)
})
