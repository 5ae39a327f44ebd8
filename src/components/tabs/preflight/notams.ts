import type { TextKeyWith } from '@/shell/i18n'
import { ask, fieldsOf, listOf, textOf } from './services'
import type { Fields } from './services'

/** Notices to pilots and restricted airspace around a place. */

export type NotamType = 'TFR' | 'SUA' | 'SNOWTAM' | 'ASHTAM' | 'NOTAM'

export interface NotamItem {
  /** Unique only together with `source`, and even then not always. */
  id: string
  type: NotamType
  location: string
  /** In milliseconds since the epoch, like all times. */
  startTime: number | null
  endTime: number | null
  isPermanent: boolean
  lowerAlt: string | null
  upperAlt: string | null
  body: string
  source: 'faa' | 'openaip'
}

/** In this order: a code may hold several. */
const qCodeTypes: [code: string, type: NotamType][] = [
  ['QRTCA', 'TFR'],
  ['QRTCL', 'TFR'],
  ['QRTCS', 'TFR'],
  ['QRFXX', 'TFR'],
  ['QRSAS', 'SUA'],
  ['QRSSA', 'SUA'],
  ['QRSUS', 'SUA'],
  ['QRSUT', 'SUA'],
  ['QSNTW', 'SNOWTAM'],
  ['QASHTW', 'ASHTAM'],
  ['SNOWTAM', 'SNOWTAM'],
  ['ASHTAM', 'ASHTAM'],
]

export function classifyNotamType(code: string): NotamType {
  const capitals = code.toUpperCase()
  return qCodeTypes.find(([part]) => capitals.includes(part))?.[1] ?? 'NOTAM'
}

const isForGood = (text: string) => /perm/i.test(text)

/** Either ten digits for year, month, day, hour and minute in UTC, or a date as everybody writes it. */
export function parseNotamDate(text: string): number | null {
  if (isForGood(text)) return null
  const [year, month, day, hour, minute] = /^\d{10}$/.test(text)
    ? (text.match(/../g) ?? []).map(Number)
    : []
  const time =
    year === undefined
      ? Date.parse(text)
      : Date.UTC(2000 + year, Number(month) - 1, day, hour, minute)
  return Number.isNaN(time) ? null : time
}

export function mapFaaNotam(properties: Fields): NotamItem {
  const core = fieldsOf(properties.coreNOTAMData)
  const notam = fieldsOf(core.notam)
  const translation = (type: string) =>
    textOf(
      listOf(core.notamTranslation)
        .map(fieldsOf)
        .find((one) => one.type === type)?.simpleText,
    )
  const end = textOf(notam.effectiveEnd)
  return {
    id: textOf(notam.number) || textOf(notam.id) || 'Unknown',
    type: classifyNotamType(textOf(notam.selectionCode) || textOf(notam.qCode)),
    location: textOf(notam.location) || textOf(notam.affectedFIR),
    startTime: parseNotamDate(textOf(notam.effectiveStart)),
    endTime: parseNotamDate(end),
    isPermanent: isForGood(end),
    lowerAlt: textOf(notam.minimumFL) || null,
    upperAlt: textOf(notam.maximumFL) || null,
    body:
      translation('ICAO') ||
      translation('LOCAL_FORMAT') ||
      textOf(notam.text) ||
      textOf(notam.icaoMessage),
    source: 'faa',
  }
}

/** What may be in a drone's way, by the provider's numbers. */
const airspaceTypes: Readonly<Record<string, string>> = {
  2: 'Restricted',
  3: 'Danger',
  4: 'Prohibited',
  5: 'CTR',
  10: 'TMA',
  14: 'MOA',
  28: 'Warning',
}
const limitUnits: Readonly<Record<string, string>> = { 1: 'ft', 2: 'm', 6: 'FL' }
const limitDatums: Readonly<Record<string, string>> = { 1: ' MSL', 2: ' AGL' }

export function formatAirspaceLimit(limit: unknown): string | null {
  const fields = fieldsOf(limit)
  const value = textOf(fields.value)
  if (!value) return null
  const unit = limitUnits[textOf(fields.unit)] ?? ''
  const datum = textOf(fields.referenceDatum)
  if (unit === 'FL') return `FL${value}`
  if (value === '0' && datum === '2') return 'SFC'
  return value + unit + (limitDatums[datum] ?? '')
}

function mapAirspace(airspace: Fields): NotamItem {
  const name = textOf(airspace.name) || 'Unknown'
  const country = textOf(airspace.country)
  return {
    id: textOf(airspace._id) || textOf(airspace.id) || name,
    type: 'SUA',
    location: country ? `${country} — ${name}` : name,
    startTime: null,
    endTime: null,
    isPermanent: true,
    lowerAlt: formatAirspaceLimit(airspace.lowerLimit),
    upperAlt: formatAirspaceLimit(airspace.upperLimit),
    body: `${airspaceTypes[textOf(airspace.type)]}: ${name}`,
    source: 'openaip',
  }
}

export type TimeStatus = 'active' | 'future' | 'expired'

export function notamTimeStatus(
  { startTime, endTime, isPermanent }: NotamItem,
  now = Date.now(),
): TimeStatus {
  if (startTime !== null && startTime > now) return 'future'
  return !isPermanent && endTime !== null && endTime < now ? 'expired' : 'active'
}

const statusOrder: TimeStatus[] = ['active', 'future', 'expired']

/** What holds now comes first. */
export function sortNotams(items: NotamItem[], now = Date.now()): NotamItem[] {
  const rank = (item: NotamItem) => statusOrder.indexOf(notamTimeStatus(item, now))
  return items.toSorted(
    (a, b) => rank(a) - rank(b) || (a.startTime ?? -Infinity) - (b.startTime ?? -Infinity) || 0,
  )
}

const KM_PER_NM = 1.852
/** What a provider takes: whole units, and at least one. */
const wholeRadius = (radius: number) => String(Math.max(1, Math.round(radius)))

export interface NotamSettings {
  provider: 'faa' | 'openaip' | null
  faaApiKey: string
  openAipApiKey: string
  radius: number
  radiusUnit: 'NM' | 'km'
}

const keyOf = ({ provider, faaApiKey, openAipApiKey }: NotamSettings) =>
  (provider === 'faa' ? faaApiKey : openAipApiKey).trim()

/** A provider answers only to those whom it knows. */
export const notamNeedsApiKey = (settings: NotamSettings) =>
  settings.provider !== null && !keyOf(settings)

interface Around {
  latitude: number
  longitude: number
  /** In nautical miles. */
  radius: number
  key: string
  signal: AbortSignal
}

/** An answer without a list is no news, and must not pass for good news. */
function itemsOf(reply: unknown): unknown[] {
  const items = Array.isArray(reply) ? reply : fieldsOf(reply).items
  if (!Array.isArray(items)) throw new Error('The provider sent no list')
  return items
}

async function fetchFaaNotams({ latitude, longitude, radius, key, signal }: Around) {
  // The secret may hold colons, too.
  const [, id, secret] = /^([^:]*):(.*)$/s.exec(key)?.map((part) => part.trim()) ?? []
  if (!id || !secret) throw new Error('FAA API key must be in format client_id:client_secret')
  const query = {
    latitudeDeg: latitude.toFixed(4),
    longitudeDeg: longitude.toFixed(4),
    radius: wholeRadius(radius),
    pageNum: '1',
    pageSize: '100',
  }
  const headers = { client_id: id, client_secret: secret }
  const reply = await ask('notam', '/notamapi/v1/notams', { query, headers, signal })
  return itemsOf(reply).map((item) => mapFaaNotam(fieldsOf(fieldsOf(item).properties)))
}

async function fetchOpenAipAirspaces({ latitude, longitude, radius, key, signal }: Around) {
  const query = {
    pos: `${latitude.toFixed(4)},${longitude.toFixed(4)}`,
    dist: wholeRadius(radius * KM_PER_NM),
    limit: '100',
  }
  const headers = { 'x-openaip-api-key': key }
  const reply = await ask('airspace', '/api/airspaces', { query, headers, signal })
  return itemsOf(reply)
    .map(fieldsOf)
    .filter(({ type }) => textOf(type) in airspaceTypes)
    .map(mapAirspace)
}

const providers = {
  faa: { name: 'FAA NOTAM API', fetch: fetchFaaNotams },
  openaip: { name: 'OpenAIP API', fetch: fetchOpenAipAirspaces },
}

export async function requestNotams(
  settings: NotamSettings,
  latitude: number,
  longitude: number,
  signal: AbortSignal,
): Promise<NotamItem[]> {
  const provider = settings.provider && providers[settings.provider]
  if (!provider) return []
  const radius = settings.radiusUnit === 'km' ? settings.radius / KM_PER_NM : settings.radius
  const timeout = AbortSignal.timeout(15_000)
  const around = { latitude, longitude, radius, key: keyOf(settings) }
  try {
    const items = await provider.fetch({ ...around, signal: AbortSignal.any([signal, timeout]) })
    return sortNotams(items)
  } catch (error) {
    if (timeout.aborted) throw new Error(`${provider.name} request timed out`, { cause: error })
    throw error
  }
}

export const notamTypeLabels: Readonly<Record<NotamType, TextKeyWith>> = {
  TFR: 'preflightNotamTypeTfr',
  SUA: 'preflightNotamTypeSua',
  SNOWTAM: 'preflightNotamTypeSnow',
  ASHTAM: 'preflightNotamTypeAsh',
  NOTAM: 'preflightNotamTypeNotam',
}
