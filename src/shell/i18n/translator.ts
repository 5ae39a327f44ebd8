type Texts = Record<string, string>

/** What fills the placeholders of a text: by name, or in the order of $1, $2 ... */
export type Values = Record<string, unknown> | readonly unknown[] | string | number | boolean

const rightToLeft = /[\u0590-\u08ff]/

/** A paragraph runs as its first letter does: one that begins with "GPS" or a value needs a mark. */
const markDirection = (message: string) =>
  message
    .split(/(<(?:br|p|li)\b[^>]*>)/)
    .map((part) => {
      const words = part.replace(/<[^>]*>/g, '')
      const [first = ''] = /\p{L}|\u200f/u.exec(words) ?? []
      const isMisled = rightToLeft.test(words) && !rightToLeft.test(first) && first !== '\u200f'
      return isMisled ? `\u200f${part}` : part
    })
    .join('')

/** The texts of a message file by key, with every placeholder in the form {{name}}. */
export function parseInputFile(file: string): Texts {
  const messages = JSON.parse(
    file.replace(/\$([1-9])/g, '{{$1}}').replace(/(\$t\([^).]+)\.message\)/g, '$1)'),
  ) as Record<string, { message: string }>
  return Object.fromEntries(
    Object.entries(messages).map(([key, { message }]) => [
      key,
      rightToLeft.test(message) ? markDirection(message) : message,
    ]),
  )
}

const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}
export const escapeValue = (text: string) =>
  text.replace(/[&<>"']/g, (sign) => entities[sign] ?? '')

/**
 * Looks texts up in the language in use, then in its fallbacks. A plain object, so that a window
 * opened by the application can share the one of its opener.
 */
export class Translator {
  language = ''
  private wanted = ''
  private readonly texts = new Map<string, Texts>()
  private readonly loads = new Map<string, Promise<void>>()
  private readonly listeners = new Set<() => void>()

  constructor(
    private readonly fallbacks: (language: string) => readonly string[],
    private readonly fetchFile: (language: string) => Promise<string>,
  ) {}

  /**
   * Takes a language into use once its file and those of its fallbacks are here; without its own, all
   * stays as it is. Gives whether nobody has chosen another one meanwhile.
   */
  async use(language: string): Promise<boolean> {
    this.wanted = language
    const loads = await Promise.allSettled(this.searched(language).map((one) => this.load(one)))
    if (this.wanted !== language) return false
    const failures = loads.filter((load) => load.status === 'rejected').map(({ reason }) => reason)
    if (loads[0]?.status === 'rejected') throw failures[0]
    if (failures.length > 0) console.warn('Some texts are missing:', ...failures)
    this.show(language)
    return true
  }

  /** Shows a language, if there is none yet, until the one that is wanted has arrived. */
  async useMeanwhile(language: string): Promise<void> {
    await this.load(language)
    if (!this.language) this.show(language)
  }

  add(language: string, texts: Texts): void {
    this.texts.set(language, { ...this.texts.get(language), ...texts })
  }

  onChange(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** The text of a key, or undefined when no language in use has one. */
  find(key: string): string | undefined {
    return this.searched(this.language)
      .map((language) => this.texts.get(language))
      .find((texts) => texts && Object.hasOwn(texts, key))?.[key]
  }

  /** The text of a key with its placeholders filled, or the key itself. `write` prepares each value. */
  fill(key: string, values: Values | undefined, write: (value: string) => string): string {
    const named =
      typeof values === 'object' && !Array.isArray(values)
        ? (values as Record<string, unknown>)
        : Object.fromEntries([values].flat().map((value, i) => [i + 1, value]))
    return (this.find(key) ?? key).replace(
      /\$t\(([^)]+)\)|{{\s*(\w+)\s*}}/g,
      (found: string, otherKey?: string, name = '') => {
        if (otherKey) return this.fill(otherKey, values, write)
        return named[name] === undefined ? found : write(String(named[name]))
      },
    )
  }

  private searched(language: string): readonly string[] {
    return [language, ...this.fallbacks(language)]
  }

  private show(language: string): void {
    this.language = language
    for (const listener of this.listeners) listener()
  }

  /** Reads each file once; one that could not be had is tried again. */
  private load(language: string): Promise<void> {
    let load = this.loads.get(language)
    if (!load) {
      load = this.fetchFile(language).then((file) => this.add(language, parseInputFile(file)))
      load.catch(() => this.loads.delete(language))
      this.loads.set(language, load)
    }
    return load
  }
}
