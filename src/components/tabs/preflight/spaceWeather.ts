import { ask, fieldsOf, listOf, textOf } from './services'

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

/** The last row is the newest; the first holds the names of the columns. */
export async function requestKpIndex(signal: AbortSignal): Promise<SpaceWeather> {
  const rows = listOf(
    await ask('spaceWeather', '/products/noaa-planetary-k-index.json', { signal }),
  )
  const [time, kp] = rows.length > 1 ? listOf(rows.at(-1)) : []
  const kpIndex = parseFloat(textOf(kp))
  return {
    kpIndex: Number.isFinite(kpIndex) ? kpIndex : null,
    kpTimestamp: textOf(time) || null,
  }
}

export async function requestStormLevel(signal: AbortSignal): Promise<StormLevel | null> {
  const reply = fieldsOf(await ask('spaceWeather', '/products/noaa-scales.json', { signal }))
  // Days are numbered from today; this one holds the last 24 hours.
  const scales = fieldsOf(reply['-1'])
  const scale = (name: string) => textOf(fieldsOf(scales[name]).Scale) || '0'
  if (!reply['-1']) return null
  return { geoStorm: scale('G'), solarRadiation: scale('S'), radioBlackout: scale('R') }
}
