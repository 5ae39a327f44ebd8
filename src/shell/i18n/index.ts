import type { Locale, Messages } from '@nuxt/ui'
import { en } from '@nuxt/ui/locale'
import { computed, shallowRef, triggerRef } from 'vue'
import { pause } from '../pause'
import { appUrl } from '../platform'
import { sanitize } from '../safeHtml'
import { getConfig, setConfig } from '../settings'
import { writeAppLog } from '../log/store'
import { fallbackLanguages, findLanguage, languageCodes } from './languages'
import type { LanguageCode } from './languages'
import type { TextKey, TextKeyWith, ValuesOf } from './texts'
import { escapeValue, Translator } from './translator'
import type { Values } from './translator'

export type { LanguageCode, TextKey, TextKeyWith }
export type LanguageChoice = LanguageCode | 'DEFAULT'

async function fetchMessages(language: string): Promise<string> {
  const answer = await fetch(appUrl(`locales/${language}/messages.json`))
  if (!answer.ok) throw new Error(`No message file for ${language}: ${answer.status}`)
  return answer.text()
}

// Whatever reads a text through this reference is drawn again when the language changes.
const translator = shallowRef(new Translator(fallbackLanguages, fetchMessages))
const selectedLanguage = shallowRef<LanguageChoice | ''>('')

const readPlain = (value: string) => value

/** A text for a place that shows text: a title, a label, an attribute. Values go in as they are. */
export function t(key: TextKeyWith): string
export function t<K extends TextKey>(key: K, ...values: ValuesOf<K>): string
export function t(key: TextKey, values?: Values): string {
  return translator.value.fill(key, values, readPlain)
}

function getSystemLocale(): LanguageCode {
  return findLanguage(navigator.language) ?? 'en'
}

const resolve = (choice: LanguageChoice) => (choice === 'DEFAULT' ? getSystemLocale() : choice)

/** The UI kit's records of all languages, with those of its texts that can show here. */
const uiLocales = computed(() => {
  const close = { close: t('close') }
  const messages = {
    ...en.messages,
    alert: close,
    modal: close,
    slideover: close,
    selectMenu: {
      create: t('listUse', '{label}'),
      noData: t('listNothingFound'),
      noMatch: t('listNothingFound'),
      search: t('search'),
    },
    slider: { ...en.messages.slider, min: t('sliderMinimum'), max: t('sliderMaximum') },
  }
  const locale = (code: LanguageCode): Locale<Messages> => ({
    name: t(`language_${code}`),
    // Without its letters named, a browser writes Serbian dates in Cyrillic ones.
    code: code === 'sr' ? 'sr-Latn' : code,
    dir: code === 'ar' || code === 'he' ? 'rtl' : 'ltr',
    messages,
  })
  return Object.fromEntries(languageCodes.map((code) => [code, locale(code)])) as Record<
    LanguageCode,
    Locale<Messages>
  >
})

const attributes = {
  i18n: (element: Element, text: string) => (element.innerHTML = sanitize(text)),
  i18n_title: (element: Element, text: string) => element.setAttribute('title', text),
  i18n_value: (element: Element, text: string) => element.setAttribute('value', text),
  i18n_placeholder: (element: Element, text: string) => element.setAttribute('placeholder', text),
}

export const i18n = {
  /** What the pilot chose; "DEFAULT" follows the system. Empty until `init` has run. */
  get selectedLanguage() {
    return selectedLanguage.value
  },

  /** Chooses the language and loads its texts; completes also when that failed. */
  async init(): Promise<void> {
    console.log('Detected locale', navigator.language)
    const choice = findLanguage(getConfig('userLanguageSelect').userLanguageSelect) ?? 'DEFAULT'
    selectedLanguage.value = choice
    i18n.follow(translator.value)
    // Without its texts, at least those of the application's own language are there.
    const loaded = useLanguage(resolve(choice)).then(async (outcome) => {
      if (outcome === 'failed') await useLanguage('en')
    })
    // A network may never answer. A language that comes later is shown from then on.
    const meanwhile = pause(5000).then(() => translator.value.useMeanwhile('en'))
    await Promise.race([loaded, meanwhile.catch(() => loaded)])
    i18n.addResources({ detectedLanguage: t(`language_${getSystemLocale()}`) })
  },

  /** Takes over translations, which may be those of the window that opened this one. */
  follow(translations: Translator): () => void {
    const refresh = () => {
      triggerRef(translator)
      i18n.localizePage(true)
      i18n.updatePageDirection()
    }
    translator.value = translations
    if (translations.language) refresh()
    return translations.onChange(refresh)
  },

  /** What a window opened by this one needs for `follow`. */
  get translations(): Translator {
    return translator.value
  },

  /** A language whose texts cannot be had is not chosen: the old one stays. */
  async changeLanguage(choice: LanguageChoice): Promise<void> {
    const outcome = await useLanguage(resolve(choice))
    if (outcome === 'failed') {
      writeAppLog(i18n.getMessage('language_not_loaded', i18n.getLanguageLabel(choice)), {
        failure: true,
      })
      // The old one may still be on its way since the start.
      void useLanguage(resolve(selectedLanguage.value || 'DEFAULT'))
    }
    if (outcome !== 'used') return
    setConfig({ userLanguageSelect: choice })
    selectedLanguage.value = choice
    writeAppLog(i18n.getMessage('language_changed'))
  },

  /** A text for a place that shows HTML: its own markup stays, values are escaped. */
  getMessage<K extends TextKey>(key: K, ...values: ValuesOf<K>): string {
    return translator.value.fill(key, values[0] as Values | undefined, escapeValue)
  },

  /** Whether a key made at run time has a text; `getMessage` then takes it. */
  existsMessage: (key: string): key is TextKeyWith => translator.value.find(key) !== undefined,

  getLanguagesAvailables: (): LanguageCode[] => [...languageCodes],
  /** What a choice is called in the language in use. */
  getLanguageLabel: (choice: LanguageChoice): string =>
    choice === 'DEFAULT'
      ? t('language_DEFAULT', { systemLanguage: t(`language_${getSystemLocale()}`) })
      : t(`language_${choice}`),
  getCurrentLocale: () => translator.value.language,
  getSystemLocale,
  getUiLocale: (code: string = translator.value.language) =>
    uiLocales.value[findLanguage(code) ?? 'en'],
  isRtl: (code?: string) => i18n.getUiLocale(code).dir === 'rtl',

  updatePageDirection(page: Document = document): void {
    page.documentElement.dir = i18n.isRtl() ? 'rtl' : 'ltr'
    page.documentElement.lang = i18n.getCurrentLocale()
  },

  /** Fills the texts that the page's own markup names; gives how many. */
  localizePage(force = false): number {
    let filled = 0
    for (const [attribute, fill] of Object.entries(attributes)) {
      const done = `${attribute}-replaced`
      for (const element of document.querySelectorAll(`[${attribute}]`)) {
        if (!force && element.classList.contains(done)) continue
        fill(
          element,
          translator.value.fill(element.getAttribute(attribute) ?? '', undefined, escapeValue),
        )
        if (!force) element.classList.add(done)
        filled++
      }
    }
    return filled
  },

  /** Adds texts to the English ones. */
  addResources(texts: Record<string, string>): void {
    translator.value.add('en', texts)
    triggerRef(translator)
  },
}

async function useLanguage(language: LanguageCode): Promise<'used' | 'overtaken' | 'failed'> {
  try {
    return (await translator.value.use(language)) ? 'used' : 'overtaken'
  } catch (error) {
    console.error('Error loading i18n: ', error)
    return 'failed'
  }
}
