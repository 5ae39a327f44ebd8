import { isAtLeast } from '@/shell/versions'

/** What a log's header says about the firmware that wrote it; part of its settings. */
export interface LogFirmware {
  /** 1 and 2 the older family, 3 this application's firmware and its relatives, 4 INAV. */
  firmwareType: number
  firmwareVersion: string
}

/** Whether a log is from a version of firmware type 3 on, or from one of type 2 when given. */
export function isFirmwareAtLeast(
  { firmwareType, firmwareVersion }: LogFirmware,
  version: string,
  olderFamily?: string,
): boolean {
  if (firmwareType === 3) return isAtLeast(firmwareVersion, version)
  return firmwareType === 2 && olderFamily !== undefined && isAtLeast(firmwareVersion, olderFamily)
}

const bits = new DataView(new ArrayBuffer(4))

/** The 32-bit float that has these bits. */
export function uint32ToFloat(value: number): number {
  bits.setUint32(0, value)
  return bits.getFloat32(0)
}

export const hexToFloat = (text: string): number => uint32ToFloat(Number.parseInt(text, 16))

export const signExtend14 = (value: number): number => (value & 0x2000 ? value | ~0x3fff : value)

/** What a header line with commas, or without, may hold. */
export type SettingItem = number | string | null
export type ListSetting = SettingItem | readonly SettingItem[]

/** The whole number that a text begins with. */
export const wholeNumber = (text: string): number => Number.parseInt(text, 10)

const numberOrText = (text: string): number | string => {
  const number = Number.parseFloat(text)
  return Number.isNaN(number) ? text : number
}

/** One number or text, or a list of them when the text has commas or `count` asks for one. */
export function parseCommaList(text: string, count?: number): ListSetting {
  const parts = text.split(',')
  const length = count ?? parts.length
  if (length < 2) return numberOrText(text)
  return Array.from({ length }, (_, i) => {
    const part = parts[i]
    return part === undefined ? null : numberOrText(part)
  })
}

export function listItems(setting: ListSetting): readonly SettingItem[] {
  if (typeof setting !== 'object') return [setting]
  return setting ?? []
}

/** An entry of a list setting as a number. */
export const itemAt = (setting: ListSetting, index: number, fallback = 0): number =>
  Number(listItems(setting)[index] ?? fallback)

/** Index of the last element at or below `value` in an ascending list; 0 when all are above it. */
export function binarySearchPrevious(list: ArrayLike<number>, value: number): number {
  return Math.max(countUpTo(list, value) - 1, 0)
}

/** Index of the first element at or above `value`; the last index when all are below it. */
export function binarySearchNext(list: ArrayLike<number>, value: number): number {
  const previous = countUpTo(list, value) - 1
  return list[previous] === value ? previous : Math.min(previous + 1, list.length - 1)
}

/** How many elements of an ascending list are at or below `value`. */
export function countUpTo(list: ArrayLike<number>, value: number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((list[middle] ?? 0) <= value) low = middle + 1
    else high = middle
  }
  return low
}

export const clampValue = (value: number, min: number, max: number): number =>
  Math.max(min, Math.min(value, max))

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** `mm:ss`, with hours in front when there are any and milliseconds behind when asked for. */
export function formatLogTime(milliseconds: number, withMilliseconds = false): string {
  const total = Math.round(Math.abs(milliseconds))
  const seconds = Math.floor(total / 1000)
  const minutes = Math.floor(seconds / 60)
  const hours = Math.floor(minutes / 60)
  const parts = [minutes % 60, seconds % 60]
  if (hours) parts.unshift(hours)
  const fraction = withMilliseconds ? `.${String(total % 1000).padStart(3, '0')}` : ''
  return `${milliseconds < 0 ? '-' : ''}${parts.map(twoDigits).join(':')}${fraction}`
}

const kiloHertz = (value: number) => `${Number(value.toFixed(3))}kHz`

/** The rates of gyro, PID loop and motors, such as `125μS (8kHz/4kHz/0.48kHz)`. */
export function formatLooptime(
  looptime?: number | null,
  pidProcessDenom?: number | null,
  unsyncedFastPwm?: number | null,
  motorPwmRate?: number | null,
): string {
  if (looptime == null) return ''
  const rates = [kiloHertz(1000 / looptime)]
  if (pidProcessDenom != null) {
    rates.push(kiloHertz(1000 / (looptime * pidProcessDenom)))
    if (unsyncedFastPwm === 0) rates.push('SYNCED')
    else if (unsyncedFastPwm != null)
      rates.push(motorPwmRate == null ? 'UNSYNCED' : kiloHertz(motorPwmRate / 1000))
  }
  return `${looptime}\u03bcS (${rates.join('/')})`
}

/** Reads a typed time, `[[h:]m:]s[.fraction]`, to microseconds. */
export function parseTimeText(text: string): number {
  const [, sign, clock = '', fraction = ''] = /(-?)(\d+(?::\d*){0,2})\D*(\d*)/.exec(text) ?? []
  const seconds = clock.split(':').reduce((total, part) => total * 60 + Number(part), 0)
  const milliseconds = Number(fraction.slice(0, 3).padEnd(3, '0'))
  return (sign ? -1 : 1) * (seconds * 1000 + milliseconds) * 1000
}
