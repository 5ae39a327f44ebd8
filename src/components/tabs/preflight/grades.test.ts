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
import type { CurrentWeather } from './weather'

it.each([
  ['the gusts decide', getWindStatus(4.9, 11), 'warning'],
  ['just below 11 m/s', getWindStatus(10.99, null), 'moderate'],
  ['14 m/s', getWindStatus(14, 3), 'danger'],
  ['no wind known', getWindStatus(null, null), 'good'],
  ['1000 m', getVisibilityStatus(1000), 'moderate'],
  ['999 m', getVisibilityStatus(999), 'danger'],
  ['no rain known', getPrecipitationStatus(null), 'good'],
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
  expect(['0', '2', '3', '5', 'none'].map(getStormLevel)).toEqual(
    ['good', 'moderate', 'warning', 'danger', 'good'], // prettier-ignore
  )
  expect([
    getDayLevel(3, 14, 0),
    getDayLevel(3, 4, 51),
    getDayLevel(8, null, null),
    getDayLevel(null, null, 30),
  ]).toEqual(['danger', 'warning', 'moderate', undefined])
})

it('works out how thin the air is', () => {
  expect(getDensityAltitude(0, 1013.25, 15)).toBe(0)
  expect(getDensityAltitude(1500, 1013.25, 30)).toBe(7902)
  expect(getDensityAltitude(1500, 1000, 30)).toBe(8300)
  expect(getDensityAltitude(null, 1000, 30)).toBeNull()
})

const fair = {
  windSpeed: 3,
  windGusts: 4,
  visibility: 20_000,
  precipitation: 0,
  temperature: 20,
  pressure: 1013,
} as CurrentWeather

it.each([
  ['a fair day', fair, 100, 1, 'preflightStatusGo', 6],
  ['a solar storm', fair, 100, 6, 'preflightStatusNoGo', 6],
  ['an unknown visibility', { ...fair, visibility: null }, 100, 1, 'preflightStatusGo', 6],
  // Sea level is an elevation.
  ['strong wind at the sea', { ...fair, windGusts: 12 }, 0, 3, 'preflightStatusWarning', 6],
  ['an unknown elevation', fair, null, 3, 'preflightStatusCaution', 5],
  ['space weather alone', null, 100, 3, 'preflightStatusCaution', 1],
  ['nothing known', null, null, null, 'preflightStatusNoData', 0],
] as const)('sums up %s', (_, weather, elevation, kp, label, checks) => {
  const status = getLaunchStatus(weather, elevation, kp)
  expect([status.label, status.checks.length]).toEqual([label, checks])
})
