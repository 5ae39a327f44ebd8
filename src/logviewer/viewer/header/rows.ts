import { isAtLeast } from '@/shell/versions'

/** The settings of a flight: what its log says, and behind that what holds where it says nothing. */
export type Settings = Readonly<Record<string, unknown>>

export interface ParamRow {
  /** Of the setting that it shows. */
  key: string
  name: string
  value: string
}

/** A setting, or one item of a list: "rates.1". Nothing where there is no number. */
export function numberOf(settings: Settings, key: string): number | undefined {
  const [name = '', item] = key.split('.')
  const value = settings[name]
  const found: unknown =
    item === undefined ? value : Array.isArray(value) ? value[+item] : undefined
  return typeof found === 'number' && !isNaN(found) ? found : undefined
}

/** How a number of the log reads. */
export type Format = (value: number) => string

export const int: Format = (value) => String(Math.round(value))
export const fixed =
  (decimals: number, divisor = 1): Format =>
  (value) =>
    (value / divisor).toFixed(decimals)
export const [tenths, hundredths, thousandths] = [fixed(1, 10), fixed(2, 100), fixed(3, 1000)] as [
  Format,
  Format,
  Format,
]
export const named =
  (names: readonly string[]): Format =>
  (value) =>
    names[value] ?? String(value)
export const bits: Format = (value) => `${value} (${value.toString(2).padStart(8, '0')})`

export type Row = [label: string, key: string, format?: Format]

/** Leaves out what the log does not hold. */
export const paramRows = (settings: Settings, rows: readonly Row[]): ParamRow[] =>
  rows.flatMap(([name, item, format = int]) => {
    const [key = ''] = item.split('.')
    const list = settings[item]
    if (Array.isArray(list)) return [{ key, name, value: list.join() }]
    const value = numberOf(settings, item)
    return value === undefined ? [] : [{ key, name, value: format(value) }]
  })

/** Which firmware wrote the log: many rows belong to some versions only. */
export function firmwareOf(settings: Settings) {
  const type = Number(settings.firmwareType)
  const version = String(settings.firmwareVersion || '0.0.0')
  const from = (least: string) => isAtLeast(version, least)
  return {
    type,
    version,
    from,
    /** Of the family that this application sets up, and at least so new. */
    isOurs: (least = '0.0.0') => type === 3 && from(least),
  }
}
export type Firmware = ReturnType<typeof firmwareOf>

/** With a name that was not in the list, or without it. */
export const toggled = (list: string[], name: string) =>
  list.includes(name) ? list.filter((other) => other !== name) : [...list, name]

export const when = <T>(condition: unknown, rows: T[]): T[] => (condition ? rows : [])
