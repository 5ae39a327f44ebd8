// @vitest-environment jsdom
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { addresses } from '@/shell/addresses'
import { getConfig, setConfig } from '@/shell/settings'
import { startServices } from '../../../../test/services/startServices'
import { hasDeclinedIpGeolocation, hasIpGeolocationConsent, lookupIpLocation } from './ipLocation'

const services = await startServices()
afterAll(services.close)

const ask = vi.fn<() => boolean>()
beforeEach(() => {
  vi.stubGlobal('confirm', ask.mockReset().mockReturnValue(true))
  addresses.ipLocation = `${services.url}/ipLocation`
  localStorage.clear()
  services.heard.length = 0
})

const zurich = { lat: 47.37, lon: 8.54 }
const route = 'GET /ipLocation/json/'

it('asks the pilot once, and nobody before he has agreed', async () => {
  expect(await lookupIpLocation(false)).toBeNull()
  expect(ask).not.toHaveBeenCalled()
  ask.mockReturnValueOnce(false)
  expect(await lookupIpLocation(true)).toBeNull()
  expect(services.heard).toEqual([])
  expect([hasIpGeolocationConsent(), hasDeclinedIpGeolocation()]).toEqual([false, true])

  expect(await lookupIpLocation(true)).toEqual(zurich)
  expect(await lookupIpLocation(true)).toEqual(zurich)
  expect(ask).toHaveBeenCalledTimes(2)
})

it.each([
  ['a metered connection', () => setConfig({ meteredConnection: true })],
  ['no service', () => (addresses.ipLocation = '')],
])('asks nobody over %s', async (_, arrange) => {
  arrange()
  expect(await lookupIpLocation(true)).toBeNull()
  expect(ask).not.toHaveBeenCalled()
  expect(getConfig('preflight_ip_geolocation_consent')).toEqual({})
})

it.each([
  { status: 429, body: { latitude: 1, longitude: 1 } },
  { body: { latitude: 91, longitude: 1 } },
  { body: { latitude: 1 } },
  { body: { latitude: '', longitude: 'east' } },
  { body: null },
  { body: 'Too many requests' },
  { hangUp: true },
])('knows no place by $status $body', async (answer) => {
  services.next(route, answer)
  expect(await lookupIpLocation(true)).toBeNull()
  expect(await lookupIpLocation(true)).toEqual(zurich)
})

it('waits ten seconds at most', async () => {
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  expect(await lookupIpLocation(true)).toBeNull()
  expect(timeout).toHaveBeenCalledWith(10_000)
})
