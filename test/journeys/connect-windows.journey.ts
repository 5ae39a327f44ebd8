import { once } from 'node:events'
import type { BrowserContext, Page } from '@playwright/test'
import type { startBoard } from '../board/startBoard'
import { scriptedSerial } from '../board/page/serial'
import { expect, logLines, mainButton, startApp, test } from './boards'

const setupTab = '.tab-setup'
type Board = Awaited<ReturnType<typeof startBoard>>

test('of two windows side by side, a board comes back to the one that had it', async ({
  page,
  context,
  makeBoard,
}) => {
  const board = await makeBoard()
  const other = await context.newPage()
  for (const one of [page, other]) {
    await one.addInitScript(scriptedSerial, { url: board.url })
    await startApp(one, { autoConnect: true })
  }
  const hasConnected = async (one: Page) =>
    (await logLines(one)).some((line) => line.includes('successfully opened'))
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()

  // After a restart, and after a cable that was loose.
  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  await page.getByLabel('Craft name').fill('Kite')
  await page.getByRole('button', { name: 'Save and Reboot' }).click()
  await board.waitFor(68)
  await expect(page.getByRole('dialog')).toContainText('is ready')
  await expect(page.locator(setupTab)).toBeVisible()
  board.unplug()
  await expect(page.locator('.tab-landing')).toBeVisible()
  board.plugIn()
  await expect(page.locator(setupTab)).toBeVisible()
  expect(await hasConnected(other)).toBe(false)

  // One that nobody misses goes to whoever looks.
  await mainButton(page).click()
  await expect(page.locator('.tab-landing')).toBeVisible()
  await page.close()
  board.unplug()
  await expect(mainButton(other)).not.toContainText('STM')
  board.plugIn()
  await expect(other.locator(setupTab)).toBeVisible()
})

test("a board that a window has is no other one's, unless the pilot wants that", async ({
  page,
  context,
  makeBoard,
}) => {
  const board = await makeBoard()
  const craft = await makeBoard()
  const other = await context.newPage()
  for (const one of [page, other]) {
    await one.addInitScript(scriptedSerial, { url: board.url })
    await startApp(one, { autoConnect: true })
  }
  // Both see it appear.
  board.unplug()
  await expect(mainButton(page)).not.toContainText('STM')
  board.plugIn()
  const isConnected = (one: Page) => one.locator(setupTab).isVisible()
  await expect.poll(async () => (await isConnected(page)) || (await isConnected(other))).toBe(true)
  await page.waitForTimeout(1000)
  const [first, second] = (await isConnected(page)) ? [page, other] : [other, page]
  expect(await isConnected(second)).toBe(false)

  const question = second.getByRole('dialog', { name: 'Connected in another window?' })
  await mainButton(second).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(mainButton(second)).toContainText('STM')
  await mainButton(first).click()
  await expect(first.locator('.tab-landing')).toBeVisible()
  await second.waitForTimeout(1000)
  expect(await isConnected(second)).toBe(false)
  await mainButton(second).click()
  await expect(second.locator(setupTab)).toBeVisible()

  await mainButton(first).click()
  await first.getByRole('button', { name: 'Connect anyway' }).click()
  await expect(first.locator(setupTab)).toBeVisible()
  // Another craft is none of all that.
  const third = await context.newPage()
  await startApp(third, {}, `?connect=${craft.url}`)
  await expect(third.locator(setupTab)).toBeVisible()
})

/** Two windows side by side, the first one connected. */
async function openTwo(context: BrowserContext, url: string) {
  const [first, second] = [await context.newPage(), await context.newPage()]
  for (const one of [first, second]) {
    await one.addInitScript(scriptedSerial, { url })
    await startApp(one, { autoConnect: true })
  }
  await mainButton(first).click()
  await expect(first.locator(setupTab)).toBeVisible()
  return { first, second }
}

const leaves = {
  'in its command line': async (page: Page) => {
    await page.getByRole('button', { name: 'CLI', exact: true }).click()
    await expect(page.getByText('"exit" leaves it')).toBeVisible()
  },
  'with half a save': async (page: Page, board: Board) => {
    await page.getByRole('button', { name: 'Configuration', exact: true }).click()
    await page.getByLabel('Craft name').fill('Kite')
    board.faults.silent = { codes: [90, 91] }
    await page.getByRole('button', { name: 'Save and Reboot' }).click()
    await expect(page.getByRole('button', { name: 'Reboot', exact: true })).toBeVisible()
    board.faults.silent = undefined
  },
}
for (const [how, prepare] of Object.entries(leaves)) {
  test.describe('while another window is open', () => {
    test.use({ expectedErrors: [/Save failed/] })
    test(`a board that the pilot leaves ${how} restarts, and stays alone`, async ({
      context,
      makeBoard,
    }) => {
      const board = await makeBoard()
      const { first, second } = await openTwo(context, board.url)
      await prepare(first, board)
      const restarts = once(board, 'plugged')
      await mainButton(first).click()
      await restarts
      await expect.poll(() => board.plugged).toBe(true)
      board.requests.length = 0
      await first.waitForTimeout(2500)
      expect(board.requests).toEqual([])

      // The next one that is plugged in is meant again.
      board.unplug()
      await expect(mainButton(second)).not.toContainText('STM')
      board.plugIn()
      await board.waitFor(1)
    })
  })
}

test('of two windows with one board, the last one lets it arm', async ({ context, makeBoard }) => {
  const board = await makeBoard()
  const { first, second } = await openTwo(context, board.url)
  await mainButton(second).click()
  await second.getByRole('button', { name: 'Connect anyway' }).click()
  await expect(second.locator(setupTab)).toBeVisible()
  const mayArm = () => board.requests.findLast(({ code }) => code === 99)?.payload[0] === 0

  // A motor test lets it, too, and is no restart.
  await first.getByRole('button', { name: 'Motors', exact: true }).click()
  for (const isOn of [true, false]) {
    await first.getByRole('switch', { name: 'enable the motor test' }).click()
    await expect.poll(mayArm).toBe(isOn)
    await second.waitForTimeout(800)
  }
  await mainButton(first).click()
  await expect(first.locator('.tab-landing')).toBeVisible()
  await second.waitForTimeout(1000)
  expect(mayArm()).toBe(false)
  expect((await logLines(second)).join()).not.toContain('rebooted')
  await mainButton(second).click()
  await expect(second.locator('.tab-landing')).toBeVisible()
  expect(mayArm()).toBe(true)
})

test('a window that has just lost its craft does not take the one that restarts for another', async ({
  context,
  makeBoard,
}) => {
  const [kite, owl] = await Promise.all([makeBoard(), makeBoard({ newDevice: true })])
  owl.settings.read(160)[0] = 7
  owl.settings.save()
  owl.unplug()
  await context.addInitScript(scriptedSerial, { url: owl.url })
  const { first, second } = await openTwo(context, kite.url)
  owl.plugIn()
  await expect(mainButton(second)).toContainText('STM')
  await mainButton(second).click()
  await second.getByRole('button', { name: 'Connect anyway' }).click()
  await owl.waitFor(1)
  await second.getByRole('button', { name: 'Configuration', exact: true }).click()
  await second.getByLabel('Craft name').fill('Owl 2')

  kite.unplug()
  await second.getByRole('button', { name: 'Save and Reboot' }).click()
  await expect(second.getByRole('dialog')).toContainText('is ready')
  await expect(second.locator(setupTab)).toBeVisible()
  const links = (await logLines(first)).filter((line) => line.includes('successfully opened'))
  expect(links).toHaveLength(1)
})
