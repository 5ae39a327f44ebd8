// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useLogStore } from '@/shell/log/store'
import { PreferenceStorage } from './preferenceStorage'
import { useSettingsStore } from './settings'

/**
 * An absent entry reads as null, since the fallback text 'null' is itself valid JSON.
 */
const stored = () => JSON.parse(localStorage.getItem('userSettings') ?? 'null')

// Each test needs its own Pinia: the store calls load() while it is being set up, so a store kept
// from an earlier test would never read what this one puts into the storage.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

// Without this, the failing setItem and the stubbed chrome would reach into the tests that follow.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('puts the stored settings over the defaults', () => {
  const customMix = { motorOrder: [0, 1], yawOffset: 0 }
  const settings = { craft: { left: '20%' }, stickMode: 1, customMix, watermark: null, own: 5 }
  localStorage.setItem('userSettings', JSON.stringify(settings))
  // Only a record over a record default is merged: craft keeps its stored left of 20% and gains
  // top and size. The default customMix is null, so the stored one is taken whole. A stored null
  // replaces the watermark, and the unknown key own survives.
  expect(useSettingsStore().userSettings).toMatchObject({
    ...settings,
    craft: { left: '20%', top: '60%', size: '40%' },
    sticks: { left: '75%', top: '20%', size: '30%' },
  })
})

// The last two parse without error but are not records, so load() must turn them down as well as
// text that cannot be parsed.
it.each(['not JSON', '[1]', '"text"'])('keeps the defaults when the storage holds %s', (text) => {
  localStorage.setItem('userSettings', text)
  expect(useSettingsStore().userSettings.stickMode).toBe(2)
})

it('stores what has changed, and leaves what another window has changed', () => {
  const settings = useSettingsStore()
  settings.saveSetting('drawCraft', false)
  expect(stored()).toMatchObject({ drawCraft: false, stickMode: 2 })
  const { userSettings } = settings
  const watermark = { ...userSettings.watermark, logo: 'data:,club' }
  // Stands for the other window. This store is not loaded again, so it still holds stickMode 2 and
  // its old logo.
  localStorage.setItem('userSettings', JSON.stringify({ ...stored(), stickMode: 1, watermark }))
  // The dialog gives all that it shows.
  const moved = { ...userSettings.watermark, top: '5%' }
  // stickMode is 2 both before and after, which counts as unchanged, so the stored 1 stays. In the
  // watermark only top differs from before, so the comparison goes down into its parts and leaves
  // the stored logo alone.
  settings.saveAll({ ...userSettings, stickUnits: true, watermark: moved })
  expect(stored()).toMatchObject({ drawCraft: false, stickMode: 1, stickUnits: true })
  expect(stored().watermark).toEqual({ ...watermark, top: '5%' })
})

it('stores a craft type with its own motors, whichever another window has chosen', () => {
  const customMix = { motorOrder: [1, 0, 2], yawOffset: 1 }
  const settings = useSettingsStore()
  settings.saveAll({ mixerConfiguration: 1, customMix })
  const hexacopter = { mixerConfiguration: 7, customMix: { motorOrder: [5, 4, 3], yawOffset: 0 } }
  const choose = () =>
    localStorage.setItem('userSettings', JSON.stringify({ ...stored(), ...hexacopter }))
  choose()
  // Neither the craft type nor its motors change here, so the store's own 1 is not written over
  // the stored 7.
  settings.saveAll({ ...settings.userSettings, stickMode: 3 })
  expect(stored()).toMatchObject(hexacopter)
  // One half of the pair has changed, so both are written: type 1 replaces the stored 7, though
  // this window did not touch the type. Otherwise these three motors would end up under the other
  // craft type.
  settings.saveSetting('customMix', { ...customMix, yawOffset: 2 })
  expect(stored()).toMatchObject({
    mixerConfiguration: 1,
    customMix: { ...customMix, yawOffset: 2 },
  })
  choose()
  // The same from the other side: a new type brings this window's motors along, with the yawOffset
  // of 2 saved before.
  settings.saveSetting('mixerConfiguration', 3)
  expect(stored()).toMatchObject({
    mixerConfiguration: 3,
    customMix: { ...customMix, yawOffset: 2 },
  })
})

it('keeps preferences until the page closes when the storage is full, and tells the pilot', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const failures = () => useLogStore().entries.filter(({ failure }) => failure).length
  const preferences = new PreferenceStorage()
  // Every write now fails as it does when the quota is used up.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  preferences.set('workspaceGraphConfigs', [1])
  preferences.set('activeWorkspace', 2)
  const answer = vi.fn()
  // A second instance gets the value too, so what could not be stored must be held outside the
  // instance that set it.
  new PreferenceStorage().get('workspaceGraphConfigs', answer)
  expect(answer).toHaveBeenCalledExactlyOnceWith([1])
  expect(warn).toHaveBeenCalled()
  // Two writes have failed by now, but only one entry may reach the log.
  expect(failures(), 'told once').toBe(1)

  full.mockRestore()
  preferences.set('activeWorkspace', 3)
  expect(failures()).toBe(1)
})

it('prefers the storage of an extension, whose answer comes later', async () => {
  const items: Record<string, unknown> = { userSettings: { stickMode: 4 } }
  const local = {
    // A missing key gives an empty object and not an error, as the extension storage does.
    get: (key: string) => Promise.resolve(key in items ? { [key]: items[key] } : {}),
    set: (changes: object) => Promise.resolve(void Object.assign(items, changes)),
  }
  vi.stubGlobal('chrome', { storage: { local } })
  const settings = useSettingsStore()
  // The answer comes through a promise, so the defaults show until it has arrived.
  expect(settings.userSettings.stickMode).toBe(2)
  await vi.waitFor(() => expect(settings.userSettings.stickMode).toBe(4))
  // Two saves without a wait between them: the second must build on the outcome of the first, or
  // stickUnits would be lost.
  settings.saveSetting('stickUnits', true)
  settings.saveSetting('stickTrails', true)
  const saved = { stickMode: 4, stickUnits: true, stickTrails: true }
  await vi.waitFor(() => expect(items.userSettings).toMatchObject(saved))
  expect(localStorage.length).toBe(0)
  // A key that was never stored must still be answered, with null.
  const answer = await new Promise((resolve) => new PreferenceStorage().get('absent', resolve))
  expect(answer).toBeNull()
})
