import type { Page } from '@playwright/test'
import type { MSP as Protocol } from '../src/msp/protocol/MSP'
import { startBoard } from '../test/board/startBoard'
import { inBrowser } from './browser'
import type { Bench } from './measure'

declare const MSP: typeof Protocol
declare const gc: () => void

/** Runs a job in the application while it is connected to a board. */
const whileConnected = (job: (page: Page, board: string) => Promise<number>) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard()
    try {
      await page.goto(`${address}?connect=${board.url}`)
      await page.locator('.tab-setup').waitFor()
      return await job(page, board.url)
    } finally {
      await board.close()
    }
  })

const askAll = (page: Page) =>
  page.evaluate(async () => {
    const start = performance.now()
    for (let i = 0; i < 1000; i++) await MSP.promise(108)
    return performance.now() - start
  })

/** The same bytes there and back, with nobody to read them. */
const askBare = (page: Page, board: string) =>
  page.evaluate(async (url) => {
    const socket = new WebSocket(url)
    const next = (event: string) =>
      new Promise((done) => socket.addEventListener(event, done, { once: true }))
    await next('open')
    const start = performance.now()
    for (let i = 0; i < 1000; i++) {
      socket.send(Uint8Array.of(36, 77, 60, 0, 108, 108))
      await next('message')
    }
    return performance.now() - start
  }, board)

const idleSeconds = Number(process.env.IDLE_SECONDS ?? 30)

/** What the application holds after a while more than before, in megabytes. */
const idle = (page: Page) =>
  page.evaluate(async (seconds) => {
    /** Each reading is a new object, whose values stay as they are. */
    const heap = () => {
      gc()
      return (performance as Performance & { memory: { usedJSHeapSize: number } }).memory
        .usedJSHeapSize
    }
    const pause = (duration: number) => new Promise((done) => setTimeout(done, duration * 1000))
    // The first polls still fill caches.
    await pause(5)
    const before = heap()
    await pause(seconds)
    const grown = heap() - before
    const { length } = MSP.callbacks
    if (length > 1) throw new Error(`${length} requests are left.`)
    return grown / 1e6
  }, idleSeconds)

export default [
  {
    title: '1,000 requests one after the other',
    unit: 'ms',
    bar: 2000,
    run: whileConnected(askAll),
    baseline: { title: 'the bare bytes', run: whileConnected(askBare) },
  },
  {
    title: `heap growth over ${idleSeconds} idle seconds`,
    unit: 'MB',
    bar: 0.5,
    run: whileConnected(idle),
    baseline: { title: 'nothing', run: () => 0 },
  },
] satisfies Bench[]
