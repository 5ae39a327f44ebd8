import type { Page } from '@playwright/test'
import { storeOf } from '../test/storeOf'
import { heap, inTab } from './browser'
import type { Bench } from './measure'

const redraws = 1000

const inRates = (job: (page: Page) => Promise<number>) =>
  inTab('pid_tuning', async (page) => {
    await page.getByRole('tab', { name: 'Rates', exact: true }).click()
    await page.locator('.tab-pid_tuning canvas').first().waitFor()
    return job(page)
  })

/**
 * Bends the curves by another deadband and moves all sticks, over and over. Each canvas is read back,
 * as the browser would otherwise leave out the painting of what no frame shows.
 */
async function redraw(page: Page): Promise<number> {
  const board = await storeOf(page, 'flightController')
  return board.evaluate(async (board, redraws) => {
    const contexts = [...document.querySelectorAll<HTMLCanvasElement>('.tab-pid_tuning canvas')]
      .slice(0, 3)
      .map((canvas) => canvas.getContext('2d'))
    const start = performance.now()
    for (let i = 0; i < redraws; i++) {
      board.rcDeadbandConfig.deadband = i % 50
      board.rc.channels.splice(0, 4, ...[0, 1, 2, 3].map((axis) => 1100 + ((i * 7 + axis) % 800)))
      // The drawings follow in the same turn of the page.
      await Promise.resolve()
      for (const context of contexts) context?.getImageData(0, 0, 1, 1)
    }
    return (performance.now() - start) / redraws
  }, redraws)
}

async function heapGrowth(page: Page): Promise<number> {
  await redraw(page)
  const before = await heap(page)
  await redraw(page)
  return (await heap(page)) - before
}

export default [
  {
    title: `rates, one of ${redraws} redraws of the curves, the sticks and the throttle`,
    unit: 'ms',
    bar: 2,
    run: inRates(redraw),
  },
  {
    title: `heap growth over ${redraws} redraws of the rates`,
    unit: 'MB',
    bar: 0.5,
    run: inRates(heapGrowth),
  },
] satisfies Bench[]
