// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { getConfig, setConfig } from '@/shell/settings'
import { useConnectionBookmarks } from './connectionBookmarks'

// The list outlives a store in `localStorage`, so without this each test would begin with the
// bookmarks of the one before.
beforeEach(() => localStorage.clear())
afterEach(() => vi.unstubAllGlobals())

/** The store as the next start of the application finds it. */
const load = () => useConnectionBookmarks(setActivePinia(createPinia()))
const stored = () => getConfig('connectionBookmarks').connectionBookmarks

it.each([
  ['a browser', {}, 'ws://127.0.0.1:6761'],
  ['the desktop shell', { dravolinexDesktop: {} }, 'tcp://127.0.0.1:5761'],
  ['the Android shell', { dravolinexNative: { platform: 'android' } }, 'tcp://127.0.0.1:5761'],
])('starts in %s with a simulator on the same machine', (_, shell, url) => {
  // The shell is told by a global object; with none stubbed, the code takes itself to be in a
  // browser.
  for (const [name, bridge] of Object.entries(shell)) vi.stubGlobal(name, bridge)
  expect(load().bookmarks).toEqual([{ name: 'Dravolinex SITL', url }])
  expect(stored()).toEqual([{ name: 'Dravolinex SITL', url }])
})

it('takes over what is usable of a stored list', () => {
  const many = Array.from({ length: 60 }, (_, i) => ({ url: `ws://10.0.0.${i}`, name: `${i}` }))
  // Just the last of these is usable: its address is trimmed, and the address stands in for a name
  // that is no string.
  const damaged = [null, 'ws://a', { url: '  ' }, { url: 7 }, { url: ' ws://A ', name: 3 }]
  setConfig({ connectionBookmarks: [...damaged, { url: 'WS://a', name: 'Again' }, ...many] })
  const { bookmarks } = load()
  expect(bookmarks).toHaveLength(50)
  expect(bookmarks.slice(0, 2)).toEqual([{ name: 'ws://A', url: 'ws://A' }, many[0]])

  // Something stored that is no list gives an empty one, not the simulator of a first start.
  setConfig({ connectionBookmarks: { url: 'ws://a' } })
  expect(load().bookmarks).toEqual([])
})

it('saves an address once, as it was first written', () => {
  const { save, remove, find } = load()
  save(' ws://Bridge.local ', ' Bridge ')
  save('WS://bridge.LOCAL', 'Workshop')
  expect(find('ws://bridge.local')).toEqual({ name: 'Workshop', url: 'ws://Bridge.local' })
  // Without a name, the address as typed this time becomes the name, even in place of `Workshop`.
  expect(save('ws://BRIDGE.local')).toMatchObject({ name: 'ws://BRIDGE.local' })
  // The simulator from the first start and the one bridge.
  expect(load().bookmarks).toHaveLength(2)

  // 300 characters go in, and the address is cut to 253.
  expect(save('ws://'.padEnd(300, 'x'))?.url).toHaveLength(253)
  expect(save('  ', 'Nothing')).toBeUndefined()
  expect([remove('ws://bridge.local'), remove('ws://bridge.local')]).toEqual([true, false])
})

it('refuses the fifty-first, but still renames', () => {
  const { save } = load()
  for (let i = 0; i < 60; i++) save(`ws://10.0.0.${i}`)
  expect(stored()).toHaveLength(50)
  expect(save('ws://new')).toBeUndefined()
  expect(save('ws://10.0.0.1', 'First')).toMatchObject({ name: 'First' })
})

it('keeps what another window has changed meanwhile', () => {
  // Both stores are loaded before either saves, so neither has seen the other's bookmark. Writing
  // back its own copy would lose that bookmark; each change has to start from what is stored.
  const [one, other] = [load(), load()]
  one.save('ws://one')
  other.save('ws://other')
  one.remove('ws://127.0.0.1:6761')
  expect(stored()).toMatchObject([{ url: 'ws://one' }, { url: 'ws://other' }])
  // The change also brings the other window's bookmark into this store's own list.
  expect(one.bookmarks).toEqual(stored())
})
