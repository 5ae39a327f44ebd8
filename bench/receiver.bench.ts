import type { Page } from '@playwright/test'
import { busyRadio } from '../test/board/radio'
import { startBoard } from '../test/board/startBoard'
import { busyShare, heap, inBrowser } from './browser'
import type { Bench } from './measure'

const seconds = Number(process.env.RECEIVER_SECONDS ?? 60)

/**
 * Runs a job in the receiver tab at its fastest, with sixteen moving channels. The model is off: where
 * no graphics chip draws it, it takes all the time there is.
 */
const inReceiverTab = (job: (page: Page) => Promise<number>) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard({ radio: busyRadio })
    try {
      await page.route('**/*.gltf', (route) => route.abort())
      await page.addInitScript(() => {
        localStorage.setItem('rx_refresh_rate', '10')
        localStorage.setItem('rememberLastTab', 'true')
        localStorage.setItem('lastTab', '"tab_receiver"')
      })
      await page.goto(`${address}?connect=${board.url}`)
      await page.locator('.tab-receiver canvas').first().waitFor()
      // Until the graph is full, it grows.
      await page.waitForTimeout(5000)
      return await job(page)
    } finally {
      await board.close()
    }
  })

const busy = (page: Page) => busyShare(page, seconds)

/** The longest time in milliseconds for which the page did not react; 50 if it never took so long. */
const longestTask = (page: Page) =>
  page.evaluate(async (seconds) => {
    let longest = 50
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
    }).observe({ type: 'longtask' })
    await new Promise((done) => setTimeout(done, seconds * 1000))
    return longest
  }, seconds)

/** In megabytes. */
async function heapGrowth(page: Page) {
  const before = await heap(page)
  await page.waitForTimeout(seconds * 1000)
  return (await heap(page)) - before
}

export default [
  {
    title: `receiver tab, main thread over ${seconds} s`,
    unit: '%',
    bar: 50,
    run: inReceiverTab(busy),
    baseline: { title: 'an empty page', run: () => inBrowser(busy) },
  },
  {
    title: `receiver tab, its longest task over ${seconds} s`,
    unit: 'ms',
    bar: 50,
    run: inReceiverTab(longestTask),
    baseline: { title: 'an empty page', run: () => inBrowser(longestTask) },
  },
  {
    title: `receiver tab, heap growth over ${seconds} s`,
    unit: 'MB',
    bar: 5,
    run: inReceiverTab(heapGrowth),
    baseline: { title: 'an empty page', run: () => inBrowser(heapGrowth) },
  },
] satisfies Bench[]
