import { appUrl } from '@/shell/platform'

/** The worker comes after the first texts: they are read once more, for it to keep. */
async function keepTexts(): Promise<void> {
  const files = performance.getEntriesByType('resource').map(({ name }) => name)
  const texts = files.filter((name) => name.includes('/locales/'))
  await Promise.allSettled(texts.map((name) => fetch(name)))
}

/** Has the browser keep the application, so that its next start needs no network. */
export async function keepForOffline(): Promise<void> {
  if (import.meta.env.DEV || !('serviceWorker' in navigator)) return
  navigator.serviceWorker.addEventListener('controllerchange', keepTexts, { once: true })
  try {
    await navigator.serviceWorker.register(appUrl('sw.js'))
  } catch (error) {
    console.warn('The application will not start without a network:', error)
  }
}
