// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { i18n } from '.'

it('keeps to the language chosen last, whichever file arrives last', async () => {
  const slow = { de: 20, es: 0 }
  vi.stubGlobal('fetch', async (address: string) => {
    const wait = Object.entries(slow).find(([code]) => address.includes(`/${code}/`))?.[1]
    await new Promise((done) => setTimeout(done, wait))
    return new Response('{}')
  })
  await Promise.all([i18n.changeLanguage('de'), i18n.changeLanguage('es')])
  expect([i18n.selectedLanguage, i18n.getCurrentLocale()]).toEqual(['es', 'es'])
})
