import { computed, reactive, ref } from 'vue'
import { addresses } from '@/shell/addresses'
import { errorText } from '@/shell/errorText'
import type { Place } from '@/shell/map/tiles'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { locateDevice } from '../shared/devicePosition'
import { geomagneticField } from '../shared/geomagneticField'
import { fetchIpLocation, hasIpGeolocationConsent } from '../shared/ipLocation'
import { now } from './clock'
import { getLaunchStatus } from './launchStatus'
import {
  formatPlace,
  loadSavedLocations,
  MAX_SAVED_LOCATIONS,
  persistSavedLocations,
  trimLabel,
} from './locations'
import type { SavedLocation } from './locations'
import { notamNeedsApiKey, requestNotams } from './notams'
import type { NotamItem } from './notams'
import { areSecretsRead, notamSettings } from './notamSettings'
import { isIndexOld, requestKpIndex, requestStormLevel } from './spaceWeather'
import type { SpaceWeather, StormLevel } from './spaceWeather'
import { requestElevation, requestForecast } from './weather'
import type { Forecast } from './weather'

/**
 * The place that a pilot wants to fly at, and what is known of it. It lives as long as the
 * application: who comes back to the page finds it as he left it.
 */

type Source = 'geolocation' | 'ip' | 'manual' | 'saved'

/** How far a service has got. */
interface Report {
  loading: boolean
  error: string | null
}
const idle = (): Report => ({ loading: false, error: null })

const location = reactive({
  latitude: null as number | null,
  longitude: null as number | null,
  name: '',
  source: '' as Source | '',
  /** Nobody knows exactly where the pilot is. */
  isGuess: false,
})

const ground = reactive({ ...idle(), elevation: null as number | null })

const noForecast = (): Forecast => ({
  timezone: null,
  elevation: null,
  current: null,
  hourly: [],
  forecast: [],
  lastUpdated: null,
})
const weather = reactive({ ...idle(), ...noForecast() })

const noSpaceWeather = (): SpaceWeather & { stormLevel: StormLevel | null } => ({
  kpIndex: null,
  kpTimestamp: null,
  stormLevel: null,
})
const solar = reactive({ ...idle(), ...noSpaceWeather() })

const notams = reactive({
  ...idle(),
  items: [] as NotamItem[],
  /** The provider has more than the page takes. */
  hasMore: false,
  lastFetched: null as number | null,
})

const savedLocations = ref(loadSavedLocations())

/** Null until a place is chosen. */
const place = computed<Place | null>(() => {
  const { latitude, longitude } = location
  return latitude === null || longitude === null ? null : { latitude, longitude }
})

const mag = computed(() => {
  if (!place.value) return null
  try {
    return geomagneticField(place.value.latitude, place.value.longitude)
  } catch (error) {
    console.warn('Magnetic declination calculation failed:', errorText(error))
    return null
  }
})

/** In metres above the sea, by whichever service tells it. Thin air must not pass for good air. */
const elevation = computed(() => ground.elevation ?? weather.elevation)

const isLoading = computed(() => weather.loading || solar.loading || notams.loading)

const HOUR = 3_600_000
const isOld = (time: number | null) => time !== null && now.value - time > HOUR
const isWeatherOld = computed(() => isOld(weather.lastUpdated))
const areNotamsOld = computed(() => isOld(notams.lastFetched))
const isKpOld = computed(() => isIndexOld(solar, now.value))

const launchStatus = computed(() =>
  getLaunchStatus({
    weather: weather.current,
    elevation: elevation.value,
    kp: solar.kpIndex,
    isWeatherOld: isWeatherOld.value,
    isKpOld: isKpOld.value,
  }),
)

/** An error with this message asks for the pilot's leave to ask an outside service. */
export const IP_CONSENT_NEEDED = 'IP_CONSENT_NEEDED'

function setLocation({ latitude, longitude }: Place, source: Source, name?: string) {
  Object.assign(location, {
    latitude,
    longitude,
    name: name ?? formatPlace(latitude, longitude),
    source,
    isGuess: false,
  })
}

const setManualLocation = (place: Place) => setLocation(place, 'manual')

/** Looking takes a while. A place that the pilot has chosen meanwhile is the one he means. */
async function setFoundLocation(position: Promise<Place & { isExact?: boolean }>, source: Source) {
  const before = place.value
  const found = await position
  if (place.value !== before) return
  setLocation(found, source)
  location.isGuess = !found.isExact
}

/** Takes the place that the device's network address belongs to, if the pilot has allowed that. */
async function useIpGeolocationFallback() {
  if (!addresses.ipLocation || !isOnlineAndUnmetered()) {
    throw new Error('Internet access is disabled')
  }
  if (!hasIpGeolocationConsent()) throw new Error(IP_CONSENT_NEEDED)
  await setFoundLocation(fetchIpLocation(AbortSignal.timeout(10_000)), 'ip')
}

/** Takes the device's own position, or else that of its address. */
async function useGeolocation() {
  const before = place.value
  try {
    await setFoundLocation(locateDevice(), 'geolocation')
  } catch {
    if (place.value === before) await useIpGeolocationFallback()
  }
}

const isCurrentSavedLocation = (saved: SavedLocation) =>
  location.source === 'saved' &&
  location.latitude === saved.latitude &&
  location.longitude === saved.longitude &&
  location.name === saved.label

/** Reads the places anew, for another window may have changed them, and finds one of before. */
function findAnew(index: number): SavedLocation | undefined {
  const before = JSON.stringify(savedLocations.value[index])
  savedLocations.value = loadSavedLocations()
  return savedLocations.value.find((saved) => JSON.stringify(saved) === before)
}

function saveCurrentLocation(text: string): boolean {
  const label = trimLabel(text)
  savedLocations.value = loadSavedLocations()
  if (!place.value || !label || savedLocations.value.length >= MAX_SAVED_LOCATIONS) return false
  savedLocations.value.push({ label, ...place.value })
  persistSavedLocations(savedLocations.value)
  return true
}

function renameSavedLocation(index: number, text: string): boolean {
  const saved = findAnew(index)
  const label = trimLabel(text)
  if (!saved || !label) return false
  if (isCurrentSavedLocation(saved)) location.name = label
  saved.label = label
  persistSavedLocations(savedLocations.value)
  return true
}

function deleteSavedLocation(index: number) {
  const saved = findAnew(index)
  if (!saved) return
  if (isCurrentSavedLocation(saved)) {
    location.source = 'manual'
    location.name = formatPlace(saved.latitude, saved.longitude)
  }
  savedLocations.value = savedLocations.value.filter((other) => other !== saved)
  persistSavedLocations(savedLocations.value)
}

function applySavedLocation(index: number): SavedLocation | null {
  const saved = savedLocations.value[index]
  if (!saved) return null
  setLocation(saved, 'saved', saved.label)
  return saved
}

const running = new Map<Report, AbortController>()

/**
 * Fills a report anew. Whoever chooses another place meanwhile starts another request, and of the
 * older one nothing arrives any more: no value, no error, no end of loading.
 */
async function renew<R extends Report>(
  report: R,
  load: (signal: AbortSignal, take: (values: Partial<R>) => void) => Promise<void>,
) {
  running.get(report)?.abort()
  const controller = new AbortController()
  running.set(report, controller)
  const { signal } = controller
  const take = (values: Partial<R | Report>) => {
    if (!signal.aborted) Object.assign(report, values)
  }
  take({ loading: true, error: null })
  try {
    await load(signal, take)
  } catch (error) {
    take({ error: errorText(error) })
  }
  take({ loading: false })
}

async function fetchWeather({ latitude, longitude }: Place) {
  Object.assign(weather, noForecast())
  await renew(weather, async (signal, take) => {
    take(await requestForecast(latitude, longitude, signal))
  })
}

async function fetchSolarActivity() {
  Object.assign(solar, noSpaceWeather())
  await renew(solar, async (signal, take) => {
    take(await requestKpIndex(signal))
    try {
      take({ stormLevel: await requestStormLevel(signal) })
    } catch (error) {
      // The index stands without them.
      if (!signal.aborted) console.warn('Storm scale fetch failed:', errorText(error))
    }
  })
}

async function fetchElevation({ latitude, longitude }: Place) {
  ground.elevation = null
  await renew(ground, async (signal, take) => {
    take({ elevation: await requestElevation(latitude, longitude, signal) })
  })
  // One row of the page is missing then, and nothing else.
  if (ground.error) console.warn('Elevation fetch failed:', ground.error)
}

async function fetchNotams({ latitude, longitude }: Place) {
  Object.assign(notams, { items: [], hasMore: false, lastFetched: null })
  await renew(notams, async (signal, take) => {
    await areSecretsRead
    const isAsked = notamSettings.provider !== null && !notamNeedsApiKey(notamSettings)
    if (!isAsked) return
    const found = await requestNotams(notamSettings, latitude, longitude, signal)
    take({ ...found, lastFetched: Date.now() })
  })
}

/** Asks all services about the chosen place. */
async function refreshAll() {
  if (!place.value) return
  const here = place.value
  await Promise.all([
    fetchWeather(here),
    fetchSolarActivity(),
    fetchElevation(here),
    fetchNotams(here),
  ])
}

const preflight = {
  location,
  place,
  elevation,
  weather,
  solar,
  mag,
  notams,
  notamSettings,
  savedLocations,
  isLoading,
  isWeatherOld,
  isKpOld,
  areNotamsOld,
  launchStatus,
  setManualLocation,
  useGeolocation,
  useIpGeolocationFallback,
  saveCurrentLocation,
  renameSavedLocation,
  deleteSavedLocation,
  applySavedLocation,
  fetchWeather,
  fetchNotams,
  refreshAll,
}

export const usePreflight = () => preflight
