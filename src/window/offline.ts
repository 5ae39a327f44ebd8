import { appUrl } from '@/shell/platform'

const usedTexts = () =>
  performance
    .getEntriesByType('resource')
    .map(({ name }) => name)
    .filter((name) => name.includes('/locales/'))

/** The pilot may choose another language while the first worker is still at its installation. */
const keepTexts = () => Promise.allSettled(usedTexts().map((name) => fetch(name)))

/**
 * The first worker installs only those languages that its cache names. So it keeps this one however soon the
 * page is closed, and clears the mere names away at the end.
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
