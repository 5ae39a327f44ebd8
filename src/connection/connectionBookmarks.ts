import { defineStore } from 'pinia'
import { ref } from 'vue'
import { isAndroidShell, isDesktopShell } from '@/shell/platform'
import { getConfig, setConfig } from '@/shell/settings'

/** An address that the pilot has saved. */
export interface Bookmark {
  name: string
  url: string
}

const mostBookmarks = 50
const longestText = 253

const normalize = (text: unknown) =>
  typeof text === 'string' ? text.trim().slice(0, longestText) : ''
const keyOf = (address: unknown) => normalize(address).toLowerCase()

const find = (bookmarks: Bookmark[], address: unknown) =>
  bookmarks.find(({ url }) => keyOf(url) === keyOf(address))

/** Takes over what is usable of a stored list. */
function clean(stored: unknown): Bookmark[] {
  const bookmarks: Bookmark[] = []
  for (const one of Array.isArray(stored) ? stored : []) {
    const { name, url } = Object(one) as Record<string, unknown>
    const address = normalize(url)
    if (!address || find(bookmarks, address) || bookmarks.length === mostBookmarks) continue
    bookmarks.push({ name: normalize(name) || address, url: address })
  }
  return bookmarks
}

/** A simulator on the same machine, at the address that this platform can open. */
const simulator = (): Bookmark => ({
  name: 'Dravolinex SITL',
  url: isDesktopShell() || isAndroidShell() ? 'tcp://127.0.0.1:5761' : 'ws://127.0.0.1:6761',
})

export const useConnectionBookmarks = defineStore('connectionBookmarks', () => {
  const load = () => clean(getConfig('connectionBookmarks', [simulator()]).connectionBookmarks)
  const bookmarks = ref(load())
  const store = () => setConfig({ connectionBookmarks: bookmarks.value })
  if (getConfig('connectionBookmarks').connectionBookmarks === undefined) store()

  return {
    bookmarks,

    find: (address: string) => find(bookmarks.value, address),

    /** Saves an address or renames a saved one; gives nothing when there is no room or no address. */
    save(address: string, name = ''): Bookmark | undefined {
      const url = normalize(address)
      const label = normalize(name) || url
      // Another window may have changed them.
      bookmarks.value = load()
      const saved = find(bookmarks.value, url)
      if (saved) saved.name = label
      else if (!url || bookmarks.value.length >= mostBookmarks) return undefined
      else bookmarks.value.push({ name: label, url })
      store()
      return find(bookmarks.value, url)
    },

    remove(address: string): boolean {
      bookmarks.value = load()
      const bookmark = find(bookmarks.value, address)
      if (!bookmark) return false
      bookmarks.value = bookmarks.value.filter((one) => one !== bookmark)
      store()
      return true
    },
  }
})
