import { fieldsOf, listOf, textOf } from '@/shell/unknown'
import { ask } from './services'

/** What the sun does to positions and radio. */
export interface SpaceWeather {
  /** From 0 to 9. */
  kpIndex: number | null
  /** As the service writes it, in UTC. */
  kpTimestamp: string | null
}

/** The three storm scales, from "0" to "5". */
export interface StormLevel {
  geoStorm: string
  solarRadiation: string
  radioBlackout: string
}

/** The last entry is the newest. Once they were rows below one with the names, now each has them. */
export async function requestKpIndex(signal: AbortSignal): Promise<SpaceWeather> {
  const path = '/products/noaa-planetary-k-index.json'
  const newest = listOf(await ask('spaceWeather', path, { signal })).at(-1)
  const { time_tag, Kp } = fieldsOf(newest)
  const [time, kp] = Array.isArray(newest) ? listOf(newest) : [time_tag, Kp]
  const kpIndex = parseFloat(textOf(kp))
  if (!(kpIndex >= 0 && kpIndex <= 9)) return { kpIndex: null, kpTimestamp: null }
  return { kpIndex, kpTimestamp: textOf(time) || null }
}

/** An index stands for three hours, and comes when they are over. */
const validFor = 12 * 3_600_000

/** Whether an index tells nothing of today any more, or nobody knows. */
export const isIndexOld = ({ kpTimestamp }: SpaceWeather, now: number) =>
  !(now - Date.parse(`${kpTimestamp?.replace(' ', 'T').replace(/Z$/, '')}Z`) <= validFor)

export async function requestStormLevel(signal: AbortSignal): Promise<StormLevel | null> {
  const reply = fieldsOf(await ask('spaceWeather', '/products/noaa-scales.json', { signal }))
  // Days are numbered from today; this one holds the last 24 hours.
  const scales = fieldsOf(reply['-1'])
  const scale = (name: string) => textOf(fieldsOf(scales[name]).Scale) || '0'
  if (!reply['-1']) return null
  return { geoStorm: scale('G'), solarRadiation: scale('S'), radioBlackout: scale('R') }
}
