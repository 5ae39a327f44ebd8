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

const patience = 3000

/**
 * Starts the version that an earlier visit has fetched, before anything of the old one runs. It waits
 * as long as another window is open: somebody may be flashing a board there.
 */
export async function startNewestVersion(): Promise<void> {
  try {
    const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting
    if (!waiting) return
    const signal = AbortSignal.timeout(patience)
    const windows = await (await fetch(appUrl('open-windows'), { signal })).text()
    if (windows !== '1') return
    const takenOver = new Promise((done) => (waiting.onstatechange = done))
    waiting.postMessage({ type: 'SKIP_WAITING' })
    // The old worker first ends its downloads, and a bad network may keep it at that for minutes.
    const tired = new Promise<void>((done) => setTimeout(done, patience))
    if (!(await Promise.race([takenOver, tired]))) return
    location.reload()
    await new Promise(() => {})
  } catch (error) {
    console.warn('The new version has to wait:', error)
  }
}
