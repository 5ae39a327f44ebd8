// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { addresses } from '@/shell/addresses'
import { useLogStore } from '@/shell/log/store'
import { setConfig } from '@/shell/settings'
import { startServices } from '../../test/services/startServices'
import { buildApi } from './buildApi'
import { credentialStore } from './credentialStore'
import { loginApi } from './loginApi'

/**
 * Awaited at the top level, so the address is known before any test is set up. The one server is
 * shared by all tests and closed after the last.
 */
const services = await startServices()
afterAll(services.close)

// Reads of boards and releases are cached in the session storage, so without clearing it one test
// would be answered from another's data. The fresh Pinia starts the log empty, and `heard` is
// emptied in place because the service object is shared.
beforeEach(() => {
  setActivePinia(createPinia())
  addresses.build = `${services.url}/build`
  sessionStorage.clear()
  services.heard.length = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const logged = () => useLogStore().entries.map(({ message }) => message)

it.each<[string, () => Promise<unknown>]>([
  ['GET /api/targets', () => buildApi.loadTargets()],
  ['GET /api/targets/A%2FB', () => buildApi.loadTargetReleases('A/B')],
  ['GET /api/builds/1.2.3/A%2FB', () => buildApi.loadTarget('A/B', '1.2.3')],
  ['GET /api/options/1.2.3', () => buildApi.loadOptions('1.2.3')],
  ['GET /api/options/1.2.3/k', () => buildApi.loadOptionsByBuildKey('1.2.3', 'k')],
  ['GET /api/releases/1.2.3/commits', () => buildApi.loadCommits('1.2.3')],
  ['POST /api/builds', () => buildApi.requestBuild({ target: 'A' })],
  ['GET /api/builds/k/status', () => buildApi.requestBuildStatus('k')],
  ['GET /api/builds/k/json', () => buildApi.requestBuildOptions('k')],
  ['GET /api/support/commands', () => buildApi.getSupportCommands()],
  ['GET /api/app/devices', () => buildApi.loadDeviceFilters()],
])('reads the answer to %s', async (route, call) => {
  // Only the first space is replaced: "GET /api/targets" becomes "GET /build/api/targets". Status
  // 202 shows that a build which is merely accepted counts as an answer, too.
  services.next(route.replace(' ', ' /build'), { status: 202, body: ['answer'] })
  expect(await call()).toEqual(['answer'])
  expect(services.heard[0]?.headers).toHaveProperty('x-cfg-ver')
  expect(services.heard[0]?.headers).not.toHaveProperty('authorization')
})

// The bytes 58, 48, 48 are the characters of ":00". The second support request gets 201, which
// other calls accept, but `submitSupportData` takes 200 alone and so gives null.
it('reads firmware as bytes, and tiles and support numbers as text', async () => {
  services.next('GET /build/files/a.hex', { body: ':00' })
  services.next('GET /build/api/app/sponsors/dark/flash', { body: '<b>A</b>' })
  services.next('POST /build/api/support', { body: '42' }, { status: 201, body: '43' })
  expect(await buildApi.loadTargetFirmware('/files/a.hex')).toEqual(new Uint8Array([58, 48, 48]))
  expect(await buildApi.loadSponsorTile('dark', 'flash')).toBe('<b>A</b>')
  expect(await buildApi.submitSupportData('status')).toBe('42')
  expect(await buildApi.submitSupportData('status')).toBeNull()
})

it('says who asks, if somebody is signed in', async () => {
  await credentialStore.set('userToken', 'mine')
  await credentialStore.set('accessToken', { token: 'short', expiry: Date.now() + 999_999 })
  await buildApi.loadDeviceFilters()
  expect(services.heard[0]?.headers.authorization).toBe('Bearer short')
  await credentialStore.remove('userToken')
})

// Both calls share one pending question and its three seconds of patience. The second call
// therefore needs no further advance of the clock: that patience has already run out. Answering at
// the end lets `findToken` forget the question, which would otherwise stay pending for later
// tests.
it('waits a moment for a silent login service, once, and then asks without a name', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => Response.json('answer'))
  let answer = () => {}
  const silence = new Promise<null>((resolve) => (answer = () => resolve(null)))
  vi.spyOn(loginApi, 'getAccessToken').mockReturnValueOnce(silence)
  const first = buildApi.loadDeviceFilters()
  await vi.advanceTimersByTimeAsync(3000)
  expect(await first).toBe('answer')
  expect(await buildApi.loadDeviceFilters()).toBe('answer')
  answer()
})

// The limit is on the silence between pieces, not on the whole download. At 25 s the six pieces
// arrive from 0 to 125 s and the stream closes at 150 s; at 31 s the wait for the second piece is
// already too long.
it.each([
  { pause: 25, whole: true },
  { pause: 31, whole: false },
])('loads firmware for as long as something comes every $pause s', async ({ pause, whole }) => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => {
    let left = 6
    const body = new ReadableStream({
      start(stream) {
        // The replaced `fetch` does not tie the signal to the body, so the abort has to be passed
        // on by hand for the reading to fail.
        signal.addEventListener('abort', () => stream.error(signal.reason))
        setTimeout(function next() {
          if (signal.aborted) return
          if (left-- === 0) return stream.close()
          stream.enqueue(Uint8Array.of(left))
          setTimeout(next, pause * 1000)
        })
      },
    })
    return new Response(body)
  })
  // The failure is caught right away, because it happens while the clock is being advanced, before
  // `loading` is awaited.
  const loading = buildApi.loadTargetFirmware('/a').catch(() => 'failed')
  await vi.advanceTimersByTimeAsync(200_000)
  expect(await loading).toEqual(whole ? Uint8Array.of(5, 4, 3, 2, 1, 0) : 'failed')
})

it('asks nobody while the network is switched off', async () => {
  setConfig({ meteredConnection: true })
  await expect(buildApi.requestBuild({})).rejects.toThrow('switched off')
  await expect(buildApi.submitSupportData('')).rejects.toThrow('switched off')
  // The setup before each test does not reset this setting, so it is put back here.
  setConfig({ meteredConnection: false })
  expect(services.heard).toEqual([])
})

it('asks again for the boards after an hour, not before', async () => {
  // Only the date is faked, so the real requests to the test server still run on real timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  services.next('GET /build/api/targets', { body: [1] }, { body: [2] })
  const answers: unknown[] = []
  // Each number is a step from the time before: the reads happen at 0, 59 and 60 minutes. At
  // exactly one hour the age is no longer below `cacheTime`, so the service is asked again.
  for (const minutes of [0, 59, 1]) {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    answers.push(await buildApi.loadTargets())
  }
  expect(answers).toEqual([[1], [1], [2]])
  expect(services.heard).toHaveLength(2)
})

// A 403 is logged and gives null, a 404 gives null and a 500 throws its text. None of them is
// stored, so the fourth read reaches the service and gets the list.
it('keeps no refusal for the list of boards', async () => {
  const route = 'GET /build/api/targets'
  services.next(
    route,
    { status: 403, body: ['no'] },
    { status: 404 },
    { status: 500, body: 'Ouch' },
  )
  services.next(route, { body: ['board'] })
  expect(await buildApi.loadTargets()).toBeNull()
  expect(logged()).toHaveLength(1)
  expect(await buildApi.loadTargets()).toBeNull()
  await expect(buildApi.loadTargets()).rejects.toThrow('Ouch')
  expect(await buildApi.loadTargets()).toEqual(['board'])
})

it('has no device filters, and no failure, without a service', async () => {
  services.next('GET /build/api/app/devices', { hangUp: true })
  expect(await buildApi.loadDeviceFilters()).toBeNull()
  addresses.build = ''
  expect(await buildApi.loadDeviceFilters()).toBeNull()
  expect(services.heard).toHaveLength(1)
})
