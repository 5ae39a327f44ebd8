import type { TextKeyWith } from '@/shell/i18n'
import { fieldsOf, listOf, numberOf, textOf } from '@/shell/unknown'
import type { Fields } from '@/shell/unknown'
import { ask } from './services'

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

/**
 * Either ten digits for year, month, day, hour and minute, or a date as everybody writes it. Without a
 * zone it is in UTC, like all that pilots are told.
 */
export function parseNotamDate(text: string): number | null {
  if (isForGood(text)) return null
  const [year, month, day, hour, minute] = /^\d{10}$/.test(text)
    ? (text.match(/../g) ?? []).map(Number)
    : []
  const time =
    year === undefined
      ? Date.parse(/([a-z]|[-+]\d\d:?\d\d)$/i.test(text) ? text : `${text}Z`)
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

/** What is most in a drone's way, by the provider's numbers. */
const airspaceTypes: Readonly<Record<string, string>> = {
  1: 'Restricted',
  2: 'Danger',
  3: 'Prohibited',
  4: 'CTR',
}
const kindOf = ({ type }: Fields) => airspaceTypes[textOf(type)]
const limitUnits: Readonly<Record<string, string>> = { 0: 'm', 1: 'ft', 2: 'm', 6: 'FL' }
const limitDatums: Readonly<Record<string, string>> = { 0: ' AGL', 1: ' MSL', 2: ' AGL' }

export function formatAirspaceLimit(limit: unknown): string | null {
  const fields = fieldsOf(limit)
  const value = textOf(fields.value)
  if (!value) return null
  const unit = limitUnits[textOf(fields.unit)] ?? ''
  const datum = limitDatums[textOf(fields.referenceDatum)] ?? ''
  if (unit === 'FL') return `FL${value}`
  return value === '0' && datum === ' AGL' ? 'SFC' : value + unit + datum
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
    body: `${kindOf(airspace) ?? 'Airspace'}: ${name}`,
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

const METRES_PER_NM = 1852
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

const PAGE_SIZE = 100
/** More than this nobody reads, or waits for. */
const MOST_PAGES = 5

interface Pages {
  items: Fields[]
  hasMore: boolean
}

/** Providers give their lists page by page. What matters most may be on the last one. */
async function readPages(askFor: (page: string) => Promise<unknown>): Promise<Pages> {
  const items: Fields[] = []
  for (let page = 1; ; page++) {
    try {
      const reply = await askFor(String(page))
      const found = itemsOf(reply)
      items.push(...found.map(fieldsOf))
      const pages = numberOf(fieldsOf(reply).totalPages)
      const hasMore = pages === null ? found.length >= PAGE_SIZE : page < pages
      if (!hasMore || page === MOST_PAGES) return { items, hasMore }
    } catch (error) {
      // A page that does not come takes none of the others with it.
      if (page === 1) throw error
      return { items, hasMore: true }
    }
  }
}

async function fetchFaaNotams({ latitude, longitude, radius, key, signal }: Around) {
  // The secret may hold colons, too.
  const [, id, secret] = /^([^:]*):(.*)$/s.exec(key)?.map((part) => part.trim()) ?? []
  if (!id || !secret) throw new Error('FAA API key must be in format client_id:client_secret')
  const place = {
    locationLatitude: latitude.toFixed(4),
    locationLongitude: longitude.toFixed(4),
    locationRadius: wholeRadius(radius),
  }
  const headers = { client_id: id, client_secret: secret }
  const { items, hasMore } = await readPages((pageNum) => {
    const query = { ...place, pageNum, pageSize: String(PAGE_SIZE) }
    return ask('notam', '/notamapi/v1/notams', { query, headers, signal })
  })
  return { items: items.map(({ properties }) => mapFaaNotam(fieldsOf(properties))), hasMore }
}

async function fetchOpenAipAirspaces({ latitude, longitude, radius, key, signal }: Around) {
  const place = {
    pos: `${latitude.toFixed(4)},${longitude.toFixed(4)}`,
    dist: wholeRadius(radius * METRES_PER_NM),
  }
  const headers = { 'x-openaip-api-key': key }
  const { items, hasMore } = await readPages((page) => {
    const query = { ...place, limit: String(PAGE_SIZE), page }
    return ask('airspace', '/api/airspaces', { query, headers, signal })
  })
  // Not below the many kinds that hardly matter.
  const sorted = items.toSorted((a, b) => Number(!kindOf(a)) - Number(!kindOf(b)))
  return { items: sorted.map(mapAirspace), hasMore }
}

const providers = { faa: fetchFaaNotams, openaip: fetchOpenAipAirspaces }

export async function requestNotams(
  settings: NotamSettings,
  latitude: number,
  longitude: number,
  signal: AbortSignal,
): Promise<{ items: NotamItem[]; hasMore: boolean }> {
  if (!settings.provider) return { items: [], hasMore: false }
  const inMiles = settings.radiusUnit === 'km' ? 1000 / METRES_PER_NM : 1
  const { items, hasMore } = await providers[settings.provider]({
    latitude,
    longitude,
    radius: settings.radius * inMiles,
    key: keyOf(settings),
    signal,
  })
  return { items: sortNotams(items), hasMore }
}

export const notamTypeLabels: Readonly<Record<NotamType, TextKeyWith>> = {
  TFR: 'preflightNotamTypeTfr',
  SUA: 'preflightNotamTypeSua',
  SNOWTAM: 'preflightNotamTypeSnow',
  ASHTAM: 'preflightNotamTypeAsh',
  NOTAM: 'preflightNotamTypeNotam',
}
