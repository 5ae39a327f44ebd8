import type { Page } from '@playwright/test'
import { drawFont } from '../scripts/osd-fonts.js'
import { glyphToSvgDataUrl, parseMCMFontFile } from '../src/components/tabs/osd/fontFile'
import { storeOf } from '../test/storeOf'
import { type Board, inTab, workFor } from './browser'
import { type Bench, median, medianTime } from './measure'

/** Runs a job in the OSD tab of a board with a screen of 60 × 22 characters, and everything on it. */
const inOsdTab = (job: (page: Page, board: Board) => Promise<number>) =>
  inTab(
    'osd',
    async (page, board) => {
      await page.locator('.tab-osd [data-position="1319"]').waitFor()
      return job(page, board)
    },
    {
      prepare(board) {
        const reply = board.settings.read(84)
        reply[0] = 0b101
        for (let i = 0; i < 97; i++) {
          const word = ((i % 22) << 5) | (2 + Math.floor(i / 22) * 6) | (1 << 11)
          reply.set([word & 255, word >> 8], 10 + i * 2)
        }
        board.settings.read(189).set([60, 22])
      },
    },
  )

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

/** The time between two frames while the mouse moves an element over the screen. */
const dragElement = inOsdTab(async (page) => {
  const box = await page.locator('.tab-osd [data-position="0"]').boundingBox()
  if (!box) throw new Error('There is no screen')
  const over = (x: number, y: number) =>
    page.mouse.move(box.x + (x + 0.5) * box.width, box.y + (y + 0.5) * box.height)
  await over(2, 3)
  await page.mouse.down()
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

/** How many milliseconds the page works for each message beyond what a plain request takes. */
const beyondRequests = (
  count: number,
  work: (page: Page, board: Board) => Promise<unknown>,
  prepare?: (page: Page) => Promise<unknown>,
) =>
  inOsdTab(async (page, board) => {
    // What the page prints, it also has to send to whoever drives the browser. A pilot's page does not.
    await page.evaluate(() => (console.log = () => {}))
    // The first requests take longer, and would make up for a slow save.
    await askFor(page, 1, count)
    const plain = await workFor(page, () => askFor(page, 1, count))
    await prepare?.(page)
    return (((await workFor(page, () => work(page, board))) - plain) / count) * 1000
  })

const text = drawFont('default')
const parse = () => {
  const font = parseMCMFontFile('default', text)
  for (let code = 0; code < 256; code++) glyphToSvgDataUrl(font, code)
}

export default [
  {
    title: 'OSD preview, 97 elements on 60 × 22 characters',
    unit: 'ms',
    bar: 1,
    run: redraw,
  },
  {
    title: 'OSD element dragged over 200 cells, from frame to frame',
    unit: 'ms',
    bar: 18,
    run: dragElement,
  },
  {
    title: 'OSD font read and drawn',
    unit: 'ms',
    bar: 30,
    run: () => medianTime(parse),
  },
  {
    title: 'OSD save, work for each message beyond that for a plain request',
    unit: 'ms',
    bar: 0.5,
    run: beyondRequests(131, async (page) => {
      const osd = await storeOf(page, 'osd')
      await osd.evaluate((store) => store.sendOsdConfig())
    }),
  },
  {
    title: 'OSD font upload, the same',
    unit: 'ms',
    bar: 0.5,
    run: beyondRequests(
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
  },
] satisfies Bench[]
