import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { storeOf } from '../test/storeOf'
import { inBrowser } from './browser'
import type { Bench } from './measure'

async function addLines(page: Page, lines: number) {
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
  }, lines)
}

/** Switches between two tabs and gives the median time and the growth of the heap. */
const switchTabs = (page: Page, switches: number) =>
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
  }, switches)

const coldStart = (path: string, sign: string) => () =>
  inBrowser(async (page, address) => {
    const start = performance.now()
    await page.goto(address + path)
    await page.locator(sign).first().waitFor()
    return performance.now() - start
  })

const frameOfNothing = {
  title: 'one empty frame',
  run: () =>
    inBrowser((page) =>
      page.evaluate(async () => {
        await new Promise(requestAnimationFrame)
        const start = performance.now()
        await new Promise(requestAnimationFrame)
        return performance.now() - start
      }),
    ),
}

const benches: Bench[] = [
  {
    title: 'cold start to the welcome page',
    unit: 'ms',
    bar: 1500,
    run: coldStart('', '.tab-landing h1'),
    baseline: { title: 'the logo alone', run: coldStart('images/logo.svg', 'svg') },
  },
  {
    title: 'first download, compressed',
    unit: 'kB',
    bar: 1000,
    run: () =>
      inBrowser(async (page, address) => {
        const bodies: Promise<Buffer>[] = []
        page.on('response', (response) => bodies.push(response.body()))
        await page.goto(address)
        await page.waitForLoadState('networkidle')
        const sizes = (await Promise.all(bodies)).map((body) => gzipSync(body).length)
        return sizes.reduce((sum, size) => sum + size, 0) / 1000
      }),
    baseline: { title: 'the page without its files', run: () => 1 },
  },
  {
    title: '10,000 log lines with the panel open',
    unit: 'ms',
    bar: 2000,
    run: () =>
      inBrowser(async (page, address) => {
        await page.goto(address)
        await page.locator('.tab-landing').waitFor()
        return (await addLines(page, 10_000)).total
      }),
    baseline: frameOfNothing,
  },
  {
    title: 'the longest frame among them',
    unit: 'ms',
    bar: 100,
    run: () =>
      inBrowser(async (page, address) => {
        await page.goto(address)
        await page.locator('.tab-landing').waitFor()
        return (await addLines(page, 10_000)).longest
      }),
    baseline: frameOfNothing,
  },
  {
    title: 'tab switch, median of 200',
    unit: 'ms',
    bar: 50,
    run: () =>
      inBrowser(async (page, address) => {
        await page.goto(address)
        await page.locator('.tab-landing').waitFor()
        return (await switchTabs(page, 200)).median
      }),
    baseline: frameOfNothing,
  },
  {
    title: 'heap growth over 200 tab switches',
    unit: 'MB',
    bar: 5,
    run: () =>
      inBrowser(async (page, address) => {
        await page.goto(address)
        await page.locator('.tab-landing').waitFor()
        return (await switchTabs(page, 200)).grown
      }),
    baseline: { title: 'nothing', run: () => 0 },
  },
]
export default benches
