import type { FlightController } from '@/msp/board/flightController'
import { addresses } from '@/shell/addresses'
import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import type { InfoItem } from '@/shell/ui/InfoGrid.vue'

/** The sign stands at the number, a word apart from it. */
export function inDegrees(value: string): string {
  const unit = t('gpsPositionUnit')
  return unit === '°' ? `${value}°` : `${value} ${unit}`
}

/** A page that shows a place on a map; nothing where none is named. */
export const mapLink = (latitude: number, longitude: number) =>
  addresses.map && `${addresses.map}?q=${latitude},${longitude}`

/** Where the receiver is, as exact as so many digits are. */
export function gpsItems({ gpsData }: FlightController, digits = 4): InfoItem[] {
  const { fix, numSat } = gpsData
  const [latitude, longitude] = [gpsData.latitude / 1e7, gpsData.longitude / 1e7]
  const href = mapLink(latitude, longitude)
  const place = (i18n: TextKeyWith, degrees: number) => ({
    i18n,
    value: inDegrees(degrees.toFixed(digits)),
    href,
  })
  return [
    {
      i18n: 'gps3dFix',
      value: fix === 0 ? t('gpsFixFalse') : t('gpsFixTrue'),
      class: fix === 0 ? 'text-warning' : 'text-success',
    },
    { i18n: 'gpsSats', value: numSat },
    place('gpsLatitude', latitude),
    place('gpsLongitude', longitude),
  ]
}
