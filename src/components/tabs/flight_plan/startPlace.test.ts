/*
 * Checks the order in which places are tried: the device, then the plan, then the lookup by
 * address, then a fixed place. The browser's geolocation and the lookup are replaced by mocks, and
 * time is faked, so that a silent browser costs no real waiting.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { findStartPlace } from './startPlace'

/**
 * Mocks of modules are lifted above ordinary constants, so what their factory uses must be hoisted
 * too.
 */
const lookupIpLocation = vi.hoisted(() => vi.fn())
const hasDeclinedIpGeolocation = vi.hoisted(() => vi.fn())
vi.mock('../shared/ipLocation', () => ({ hasDeclinedIpGeolocation, lookupIpLocation }))
vi.useFakeTimers()

type Locate = Geolocation['getCurrentPosition']
const here = { latitude: 46.2, longitude: 6.15 }
const refuse: Locate = (_, fail) => fail?.({ message: 'refused' } as GeolocationPositionError)
const stayUnanswered: Locate = () => {}

beforeEach(() => lookupIpLocation.mockResolvedValue({ lat: 47.37, lon: 8.54 }))

it.each<[string, Locate | undefined, number]>([
  ['tells', (found) => found({ coords: here } as GeolocationPosition), 46.2],
  ['refuses', refuse, 47.37],
  ['still asks the pilot', stayUnanswered, 47.37],
  ['has no such thing', undefined, 47.37],
])('finds a place when the browser %s', async (_, getCurrentPosition, latitude) => {
  vi.stubGlobal('navigator', { geolocation: getCurrentPosition && { getCurrentPosition } })
  const place = findStartPlace(() => undefined)
  // A browser that stays unanswered calls neither callback. That row passes only because the
  // search gives up by itself within these 15 seconds.
  await vi.advanceTimersByTimeAsync(15_000)
  expect((await place).latitude).toBe(latitude)
})

it('starts somewhere when nobody tells where', async () => {
  vi.stubGlobal('navigator', {})
  lookupIpLocation.mockResolvedValue(null)
  expect(await findStartPlace(() => undefined)).toEqual({ latitude: -33.8523, longitude: 151.2108 })
})

it('asks the pilot only when that may help, and not again after a no', async () => {
  vi.stubGlobal('navigator', {})
  // Forgets the calls of earlier tests, which share this mock, but keeps what it answers.
  lookupIpLocation.mockClear()
  expect(await findStartPlace(() => here)).toEqual(here)
  expect(lookupIpLocation).not.toHaveBeenCalled()
  hasDeclinedIpGeolocation.mockReturnValue(true)
  await findStartPlace(() => undefined)
  // False is the negated refusal: the lookup still takes place, but is told not to ask.
  expect(lookupIpLocation).toHaveBeenCalledWith(false)
})
