import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { longLog } from '../test/logs/longLog'
import { storeOf } from '../test/storeOf'
import { inBrowser } from './browser'
import { type Bench, once } from './measure'

const folder = mkdtempSync(join(tmpdir(), 'viewer-bench-'))
process.on('exit', () => rmSync(folder, { recursive: true }))

/** Has the pilot choose a file of so many flights, each of so many megabytes. */
async function choose(page: Page, megabytes: number, flights = 1) {
  const file = join(folder, 'long.bbl')
  const flight = longLog(megabytes)
  writeFileSync(file, flight)
  for (let i = 1; i < flights; i++) appendFileSync(file, flight)
  await page.evaluate(() => {
    const note = () => Object.assign(window, { chosen: performance.now() })
    document.addEventListener('change', note, { capture: true, once: true })
  })
  await page.getByLabel('Log file', { exact: true }).first().setInputFiles(file)
}

/** Notes from now on for how long the page does not answer. */
const watchHolds = (page: Page) =>
  page.evaluate(() => {
    const held: number[] = [0]
    Object.assign(window, { held })
    new PerformanceObserver((list) =>
      held.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
  })

const longestHold = (page: Page) =>
  page.evaluate(async () => {
    // The first picture and its tasks are told a little later.
    await new Promise((done) => setTimeout(done, 1000))
    return Math.max(...(window as unknown as { held: number[] }).held)
  })

async function openViewer(page: Page, address: string) {
  await page.goto(address)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await page.locator('#bbv-welcome').waitFor()
  // Half a second later, which no pilot needs less than for choosing a file.
  await page.locator('#bbv-navbar').waitFor({ state: 'attached' })
}

/** What the page's process takes, and has taken at most since the last call, in megabytes. */
async function processMemory(page: Page) {
  if (process.platform !== 'linux') return { now: NaN, most: NaN }
  const session = await page.context().browser()?.newBrowserCDPSession()
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {}
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => {
      const status = readFileSync(`/proc/${id}/status`, 'utf8')
      writeFileSync(`/proc/${id}/clear_refs`, '5')
      const size = (name: string) => Number(RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]) / 1024
      return { now: size('VmRSS'), most: size('VmHWM') }
    })
  const add = (key: 'now' | 'most') => sizes.reduce((sum, one) => sum + one[key], 0)
  return { now: add('now'), most: add('most') }
}

/**
 * From the chosen file to the picture of its first graphs, in seconds; for how long the page did not
 * answer meanwhile; what it then holds, and the most that it has taken.
 */
const opening = (megabytes: number, flights?: number) =>
  inBrowser(async (page, address) => {
    await openViewer(page, address)
    const before = await processMemory(page)
    await watchHolds(page)
    await choose(page, megabytes, flights)
    const opened = await page.evaluate(async () => {
      const canvas = document.querySelector<HTMLCanvasElement>('#graphCanvas')
      const nextFrame = () => new Promise(requestAnimationFrame)
      // It gets its size with the log, and is drawn on one frame later.
      while (canvas?.width === 200) await nextFrame()
      await nextFrame()
      await nextFrame()
      const { chosen } = window as unknown as { chosen: number }
      const seconds = (performance.now() - chosen) / 1000
      const { width = 0, height = 0 } = canvas ?? {}
      const { data = [] } = canvas?.getContext('2d')?.getImageData(0, 0, width, height) ?? {}
      if (!data.some((value) => value > 0)) throw new Error('There are no graphs.')
      const { memory } = performance as Performance & { memory: { usedJSHeapSize: number } }
      return { seconds, heap: memory.usedJSHeapSize / 1e6 }
    })
    const { most } = await processMemory(page)
    return { ...opened, longest: await longestHold(page), most: most - before.now }
  })

/** The scripts of each picture while a log plays with everything over its graphs. */
const playing = () =>
  inBrowser(async (page, address) => {
    // The viewer's own job of a frame is the one that asks for the time.
    await page.addInitScript(() => {
      const spent: number[] = []
      const request = window.requestAnimationFrame.bind(window)
      window.requestAnimationFrame = (job) =>
        request((time) => {
          const start = performance.now()
          job(time)
          // Behind what the page draws anew because of it.
          if (job.length === 1) queueMicrotask(() => spent.push(performance.now() - start))
        })
      Object.assign(window, { spent })
    })
    await openViewer(page, address)
    await choose(page, 16)
    await page.locator('#bbv-statusbar').waitFor()
    await (
      await storeOf(page, 'graph')
    ).evaluate((graph) => {
      graph.toggleAnalyser()
      graph.toggleMap()
      graph.hasTableOverlay = true
    })
    await page.waitForTimeout(6000)
    await (await storeOf(page, 'playback')).evaluate((playback) => playback.logPlayPause?.())
    return page.evaluate(async () => {
      const { spent } = window as unknown as { spent: number[] }
      await new Promise((done) => setTimeout(done, 1000))
      spent.length = 0
      await new Promise((done) => setTimeout(done, 6000))
      spent.sort((a, b) => a - b)
      return { median: spent[spent.length >> 1] ?? NaN, longest: spent.at(-1) ?? NaN }
    })
  })

/** From the pilot's click to his flight in 3D, in seconds; and for how long the page did not answer. */
const flight3D = (megabytes: number) =>
  inBrowser(async (page, address) => {
    // The ground comes from outside.
    await page.route(/^https:/, (route) => route.abort())
    await openViewer(page, address)
    await choose(page, megabytes)
    await page.locator('#bbv-statusbar').waitFor()
    await page.waitForTimeout(3000)
    await watchHolds(page)
    const seconds = await page.evaluate(async () => {
      const start = performance.now()
      document.querySelector<HTMLElement>('[aria-label="Show 3D flight"]')?.click()
      while (!document.querySelector('.flight-panel .captions'))
        await new Promise(requestAnimationFrame)
      return (performance.now() - start) / 1000
    })
    return { seconds, longest: await longestHold(page) }
  })

const small = once(() => opening(16))
const large = once(() => opening(100))
const many = once(() => opening(51, 20))
const played = once(playing)
const shortFlight = once(() => flight3D(16))
const longFlight = once(() => flight3D(100))

/** Only Linux tells it. */
const mostMemory = (bar: number, opened: typeof large): Bench[] =>
  process.platform === 'linux'
    ? [{ title: 'most memory for that', unit: 'MB', bar, run: async () => (await opened()).most }]
    : []

const benches: Bench[] = [
  {
    title: 'From a file of 16 MB to its graphs',
    unit: 's',
    bar: 1.5,
    run: async () => (await small()).seconds,
  },
  {
    title: 'From a file of 100 MB to its graphs',
    unit: 's',
    bar: 2.5,
    run: async () => (await large()).seconds,
  },
  ...mostMemory(200, large),
  {
    title: 'From a file of 1 GB with 20 flights to its graphs',
    unit: 's',
    bar: 8,
    usesAllCores: true,
    run: async () => (await many()).seconds,
  },
  ...mostMemory(1720, many),
  {
    title: 'and how long the page did not answer while it opened a file',
    unit: 'ms',
    bar: 200,
    run: async () => Math.max((await large()).longest, (await many()).longest),
  },
  {
    title: 'Memory that the page holds with the 100 MB open',
    unit: 'MB',
    bar: 600,
    run: async () => (await large()).heap,
  },
  {
    title: 'Script of one picture while a log plays, everything shown: median',
    unit: 'ms',
    bar: 8,
    run: async () => (await played()).median,
  },
  {
    title: 'and the longest',
    unit: 'ms',
    bar: 50,
    run: async () => (await played()).longest,
  },
  {
    title: 'A flight of 16 MB in 3D',
    unit: 's',
    bar: 2,
    run: async () => (await shortFlight()).seconds,
  },
  {
    title: 'A flight of 100 MB in 3D',
    unit: 's',
    bar: 8,
    run: async () => (await longFlight()).seconds,
  },
  {
    title: 'and how long the page did not answer meanwhile',
    unit: 'ms',
    bar: 250,
    run: async () => Math.max((await shortFlight()).longest, (await longFlight()).longest),
  },
]
export default benches
