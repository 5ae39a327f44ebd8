import type { TextKeyWith } from '@/shell/i18n'
import { isTimeZone, localTime } from './flightWindow'
import { fieldsOf, listOf, numberOf, textOf } from '@/shell/unknown'
import type { Fields } from '@/shell/unknown'
import { ask } from './services'

/**
 * What the weather service tells of a place, by the names that it has here and there: temperatures in
 * °C, wind in m/s, precipitation in mm, distances in m, pressure in hPa, the rest in percent. What it
 * leaves out is null.
 */
const currentFields = {
  temperature: 'temperature_2m',
  humidity: 'relative_humidity_2m',
  dewPoint: 'dew_point_2m',
  apparentTemperature: 'apparent_temperature',
  precipitation: 'precipitation',
  rain: 'rain',
  windSpeed: 'wind_speed_10m',
  windDirection: 'wind_direction_10m',
  windGusts: 'wind_gusts_10m',
  cloudCover: 'cloud_cover',
  visibility: 'visibility',
  weatherCode: 'weather_code',
  pressure: 'pressure_msl',
  isDay: 'is_day',
} as const

const hourFields = {
  windSpeed10m: 'wind_speed_10m',
  windSpeed80m: 'wind_speed_80m',
  windSpeed120m: 'wind_speed_120m',
  windGusts: 'wind_gusts_10m',
  precipitationProbability: 'precipitation_probability',
  visibility: 'visibility',
  cloudCover: 'cloud_cover',
  temperature: 'temperature_2m',
  dewPoint: 'dew_point_2m',
} as const

const dayFields = {
  daylightDuration: 'daylight_duration',
  uvIndexMax: 'uv_index_max',
  tempMax: 'temperature_2m_max',
  tempMin: 'temperature_2m_min',
  weatherCode: 'weather_code',
  windMax: 'wind_speed_10m_max',
  gustsMax: 'wind_gusts_10m_max',
  precipProbability: 'precipitation_probability_max',
} as const

type Numbers<Table> = Record<keyof Table, number | null>
export type CurrentWeather = Numbers<typeof currentFields>
/** `time` is that of the place, like all times of the forecast. */
export type HourForecast = Numbers<typeof hourFields> & { time: string }
export type DayForecast = Numbers<typeof dayFields> & {
  date: string
  sunrise: string
  sunset: string
}

export interface Forecast {
  timezone: string | null
  /** Of the ground that it is for, in metres above the sea. */
  elevation: number | null
  current: CurrentWeather | null
  hourly: HourForecast[]
  /** The first day is today. */
  forecast: DayForecast[]
  /** When it held; null before any has come. */
  lastUpdated: number | null
}

const namesIn = (table: Record<string, string>) => Object.values(table).join()

function numbersIn<Table extends Record<string, string>>(table: Table, fields: Fields) {
  const found = Object.entries(table).map(([name, field]) => [name, numberOf(fields[field])])
  return Object.fromEntries(found) as Numbers<Table>
}

/** Turns lists, one for each field, into one record for each entry of their `time`. */
const rowsOf = (lists: Fields): Fields[] =>
  listOf(lists.time).map((_, i) =>
    Object.fromEntries(Object.entries(lists).map(([name, list]) => [name, listOf(list)[i]])),
  )

/** A service, or what stands between, may have kept an answer for long. Not all tell their time. */
function timeOf({ current, utc_offset_seconds }: Fields): number {
  const local = Date.parse(`${textOf(fieldsOf(current).time)}Z`)
  const time = local - (numberOf(utc_offset_seconds) ?? NaN) * 1000
  return Number.isNaN(time) ? Date.now() : Math.min(time, Date.now())
}

export async function requestForecast(
  latitude: number,
  longitude: number,
  signal: AbortSignal,
): Promise<Forecast> {
  const query = {
    latitude: String(latitude),
    longitude: String(longitude),
    current: namesIn(currentFields),
    hourly: namesIn(hourFields),
    daily: `sunrise,sunset,${namesIn(dayFields)}`,
    wind_speed_unit: 'ms',
    forecast_hours: '12',
    forecast_days: '5',
    timezone: 'auto',
  }
  const reply = fieldsOf(await ask('weather', '/v1/forecast', { signal, query }))
  const current = numbersIn(currentFields, fieldsOf(reply.current))
  return {
    timezone: textOf(reply.timezone) || null,
    elevation: numberOf(reply.elevation),
    // Out of no value at all would come a calm and dry day.
    current: Object.values(current).some((value) => value !== null) ? current : null,
    hourly: rowsOf(fieldsOf(reply.hourly)).map((row) => ({
      time: textOf(row.time),
      ...numbersIn(hourFields, row),
    })),
    forecast: rowsOf(fieldsOf(reply.daily)).map((row) => ({
      date: textOf(row.time),
      sunrise: textOf(row.sunrise),
      sunset: textOf(row.sunset),
      ...numbersIn(dayFields, row),
    })),
    lastUpdated: timeOf(reply),
  }
}

/** The hours that are not over at the place: without their date, those of yesterday pass for today's. */
export function hoursAhead({ hourly, timezone }: Forecast, now: number): HourForecast[] {
  if (!timezone || !isTimeZone(timezone)) return hourly
  const { date, clock } = localTime(now, timezone)
  const thisHour = `${date}T${clock.slice(0, 2)}`
  return hourly.filter(({ time }) => time.slice(0, thisHour.length) >= thisHour)
}

/** The height of the ground, in metres above the sea. */
export async function requestElevation(latitude: number, longitude: number, signal: AbortSignal) {
  const query = { latitude: String(latitude), longitude: String(longitude) }
  const reply = await ask('weather', '/v1/elevation', { signal, query, name: 'Elevation API' })
  return numberOf(listOf(fieldsOf(reply).elevation)[0])
}

/** What the codes of the World Meteorological Organization stand for. */
export const WMO_CODES: Readonly<Record<number, TextKeyWith>> = {
  0: 'preflightWmoClearSky',
  1: 'preflightWmoMainlyClear',
  2: 'preflightWmoPartlyCloudy',
  3: 'preflightWmoOvercast',
  45: 'preflightWmoFog',
  48: 'preflightWmoRimeFog',
  51: 'preflightWmoLightDrizzle',
  53: 'preflightWmoModerateDrizzle',
  55: 'preflightWmoDenseDrizzle',
  56: 'preflightWmoLightFreezingDrizzle',
  57: 'preflightWmoDenseFreezingDrizzle',
  61: 'preflightWmoSlightRain',
  63: 'preflightWmoModerateRain',
  65: 'preflightWmoHeavyRain',
  66: 'preflightWmoLightFreezingRain',
  67: 'preflightWmoHeavyFreezingRain',
  71: 'preflightWmoSlightSnow',
  73: 'preflightWmoModerateSnow',
  75: 'preflightWmoHeavySnow',
  77: 'preflightWmoSnowGrains',
  80: 'preflightWmoSlightRainShowers',
  81: 'preflightWmoModerateRainShowers',
  82: 'preflightWmoViolentRainShowers',
  85: 'preflightWmoSlightSnowShowers',
  86: 'preflightWmoHeavySnowShowers',
  95: 'preflightWmoThunderstorm',
  96: 'preflightWmoThunderstormSlightHail',
  99: 'preflightWmoThunderstormHeavyHail',
}

/** The last code that a picture stands for. */
const pictures = [
  [0, 'i-lucide-sun'],
  [3, 'i-lucide-cloud-sun'],
  [48, 'i-lucide-cloud-fog'],
  [67, 'i-lucide-cloud-rain'],
  [77, 'i-lucide-snowflake'],
  [82, 'i-lucide-cloud-sun-rain'],
  [86, 'i-lucide-snowflake'],
  [Infinity, 'i-lucide-cloud-lightning'],
] as const

export function describeWeather(code: number | null) {
  const text = (code !== null && WMO_CODES[code]) || 'preflightLevelUnknown'
  const icon = code === null ? undefined : pictures.find(([last]) => code <= last)?.[1]
  return { text, icon: icon ?? 'i-lucide-cloud' }
}
