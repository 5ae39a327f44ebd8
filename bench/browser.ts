import { chromium } from '@playwright/test'
import type { Page } from '@playwright/test'
import { preview } from 'vite'
import { findChromium } from '../scripts/chromium.js'

declare const gc: () => void

/** Runs a job in a fresh browser on the built application, with its first-run notices away. */
export async function inBrowser<T>(job: (page: Page, address: string) => Promise<T>): Promise<T> {
  const server = await preview({ preview: { port: 4180 }, logLevel: 'error' })
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--js-flags=--expose-gc', '--enable-precise-memory-info'],
  })
  try {
    const page = await browser.newPage({
      viewport: { width: 1440, height: 900 },
      serviceWorkers: 'block',
    })
    await page.addInitScript(() => localStorage.setItem('firstRun', 'true'))
    return await job(page, server.resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
    await server.close()
  }
}

/**
 * How many seconds the page's main thread works during a job. It counts the time that the thread had a
 * core for itself: by the clock, a page on a busy machine would work while it only waits for one.
 */
export async function workFor(page: Page, job: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN
  }
  const before = await worked()
  await job()
  return (await worked()) - before
}

/** How much of the time the page's main thread works, in percent. */
export const busyShare = async (page: Page, seconds: number) =>
  ((await workFor(page, () => page.waitForTimeout(seconds * 1000))) / seconds) * 100

/** What the page holds, in megabytes. What a browser lets go of late takes several rounds. */
export const heap = (page: Page) =>
  page.evaluate(async () => {
    for (let round = 0; round < 3; round++) {
      await new Promise((done) => setTimeout(done, 500))
      gc()
    }
    const { memory } = performance as Performance & { memory: { usedJSHeapSize: number } }
    return memory.usedJSHeapSize / 1e6
  })

/**
 * From a letter put into the focused input until the frame with what it changes has been painted: the
 * slowest letter of a word, in milliseconds.
 */
export const typing = (page: Page, word: string, sign: string) =>
  page.evaluate(
    async ([word, sign]) => {
      const input = document.activeElement as HTMLInputElement
      const times: number[] = []
      for (let length = 1; length <= word.length; length++) {
        const start = performance.now()
        input.value = word.slice(0, length)
        input.dispatchEvent(new InputEvent('input', { bubbles: true }))
        await new Promise(requestAnimationFrame)
        await new Promise((painted) => setTimeout(painted))
        times.push(performance.now() - start)
      }
      if (!document.querySelector(sign)) throw new Error(`There is no ${sign}.`)
      return Math.max(...times)
    },
    [word, sign] as const,
  )
