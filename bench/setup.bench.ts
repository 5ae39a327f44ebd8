/*
 * Measures the setup tab while the board moves, what repeated visits to it leave in memory, and
 * how fast the failsafe tab opens. The first two benchmarks share one watched run. The memory
 * benchmark works on its own page, leaves and reopens the tab many times, erases the settings, and
 * fails outright if drawing contexts or requests outlive the tab.
 */
import type { Page } from '@playwright/test'
import { type Board, heap, inTab, opening, watch } from './browser'
import { type Bench, once } from './measure'

/** While the board rocks and turns: the milliseconds from one change of the numbers to the next, too. */
const watched = once(
  inTab('setup', async (page) => {
    await page.locator('.tab-setup canvas').waitFor()
    await page.waitForTimeout(1000)
    // A handle keeps the object in the page, where the observer goes on counting while the page is
    // watched.
    const changes = await page.evaluateHandle(() => {
      const numbers = document.querySelector('.tab-setup dl')
      if (!numbers) throw new Error('There are no numbers.')
      const changes = { count: 0, since: performance.now() }
      // Counts calls of the observer and not single nodes, so numbers that change together count
      // once.
      new MutationObserver(() => changes.count++).observe(numbers, {
        childList: true,
        subtree: true,
      })
      return changes
    })
    const { longest } = await watch(page)
    // 125 changes in five seconds give 40 ms. Without any change the result is Infinity, which
    // misses the bar.
    const between = await changes.evaluate(
      ({ count, since }) => (performance.now() - since) / count,
    )
    return { longest, between }
  }),
)

/** What an evening leaves behind, in megabytes. */
async function evening(page: Page, board: Board) {
  // Its models are to leave nothing, either.
  await page.unroute('**/*.gltf')
  const tab = (name: string) => page.getByRole('button', { name, exact: true })
  const canvas = page.locator('.tab-setup canvas')
  async function lookElsewhere(times: number) {
    for (let i = 0; i < times; i++) {
      await tab('Ports').click()
      // Waits until the canvas is gone, or the next wait could find the old one.
      await canvas.waitFor({ state: 'detached' })
      await tab('Setup').click()
      await canvas.waitFor()
    }
  }
  // Must run before the visits, as only contexts asked for from here on are noted. Weak references
  // keep the count itself from holding a context in memory.
  await page.evaluate(() => {
    const contexts = new Set<WeakRef<WebGL2RenderingContext>>()
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...kind: [string]) {
      const context = getContext.apply(this, kind)
      if (context instanceof WebGL2RenderingContext) contexts.add(new WeakRef(context))
      return context
    } as typeof getContext
    Object.assign(window, {
      // A collected context gives undefined, which is not false, so it is left out just like a
      // lost one.
      liveContexts: () =>
        [...contexts].filter((context) => context.deref()?.isContextLost() === false).length,
    })
  })
  // The first ones still fill caches.
  await lookElsewhere(5)
  // Taken with the setup tab open, as is the last reading, so that the two can be compared.
  const before = await heap(page)
  await lookElsewhere(40)
  for (let i = 0; i < 3; i++) {
    await page.getByRole('button', { name: 'Erase Settings' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).click()
    // The board restarts then.
    const rebooting = page.getByRole('dialog').getByText('Rebooting')
    // Waits for the text to appear first; waiting only for it to go would succeed before it was
    // there.
    await rebooting.waitFor()
    await rebooting.waitFor({ state: 'detached' })
  }
  const live = await page.evaluate(() =>
    (window as unknown as { liveContexts: () => number }).liveContexts(),
  )
  // One is allowed, since the setup tab is open at this point.
  if (live > 1) throw new Error(`${live} drawing contexts are left.`)
  await tab('Ports').click()
  await canvas.waitFor({ state: 'detached' })
  // Remembers where the list ends, so that only requests sent after the tab was left are looked
  // at. Half a second gives a forgotten timer the chance to show itself.
  const asked = board.requests.length
  await page.waitForTimeout(500)
  if (board.requests.slice(asked).some(({ code }) => code === 108)) {
    throw new Error('The attitude is still asked for.')
  }
  await tab('Setup').click()
  await canvas.waitFor()
  return (await heap(page)) - before
}

export default [
  {
    title: 'setup tab, from one change of the numbers to the next',
    unit: 'ms',
    bar: 40,
    run: async () => (await watched()).between,
  },
  {
    title: 'setup tab, its longest task',
    unit: 'ms',
    bar: 50,
    run: async () => (await watched()).longest,
  },
  {
    title: 'heap growth over 40 visits to the setup tab and 3 erasures',
    unit: 'MB',
    bar: 5,
    run: inTab('setup', evening, { settings: { expertMode: true, autoConnect: true } }),
  },
  {
    title: 'failsafe tab, from the click to its settings',
    unit: 'ms',
    bar: 150,
    run: opening('Failsafe', '.tab-failsafe input'),
  },
] satisfies Bench[]
