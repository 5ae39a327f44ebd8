/*
 * Checks the setup tab against boards that answer, stay silent, refuse or break the link. The
 * tests put raw replies into the board or set a fault for one code, load the application with the
 * board's address, and compare the grid, the 3D view and the dialogs with what the board has told.
 * Lifting a fault halfway lets a test look at the page before and after an answer arrives. The
 * erase and restart journeys also check which codes reached the board.
 */
import type { Page } from '@playwright/test'
import { codesOf, expect, expectDisconnected, logLines, startApp, test } from './boards'

type Board = Parameters<typeof codesOf>[0]

/** What the grid shows beside a label. */
const value = (page: Page, label: string) =>
  page.locator('dl > div', { has: page.getByText(label, { exact: true }) }).locator('dd')

/** Bits of MSP_STATUS_EX; with API 1.48 the last one, 29, is the arm switch. */
function blockArming(board: Board, ...reasons: number[]) {
  // Powers are added because 1 << 31 would be negative. Each bit may be named once, since a second
  // time would carry into the next bit. Bits 2, 7 and 29 give 536871044.
  const mask = reasons.reduce((sum, bit) => sum + 2 ** bit, 0)
  // Overwrites bytes 20 to 23 of the board's own status, low byte first, so a later call also
  // clears the reasons of the one before. Bits 2, 7 and 29 become 132, 0, 0, 32.
  board.settings.read(150).set(
    [0, 8, 16, 24].map((shift) => (mask >>> shift) & 255),
    20,
  )
}

test('shows how the board lies, and why it does not arm', async ({ page, makeBoard }) => {
  // It refuses the order not to arm, which would be one more reason.
  const board = await makeBoard({ faults: { unsupported: { codes: [99] } } })
  // Rolled by 12.3 degrees, pitched by -4.5, heading 270.
  board.settings.live[108] = Uint8Array.from([123, 0, 211, 255, 14, 1])
  blockArming(board, 2, 7, 29)
  await startApp(page, {}, `?connect=${board.url}`)

  const attitude = page.locator('dl', { hasText: 'Roll:' }).locator('dd')
  await expect(attitude).toHaveText(['270.0 deg', '-4.5 deg', '12.3 deg'])
  await page.getByRole('button', { name: 'Reset Z axis' }).click()
  await expect(page.getByRole('button', { name: 'offset: -270 deg' })).toBeVisible()

  const arming = value(page, 'Arming Disable Flags:')
  await expect(arming).toHaveText('RXLOSSTHROTTLEARM_SWITCH')
  await arming.getByText('THROTTLE').click()
  await expect(page.getByRole('tooltip')).toHaveText('Throttle channel is too high')
  blockArming(board, 29)
  // The arm switch alone does not count as a hindrance, so its name stands beside the permission.
  await expect(arming).toHaveText('ARM_SWITCHArming Allowed')
})

for (const width of [390, 1366]) {
  test(`nothing moves when the 3D view arrives, ${width} pixels`, async ({ page, makeBoard }) => {
    await page.setViewportSize({ width, height: 844 })
    // Silence on code 42 holds the 3D view back. The position is measured after that request has
    // arrived, while the page is still waiting.
    const board = await makeBoard({ faults: { silent: { codes: [42] } } })
    await startApp(page, {}, `?connect=${board.url}`)
    await board.waitFor(42)
    const info = page.getByRole('button', { name: 'System info' })
    const before = await info.boundingBox()
    board.faults.silent = undefined
    await expect(page.getByRole('button', { name: 'Reset Z axis' })).toBeVisible()
    // The whole box is compared, so a change of width counts as movement too.
    expect(await info.boundingBox()).toEqual(before)
  })
}

test('shows no readings before the board has told them', async ({ page, makeBoard }) => {
  const board = await makeBoard({ faults: { silent: { codes: [110] } } })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.getByRole('button', { name: 'Reset Z axis' })).toBeVisible()
  const voltage = page.getByText('0.00 V')
  // Attached as well as hidden: a missing element would also pass as hidden, but the reading has
  // to hold its place before its value is known.
  await expect(voltage).toBeAttached()
  await expect(voltage).toBeHidden()
  board.faults.silent = undefined
  await expect(value(page, 'Battery voltage:')).toBeVisible()
})

test('a board that tells nothing of its battery shows the rest', async ({ page, makeBoard }) => {
  // Here the board answers with a refusal, whereas above it said nothing. The tab must load
  // without this reply.
  const board = await makeBoard({ faults: { unsupported: { codes: [110] } } })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(value(page, 'CPU Load:')).toHaveText(/^\d+ %$/)
  await expect(value(page, 'CPU Load:').locator('bdi')).toBeVisible()
  await expect(page.getByText('0.00 V')).toBeHidden()
})

test('a link that breaks while the tab loads leaves nothing behind', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({
    faults: { cut: { codes: [42], where: 'before', times: 1 } },
  })
  await startApp(page, {}, `?connect=${board.url}`)
  await board.waitFor(42)
  await expectDisconnected(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // The cut was good for one time, so the same board now loads to the end and shows that the first
  // attempt left nothing in the way.
  await page.goto(`?connect=${board.url}`)
  await expect(value(page, 'MCU:')).toHaveText('STM32H743')
  await board.waitFor(108)
})

test.describe('in expert mode', () => {
  test.use({ expectedErrors: [/Save failed/] })

  test('settings are erased only when the board says so', async ({ page, makeBoard }) => {
    const board = await makeBoard({ faults: { unsupported: { codes: [208], times: 1 } } })
    await startApp(page, { expertMode: true, autoConnect: true }, `?connect=${board.url}`)
    const erase = async () => {
      await page.getByRole('button', { name: 'Erase Settings' }).click()
      const question = page.getByRole('dialog', { name: 'Erase all settings?' })
      await question.getByRole('button', { name: 'Erase' }).click()
      await board.waitFor(208)
    }
    await board.waitFor(108)
    await erase()
    await expect.poll(async () => (await logLines(page)).at(-1)).toContain('has not saved')
    // A restart after a refused erase would look like success although the settings are still
    // there.
    expect(codesOf(board)).not.toContain(68)

    // The pilot can't leave before the board has answered.
    board.faults.delay = { codes: [208], ms: 900 }
    await erase()
    await page.getByRole('button', { name: 'Configuration', exact: true }).click()
    await board.waitFor(68)
    expect(await logLines(page)).toContain('Settings restored to default')
    await expect(page.getByRole('dialog')).toContainText('Rebooting')
    // The dialog closes by itself because autoConnect brings the board back after its restart.
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await board.waitFor(108)
  })

  test('the board restarts into its bootloader', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await startApp(page, { expertMode: true }, `?connect=${board.url}`)
    await page.getByRole('button', { name: 'Activate Boot Loader' }).click()
    // The payload tells the kinds of restart apart: 1 asks for the bootloader.
    expect([...(await board.waitFor(68)).payload]).toEqual([1])
    await expectDisconnected(page)
  })
})

test('a name is text, whatever it says', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  const name = '<img src=x onerror=alert(1)>'
  const info = board.settings.read(4)
  // Byte 15 holds the length of the name and the old name fills bytes 16 to 21. Both are replaced,
  // and the tail moves back by the difference. The new name is plain ASCII, so its 28 characters
  // are also 28 bytes.
  const [head, tail] = [info.subarray(0, 15), info.subarray(22)]
  board.settings.live[4] = Uint8Array.from([...head, name.length, ...Buffer.from(name), ...tail])
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(value(page, 'Board:')).toHaveText(name)
  await expect(page.locator('img[src=x]')).toHaveCount(0)
})

test('the craft is drawn when it moves, and again when its drawing context was lost', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  const rollTo = (tenths: number) =>
    (board.settings.live[108] = Uint8Array.from([tenths, 0, 0, 0, 0, 0]))
  rollTo(50)
  await page.addInitScript(() => {
    const { drawElements } = WebGL2RenderingContext.prototype
    Object.assign(window, { drawings: 0 })
    // A function and not an arrow, because the drawing context arrives as this and has to be
    // passed on. The count lives on window, where the test can read it.
    WebGL2RenderingContext.prototype.drawElements = function (...what) {
      Object.assign(window, { drawings: Number(Reflect.get(window, 'drawings')) + 1 })
      drawElements.apply(this, what)
    }
  })
  await startApp(page, {}, `?connect=${board.url}`)
  const drawings = () => page.evaluate<number>('drawings')
  const craft = page.locator('.tab-setup canvas')
  /** What has been drawn when the board has told its attitude some more times. */
  async function settled() {
    const told = codesOf(board).filter((code) => code === 108).length
    // More than ten further attitude requests give a needless drawing time to happen, and a real
    // movement time to come to rest.
    await expect
      .poll(() => codesOf(board).filter((code) => code === 108).length)
      .toBeGreaterThan(told + 10)
    return drawings()
  }
  await expect.poll(drawings).toBeGreaterThan(0)
  const before = await settled()
  // The attitude is the same, so not a single drawing may be added.
  expect(await settled()).toBe(before)
  const level = await craft.screenshot()

  rollTo(200)
  await expect.poll(drawings).toBeGreaterThan(before)
  await settled()
  const rolled = await craft.screenshot()
  expect(rolled.equals(level)).toBe(false)

  // The extension is fetched once and kept as a handle, because a lost context no longer hands it
  // out and the same object has to restore it.
  const context = await craft.evaluateHandle((canvas: HTMLCanvasElement) =>
    canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context'),
  )
  await context.evaluate((context) => context?.loseContext())
  await expect.poll(async () => (await craft.screenshot()).equals(rolled)).toBe(false)
  await context.evaluate((context) => context?.restoreContext())
  // The board has not moved since, so the old picture can come back only if the restored context
  // itself leads to a new drawing.
  await expect.poll(async () => (await craft.screenshot()).equals(rolled)).toBe(true)
})
