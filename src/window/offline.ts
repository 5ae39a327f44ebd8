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

/**
 * Starts the version that an earlier visit has fetched, before anything of the old one runs. It waits
 * as long as another window is open: somebody may be flashing a board there.
 */
export async function startNewestVersion(): Promise<void> {
  const worker = navigator.serviceWorker?.controller
  if (!worker) return
  const isOld = await new Promise<boolean>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data)
    worker.postMessage('start', [port2])
    setTimeout(resolve, 3000, false)
  })
  if (!isOld) return
  location.reload()
  await new Promise(() => {})
}
