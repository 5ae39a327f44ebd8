import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'

/** How the ports tab shows what the board calls its sensors and CAN nodes. */

const sensorKinds = new Map<string, TextKeyWith>([
  ['gyro', 'portsSensorGyro'],
  ['acc', 'portsSensorAcc'],
  ['baro', 'portsSensorBaro'],
  ['mag', 'portsSensorMag'],
])

/** For "gyro 1", say, the name of the kind and the number. */
export function sensorTitle(key: string): string {
  const [kind = '', ...number] = key.split(' ')
  const text = sensorKinds.get(kind)
  return [text ? t(text) : kind, ...number].join(' ')
}

const canSensorTabs = new Map([
  ['GPS', 'gps'],
  ['MAG', 'sensors'],
  ['AIRSPEED', 'sensors'],
  ['ESC', 'motors'],
])
/** The tab where a sensor of a CAN node is configured. */
export const canSensorTab = (name: string) => canSensorTabs.get(name.toUpperCase())

export function canNodeTone(health: string) {
  if (health === 'OK') return 'neutral'
  return health === 'WARNING' ? 'warning' : 'error'
}
