import { t } from '@/shell/i18n'
import { DshotCommand } from './dshotCommand'

const names = [
  'motorNumber1',
  'motorNumber2',
  'motorNumber3',
  'motorNumber4',
  'motorNumber5',
  'motorNumber6',
  'motorNumber7',
  'motorNumber8',
] as const

/** What a motor is called, or all of them; they count from 0. */
export function motorLabel(motor: number): string {
  return t(motor === DshotCommand.ALL_MOTORS ? 'motorsText' : (names[motor] ?? 'motorsText'))
}
