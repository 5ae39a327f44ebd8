import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { storeOf } from '../test/storeOf'
import { inBrowser } from './browser'
import { type Bench, once } from './measure'

async function addLines(page: Page) {
  await (await storeOf(page, 'navigation')).evaluate((store) => (store.logPanelOpen = true))
  const store = await storeOf(page, 'log')
  return store.evaluate(async (log, count) => {
    const frame = () => new Promise(requestAnimationFrame)
    await frame()

    // As a command batch does it: a few hundred answers between two frames.
    const start = performance.now()
    let longest = 0
    for (let line = 0; line < count;) {
      const frameStart = performance.now()
      for (const end = line + 500; line < end; line++) {
        log.add(`# set <strong>gyro_lowpass_${line}</strong> = ${line}`)
      }
      await frame()
      longest = Math.max(longest, performance.now() - frameStart)
    }
    const rows = document.querySelectorAll('.log-view__line').length
    if (rows !== 1000) throw new Error(`${rows} rows are left.`)
    return { total: performance.now() - start, longest }
  }, 10_000)
}

/** Switches between two tabs and gives the median time and the growth of the heap. */
const switchTabs = (page: Page) =>
  page.evaluate(async (count) => {
    const open = async (name: string, sign: string) => {
      const start = performance.now()
      const entry = [...document.querySelectorAll('nav button')].find(
        (button) => button.textContent?.trim() === name,
      )
      ;(entry as HTMLElement).click()
      while (!document.querySelector(sign)) await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
      return performance.now() - start
    }
    const { gc } = globalThis as unknown as { gc: () => void }
    // Read anew each time: the values in one such object never change.
    const heap = () => {
      gc()
      return (performance as Performance & { memory: { usedJSHeapSize: number } }).memory
        .usedJSHeapSize
    }
    const round = async () => [
      await open('Documentation & Support', '.tab-help'),
      await open('Welcome', '.tab-landing'),
    ]
    for (let i = 0; i < 10; i++) await round()
    const before = heap()
    const times: number[] = []
    for (let i = 0; i < count / 2; i++) times.push(...(await round()))
    const grown = (heap() - before) / 1e6
    times.sort((a, b) => a - b)
    return { median: times[count / 2] ?? 0, grown }
  }, 200)

const coldStart = () =>
  inBrowser(async (page, address) => {
    const start = performance.now()
    await page.goto(address)
    await page.locator('.tab-landing h1').waitFor()
    return performance.now() - start
  })

const inLandingTab = <T>(job: (page: Page) => Promise<T>) =>
  once(() =>
    inBrowser(async (page, address) => {
      await page.goto(address)
      await page.locator('.tab-landing').waitFor()
      return job(page)
    }),
  )
const logged = inLandingTab(addLines)
const switched = inLandingTab(switchTabs)

const benches: Bench[] = [
  {
    title: 'cold start to the welcome page',
    unit: 'ms',
    bar: 1500,
    run: coldStart,
  },
  {
    title: 'first download, compressed',
    unit: 'kB',
    bar: 600,
    run: () =>
      inBrowser(async (page, address) => {
        const bodies: Promise<Buffer>[] = []
        page.on('response', (response) => bodies.push(response.body()))
        await page.goto(address)
        await page.waitForLoadState('networkidle')
        const sizes = (await Promise.all(bodies)).map((body) => gzipSync(body).length)
        return sizes.reduce((sum, size) => sum + size, 0) / 1000
      }),
  },
  {
    title: '10,000 log lines with the panel open',
    unit: 'ms',
    bar: 2000,
    run: async () => (await logged()).total,
  },
  {
    title: 'the longest frame among them',
    unit: 'ms',
    bar: 100,
    run: async () => (await logged()).longest,
  },
  {
    title: 'tab switch, median of 200',
    unit: 'ms',
    bar: 50,
    run: async () => (await switched()).median,
  },
  {
    title: 'heap growth over 200 tab switches',
    unit: 'MB',
    bar: 5,
    run: async () => (await switched()).grown,
  },
]
export default benches
