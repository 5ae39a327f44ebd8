import { t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { getConfig, setConfig } from '@/shell/settings'

/** The storage that a browser extension offers its pages. */
interface ExtensionArea {
  get(key: string): Promise<Record<string, unknown>>
  set(items: Record<string, unknown>): Promise<void>
}

const findExtensionArea = () =>
  (globalThis as { chrome?: { storage?: { local?: ExtensionArea } } }).chrome?.storage?.local

/** Once for as long as nothing can be stored: what then follows has the same fate. */
let isFailureTold = false
function report(isStored: boolean) {
  if (!isStored && !isFailureTold) writeAppLog(t('viewerNotStored'), { failure: true })
  isFailureTold = !isStored
}

/** The log viewer's preferences: in the extension's storage, else among the page's settings. */
export class PreferenceStorage {
  private readonly extension = findExtensionArea()
  private changing = Promise.resolve()

  constructor(private readonly keyPrefix = '') {}

  /** Calls back once, with null when there is no value; at once unless an extension answers. */
  get(key: string, callback: (value: unknown) => void) {
    const name = this.keyPrefix + key
    if (!this.extension) return callback(getConfig<string, unknown>(name, null)[name])
    this.extension.get(name).then(
      (items) => callback(items[name] ?? null),
      () => callback(null),
    )
  }

  read = (key: string) => new Promise<unknown>((resolve) => this.get(key, resolve))

  /** Makes a value anew from what is stored by now: another window may have changed it. */
  change(key: string, make: (stored: unknown) => unknown) {
    const change = () =>
      new Promise<void>((done) =>
        this.get(key, (stored) => {
          this.set(key, make(stored))
          done()
        }),
      )
    // An extension answers later, and must not be asked again before it has the first change.
    if (this.extension) this.changing = this.changing.then(change)
    else void change()
  }

  /** The pilot is told when the value will be gone after a restart. */
  set(key: string, value: unknown) {
    const items = { [this.keyPrefix + key]: value }
    if (!this.extension) return report(setConfig(items))
    this.extension.set(items).then(
      () => report(true),
      (error: unknown) => {
        console.warn(`Saving the preference ${key} failed:`, error)
        report(false)
      },
    )
  }
}
