/** The storage that a browser extension offers its pages. */
interface ExtensionArea {
  get(key: string): Promise<Record<string, unknown>>
  set(items: Record<string, unknown>): Promise<void>
}

interface Area {
  get(key: string, callback: (value: unknown) => void): void
  set(key: string, value: unknown): void
}

const extensionArea = (area: ExtensionArea): Area => ({
  get(key, callback) {
    area.get(key).then(
      (items) => callback(items[key] ?? null),
      () => callback(null),
    )
  },
  set(key, value) {
    area.set({ [key]: value }).catch((error: unknown) => {
      console.warn(`Saving the preference ${key} failed:`, error)
    })
  },
})

const textArea = (storage: Pick<Storage, 'getItem' | 'setItem'>): Area => ({
  get(key, callback) {
    callback(readJson(storage.getItem(key)))
  },
  set(key, value) {
    try {
      storage.setItem(key, JSON.stringify(value))
    } catch (error) {
      console.warn(`Saving the preference ${key} failed:`, error)
    }
  },
})

function readJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    // Not written by us: the same as nothing.
    return null
  }
}

// One for all, as the page's storage would be.
const memory = new Map<string, string>()
const memoryArea = textArea({
  getItem: (key) => memory.get(key) ?? null,
  setItem: (key, text) => memory.set(key, text),
})

function findArea(): Area {
  const { chrome } = globalThis as { chrome?: { storage?: { local?: ExtensionArea } } }
  if (chrome?.storage?.local) return extensionArea(chrome.storage.local)
  try {
    localStorage.setItem('__pref_storage_test__', 'test')
    localStorage.removeItem('__pref_storage_test__')
    return textArea(localStorage)
  } catch (error) {
    console.warn('The page storage is not available, memory is used:', error)
    return memoryArea
  }
}

/**
 * The log viewer's preferences: JSON values in the extension's storage, else in the page's, else
 * until the page closes.
 */
export class PreferenceStorage {
  private readonly area = findArea()

  constructor(private readonly keyPrefix = '') {}

  /** Calls back once, with null when there is no value; at once unless an extension answers. */
  get(key: string, callback: (value: unknown) => void) {
    this.area.get(this.keyPrefix + key, callback)
  }

  set(key: string, value: unknown) {
    this.area.set(this.keyPrefix + key, value)
  }
}
