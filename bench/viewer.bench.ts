import type { Page } from '@playwright/test'
import { bundle } from '../test/bundle'
import { storeOf } from '../test/storeOf'
import { inBrowser } from './browser'
import { type Bench, once } from './measure'

declare const logs: typeof import('../test/logs/longLog')

/** Gives the page a log of so many megabytes, as if the pilot had dropped its file. */
async function choose(page: Page, megabytes: number) {
  await page.addScriptTag({ content: await bundle('test/logs/longLog.ts', 'logs') })
  await page.evaluate((megabytes) => {
    const transfer = new DataTransfer()
    transfer.items.add(new File([new Uint8Array(logs.longLog(megabytes))], 'long.bbl'))
    Object.assign(window, { chosen: performance.now() })
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer: transfer, bubbles: true }))
  }, megabytes)
}

async function openViewer(page: Page, address: string) {
  await page.goto(address)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await page.locator('#bbv-welcome').waitFor()
  // Half a second later, which no pilot needs less than for choosing a file.
  await page.locator('#bbv-navbar').waitFor({ state: 'attached' })
}

/** From the chosen file to the picture of its first graphs, in seconds; and what the page then holds. */
const opening = (megabytes: number) =>
  inBrowser(async (page, address) => {
    await openViewer(page, address)
    await choose(page, megabytes)
    return page.evaluate(async () => {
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
    return page.evaluate(async () => {
      const held: number[] = [0]
      const watcher = new PerformanceObserver((list) =>
        held.push(...list.getEntries().map(({ duration }) => duration)),
      )
      watcher.observe({ type: 'longtask' })
      const start = performance.now()
      document.querySelector<HTMLElement>('[aria-label="Show 3D flight"]')?.click()
      while (!document.querySelector('.flight-panel .captions'))
        await new Promise(requestAnimationFrame)
      const seconds = (performance.now() - start) / 1000
      // The first picture and its tasks are told a little later.
      await new Promise((done) => setTimeout(done, 1000))
      return { seconds, longest: Math.max(...held) }
    })
  })

const small = once(() => opening(16))
const large = once(() => opening(100))
const played = once(playing)
const shortFlight = once(() => flight3D(16))
const longFlight = once(() => flight3D(100))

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
    bar: 5,
    run: async () => (await large()).seconds,
  },
  {
    title: 'Memory that the page then holds',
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
