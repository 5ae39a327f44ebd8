import type { Page } from '@playwright/test'
import { startBoard } from '../test/board/startBoard'
import { heap, inBrowser } from './browser'
import type { Bench } from './measure'

type Board = Awaited<ReturnType<typeof startBoard>>
type Job = (page: Page, board: Board) => Promise<number>

const seconds = Number(process.env.SETUP_SECONDS ?? 60)

/** Runs a job in the setup tab of a board that rocks and turns. */
const inSetupTab = (job: Job) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard()
    try {
      await page.addInitScript(() => localStorage.setItem('expertMode', 'true'))
      await page.goto(`${address}?connect=${board.url}`)
      await page.locator('.tab-setup canvas').waitFor()
      return await job(page, board)
    } finally {
      await board.close()
    }
  })

/** Without the model, which takes its time where no graphics chip draws it. */
const withoutModel = (job: Job) =>
  inSetupTab(async (page, board) => {
    await page.route('**/*.gltf', (route) => route.abort())
    await page.getByRole('button', { name: 'Ports', exact: true }).click()
    await page.getByRole('button', { name: 'Setup', exact: true }).click()
    await page.locator('.tab-setup canvas').waitFor()
    await page.waitForTimeout(1000)
    return job(page, board)
  })

/** The milliseconds from one change of the numbers to the next, on average. */
const betweenNumbers = (page: Page) =>
  page.evaluate(async (seconds) => {
    const numbers = document.querySelector('.tab-setup dl')
    if (!numbers) throw new Error('There are no numbers.')
    let changes = 0
    new MutationObserver(() => changes++).observe(numbers, { childList: true, subtree: true })
    await new Promise((done) => setTimeout(done, seconds * 1000))
    return (seconds * 1000) / changes
  }, seconds)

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

/** What an evening leaves behind, in megabytes. */
async function evening(page: Page, board: Board) {
  const tab = (name: string) => page.getByRole('button', { name, exact: true })
  const canvas = page.locator('.tab-setup canvas')
  async function lookElsewhere(times: number) {
    for (let i = 0; i < times; i++) {
      await tab('Ports').click()
      await canvas.waitFor({ state: 'detached' })
      await tab('Setup').click()
      await canvas.waitFor()
    }
  }
  await page.evaluate(() => {
    const contexts = new Set<WeakRef<WebGL2RenderingContext>>()
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...kind: [string]) {
      const context = getContext.apply(this, kind)
      if (context instanceof WebGL2RenderingContext) contexts.add(new WeakRef(context))
      return context
    } as typeof getContext
    Object.assign(window, {
      liveContexts: () =>
        [...contexts].filter((context) => context.deref()?.isContextLost() === false).length,
    })
  })
  // The first ones still fill caches.
  await lookElsewhere(5)
  const before = await heap(page)
  await lookElsewhere(40)
  for (let i = 0; i < 5; i++) {
    await page.getByRole('button', { name: 'Erase Settings' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).click()
    await page.waitForTimeout(500)
  }
  const live = await page.evaluate(() =>
    (window as unknown as { liveContexts: () => number }).liveContexts(),
  )
  if (live > 1) throw new Error(`${live} drawing contexts are left.`)
  await tab('Ports').click()
  await canvas.waitFor({ state: 'detached' })
  const asked = board.requests.length
  await page.waitForTimeout(500)
  if (board.requests.slice(asked).some(({ code }) => code === 108)) {
    throw new Error('The attitude is still asked for.')
  }
  await tab('Setup').click()
  await canvas.waitFor()
  return (await heap(page)) - before
}

/** The median of the milliseconds that a job in the page takes, with a board that answers after 5. */
const withLatency = (job: (page: Page) => Promise<number>) =>
  inSetupTab(async (page, board) => {
    board.faults.delay = { ms: 5 }
    const times: number[] = []
    for (let i = 0; i < 11; i++) {
      await page.getByRole('button', { name: 'Ports', exact: true }).click()
      await page.locator('.tab-ports td').first().waitFor()
      times.push(await job(page))
    }
    return times.sort((a, b) => a - b)[5] ?? 0
  })

/** From the click on the failsafe tab until its settings show. */
const openFailsafe = (page: Page) =>
  page.evaluate(async () => {
    const buttons = [...document.querySelectorAll<HTMLElement>('nav button')]
    const start = performance.now()
    buttons.find(({ textContent }) => textContent.trim() === 'Failsafe')?.click()
    while (!document.querySelector('.tab-failsafe input')) {
      await new Promise(requestAnimationFrame)
    }
    return performance.now() - start
  })

const askForFailsafe = (page: Page) =>
  page.evaluate(async () => {
    const { MSP } = window as unknown as { MSP: { promise(code: number): Promise<unknown> } }
    const start = performance.now()
    for (const code of [44, 75, 135, 77, 36, 116, 119, 105, 50, 34]) await MSP.promise(code)
    return performance.now() - start
  })

const timer = (page: Page) =>
  page.evaluate(async () => {
    const start = performance.now()
    await new Promise<void>((done) => {
      let ticks = 0
      const job = setInterval(() => {
        if (++ticks < 100) return
        clearInterval(job)
        done()
      }, 33)
    })
    return (performance.now() - start) / 100
  })

export default [
  {
    title: `setup tab, from one change of the numbers to the next, over ${seconds} s`,
    unit: 'ms',
    bar: 40,
    run: withoutModel(betweenNumbers),
    baseline: { title: 'the bare timer', run: () => inBrowser(timer) },
  },
  {
    title: `setup tab, its longest task over ${seconds} s`,
    unit: 'ms',
    bar: 50,
    run: withoutModel(longestTask),
    baseline: { title: 'an empty page', run: () => inBrowser(longestTask) },
  },
  {
    title: 'heap growth over 40 visits to the setup tab and 5 erasures',
    unit: 'MB',
    bar: 5,
    run: inSetupTab(evening),
    baseline: { title: 'nothing', run: () => 0 },
  },
  {
    title: 'failsafe tab, from the click to its settings',
    unit: 'ms',
    bar: 150,
    run: withLatency(openFailsafe),
    baseline: { title: 'its ten requests', run: withLatency(askForFailsafe) },
  },
] satisfies Bench[]
