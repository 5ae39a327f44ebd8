import { i18n } from '@/shell/i18n'
import { now } from './clock'

/** Values as the page writes them. What is unknown is a dash. */

type Value = number | null

const write = (value: Value, unit: string, digits?: number) => {
  if (value === null) return '-'
  return `${digits === undefined ? value : value.toFixed(digits)}${unit}`
}

export const formatSpeed = (speed: Value) => write(speed, ' m/s', 1)
export const formatTenths = (value: Value) => write(value, '', 1)
export const formatPercent = (value: Value) => write(value, '%')
export const formatAngle = (degrees: Value) => write(degrees, '°', 2)
export const formatWith = (value: Value, unit: string) => write(value, ` ${unit}`)

const fahrenheit = (celsius: Value) => (celsius === null ? null : (celsius * 9) / 5 + 32)

export const formatTemperature = (celsius: Value) =>
  celsius === null ? '-' : `${celsius}°C (${write(fahrenheit(celsius), '°F', 1)})`

export const formatRange = (low: Value, high: Value) => `${write(low, '°')} / ${write(high, '°C')}`

export function formatVisibility(metres: Value): string {
  if (metres === null || metres < 1000) return write(metres, ' m')
  return write(metres / 1000, ' km', 1)
}

const compassPoints = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ')

export const getWindDirectionLabel = (degrees: Value) =>
  degrees === null ? '' : (compassPoints[Math.round(degrees / 22.5) % 16] ?? '')

export function formatDuration(milliseconds: number): string {
  const minutes = Math.round(milliseconds / 60_000)
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** The time of day out of the local time that a service writes. */
export const formatTime = (time: string) => /T(\d\d:\d\d)/.exec(time)?.[1] ?? '-'

const inLanguage = (time: number, options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(i18n.getUiLocale().code, options).format(time)

/** A date without a time is that of the place: at noon, it is the same day here. */
export function formatForecastDay(date: string): string {
  const noon = Date.parse(`${date}T12:00:00`)
  if (Number.isNaN(noon)) return '-'
  return inLanguage(noon, { weekday: 'short', month: 'short', day: 'numeric' })
}

const clock = { hour: '2-digit', minute: '2-digit' } as const

/** When something was learned: of another day than today, also which. */
export function formatPast(time: number): string {
  const isToday = new Date(time).toDateString() === new Date(now.value).toDateString()
  return inLanguage(time, isToday ? clock : { ...clock, month: 'short', day: 'numeric' })
}

export const formatNotamTime = (time: Value) =>
  time === null
    ? '-'
    : inLanguage(time, { ...clock, month: 'short', day: 'numeric', timeZoneName: 'short' })
