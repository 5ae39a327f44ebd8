import {
  ar,
  ca,
  da,
  de,
  en,
  es,
  eu,
  fr,
  gl,
  he,
  hr,
  it,
  ja,
  ka,
  kk,
  ko,
  nl,
  pl,
  pt,
  pt_br,
  ru,
  uk,
  uz,
  zh_cn,
  zh_tw,
} from '@nuxt/ui/locale'

/** The languages on offer, with the UI kit's own texts for its controls. */
export const languages = {
  ar,
  ca,
  da,
  de,
  en,
  es,
  eu,
  fr,
  gl,
  he,
  it,
  ja,
  ka,
  kk,
  ko,
  nl,
  pt,
  'pt-BR': pt_br,
  pl,
  ru,
  // The kit speaks no Serbian; Croatian is understood.
  sr: { ...hr, name: 'Srpski (latinica)', code: 'sr' },
  'sr-Cyrl': { ...hr, name: 'Српски (ћирилица)', code: 'sr-Cyrl' },
  uk,
  uz,
  'zh-CN': zh_cn,
  'zh-TW': zh_tw,
}

export type LanguageCode = keyof typeof languages

export const languageCodes = Object.keys(languages) as LanguageCode[]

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
