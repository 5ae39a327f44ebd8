// @vitest-environment jsdom
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { addressSetting } from '@/shell/addresses'
import { getConfig, setConfig } from '@/shell/settings'
import { startServices } from '../../../../test/services/startServices'

/**
 * Awaited before any test is set up, because the addresses below need the server's URL.
 */
const services = await startServices()
services.allowHeaders('client_id', 'client_secret', 'x-openaip-api-key')
afterAll(services.close)
// Each start of the application reads them anew.
for (const service of ['weather', 'spaceWeather', 'notam', 'airspace', 'ipLocation']) {
  // Each service gets its own path on the one local server, which is why the routes in the tests
  // begin with names such as /weather.
  const setting = { name: addressSetting(service), content: `${services.url}/${service}` }
  document.head.append(Object.assign(document.createElement('meta'), setting))
}

/**
 * Vitest moves vi.mock above the imports, so the state that its factory uses has to be hoisted as
 * well. A test can replace `read` to hold back every reading of a secret.
 */
const secrets = vi.hoisted(() => ({ stored: new Map<string, unknown>(), read: Promise.resolve() }))
vi.mock('@/account/credentialStore', () => ({
  credentialStore: {
    // Looks up `read` at the time of the call, and the value only once that promise has resolved.
    get: (name: string) => secrets.read.then(() => secrets.stored.get(name)),
    set: async (name: string, value: unknown) => void secrets.stored.set(name, value),
    remove: async (name: string) => void secrets.stored.delete(name),
  },
}))

/** The page's state, as it is after a start of the application. */
async function start(settings: Record<string, unknown> = {}) {
  // The settings have to be there before the import, since usePreflight loads the saved places
  // while its module is evaluated.
  setConfig(settings)
  // The page's state lives at module level. Without the reset, places and reports of one test
  // would carry over into the next.
  vi.resetModules()
  // Both come from the same fresh set of modules, so persistNotamSettings writes the very
  // notamSettings that the page uses.
  const [{ usePreflight }, { persistNotamSettings }] = await Promise.all([
    import('./usePreflight'),
    import('./notamSettings'),
  ])
  return { ...usePreflight(), persistNotamSettings }
}

const zurich = { latitude: 47.37, longitude: 8.54 }
const forecast = 'GET /weather/v1/forecast'

beforeEach(() => {
  localStorage.clear()
  secrets.stored.clear()
  secrets.read = Promise.resolve()
  services.heard.length = 0
})

it('keeps five places, and drops what is none', async () => {
  // The latitude is text by default, so that the test also sees it turned into a number.
  const field = (label: string, latitude: unknown = '47.5') => ({ label, latitude, longitude: 8 })
  // Ten entries: a blank label, a latitude beyond 90, a null and seven good ones. The three bad
  // ones must not count towards the limit, so a to e stay and f and g go.
  const saved = [field(' '), field('Pole', 91), null, ...'abcdefg'].map((entry) =>
    typeof entry === 'string' ? field(entry) : entry,
  )
  const preflight = await start({ preflight_saved_locations: saved })
  expect(preflight.savedLocations.value.map(({ label }) => label).join('')).toBe('abcde')
  expect(preflight.savedLocations.value[0]?.latitude).toBe(47.5)

  // A place has to be chosen, or saving would be refused for the lack of one and not for the full
  // list.
  preflight.setManualLocation(zurich)
  expect(preflight.saveCurrentLocation('Home')).toBe(false)
  // Makes room, so that the next refusal can only come from the blank label.
  preflight.deleteSavedLocation(0)
  expect(preflight.saveCurrentLocation('  ')).toBe(false)
  expect(preflight.saveCurrentLocation('  The field behind the old mill')).toBe(true)
  // The label is trimmed and then cut to 20 characters, which ends it after "the".
  expect(getConfig('preflight_saved_locations').preflight_saved_locations).toMatchObject([
    ...'bcde'.split('').map((label) => ({ label })),
    { label: 'The field behind the', ...zurich },
  ])
})

it('calls the current place by its saved name, as long as it has one', async () => {
  const saved = [{ label: 'Home', ...zurich }, { label: 'Hill', latitude: 1, longitude: 2 }] // prettier-ignore
  const { location, ...preflight } = await start({ preflight_saved_locations: saved })
  preflight.applySavedLocation(0)
  preflight.renameSavedLocation(0, 'Field')
  // Deletes another place than the current one, which must leave name and source alone.
  preflight.deleteSavedLocation(1)
  expect([location.name, location.source]).toEqual(['Field', 'saved'])
  preflight.deleteSavedLocation(0)
  // The coordinates stay when the saved place goes. Only the name falls back to them, with four
  // decimals, and the source to manual.
  expect([location.name, location.source]).toEqual(['47.3700, 8.5400', 'manual'])
})

it('shows the last place only, however late the first one answers', async () => {
  const { refreshAll, setManualLocation, weather, notams } = await start()
  // Slow and failing, so that its error would show if an outdated request could still write to the
  // report.
  services.next(forecast, { delay: 80, status: 500 })
  setManualLocation({ latitude: 10, longitude: 0 })
  const first = refreshAll()
  // The first request must have taken its queued reply before the next one is queued, or the
  // second request could get the failure.
  await vi.waitFor(() => expect(services.heard.map(({ path }) => path)).toContain('/weather/v1/forecast')) // prettier-ignore
  setManualLocation({ latitude: 50, longitude: 0 })
  services.next(forecast, { delay: 160, body: { current: { wind_speed_10m: 5 } } })
  const second = refreshAll()
  // The second refresh has aborted the first, which therefore settles while the second still waits
  // for its 160 ms. Neither its error nor its end of loading may reach the report.
  await first
  expect([weather.loading, weather.error]).toEqual([true, null])
  await second
  expect([weather.loading, weather.current?.windSpeed]).toEqual([false, 5])
  expect(notams.lastFetched).toBeNull()
})

it('stands on what is known when services fail or leave values out', async () => {
  const { refreshAll, setManualLocation, weather, solar, elevation, launchStatus } = await start()
  setManualLocation(zurich)
  // Queued replies are used in order: the failure serves the first refresh, the body without
  // current values the second.
  services.next(forecast, { status: 503 }, { body: { daily: { time: ['2026-06-21'] } } })
  // Only the storm scale breaks off. fetchSolarActivity catches that by itself, so the index stays
  // and no error is reported.
  services.next('GET /spaceWeather/products/noaa-scales.json', { hangUp: true })
  await refreshAll()
  expect(weather.error).toBe('Weather API error: 503')
  expect([solar.kpIndex, solar.stormLevel, solar.error]).toEqual([2.67, null, null])
  // With no weather at all, the space weather is the one thing left to check.
  expect(launchStatus.value.checks.map(({ nameKey }) => nameKey)).toEqual(['preflightCheckSolar'])
  expect(elevation.value).toBe(408)

  services.next('GET /weather/v1/elevation', { body: '' })
  // A table with nothing but its header row is an answer without an index, not an error.
  services.next('GET /spaceWeather/products/noaa-planetary-k-index.json', { body: [['time_tag']] })
  await refreshAll()
  // The second reply clears the error of the first. Its one day is kept although all values but
  // the date are missing, while a current weather without any value becomes null.
  expect(weather).toMatchObject({ error: null, current: null, hourly: [], timezone: null })
  expect(weather.forecast).toMatchObject([{ date: '2026-06-21', tempMax: null }])
  expect([elevation.value, solar.kpIndex, solar.error]).toEqual([null, null, null])
  expect(launchStatus.value.label).toBe('preflightStatusNoData')
})

it('knows how thin the air is, also when only the forecast tells how high the place is', async () => {
  const { refreshAll, setManualLocation, launchStatus } = await start()
  setManualLocation(zurich)
  // Light wind and no precipitation, so that the height is what decides against flying.
  const hot = { wind_speed_10m: 1, wind_gusts_10m: 2, precipitation: 0, weather_code: 0, temperature_2m: 25, pressure_msl: 1013 } // prettier-ignore
  services.next(forecast, { body: { elevation: 3000, current: hot } })
  // Leaves ground.elevation null, so that the 3000 m of the forecast take its place.
  services.next('GET /weather/v1/elevation', { status: 503 })
  await refreshAll()
  expect(launchStatus.value.label).toBe('preflightStatusNoGo')
})

it('asks nobody while the network is switched off', async () => {
  const { refreshAll, setManualLocation, weather } = await start({ meteredConnection: true })
  setManualLocation(zurich)
  await refreshAll()
  expect(weather.error).toBe('The network is switched off')
  // Covers all services, not just the weather whose error is checked above.
  expect(services.heard).toEqual([])
})

it.each([
  ['faa', 'me:se:cret', 25, 'km', '13', { client_id: 'me', client_secret: 'se:cret' }],
  ['faa', ' me : secret ', 0.3, 'NM', '1', { client_id: 'me', client_secret: 'secret' }],
  ['openaip', ' abc ', 25, 'km', '25000', { 'x-openaip-api-key': 'abc' }],
] as const)(
  'asks %s with "%s" within %d %s',
  async (provider, key, radius, unit, sent, headers) => {
    const stored = {
      faa: 'preflight_notam_faa_api_key',
      openaip: 'preflight_notam_openaip_api_key',
    }
    // Stored before the start. No further wait is needed, as fetchNotams itself awaits
    // areSecretsRead before it looks at the key.
    secrets.stored.set(stored[provider], key)
    const { fetchNotams, notams } = await start({
      preflight_notam_provider: provider,
      preflight_notam_radius: radius,
      preflight_notam_radius_unit: unit,
    })
    await fetchNotams(zurich)
    const [request] = services.heard
    // The credentials are split at the first colon, so "me:se:cret" gives the secret "se:cret",
    // and blanks around either part are dropped.
    expect(request?.headers).toMatchObject(headers)
    // The FAA is asked in whole nautical miles: 25 km are 13.5 and go out as 13, while 0.3 goes
    // out as 1 and not as 0. OpenAIP is asked in metres, so 25 km become 25000.
    expect(request?.query.get(provider === 'faa' ? 'locationRadius' : 'dist')).toBe(sent)
    expect(notams.error).toBeNull()
    // Two notices with the same number both stay in the list.
    expect(notams.items.map(({ id }) => id)).toEqual(
      provider === 'faa' ? ['A0123/26', 'A0123/26'] : ['a1', 'a2'],
    )
  },
)

it('reads each page of the airspace around, and hides none of it', async () => {
  secrets.stored.set('preflight_notam_openaip_api_key', 'abc')
  const { areNotamsOld, fetchNotams, notams } = await start({ preflight_notam_provider: 'openaip' }) // prettier-ignore
  const route = 'GET /airspace/api/airspaces'
  // Claims two pages in all, which is what makes the code ask for the second.
  const page = (...items: object[]) => ({ body: { items, totalPages: 2 } })
  // One entry has type 21 and one has none. Both must still be listed, under the general word.
  services.next(route, page({ _id: 'a', type: 21 }, { _id: 'b' }), page({ _id: 'c', type: 1 }))
  await fetchNotams(zurich)
  expect(services.heard.map(({ query }) => query.get('page'))).toEqual(['1', '2'])
  // What matters most comes first.
  expect(notams.items.map(({ id, body }) => [id, body])).toEqual([
    ['c', 'Restricted: Unknown'],
    ['a', 'Airspace: Unknown'],
    ['b', 'Airspace: Unknown'],
  ])
  expect(notams.hasMore).toBe(false)

  // Six pages are claimed but reading stops after five, so five items arrive and hasMore tells of
  // the rest.
  services.next(route, ...Array.from({ length: 5 }, () => ({ body: { items: [{}], totalPages: 6 } }))) // prettier-ignore
  await fetchNotams(zurich)
  expect([notams.items.length, notams.hasMore]).toEqual([5, true])

  // Each page has its own time. One that takes too long takes none of the others with it.
  const late = AbortSignal.abort(new DOMException('', 'TimeoutError'))
  const timeout = vi.spyOn(AbortSignal, 'timeout')
  // The first page gets a signal that never fires, the second one that has already timed out. The
  // item of the first is kept, and the lost page shows as hasMore instead of an error.
  timeout.mockReturnValueOnce(new AbortController().signal).mockReturnValueOnce(late)
  services.next(route, page({}))
  await fetchNotams(zurich)
  expect([notams.items.length, notams.hasMore, notams.error]).toEqual([1, true, null])
  timeout.mockRestore()

  expect(areNotamsOld.value).toBe(false)
  // Imported only after the start, because the reset of modules gives the page a new clock. An
  // earlier import would move a clock that nobody reads.
  const { now } = await import('./clock')
  // Two hours, well past the one hour after which notices count as old.
  now.value += 2 * 3_600_000
  expect(areNotamsOld.value).toBe(true)
})

it('knows how old the weather is, also when an old answer comes', async () => {
  const { refreshAll, setManualLocation, launchStatus } = await start()
  const { now } = await import('./clock')
  setManualLocation(zurich)
  const calm = { wind_speed_10m: 1, wind_gusts_10m: 2, precipitation: 0, weather_code: 0, temperature_2m: 20 } // prettier-ignore
  const answer = (time?: string) => ({ body: { utc_offset_seconds: 7200, current: { ...calm, time } } }) // prettier-ignore
  const quiet = { body: [['time_tag', 'Kp'], ['2026-06-21 09:00:00.000', '1.00']] } // prettier-ignore
  services.next('GET /spaceWeather/products/noaa-planetary-k-index.json', quiet, quiet)

  // The first answer tells no time and counts as of now. The second tells 12:00 at an offset of
  // 7200 seconds, so it held at 10:00 UTC, however recently it was fetched.
  services.next(forecast, answer(), answer('2026-06-20T12:00'))
  await refreshAll()
  expect(launchStatus.value.label).toBe('preflightStatusGo')
  // No request is made here: the verdict follows the clock alone.
  now.value += 2 * 3_600_000
  expect(launchStatus.value.label).toBe('preflightStatusNoData')
  // Set back, so that the next verdict comes from the time in the answer and not from the moved
  // clock.
  now.value -= 2 * 3_600_000
  await refreshAll()
  expect(launchStatus.value).toMatchObject({ label: 'preflightStatusNoData', advice: 'preflightWeatherOld' }) // prettier-ignore
})

// No colon, no id, no secret, and a secret of blanks only.
it.each(['me', ':secret', 'me:', 'me: '])('does not ask with the credentials "%s"', async (key) => {
  secrets.stored.set('preflight_notam_faa_api_key', key)
  const { fetchNotams, notams } = await start({ preflight_notam_provider: 'faa' })
  await fetchNotams(zurich)
  expect(notams.error).toBe('FAA API key must be in format client_id:client_secret')
  expect(services.heard).toEqual([])
})

it('gives up on notices after a while, and drops them with their provider', async () => {
  secrets.stored.set('preflight_notam_openaip_api_key', 'abc')
  const { fetchNotams, notams, notamSettings } = await start({ preflight_notam_provider: 'openaip' }) // prettier-ignore
  services.next('GET /airspace/api/airspaces', { delay: 500 })
  // Keeps the real function, as the spy would otherwise call itself. Its 50 ms run out well before
  // the reply's 500.
  const { timeout: wait } = AbortSignal
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => wait(50))
  await fetchNotams(zurich)
  // The code still asks for its full 15 seconds; only the spy shortens them.
  expect(timeout).toHaveBeenCalledWith(15_000)
  expect(notams.error).toBe('OpenAIP API request timed out')
  timeout.mockRestore()

  // This call is still waiting for the secrets when the provider goes, and the next call aborts
  // it. Whichever way it ends, it must leave no items and no loading behind.
  const late = fetchNotams(zurich)
  notamSettings.provider = null
  await Promise.all([late, fetchNotams(zurich)])
  expect(notams).toMatchObject({ items: [], error: null, loading: false, lastFetched: null })
})

it('leaves what another window has changed', async () => {
  const home = { label: 'Home', ...zurich }
  const hill = { label: 'Hill', latitude: 1, longitude: 2 }
  const { notamSettings, ...preflight } = await start({ preflight_saved_locations: [home, hill] })
  const valley = { label: 'Valley', latitude: 3, longitude: 4 }
  // Stands for the other window: it changes order, content and radius in the settings while the
  // page still holds its old copies.
  setConfig({ preflight_saved_locations: [valley, hill, home], preflight_notam_radius: 50 })
  secrets.stored.set('preflight_notam_faa_api_key', 'me:secret')

  // Index 0 means Home in the page's own list, though Home is now last in the settings. It is
  // found by its content, so Valley is not renamed by mistake.
  preflight.renameSavedLocation(0, 'Field')
  // The rename has read the list anew, so index 1 now means Hill in the order of the other window.
  preflight.deleteSavedLocation(1)
  // The only setting changed here. The radius of 50 and the key, both written elsewhere since the
  // start, must survive the saving.
  notamSettings.radiusUnit = 'km'
  await preflight.persistNotamSettings()
  expect(getConfig(['preflight_saved_locations', 'preflight_notam_radius'])).toEqual({
    preflight_saved_locations: [valley, { ...home, label: 'Field' }],
    preflight_notam_radius: 50,
  })
  expect(secrets.stored.get('preflight_notam_faa_api_key')).toBe('me:secret')
})

it('never writes over secrets that are still being read', async () => {
  secrets.stored.set('preflight_notam_faa_api_key', 'me:secret')
  let answer = () => {}
  // The promise runs its function at once, so `answer` holds the resolver before the start and the
  // secrets stay unread until it is called.
  secrets.read = new Promise((resolve) => (answer = resolve))
  const { notamSettings, persistNotamSettings } = await start({ preflight_notam_radius: '-3' })
  // A negative radius, here even as text, gives way to the default of 25.
  expect(notamSettings.radius).toBe(25)
  notamSettings.radiusUnit = 'km'
  // Begun while the key is still unknown to the page. Writing at this moment would replace the
  // stored key with nothing.
  const written = persistNotamSettings()
  answer()
  await written
  expect(secrets.stored.get('preflight_notam_faa_api_key')).toBe('me:secret')
  expect(getConfig('preflight_notam_radius_unit')).toEqual({ preflight_notam_radius_unit: 'km' })
  // Keys belong in the credential store and must not turn up among the plain settings.
  expect(JSON.stringify({ ...localStorage })).not.toContain('secret')
})

it('finds a place by the device, or by its address once the pilot has agreed', async () => {
  // Fails unless a test step says otherwise, which sends useGeolocation on to the network address.
  const getCurrentPosition = vi.fn<Geolocation['getCurrentPosition']>((_, fail) =>
    fail?.({ message: 'No satellites' } as GeolocationPositionError),
  )
  vi.stubGlobal('navigator', { onLine: true, geolocation: { getCurrentPosition } })
  const { location, useGeolocation, setManualLocation } = await start()
  await expect(useGeolocation()).rejects.toThrow('IP_CONSENT_NEEDED')
  // The consent is checked before the request, so nothing has gone out yet.
  expect(services.heard).toEqual([])
  setConfig({ preflight_ip_geolocation_consent: true })
  await useGeolocation()
  // A position by address never counts as exact, hence the guess.
  expect(location).toMatchObject({ name: '47.3700, 8.5400', source: 'ip', isGuess: true })

  // In metres: 40 km is too coarse to be more than a guess, 20 m is exact.
  for (const accuracy of [40_000, 20]) {
    const coords = { latitude: 3, longitude: 4, accuracy }
    getCurrentPosition.mockImplementationOnce((found) => found({ coords } as GeolocationPosition))
    await useGeolocation()
    expect(location).toMatchObject({ source: 'geolocation', isGuess: accuracy > 1000 })
  }

  // Answers in a microtask, so that the synchronous choice below comes first.
  getCurrentPosition.mockImplementation((found) =>
    queueMicrotask(() => found({ coords: { latitude: 5, longitude: 6 } } as GeolocationPosition)),
  )
  const looking = useGeolocation()
  setManualLocation({ latitude: 1, longitude: 2 })
  await looking
  // setFoundLocation sees that the place is no longer the one it started with and drops what the
  // device found.
  expect(location.name, 'what the pilot chose meanwhile').toBe('1.0000, 2.0000')

  // Consent has been given by now, so the refusal can only come from the network being switched
  // off.
  setConfig({ meteredConnection: true })
  getCurrentPosition.mockImplementation((_, fail) => fail?.({} as GeolocationPositionError))
  await expect(useGeolocation()).rejects.toThrow('Internet access is disabled')
})
