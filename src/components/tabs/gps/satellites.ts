import type { FlightController } from '@/msp/board/flightController'
import { t } from '@/shell/i18n'

/** What the receiver tells of its satellites. */

const systems = ['GPS', 'SBAS', 'Galileo', 'BeiDou', 'IMES', 'QZSS', 'Glonass']

const states = [
  { text: 'gnssQualityNoSignal', color: 'neutral' },
  { text: 'gnssQualitySearching', color: 'neutral' },
  { text: 'gnssQualityAcquired', color: 'neutral' },
  { text: 'gnssQualityUnusable', color: 'neutral' },
  { text: 'gnssQualityLocked', color: 'warning' },
  { text: 'gnssQualityFullyLocked', color: 'success' },
] as const

export interface Satellite {
  system: string
  /** None for a channel without a satellite. */
  number: number | undefined
  /** Takes part in the position. */
  isUsed?: boolean
  /** Carrier to noise, in dB-Hz. */
  strength: number
  quality: string
  color: (typeof states)[number]['color']
}

const rows = 32
const empty: Satellite = {
  system: '-',
  number: undefined,
  strength: 0,
  quality: '',
  color: 'neutral',
}

type Channels = Pick<FlightController['gpsData'], 'chn' | 'svid' | 'quality' | 'cno'>

function readChannel({ chn, svid, quality, cno }: Channels, i: number): Satellite {
  const system = systems[chn[i] ?? NaN]
  if (!system) return empty
  const bits = quality[i] ?? 0
  const { text, color } = states[Math.min(bits & 7, 5)] ?? states[0]
  return {
    system,
    number: svid[i],
    isUsed: (bits & 8) !== 0,
    strength: cno[i] ?? 0,
    quality: t(text),
    color,
  }
}

/** Older receivers number their channels, and their quality has another meaning for each make. */
const readOldChannel = ({ svid, quality, cno }: Channels, i: number): Satellite => ({
  ...empty,
  number: svid[i],
  strength: cno[i] ?? 0,
  quality: String(quality[i] ?? ''),
})

/** The lines of the table. Only receivers with more than 16 channels tell the system of each. */
export function readSatellites(channels: Channels): Satellite[] {
  const { length } = channels.chn
  if (length > 16) {
    return Array.from({ length: Math.min(length, rows) }, (_, i) => readChannel(channels, i))
  }
  return Array.from({ length: rows }, (_, i) => (i < length ? readOldChannel(channels, i) : empty))
}

const precisions = [
  { below: 1, stars: 5, color: 'info' },
  { below: 2, stars: 4, color: 'success' },
  { below: 5, stars: 3, color: 'warning' },
  { below: 10, stars: 2, color: 'primary' },
  { below: 20, stars: 1, color: 'error' },
  { below: Infinity, stars: 0, color: 'neutral' },
] as const

/** How far the satellites' places in the sky spread a position; the less, the better. */
export function readPrecision(hundredths: number) {
  const dop = hundredths / 100
  const { stars, color } = precisions.find(({ below }) => dop < below) ?? precisions[5]
  return { text: `${'★'.repeat(stars)}${'☆'.repeat(5 - stars)} ${dop}`, color }
}
