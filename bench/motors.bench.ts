/*
 * Measures how fast and how often the motors tab sends motor orders to the board. One pair of
 * benchmarks stops the motors 100 times by key or by button and takes the time until the stop
 * order arrives. Both figures of a pair read the same sorted times, which are gathered once. The
 * last benchmark moves a slider quickly and counts the orders that come of it.
 */
import type { Page } from '@playwright/test'
import { type Board, inTab } from './browser'
import { type Bench, once } from './measure'

const setMotor = 214

/** Runs a job in the motors tab, with the noise graph at its fastest and telemetry on. */
const whileTesting = <T>(job: (page: Page, board: Board) => Promise<T>) =>
  inTab(
    'motors',
    async (page, board) => {
      await page.getByRole('switch', { name: 'enable the motor test' }).waitFor()
      return job(page, board)
    },
    { settings: { motors_tab_gyro_settings: { rate: 10, scale: 2000 } } },
  )

/**
 * The time origin makes this a wall clock, so a time taken here can be compared with one taken
 * inside the page.
 */
const now = () => performance.timeOrigin + performance.now()
const nextOrder = (board: Board, isStop: boolean) =>
  new Promise<number>((heard) => {
    const listen = ({ code, payload }: { code: number; payload: Uint8Array }) => {
      // Reads only the first motor's value, low byte first: 232 + 3 × 256 is 1000, which counts as
      // a stop. Other codes, and orders of the other kind, leave the listener in place.
      if (code !== setMotor || (payload[0] === 232 && payload[1] === 3) !== isStop) return
      board.off('request', listen)
      heard(now())
    }
    board.on('request', listen)
  })

/** The milliseconds from each of 100 stops on the screen to the board, in rising order. */
async function stops(page: Page, board: Board, stop: 'key' | 'button') {
  const times: number[] = []
  for (let i = 0; i < 100; i++) {
    await page.getByRole('switch', { name: 'enable the motor test' }).click()
    // Listening starts before the key is pressed, as an order that came earlier than its listener
    // would be lost and the wait would not end.
    const turning = nextOrder(board, false)
    await page.getByRole('slider', { name: 'Master' }).press('PageUp')
    await turning
    const stopped = nextOrder(board, true)
    const pressed = await page.evaluate((stop) => {
      // Taken in the page just before the stop, so the way from the test to the browser does not
      // count.
      const time = performance.timeOrigin + performance.now()
      const button = [...document.querySelectorAll('button')].find((one) =>
        one.textContent?.includes('Stop motors'),
      )
      if (stop === 'button') button?.click()
      else
        document.body.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyX', bubbles: true }))
      return time
    }, stop)
    times.push((await stopped) - pressed)
  }
  return times.sort((a, b) => a - b)
}

/** The orders that 200 moves of a slider within a second make; Infinity when the last one is lost. */
async function slide(page: Page, board: Board) {
  await page.getByRole('switch', { name: 'enable the motor test' }).click()
  const slider = page.getByRole('slider', { name: 'Motor 1' })
  await slider.focus()
  // Empties the list, so that only orders sent during the slide are counted.
  board.requests.length = 0
  await page.evaluate(async () => {
    const start = performance.now()
    for (let i = 0; i < 200; i++) {
      // Paces the moves five milliseconds apart from a fixed start, so delays do not add up: move
      // 199 is due after 995 ms.
      while (performance.now() < start + 5 * i) await new Promise((done) => setTimeout(done))
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { code: 'ArrowUp', key: 'ArrowUp', bubbles: true }),
      )
    }
  })
  // Leaves the page time to send an order it may have held back.
  await new Promise((done) => setTimeout(done, 200))
  const orders = board.requests.filter(({ code }) => code === setMotor)
  const [low = 0, high = 0] = orders.at(-1)?.payload ?? []
  const shown = Number(await slider.getAttribute('aria-valuenow'))
  // The last order has to carry the value that the slider shows, and that value must be above
  // 1000, or a slider that never moved would pass.
  return low + 256 * high === shown && shown > 1000 ? orders.length : Infinity
}

const stopBenches = (['key', 'button'] as const).flatMap((stop): Bench[] => {
  const times = once(whileTesting((page, board) => stops(page, board, stop)))
  return [
    {
      title: `from a stop by ${stop} to the board, 99 of 100`,
      unit: 'ms',
      bar: 30,
      // The times rise, so index 98 is the 99th of 100 and leaves out only the slowest.
      run: async () => (await times())[98] ?? Infinity,
    },
    {
      title: `from a stop by ${stop} to the board, all of 100`,
      unit: 'ms',
      bar: 100,
      run: async () => (await times())[99] ?? Infinity,
    },
  ]
})

export default [
  ...stopBenches,
  {
    title: 'orders to the motors from 200 moves of a slider in a second',
    unit: 'orders',
    bar: 100,
    run: whileTesting(slide),
  },
] satisfies Bench[]
