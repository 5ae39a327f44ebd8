import { storeOf } from '../test/storeOf'
import { inTab, opening } from './browser'
import { type Bench, once } from './measure'

/** Moves a slider by 31 steps, one every frame, with a board that answers after 10 ms. */
const dragged = once(
  inTab('pid_tuning', async (page, board) => {
    board.faults.delay = { ms: 10 }
    const thumb = page.getByRole('slider', { name: 'Tracking', exact: true })
    await thumb.focus()
    return page.evaluate(async () => {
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
      if (!(Number(rollP()) >= 40)) throw new Error('The gains are low already.')
      press('Home')
      const start = performance.now()
      // Only this far down does it get so low.
      while (!(Number(rollP()) < 40)) await new Promise(requestAnimationFrame)
      const time = performance.now() - start
      await new Promise((done) => setTimeout(done, 300))
      return { time, longest }
    })
  }),
)

const edits = 1000

/** The milliseconds that it takes to learn of one edit that there is one. */
const trackEdits = inTab('pid_tuning', async (page) => {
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

export default [
  {
    title: 'PID tuning tab, from the click until it can be used',
    unit: 'ms',
    bar: 250,
    run: opening('PID Tuning', '.tab-pid_tuning [role=slider]:not([inert] *)'),
  },
  {
    title: 'PID slider, from the last of 31 steps to its gains',
    unit: 'ms',
    bar: 400,
    run: async () => (await dragged()).time,
  },
  {
    title: 'PID slider, the longest task meanwhile',
    unit: 'ms',
    bar: 50,
    run: async () => (await dragged()).longest,
  },
  {
    title: 'PID tuning, one of 1,000 edits noticed',
    unit: 'ms',
    bar: 1,
    run: trackEdits,
  },
] satisfies Bench[]
