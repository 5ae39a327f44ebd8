/**
 * Secrets that outlive the page: encrypted in IndexedDB, each under a key of its own that scripts can
 * use but not read. Where the browser offers no encryption (plain http), they last until the page
 * closes.
 */
interface Credentials {
  /** What the login service gave for a passkey or a code. */
  userToken: string
  /** What it gave for the user token; `expiry` in milliseconds since the epoch. */
  accessToken: { token: string; expiry: number }
  /** What the pilot entered on the preflight page. */
  preflight_notam_faa_api_key: string
  preflight_notam_openaip_api_key: string
}
type Name = keyof Credentials

interface Sealed {
  key: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

const unstored = new Map<Name, unknown>()

async function seal(value: unknown): Promise<Sealed> {
  const algorithm = { name: 'AES-GCM', iv: crypto.getRandomValues(new Uint8Array(12)) }
  const usages = ['encrypt', 'decrypt'] as const
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, usages)
  const text = new TextEncoder().encode(JSON.stringify(value))
  return { key, iv: algorithm.iv, data: await crypto.subtle.encrypt(algorithm, key, text) }
}

async function unseal({ key, iv, data }: Sealed): Promise<unknown> {
  const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, data)
  return JSON.parse(new TextDecoder().decode(text)) as unknown
}

const settled = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

async function query<T>(ask: (secrets: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const opening = indexedDB.open('credentials')
  opening.onupgradeneeded = () => opening.result.createObjectStore('secrets')
  const database = await settled(opening)
  try {
    const transaction = database.transaction('secrets', 'readwrite')
    const request = ask(transaction.objectStore('secrets'))
    // Only its end tells that the disk is full.
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error ?? new Error('Aborted'))
    })
    return request.result
  } finally {
    database.close()
  }
}

export const credentialStore = {
  async get<N extends Name>(name: N): Promise<Credentials[N] | undefined> {
    if (unstored.has(name)) return unstored.get(name) as Credentials[N]
    try {
      const sealed = await query<Sealed | undefined>((secrets) => secrets.get(name))
      return sealed && ((await unseal(sealed)) as Credentials[N])
    } catch (error) {
      console.warn(`The stored ${name} cannot be read:`, error)
      return undefined
    }
  },

  async set<N extends Name>(name: N, value: Credentials[N]): Promise<void> {
    try {
      const sealed = await seal(value)
      await query((secrets) => secrets.put(sealed, name))
      unstored.delete(name)
    } catch (error) {
      console.warn(`The ${name} lasts only until the page closes:`, error)
      unstored.set(name, value)
    }
  },

  async remove(name: Name): Promise<void> {
    unstored.delete(name)
    try {
      await query((secrets) => secrets.delete(name))
    } catch (error) {
      console.warn(`The stored ${name} cannot be removed:`, error)
    }
  },
}
