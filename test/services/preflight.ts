import type { Routes } from './startServices'

const day = 86_400_000
const dateOf = (time: number) => new Date(time).toISOString().slice(0, 10)
const hoursAgo = (hours: number) =>
  new Date(Date.now() - hours * 3_600_000).toISOString().slice(0, 19)
const each = <T>(count: number, make: (i: number) => T) =>
  Array.from({ length: count }, (_, i) => make(i))

/** A fair day with wind that grows towards the evening and a storm the day after tomorrow. */
function forecast(latitude: number) {
  const today = Date.now()
  return {
    timezone: 'Europe/Berlin',
    utc_offset_seconds: 3600,
    current: {
      time: new Date(today + 3_600_000).toISOString().slice(0, 16),
      temperature_2m: 18.4,
      relative_humidity_2m: 55,
      dew_point_2m: 9.1,
      apparent_temperature: 17.2,
      precipitation: 0,
      rain: 0,
      // So that a reply shows for which place it is.
      wind_speed_10m: latitude / 10,
      wind_direction_10m: 240,
      wind_gusts_10m: 6.6,
      cloud_cover: 40,
      visibility: 24_000,
      weather_code: 2,
      pressure_msl: 1015.2,
      is_day: 1,
    },
    hourly: {
      time: each(
        12,
        (i) => `${new Date(today + (i + 1) * 3_600_000).toISOString().slice(0, 13)}:00`,
      ),
      wind_speed_10m: each(12, (i) => 3 + i * 0.4),
      wind_speed_80m: each(12, (i) => 5 + i * 0.6),
      wind_speed_120m: each(12, (i) => 6 + i * 0.8),
      wind_gusts_10m: each(12, (i) => 5 + i * 0.7),
      precipitation_probability: each(12, (i) => i * 6),
      visibility: each(12, () => 24_000),
      cloud_cover: each(12, () => 40),
      temperature_2m: each(12, () => 18),
      dew_point_2m: each(12, () => 9),
    },
    daily: {
      time: each(5, (i) => dateOf(today + i * day)),
      sunrise: each(5, (i) => `${dateOf(today + i * day)}T05:10`),
      sunset: each(5, (i) => `${dateOf(today + i * day)}T21:20`),
      daylight_duration: each(5, () => 58_200),
      uv_index_max: [6.2, 5, 2, 4, 5],
      temperature_2m_max: [21.4, 22, 16.5, 18, 20],
      temperature_2m_min: [11.2, 12.1, 10, 9.4, 9.8],
      weather_code: [2, 1, 95, 61, 0],
      wind_speed_10m_max: [7.4, 5.1, 13.2, 8.3, 4.2],
      wind_gusts_10m_max: [10.4, 7.7, 21.3, 12.4, 6.1],
      precipitation_probability_max: [66, 10, 95, 55, 0],
    },
  }
}

const notam = (number: string, text: string, more: object = {}) => ({
  properties: {
    coreNOTAMData: {
      notam: { number, text, effectiveStart: '2401010000', effectiveEnd: 'PERM', ...more },
    },
  },
})

/** What the preflight page asks. */
export const preflightRoutes: Routes = {
  'GET /weather/v1/forecast': ({ query }) => ({ body: forecast(Number(query.get('latitude'))) }),
  'GET /weather/v1/elevation': () => ({ body: { elevation: [408] } }),
  'GET /spaceWeather/products/noaa-planetary-k-index.json': () => ({
    body: [
      { time_tag: hoursAgo(6), Kp: 4.33, a_running: 9 },
      { time_tag: hoursAgo(3), Kp: 2.67, a_running: 12 },
    ],
  }),
  'GET /spaceWeather/products/noaa-scales.json': () => ({
    body: { '-1': { R: { Scale: '1' }, S: { Scale: null }, G: { Scale: '3' } }, 0: {} },
  }),
  'GET /notam/notamapi/v1/notams': () => ({
    body: {
      items: [
        notam('A0123/26', `<b>Crane</b> near the field. ${'Lit at night. '.repeat(20)}`),
        notam('A0123/26', 'Fireworks', { selectionCode: 'QRTCA', maximumFL: '015' }),
      ],
    },
  }),
  'GET /airspace/api/airspaces': () => ({
    body: {
      items: [
        {
          _id: 'a1',
          name: 'ZURICH',
          country: 'CH',
          type: 4,
          lowerLimit: { value: 0, unit: 1, referenceDatum: 2 },
          upperLimit: { value: 95, unit: 6 },
        },
        { _id: 'a2', name: 'A glider field', type: 21 },
      ],
    },
  }),
}
