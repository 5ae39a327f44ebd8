import { appUrl } from '@/shell/platform'

const usedTexts = () =>
  performance
    .getEntriesByType('resource')
    .map(({ name }) => name)
    .filter((name) => name.includes('/locales/'))

/** The pilot may choose another language while the first worker is still at its installation. */
const keepTexts = () => Promise.allSettled(usedTexts().map((name) => fetch(name)))

/**
 * Of the languages, the first worker installs only English and those whose files its cache has an entry for.
 * These entries are empty: the worker fetches the files itself, also after the page has been closed, and
 * deletes the entries before it answers any page.
 */
async function noteTexts(): Promise<void> {
  const cache = await caches.open(`dravolinex ${appUrl('')}`)
  await Promise.all(usedTexts().map((name) => cache.put(name, new Response())))
}

/** Has the browser keep the application, so that its next start needs no network. */
export async function keepForOffline(): Promise<void> {
  if (import.meta.env.DEV || !('serviceWorker' in navigator)) return
  const { serviceWorker } = navigator
  serviceWorker.addEventListener('controllerchange', keepTexts, { once: true })
  try {
    if (!serviceWorker.controller) await noteTexts()
    await serviceWorker.register(appUrl('sw.js'))
  } catch (error) {
    console.warn('The application will not start without a network:', error)
  }
}
