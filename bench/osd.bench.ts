import type { Page } from '@playwright/test'
import { drawFont } from '../scripts/osd-fonts.js'
import { glyphToSvgDataUrl, parseMCMFontFile } from '../src/components/tabs/osd/fontFile'
import { startBoard } from '../test/board/startBoard'
import { storeOf } from '../test/storeOf'
import { inBrowser, workFor } from './browser'
import { milliseconds } from './measure'
import type { Bench } from './measure'

type Board = Awaited<ReturnType<typeof startBoard>>

const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1] ?? NaN

/** Runs a job in the OSD tab of a board with a screen of 60 × 22 characters, and everything on it. */
const inOsdTab = (job: (page: Page, board: Board) => Promise<number>) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard()
    const reply = board.settings.read(84)
    reply[0] = 0b101
    for (let i = 0; i < 97; i++) {
      const word = ((i % 22) << 5) | (2 + Math.floor(i / 22) * 6) | (1 << 11)
      reply.set([word & 255, word >> 8], 10 + i * 2)
    }
    board.settings.read(189).set([60, 22])
    try {
      await page.goto(`${address}?connect=${board.url}`)
      await page.getByRole('button', { name: 'OSD', exact: true }).click()
      await page.locator('.tab-osd [data-position="1319"]').waitFor()
      return await job(page, board)
    } finally {
      await board.close()
    }
  })

/** Moves an element again and again, and has the screen worked out each time. */
const redraw = inOsdTab(async (page) => {
  const osd = await storeOf(page, 'osd')
  return osd.evaluate((store) => {
    const times = []
    for (let i = 0; i < 500; i++) {
      const item = store.displayItems[i % 97]
      if (!item) throw new Error('There are too few elements')
      item.position = (item.position + 1) % 1320
      const start = performance.now()
      if (store.previewBuffer.length !== 1320) throw new Error('The screen is too small')
      times.push(performance.now() - start)
    }
    return times.reduce((sum, time) => sum + time) / times.length
  })
})

/** The time between two frames while the mouse moves over the screen, with an element or without. */
const moveOver = (withElement: boolean) =>
  inOsdTab(async (page) => {
    const box = await page.locator('.tab-osd [data-position="0"]').boundingBox()
    if (!box) throw new Error('There is no screen')
    const over = (x: number, y: number) =>
      page.mouse.move(box.x + (x + 0.5) * box.width, box.y + (y + 0.5) * box.height)
    await over(2, 3)
    if (withElement) await page.mouse.down()
    await page.evaluate(() => {
      const frames: number[] = []
      Object.assign(globalThis, { frames })
      const note = (time: number) => {
        frames.push(time)
        requestAnimationFrame(note)
      }
      requestAnimationFrame(note)
    })
    for (let i = 0; i < 200; i++) await over(2 + (i % 50), 3 + Math.floor(i / 50))
    const frames = await page.evaluate(() => (window as unknown as { frames: number[] }).frames)
    return median(frames.slice(1).map((time, i) => time - (frames[i] ?? 0)))
  })

const askFor = (page: Page, code: number, count: number) =>
  page.evaluate(
    async ([code, count]) => {
      const { MSP } = window as unknown as { MSP: { promise(code: number): Promise<unknown> } }
      for (let i = 0; i < count; i++) await MSP.promise(code)
    },
    [code, count] as const,
  )

/**
 * How much more the page works than for as many plain requests, in percent of the time that these take
 * when the board answers after 5 ms.
 */
const beyondRoundTrips = (
  count: number,
  work: (page: Page, board: Board) => Promise<unknown>,
  prepare?: (page: Page) => Promise<unknown>,
) =>
  inOsdTab(async (page, board) => {
    board.faults.delay = { ms: 5 }
    // What the page prints, it also has to send to whoever drives the browser. A pilot's page does not.
    await page.evaluate(() => (console.log = () => {}))
    const plain = await workFor(page, () => askFor(page, 1, count))
    await prepare?.(page)
    return (((await workFor(page, () => work(page, board))) - plain) / (count * 0.005)) * 100
  })

const text = drawFont('default')
const parse = () => {
  const font = parseMCMFontFile('default', text)
  for (let code = 0; code < 256; code++) glyphToSvgDataUrl(font, code)
}
const medianOf = async (job: () => unknown) => {
  const times = []
  for (let i = 0; i < 15; i++) times.push(await milliseconds(job))
  return median(times)
}

const nothing = { title: 'nothing', run: () => 0 }

export default [
  {
    title: 'OSD preview, 97 elements on 60 × 22 characters',
    unit: 'ms',
    bar: 1,
    run: redraw,
    baseline: nothing,
  },
  {
    title: 'OSD element dragged over 200 cells, from frame to frame',
    unit: 'ms',
    bar: 18,
    run: moveOver(true),
    baseline: { title: 'without an element', run: moveOver(false) },
  },
  {
    title: 'OSD font read and drawn',
    unit: 'ms',
    bar: 30,
    run: () => medianOf(parse),
    baseline: { title: 'its lines alone', run: () => medianOf(() => text.split('\n')) },
  },
  {
    title: 'OSD save, beyond its round trips',
    unit: '%',
    bar: 10,
    run: beyondRoundTrips(131, async (page) => {
      const osd = await storeOf(page, 'osd')
      await osd.evaluate((store) => store.sendOsdConfig())
    }),
    baseline: nothing,
  },
  {
    title: 'OSD font upload, beyond its round trips',
    unit: '%',
    bar: 10,
    run: beyondRoundTrips(
      256,
      async (page, board) => {
        await page.getByRole('button', { name: 'Upload font' }).dispatchEvent('click')
        for (let glyph = 0; glyph < 256; glyph++) await board.waitFor(87)
      },
      async (page) => {
        await page.getByRole('button', { name: 'Font manager' }).click()
        // Until the dialog stands still.
        await page.waitForTimeout(500)
      },
    ),
    baseline: nothing,
  },
] satisfies Bench[]
