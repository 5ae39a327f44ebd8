import { chromium } from '@playwright/test'
import type { Page } from '@playwright/test'
import { preview } from 'vite'
import { findChromium } from '../scripts/chromium.js'
import { startBoard } from '../test/board/startBoard'
import { median, once } from './measure'

declare const gc: () => void

const startServer = once(() => preview({ preview: { port: 4180 }, logLevel: 'error' }))

/** Runs a job in a fresh browser on the built application, with its first-run notices away. */
export async function inBrowser<T>(job: (page: Page, address: string) => Promise<T>): Promise<T> {
  const { resolvedUrls } = await startServer()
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
    return await job(page, resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
  }
}

export type Board = Awaited<ReturnType<typeof startBoard>>

interface Circumstances {
  options?: Parameters<typeof startBoard>[0]
  /** Before the application starts. */
  prepare?: (board: Board, page: Page) => unknown
  /** What the browser has stored. */
  settings?: Record<string, unknown>
}

/**
 * Runs a job in a tab of the application, connected to a board. The craft has no model: where no
 * graphics chip draws it, that takes all the time there is.
 */
export const inTab =
  <T>(
    tab: string,
    job: (page: Page, board: Board) => Promise<T>,
    { options, prepare, settings }: Circumstances = {},
  ) =>
  () =>
    inBrowser(async (page, address) => {
      const board = await startBoard(options)
      try {
        await prepare?.(board, page)
        await page.route('**/*.gltf', (route) => route.abort())
        await page.addInitScript(
          (stored) => {
            for (const [key, value] of Object.entries(stored)) {
              localStorage.setItem(key, JSON.stringify(value))
            }
          },
          { rememberLastTab: true, lastTab: `tab_${tab}`, ...settings },
        )
        await page.goto(`${address}?connect=${board.url}`)
        await page.locator(`.tab-${tab}`).waitFor()
        return await job(page, board)
      } finally {
        await board.close()
      }
    })

/**
 * The milliseconds from a click on a tab until a sign of it shows, with a board that answers after 5:
 * the median of eleven times.
 */
export const opening = (name: string, sign: string) =>
  inTab(
    'ports',
    async (page, board) => {
      board.faults.delay = { ms: 5 }
      const times: number[] = []
      for (let i = 0; i < 11; i++) {
        await page.getByRole('button', { name: 'Ports', exact: true }).click()
        await page.locator('.tab-ports td').first().waitFor()
        const entry = page.locator('nav').getByRole('button', { name, exact: true })
        const time = await entry.evaluate(async (button: HTMLElement, sign) => {
          const start = performance.now()
          button.click()
          while (!document.querySelector(sign)) await new Promise(requestAnimationFrame)
          return performance.now() - start
        }, sign)
        times.push(time)
      }
      return median(times)
    },
    { settings: { expertMode: true } },
  )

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

const seconds = 15

/**
 * What a page does while nobody touches it: how much of the time its main thread works, in percent, for
 * how many milliseconds it did not react at the longest (0 when it was never 50), and by how many
 * megabytes it grows.
 */
export async function watch(page: Page) {
  const before = await heap(page)
  let longest = 0
  const work = await workFor(page, async () => {
    longest = await page.evaluate(async (seconds) => {
      const tasks = [0]
      new PerformanceObserver((list) =>
        tasks.push(...list.getEntries().map(({ duration }) => duration)),
      ).observe({ type: 'longtask' })
      await new Promise((done) => setTimeout(done, seconds * 1000))
      return Math.max(...tasks)
    }, seconds)
  })
  return { busy: (work / seconds) * 100, longest, growth: (await heap(page)) - before }
}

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
