import { customRef, triggerRef } from 'vue'

/**
 * The application's settings: one JSON value under each name, in the page's own storage. The store
 * knows no defaults; whoever reads a setting says what an absent one means.
 */

// A full or refused storage must not stop anybody: the value then lasts until the page closes.
const unstored = new Map<string, unknown>()

function read(key: string): unknown {
  if (unstored.has(key)) return unstored.get(key)
  try {
    return JSON.parse(localStorage.getItem(key) ?? '') as unknown
  } catch {
    // Never stored, not written by us, or no storage at all: the setting is absent.
    return undefined
  }
}

/**
 * The stored settings among `keys`, by name: `getConfig('uiScale', 1).uiScale`. With a fallback, an
 * absent setting gives that; a stored false, 0 or null is a value.
 */
export function getConfig<K extends string, T>(key: K, fallback: T): Record<K, T>
export function getConfig<K extends string>(keys: K | K[]): Partial<Record<K, unknown>>
export function getConfig(keys: string | string[], fallback?: unknown): Record<string, unknown> {
  const found: Record<string, unknown> = {}
  for (const key of [keys].flat()) {
    const stored = read(key)
    const value = stored === undefined ? fallback : stored
    if (value !== undefined) found[key] = value
  }
  return found
}

/** False when some of them last only until the page closes. */
export function setConfig(settings: Record<string, unknown>): boolean {
  let areStored = true
  for (const [key, value] of Object.entries(settings)) {
    try {
      localStorage.setItem(key, JSON.stringify(value))
      unstored.delete(key)
    } catch (error) {
      console.warn(`The setting ${key} lasts only until the page closes:`, error)
      unstored.set(key, value)
      areStored = false
    }
  }
  if ('meteredConnection' in settings) triggerRef(network)
  return areStored
}

export function removeConfig(key: string): void {
  unstored.delete(key)
  try {
    localStorage.removeItem(key)
  } catch (error) {
    console.warn(`The setting ${key} could not be removed:`, error)
  }
}

/** The names of all that is stored, also by others than the settings. */
export function storedKeys(): string[] {
  try {
    return Object.keys(localStorage)
  } catch (error) {
    console.warn('This browser keeps no settings:', error)
    return []
  }
}

const network = customRef<boolean>((track, trigger) => {
  // Another window may have the option open.
  for (const event of ['online', 'offline', 'storage'])
    globalThis.addEventListener?.(event, trigger)
  return {
    get() {
      track()
      return navigator.onLine && getConfig('meteredConnection', false).meteredConnection !== true
    },
    set: trigger,
  }
})

/** Whether a feature may use the network on its own account. What is computed from it follows at once. */
export const isOnlineAndUnmetered = () => network.value
