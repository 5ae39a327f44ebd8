/*
 * Plays a synthetic flight of 20 seconds through the Blackbox viewer, in a real browser. The log
 * is written once as the module loads, and the tests share its bytes, whole, doubled or cut. Each
 * test begins with `openViewer`, or with `openLog` where a log has to be open already, and then
 * works the page by mouse, keyboard and files. What the page shows is compared with what its
 * stores hold: `storeOf` gives a handle on a store, and `playhead` turns its times into seconds.
 * Playback and drawing go on by themselves, so results that need time are polled.
 */
import { readFile } from 'node:fs/promises'
import type { Locator, Page } from '@playwright/test'
import { flightState, gpsFix, gpsHome, quadFields } from '../logs/craft'
import { joined, writeLog } from '../logs/generator'
import { storeOf } from '../storeOf'
import { expect, startApp, test } from './app'

const { bytes, frames } = writeLog({
  seconds: 20,
  fields: quadFields,
  slow: flightState,
  gps: gpsFix,
  home: gpsHome,
  headers: { 'Craft name': 'Sparrow' },
})
/**
 * The first frame starts where the header ends, so its offset is the header's length. The test of
 * a damaged file cuts there.
 */
const headerLength = frames[0]?.offset ?? 0

async function openViewer(page: Page, settings = {}) {
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Blackbox' }).click()
  await expect(page.locator('#bbv-welcome')).toBeVisible()
}

const choose = (page: Page, name: string, content: Uint8Array | string) =>
  page
    .getByLabel('Log file', { exact: true })
    .first()
    .setInputFiles({ name, mimeType: '', buffer: Buffer.from(content) })

/**
 * Returns only when the craft name from the log's header is in the status bar. Key presses and
 * reads of the stores that follow can then count on an open log.
 */
async function openLog(page: Page, settings = {}) {
  await openViewer(page, settings)
  await choose(page, 'flight.bbl', bytes)
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
}

/** Lets files fall onto the graphs, as from the file manager. */
async function drop(page: Page, names: string[]) {
  // A `DataTransfer` cannot be sent from the test to the page, so it is built there and only a
  // handle comes back for `dispatchEvent`. The bytes travel as base64 text and are unpacked again;
  // each name gets the same content.
  const data = await page.evaluateHandle(
    ([names, log]) => {
      const transfer = new DataTransfer()
      const content = Uint8Array.from(atob(log), (char) => char.charCodeAt(0))
      for (const name of names) transfer.items.add(new File([content], name))
      return transfer
    },
    [names, Buffer.from(bytes).toString('base64')] as const,
  )
  await page.locator('.blackbox-viewer-root').dispatchEvent('drop', { dataTransfer: data })
}

/** Seconds since the begin of the log. */
async function playhead(page: Page) {
  // Both times are in microseconds, and a log need not begin at 0. With a begin at 3,000,000 and a
  // current time of 3,450,000, the result is 0.45.
  const log = await storeOf(page, 'blackboxLog')
  return log.evaluate((log) => (log.currentBlackboxTime - log.minTime) / 1e6)
}

/** How much of the graphs is drawn on. */
const inkOf = (page: Page) =>
  page.locator('#graphCanvas').evaluate((canvas: HTMLCanvasElement) => {
    const context = canvas.getContext('2d')
    // The pixels come as four bytes each: red, green, blue, alpha. Only the places 3, 7, 11 and so
    // on are counted, and only if they are not fully transparent. Without a context the count is
    // 0, so a poll just tries again.
    const { data = [] } = context?.getImageData(0, 0, canvas.width, canvas.height) ?? {}
    return data.filter((value, place) => place % 4 === 3 && value > 0).length
  })

test('a dropped log plays at its rate, and waits while another tab is shown', async ({ page }) => {
  await openViewer(page)
  // Of two files dropped together, the first is the one that opens.
  await drop(page, ['first.bbl', 'second.bbl'])
  await expect(page.locator('#bbv-navbar')).toContainText('first.bbl')
  await expect.poll(() => inkOf(page)).toBeGreaterThan(5000)

  const playback = await storeOf(page, 'playback')
  // The rate is in percent: 50 has to come out as the 0.5 below.
  await playback.evaluate((playback) => playback.applyPlaybackRate?.(50))
  await page.getByRole('button', { name: 'Play/Pause' }).click()
  // By the page's own clock: the test's runs on while the machine is busy.
  const rate = await page.evaluate(
    async (log) => {
      // Both clocks are read at the same moment and in microseconds, so their quotient has no
      // unit. If the page's clock moves on by 2,000,000 and the log by 1,000,000, the rate is 0.5.
      const state = () => [performance.now() * 1000, log.currentBlackboxTime] as const
      const nextFrame = () => new Promise(requestAnimationFrame)
      // Starting and ending just after a frame keeps the two readings comparable, as the log's
      // time moves on in steps while frames are drawn.
      await nextFrame()
      const [start, from] = state()
      while (performance.now() * 1000 < start + 2e6) await nextFrame()
      const [end, to] = state()
      return (to - from) / (end - start)
    },
    await storeOf(page, 'blackboxLog'),
  )
  // A single frame takes a tenth of that on a busy machine.
  expect(Math.abs(rate - 0.5)).toBeLessThan(0.2)

  await page.getByRole('button', { name: 'Documentation & Support' }).click()
  await expect(page.locator('.tab-help')).toBeVisible()
  // Read while the other tab is in view. The comparison after the return is exact, so even one
  // frame played in the background would fail it. The graphs are drawn again before it, which
  // gives playback the chance to start by mistake.
  const left = await playhead(page)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await expect(page.locator('#graphCanvas')).toBeVisible()
  await expect.poll(() => inkOf(page)).toBeGreaterThan(5000)
  expect(await playhead(page)).toBe(left)
  expect(await playback.evaluate(({ isPlaying }) => isPlaying)).toBe(false)
})

test.describe('of a damaged file', () => {
  test.use({ expectedErrors: [/Error parsing header|No logs in this file/] })

  test('the logs that can be read open, and the open one stays when there are none', async ({
    page,
  }) => {
    await openViewer(page)
    // Three logs in one file: half a header, then the whole log twice. `subarray` drops the
    // fraction if the header's length is odd.
    await choose(page, 'flights.bbl', joined([bytes.subarray(0, headerLength / 2), bytes, bytes]))
    const list = page.getByRole('combobox', { name: 'Switch log' })
    // The second log is the first that can be read, so it opens by itself. Its times run from 3 to
    // 23 seconds, which makes the 20 in brackets.
    await expect(list).toHaveText(/^2\/3: 00:03 - 00:23 \[00:20\]$/)
    await list.click()
    await expect(page.getByRole('option').first()).toHaveText(/^1\/3: .*required/)
    await expect(page.getByRole('option').first()).toBeDisabled()
    await page.getByRole('option').last().click()
    await expect(list).toHaveText(/^3\/3/)

    const alerts: string[] = []
    page.on('dialog', (dialog) => alerts.push(dialog.message()))
    // A file without any log brings a message and leaves the open file in place. The jump below,
    // by a tenth of a second, shows that the old log still answers and is not just still named.
    await choose(page, 'holiday.log', 'Nothing that ever flew')
    await expect.poll(() => alerts).toHaveLength(1)
    await expect(page.locator('#bbv-navbar')).toContainText('flights.bbl')
    await page.getByRole('button', { name: 'Jump forward' }).click()
    await expect(page.getByTitle('Enter a time to jump to').last()).toHaveValue('00:00.100')
  })
})

test('a time can be typed while the log plays, and none leads out of it', async ({ page }) => {
  await openLog(page)
  await page.getByRole('button', { name: 'Play/Pause' }).click()
  const time = page.getByRole('textbox', { name: 'Enter a time to jump to' })
  await time.fill('1')
  // The log has to run on while the field is being edited, without writing its own time over the
  // typed 1. `End` then puts the caret behind that 1, so the 2 makes it 12.
  const before = await playhead(page)
  await expect.poll(() => playhead(page)).toBeGreaterThan(before + 0.5)
  await time.press('End')
  await time.pressSequentially('2')
  await expect(time).toHaveValue('12')
  await time.press('Enter')
  // Not an exact 12, since the log plays on after the jump.
  expect(await playhead(page)).toBeGreaterThanOrEqual(12)

  await time.fill('999')
  await time.press('Enter')
  await expect(time).toHaveValue('00:20.000')
  // Once more, now from the end itself: the playhead has nowhere to go this time, yet the typed
  // 999 must still give way to the real time.
  await time.fill('999')
  await time.press('Enter')
  await expect(time).toHaveValue('00:20.000')
})

test('a configuration dump is shown at once, also without a log', async ({ page }) => {
  await openViewer(page)
  await choose(page, 'sparrow.txt', '# diff all\r\nset gyro_lpf = 1\r\nset yaw = 2\r\n')
  const dump = page.getByRole('region', { name: 'sparrow.txt' })
  // The filter is a regular expression that ignores case. Its `$` has to match before the line
  // break of a file with `\r\n`, and only the matching part is marked, without the `set` before
  // it.
  await dump.getByPlaceholder('Filter...').fill('GYRO.*1$')
  await expect(dump.locator('mark')).toHaveText('gyro_lpf = 1')
  await dump.getByRole('button', { name: 'Close' }).click()
  await expect(page.locator('#bbv-welcome')).toBeVisible()
})

test('the keyboard alone finds a moment, and leaves text fields their keys', async ({ page }) => {
  await openLog(page)
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Two arrows of 0.1 seconds lead to 0.2, where `i` sets the start of the export. `PageDown` adds
  // 0.25, and `o` sets the end at 0.45. The marks are therefore 250,000 microseconds apart.
  await press('ArrowRight', 'ArrowRight', 'i', 'PageDown')
  expect(await playhead(page)).toBeCloseTo(0.45)
  // The bookmark is set at 0.45 before `End` leaves that place, so that `Alt+Digit3` has somewhere
  // to return to. The end is compared more loosely, as the last frame need not lie at exactly 20
  // seconds.
  await press('o', 'Alt+Shift+Digit3', 'End')
  expect(await playhead(page)).toBeCloseTo(20, 1)
  const playback = await storeOf(page, 'playback')
  const marks = await playback.evaluate(
    ({ videoExportInTime, videoExportOutTime }) =>
      Number(videoExportOutTime) - Number(videoExportInTime),
  )
  expect(marks).toBe(250_000)
  await press('Alt+Digit3')
  expect(await playhead(page)).toBeCloseTo(0.45)
  await expect(page.getByTitle(/Go to bookmark/)).toHaveText(['3'])

  const graph = await storeOf(page, 'graph')
  const zoom = () => graph.evaluate(({ graphZoom }) => graphZoom)
  // `z` switches between two zooms: the first press gives 1, the second 110.
  await press('Shift+ArrowRight', 'z')
  expect(await zoom()).toBe(1)
  await press('z')
  expect(await zoom()).toBe(110)

  const box = () => page.locator('.blackbox-viewer-root').boundingBox()
  await press('f')
  // Full screen means that the viewer covers the whole viewport from its corner. After `Escape`
  // its left edge moves away from 0 again.
  await expect.poll(box).toMatchObject({ x: 0, y: 0, ...page.viewportSize() })
  await press('Escape')
  await expect.poll(async () => (await box())?.x).toBeGreaterThan(0)

  const time = page.getByRole('textbox', { name: 'Enter a time to jump to' })
  await time.fill('')
  // Digits are shortcuts elsewhere in the viewer, but here they must only reach the field. The
  // playhead stays at 0.45 until `Enter`; after that the arrow keys belong to the graphs again,
  // and one step back gives 7.4.
  await time.pressSequentially('0:07.5')
  expect(await playhead(page)).toBeCloseTo(0.45)
  await press('Enter')
  expect(await playhead(page)).toBe(7.5)
  await press('ArrowLeft')
  expect(await playhead(page)).toBeCloseTo(7.4)
})

test('reads from left to right in every language, as it is in English', async ({ page }) => {
  await openLog(page, { userLanguageSelect: 'ar' })
  await expect(page.locator('html')).toHaveAttribute('dir', 'rtl')
  /** How far a control is from the left end of what it moves in, of 1. */
  const shareOf = async (control: Locator, track: Locator) => {
    // Measures from the control's middle. A control 20 wide at 110, in a track 200 wide at 100,
    // gives (110 + 10 - 100) / 200 = 0.1.
    const [inner, outer] = [await control.boundingBox(), await track.boundingBox()]
    if (!inner || !outer) throw new Error('The control is not on the page')
    return (inner.x + inner.width / 2 - outer.x) / outer.width
  }
  const speed = page.getByRole('slider', { name: 'Playback speed' })
  // The lowest speed has to be at the left although the page around it runs from right to left.
  // Likewise the knob of a switch that is on has to be in the right half.
  await speed.press('Home')
  expect(await shareOf(speed, speed.locator('..'))).toBeLessThan(0.2)

  await page.getByTitle('User Settings').click()
  const hanning = page.getByRole('switch', { name: 'Hanning' })
  await expect(hanning).toBeChecked()
  await expect.poll(() => shareOf(hanning.locator('span').first(), hanning)).toBeGreaterThan(0.5)
  await expect(page.getByRole('dialog')).toHaveCSS('direction', 'ltr')
})

test.describe('workspaces', () => {
  test.use({ expectedErrors: [/Workspaces Loaded|workspace file/] })

  test('go to another computer in a file', async ({ page, browser, baseURL }) => {
    await openLog(page, { 'bbv-hidden-groups': ['Rates'] })
    // Without this picker the export comes as a download, which the test can catch and read.
    await page.evaluate(() => Reflect.deleteProperty(window, 'showSaveFilePicker'))
    // The graphs of a first log are no workspace.
    await expect(page.getByRole('button', { name: 'No workspace' })).toBeVisible()
    await page.keyboard.press('Shift+S')
    const question = page.getByRole('dialog', { name: 'Replace workspace 1, Roll Std?' })
    await question.getByRole('button', { name: 'Cancel' }).click()
    // Only this second question is confirmed. The first, for slot 1, was cancelled.
    await page.keyboard.press('Shift+Digit5')
    await page.getByRole('button', { name: 'Replace' }).click()
    await page.getByRole('button', { name: '5 Pitch 200%' }).click()
    await page
      .getByRole('menuitem', { name: /^5/ })
      .getByTitle('Rename this workspace')
      .press('Enter')
    await page.getByPlaceholder('Workspace name').fill(' Propwash ')
    await page.keyboard.press('Enter')
    await expect(page.getByRole('heading', { name: 'Propwash' })).toBeVisible()
    // The wait begins before the click and is awaited after it, so a quick download cannot be
    // missed.
    const saving = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Export Workspaces' }).click()
    const file = await readFile(await (await saving).path(), 'utf8')

    // A page straight from the browser gets a context of its own, with its own `localStorage`.
    // That makes it the other computer.
    const other = await browser.newPage({ baseURL })
    const alerts: string[] = []
    other.on('dialog', (dialog) => {
      alerts.push(dialog.message())
      // With a listener in place Playwright no longer closes dialogs by itself, and an open one
      // would block the page.
      void dialog.dismiss()
    })
    await openLog(other)
    const kept = (of: Page) =>
      of.evaluate(() =>
        ['workspaceGraphConfigs', 'bbv-hidden-groups'].map((key) => localStorage.getItem(key)),
      )
    const before = await kept(other)
    // Without its last 20 characters the file is no longer valid JSON. It must be refused as a
    // whole, with both stored entries left as they were.
    await choose(other, 'workspaces.json', file.slice(0, -20))
    await expect.poll(() => alerts).toEqual(['Invalid workspace file. No settings were changed.'])
    expect(await kept(other)).toEqual(before)
    await choose(other, 'workspaces.json', file)
    await expect.poll(() => alerts).toHaveLength(2)
    // The hidden groups were set for the first page only, so they too must have come through the
    // file.
    expect(await kept(other)).toEqual(await kept(page))
    await other.keyboard.press('5')
    await expect(other.getByRole('heading', { name: 'Propwash' })).toBeVisible()
    await other.close()
  })
})

test('a workspace outlives a window that does not know it', async ({ page, context }) => {
  // Both windows belong to one context and share its `localStorage`. Both are open before slot 5
  // is replaced, so the second one starts without knowing of it.
  const other = await context.newPage()
  await openLog(page)
  await openLog(other)
  const replace = async (window: Page, slot: number) => {
    await window.keyboard.press(`Shift+Digit${slot}`)
    await window.getByRole('button', { name: 'Replace' }).click()
    // The next key press must not land in a dialog that is still closing.
    await expect(window.getByRole('dialog')).toHaveCount(0)
  }
  await replace(page, 5)
  await page.getByRole('button', { name: '5 Pitch 200%' }).click()
  await page.getByRole('menuitem', { name: /^5/ }).getByTitle('Rename this workspace').click()
  await page.getByPlaceholder('Workspace name').fill('Propwash')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Propwash' })).toBeVisible()

  await other.keyboard.press('2')
  // Saving slot 6 from this window must not write back its older idea of slot 5. Its menu has to
  // show the new name too.
  await replace(other, 6)
  await other.getByRole('button', { name: '6 Yaw 300%' }).click()
  await expect(other.getByRole('menuitem', { name: /^5/ })).toContainText('Propwash')
  // After a reload the workspace can only come from storage, which the other window was the last
  // to write.
  await page.reload()
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await choose(page, 'flight.bbl', bytes)
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
  await page.keyboard.press('5')
  await expect(page.getByRole('heading', { name: 'Propwash' })).toBeVisible()
})
