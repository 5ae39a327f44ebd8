/*
 * Measures the receiver tab in a browser: how busy the page is, its longest task and its heap
 * growth. The three benchmarks share one watched run, started by whichever asks first.
 */
import { busyRadio } from '../test/board/radio'
import { inTab, watch } from './browser'
import { type Bench, once } from './measure'

/** The receiver tab at its fastest, with sixteen moving channels. */
const watched = once(
  inTab(
    'receiver',
    async (page) => {
      // The canvas must be there first, or the five seconds would include loading.
      await page.locator('.tab-receiver canvas').first().waitFor()
      // Until the graph is full, it grows.
      await page.waitForTimeout(5000)
      return watch(page)
    },
    { options: { radio: busyRadio }, settings: { rx_refresh_rate: 10 } },
  ),
)

export default [
  {
    title: 'receiver tab, how much it keeps the page busy',
    unit: '%',
    bar: 50,
    run: async () => (await watched()).busy,
  },
  {
    title: 'receiver tab, its longest task',
    unit: 'ms',
    bar: 50,
    run: async () => (await watched()).longest,
  },
  {
    title: 'receiver tab, heap growth',
    unit: 'MB',
    bar: 1,
    run: async () => (await watched()).growth,
  },
] satisfies Bench[]
