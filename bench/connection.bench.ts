/*
 * Two benchmarks in the setup tab with a board connected: one sends each of 1,000 requests only
 * after the answer to the last, the other sees how far the heap grows in a page left alone.
 */
import type { Page } from '@playwright/test'
import type { MSP as Protocol } from '../src/msp/protocol/MSP'
import { inTab, watch } from './browser'
import type { Bench } from './measure'

declare const MSP: typeof Protocol

const askAll = (page: Page) =>
  page.evaluate(async () => {
    const start = performance.now()
    for (let i = 0; i < 1000; i++) await MSP.promise(108)
    return performance.now() - start
  })

/** What the application holds after a while more than before, in megabytes. */
async function idle(page: Page) {
  // The first polls still fill caches.
  await page.waitForTimeout(5000)
  const { growth } = await watch(page)
  const left = await page.evaluate(() => MSP.callbacks.length)
  // One request may be under way at this moment; more would mean that callbacks pile up.
  if (left > 1) throw new Error(`${left} requests are left.`)
  return growth
}

export default [
  {
    title: '1,000 requests one after the other',
    unit: 'ms',
    bar: 2000,
    run: inTab('setup', askAll),
  },
  { title: 'heap growth over 15 idle seconds', unit: 'MB', bar: 0.5, run: inTab('setup', idle) },
] satisfies Bench[]
