// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { getConfig, isOnlineAndUnmetered, removeConfig, setConfig } from './settings'

// This empties the browser's storage but not the values that the module holds in memory after a
// refused write. Those go when the same key is stored successfully or removed.
beforeEach(() => localStorage.clear())

// An absent setting reads as undefined, so the fallback must not replace other values that merely
// count as false.
it.each([false, 0, '', null, { a: [1] }])('gives back %j rather than the fallback', (value) => {
  setConfig({ setting: value })
  expect(getConfig<'setting', unknown>('setting', 'fallback')).toEqual({ setting: value })
})

it('gives fallbacks without storing them, and leaves absent keys out of a list', () => {
  expect(getConfig('uiScale', 1)).toEqual({ uiScale: 1 })
  expect(localStorage.length).toBe(0)
  setConfig({ lastTab: 'tab_ports' })
  expect(getConfig(['rememberLastTab', 'lastTab'])).toEqual({ lastTab: 'tab_ports' })
  removeConfig('lastTab')
  expect(getConfig('lastTab')).toEqual({})
})

it('keeps a value until the page closes when the storage refuses it', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The methods of `localStorage` live on the prototype, so the refusal is set up there.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(setConfig({ darkTheme: 0 })).toBe(false)
  expect(getConfig('darkTheme')).toEqual({ darkTheme: 0 })
  full.mockRestore()
  // The successful write must also drop the copy in memory. Reading looks there first and would
  // otherwise still give 0.
  expect(setConfig({ darkTheme: 1 })).toBe(true)
  expect(getConfig('darkTheme')).toEqual({ darkTheme: 1 })
  expect(warn).toHaveBeenCalledTimes(1)
})

it('stays off a metered network, and so does what is on the screen', () => {
  // A computed value is cached, so it shows whether a change is really announced and not just
  // readable when asked anew.
  const isButtonShown = computed(isOnlineAndUnmetered)
  expect(isButtonShown.value).toBe(true)
  setConfig({ meteredConnection: true })
  expect([isOnlineAndUnmetered(), isButtonShown.value]).toEqual([false, false])
  setConfig({ meteredConnection: false })
  expect(isButtonShown.value).toBe(true)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // Replacing the getter announces nothing by itself; the event is what makes the computed value
  // look again.
  dispatchEvent(new Event('offline'))
  expect(isButtonShown.value).toBe(false)
})
