// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { addresses } from './addresses'
import { withAnalytics } from './analytics'
import { setConfig } from './settings'

it('never holds more than one connection to a service that hangs, and none after an opt-out', async () => {
  vi.useFakeTimers()
  // The real `AbortSignal.timeout` does not follow the fake clock, so an equivalent is built on
  // the faked `setTimeout`.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((time) => {
    const controller = new AbortController()
    setTimeout(() => controller.abort(), time)
    return controller.signal
  })
  setActivePinia(createPinia())
  addresses.analytics = 'https://analytics.test'
  const reported: string[] = []
  vi.stubGlobal('fetch', (address: string, { signal }: { signal: AbortSignal }) => {
    reported.push(address.slice(addresses.analytics.length))
    // Never answers; it fails only when the time limit aborts it.
    return new Promise((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)))
  })

  // Creating the client queues its settings report ahead of the two views.
  withAnalytics((client) => ['landing', 'help'].forEach((tab) => client.sendAppView(tab)))
  await vi.advanceTimersByTimeAsync(4000)
  expect(reported).toEqual(['/analytics/settings'])
  await vi.advanceTimersByTimeAsync(2000)
  // The settings report is aborted at 5 s, which lets the first view go out; the second still
  // waits.
  expect(reported).toEqual(['/analytics/settings', '/analytics/view'])
  // The second view is already queued, but the opt-out is checked again just before its fetch.
  setConfig({ analyticsOptOut: true })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reported).toHaveLength(2)
})
