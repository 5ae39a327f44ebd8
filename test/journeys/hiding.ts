import type { Page } from '@playwright/test'

/** Before the application starts: lets a test hide the page, whose own timers then stand still. */
export async function scriptHiding(page: Page) {
  await page.addInitScript(() => {
    let isHidden = false
    Object.defineProperty(document, 'hidden', { get: () => isHidden })
    for (const name of ['setTimeout', 'setInterval'] as const) {
      const start: (run: () => void, time?: number) => number = window[name]
      Object.assign(window, {
        [name]: (run: (...given: unknown[]) => void, time?: number, ...given: unknown[]) =>
          start(() => void (isHidden || run(...given)), time),
      })
    }
    addEventListener('hide', () => (isHidden = true))
  })
  return () => page.evaluate(() => void dispatchEvent(new Event('hide')))
}
