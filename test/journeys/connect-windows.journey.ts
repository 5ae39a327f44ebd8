import type { Page } from '@playwright/test'
import { scriptedSerial } from '../board/page/serial'
import { expect, logLines, mainButton, startApp, test } from './boards'

const setupTab = '.tab-setup'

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
