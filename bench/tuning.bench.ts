import type { Page } from '@playwright/test'
import { startBoard } from '../test/board/startBoard'
import { storeOf } from '../test/storeOf'
import { inBrowser } from './browser'
import type { Bench } from './measure'

type Board = Awaited<ReturnType<typeof startBoard>>
type Job = (page: Page, board: Board) => Promise<number>

const tab = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** Runs a job beside the PID tuning tab, which has been open once. */
const besideTuningTab = (job: Job) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard()
    try {
      await page.goto(`${address}?connect=${board.url}`)
      await tab(page, 'PID Tuning').click()
      await page.locator('.tab-pid_tuning input').first().waitFor()
      await tab(page, 'Ports').click()
      await page.locator('.tab-ports td').first().waitFor()
      return await job(page, board)
    } finally {
      await board.close()
    }
  })

const inTuningTab = (job: Job) =>
  besideTuningTab(async (page, board) => {
    await tab(page, 'PID Tuning').click()
    await page.locator('.tab-pid_tuning input').first().waitFor()
    return job(page, board)
  })

/** The median of the milliseconds that a job in the page takes, with a board that answers after 5. */
const withLatency = (job: (page: Page) => Promise<number>) =>
  besideTuningTab(async (page, board) => {
    board.faults.delay = { ms: 5 }
    const times: number[] = []
    for (let i = 0; i < 11; i++) {
      await tab(page, 'Ports').click()
      await page.locator('.tab-ports td').first().waitFor()
      times.push(await job(page))
    }
    return times.sort((a, b) => a - b)[5] ?? 0
  })

/** From the click on the tab until its gains can be changed. */
const open = (page: Page) =>
  page.evaluate(async () => {
    const buttons = [...document.querySelectorAll<HTMLElement>('nav button')]
    const start = performance.now()
    buttons.find(({ textContent }) => textContent.trim() === 'PID Tuning')?.click()
    const usable = () => {
      const field = document.querySelector('.tab-pid_tuning [role=slider]')
      return field && !field.closest('[inert]')
    }
    while (!usable()) {
      await new Promise(requestAnimationFrame)
    }
    return performance.now() - start
  })

const ask = (page: Page) =>
  page.evaluate(async () => {
    const { MSP } = window as unknown as { MSP: { promise(code: number): Promise<unknown> } }
    const start = performance.now()
    for (const code of [150, 117, 112, 94, 111, 92, 125, 131, 140, 90, 42, 145, 150]) {
      await MSP.promise(code)
    }
    return performance.now() - start
  })

/** Moves a slider by 31 steps, one every frame, with a board that answers after 10 ms. */
const drag = (measure: 'final gains' | 'longest task') =>
  inTuningTab(async (page, board) => {
    board.faults.delay = { ms: 10 }
    const thumb = page.getByRole('slider', { name: 'Tracking', exact: true })
    await thumb.focus()
    return page.evaluate(async (measure) => {
      let longest = 0
      new PerformanceObserver((list) => {
        for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
      }).observe({ type: 'longtask' })
      const press = (key: string) =>
        document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
      const rollP = () =>
        document.querySelector<HTMLInputElement>('input[aria-label="Roll P"]')?.value ?? NaN
      for (let step = 0; step < 30; step++) {
        press(step % 10 < 5 ? 'ArrowLeft' : 'ArrowRight')
        await new Promise(requestAnimationFrame)
      }
      press('Home')
      const start = performance.now()
      // Only this far down does it get so low.
      while (!(Number(rollP()) < 40)) await new Promise(requestAnimationFrame)
      const time = performance.now() - start
      await new Promise((done) => setTimeout(done, 300))
      return measure === 'final gains' ? time : longest
    }, measure)
  })

const edits = 1000

/** The milliseconds that it takes to learn of one edit that there is one. */
const trackEdits = inTuningTab(async (page) => {
  const board = await storeOf(page, 'flightController')
  const pidTuning = await storeOf(page, 'pidTuning')
  return page.evaluate(
    ({ board, pidTuning, edits }) => {
      const start = performance.now()
      let found = 0
      for (let edit = 1; edit <= edits; edit++) {
        board.advancedTuning.throttleBoost = 1000 + edit
        if (pidTuning.hasEdits) found++
      }
      if (found < edits) throw new Error('An edit was missed')
      return (performance.now() - start) / edits
    },
    { board, pidTuning, edits },
  )
})

/** What a browser takes for the same view as a plain text. */
const serialize = inTuningTab(async (page) => {
  const pidTuning = await storeOf(page, 'pidTuning')
  return pidTuning.evaluate((store, edits) => {
    const view = JSON.parse(store.takeEditsSnapshot())
    const start = performance.now()
    for (let edit = 0; edit < edits; edit++) JSON.stringify(view)
    return (performance.now() - start) / edits
  }, edits)
})

export default [
  {
    title: 'PID tuning tab, from the click until it can be used',
    unit: 'ms',
    bar: 250,
    run: withLatency(open),
    baseline: { title: 'its requests', run: withLatency(ask) },
  },
  {
    title: 'PID slider, from the last of 31 steps to its gains',
    unit: 'ms',
    bar: 400,
    run: drag('final gains'),
    baseline: { title: 'one answer', run: () => 10 },
  },
  {
    title: 'PID slider, the longest task meanwhile',
    unit: 'ms',
    bar: 50,
    run: drag('longest task'),
    baseline: { title: 'nothing', run: () => 0 },
  },
  {
    title: 'PID tuning, one of 1,000 edits noticed',
    unit: 'ms',
    bar: 1,
    run: trackEdits,
    baseline: { title: 'the bare text', run: serialize },
  },
] satisfies Bench[]
