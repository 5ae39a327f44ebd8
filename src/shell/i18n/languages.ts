/** The languages on offer. */
export const languageCodes = [
  'ar',
  'ca',
  'da',
  'de',
  'en',
  'es',
  'eu',
  'fr',
  'gl',
  'he',
  'it',
  'ja',
  'ka',
  'kk',
  'ko',
  'nl',
  'pt',
  'pt-BR',
  'pl',
  'ru',
  'sr',
  'sr-Cyrl',
  'uk',
  'uz',
  'zh-CN',
  'zh-TW',
] as const

export type LanguageCode = (typeof languageCodes)[number]

const plain = (code: string) => code.replace('_', '-').toLowerCase()

/** The language that a code means, whichever way it is written: pt_BR is pt-BR, de-AT is de. */
export function findLanguage(code: unknown): LanguageCode | undefined {
  if (typeof code !== 'string' || code === '') return undefined
  const wanted = plain(code)
  const find = (text: string | undefined) => languageCodes.find((one) => plain(one) === text)
  return find(wanted) ?? find(wanted.split('-')[0])
}

/** Where to look for a text that a language lacks. */
export function fallbackLanguages(code: string): readonly LanguageCode[] {
  if (code === 'pt') return ['pt-BR', 'en']
  if (code === 'pt-BR') return ['pt', 'en']
  return code === 'en' ? [] : ['en']
}
