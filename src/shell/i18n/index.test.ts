// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { i18n } from '.'
import { useLogStore } from '../log/store'
import { getConfig, setConfig } from '../settings'

/**
 * Milliseconds until a language's file arrives. English is not listed and comes without a set
 * delay.
 */
const slow = { de: 20, es: 0, ja: 60_000 }
const fetched: string[] = []
vi.stubGlobal('fetch', async (address: string) => {
  fetched.push(address)
  if (address.includes('/fr/')) throw new TypeError('Failed to fetch')
  const wait = Object.entries(slow).find(([code]) => address.includes(`/${code}/`))?.[1]
  await new Promise((done) => setTimeout(done, wait))
  // The text names the folder that the file was fetched from, so a test can see whose texts are in
  // use.
  return new Response(
    JSON.stringify({ close: { message: `close in ${address.split('/').at(-2)}` } }),
  )
})

it('starts in English while the network does not answer, and follows when it does', async () => {
  expectErrors(/^Error loading i18n/)
  setActivePinia(createPinia())
  vi.useFakeTimers()
  setConfig({ userLanguageSelect: 'ja' })
  const isStarted = vi.fn()
  // Not awaited: the start can't finish before the fake clock is moved on.
  void i18n.init().then(isStarted)
  await vi.advanceTimersByTimeAsync(6000)
  expect(isStarted).toHaveBeenCalled()
  // The choice is Japanese already, while the texts are English until its file arrives.
  expect([i18n.selectedLanguage, i18n.getCurrentLocale()]).toEqual(['ja', 'en'])
  expect(i18n.getMessage('close')).toBe('close in en')
  // It stays the pilot's language if the one that he tries meanwhile can't be had.
  await i18n.changeLanguage('fr')
  // With the 6 seconds before, this passes the 60 that the Japanese file takes.
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  expect(i18n.getMessage('close')).toBe('close in ja')
  // Two requests, though Japanese came late: its slow answer is used and not asked for again.
  expect(fetched.filter((address) => !address.includes('/fr/'))).toHaveLength(2)
})

// German takes 20 ms and Spanish none, so the file of the earlier choice arrives last and must not
// win.
it('keeps to the language chosen last, whichever file arrives last', async () => {
  await Promise.all([i18n.changeLanguage('de'), i18n.changeLanguage('es')])
  expect([i18n.selectedLanguage, i18n.getCurrentLocale()]).toEqual(['es', 'es'])
})

it('keeps the old language when the new one cannot be had, and says so', async () => {
  expectErrors(/^Error loading i18n/)
  setActivePinia(createPinia())
  const stop = i18n.follow(i18n.translations)
  await i18n.changeLanguage('es')
  await i18n.changeLanguage('fr')
  stop()
  // The page's `lang` and the stored setting must stay with Spanish too, or the next start would
  // try French again.
  expect([i18n.selectedLanguage, document.documentElement.lang]).toEqual(['es', 'es'])
  expect(getConfig('userLanguageSelect')).toEqual({ userLanguageSelect: 'es' })
  const logged = useLogStore().entries.map(({ message }) => message)
  expect(logged).toEqual(['language_changed', 'language_not_loaded'])
})

it('tells the controls their texts, as one record for as long as the language stays', async () => {
  i18n.follow(i18n.translations)
  await i18n.changeLanguage('de')
  const german = i18n.getUiLocale()
  expect(german).toMatchObject({ code: 'de', messages: { modal: { close: 'close in de' } } })
  // The same object, not an equal one, until the language changes.
  expect(i18n.getUiLocale()).toBe(german)
  await i18n.changeLanguage('es')
  expect(i18n.getUiLocale().messages.modal.close).toBe('close in es')
  // A region falls back to its language, `sr` goes to its Latin form, and an unknown code gets
  // English.
  expect(['he-IL', 'sr', 'tlh'].map((code) => i18n.getUiLocale(code))).toMatchObject([
    { code: 'he', dir: 'rtl' },
    { code: 'sr-Latn', dir: 'ltr' },
    { code: 'en', dir: 'ltr' },
  ])
})
