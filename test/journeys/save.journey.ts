/*
 * Follows a new craft name from the Configuration tab to the board through saves that are refused,
 * delayed, unanswered or cut off midway. Each journey starts with the same rename and disturbs one
 * code. Code 68 restarts the board and ends a save, so its arrival tells the tests that they may
 * look at what was stored, and its absence that the save stopped early.
 */
import { codesOf, expect, expectDisconnected, logLines, mainButton, startApp, test } from './boards'
import type { Page } from '@playwright/test'

const save = (page: Page) => page.getByRole('button', { name: 'Save and Reboot' })
const craftName = (page: Page) => page.getByRole('textbox', { name: 'Craft name' })

/** Connects, and gives the aircraft another name without saving it. */
async function rename(page: Page, url: string) {
  await startApp(page, {}, `?connect=${url}`)
  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  // The button has to be there and disabled first, so the tab is drawn before the name is filled
  // in, and a later click proves that the edit enabled it.
  await expect(save(page)).toBeDisabled()
  await craftName(page).fill('Heron')
}

test.use({ expectedErrors: [/Save failed:/] })

test('what the board refuses to keep stays to be saved', async ({ page, makeBoard }) => {
  // The refusal happens once, so the second click below can succeed with the name that stayed in
  // the field.
  const board = await makeBoard({ faults: { unsupported: { codes: [250], times: 1 } } })
  await rename(page, board.url)
  await save(page).click()
  await expect(page.getByRole('alert')).toContainText('has not saved')
  await expect(craftName(page)).toHaveValue('Heron')
  expect(codesOf(board)).not.toContain(68)

  await save(page).click()
  await board.waitFor(68)
  await expect(page.getByRole('dialog')).toContainText('Rebooting')
  expect(await logLines(page)).toContain('Settings saved on the flight controller')
})

test('nothing cuts a save off', async ({ page, makeBoard }) => {
  // The delay keeps the save under way while the pilot tries another tab and then the main button.
  // Each attempt is refused with a log line, hence the two refusals expected at the end.
  const board = await makeBoard({ faults: { delay: { codes: [250], ms: 900 } } })
  await rename(page, board.url)
  await save(page).click()
  await page.getByRole('button', { name: 'Ports', exact: true }).click()
  await mainButton(page).click()
  await board.waitFor(68)
  expect(Buffer.from(board.settings.stored['12294/2'] ?? []).toString()).toContain('Heron')
  const refusals = (await logLines(page)).filter((line) => line.includes('wait for current'))
  expect(refusals).toHaveLength(2)
})

test('a board that falls silent does not hold the button', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await rename(page, board.url)
  // Set after the rename, so that connecting and loading the tab still get their answers.
  board.faults.silent = { codes: [250] }
  await save(page).click()
  // Seen disabled first, because the button is still enabled at the moment of the click and the
  // next check could pass before the save began. The long timeout leaves the page time to give up
  // waiting.
  await expect(save(page)).toBeDisabled()
  await expect(save(page)).toBeEnabled({ timeout: 30_000 })
  expect((await logLines(page)).at(-1)).toContain('not confirmed')
})

test('half of a save is stored by nobody but the tab that can send the rest', async ({
  page,
  makeBoard,
}) => {
  // It runs on, as on a battery.
  const board = await makeBoard({ faults: { cut: { codes: [91], where: 'before', times: 1 } } })
  await rename(page, board.url)
  await save(page).click()
  await expectDisconnected(page)
  await expect(page.getByRole('alert')).toContainText('not saved')

  await mainButton(page).click()
  await expect(page.getByRole('alert').first()).toContainText('Configuration tab')
  await page.getByRole('button', { name: 'Power & Battery', exact: true }).click()
  // The edit gives this tab something to save, so its disabled button is due to the unfinished
  // save and not to a lack of changes.
  await page.getByRole('spinbutton', { name: 'Voltage scale' }).fill('99')
  await expect(page.locator('#content').getByText('no other tab can save')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeDisabled()

  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  await expect(craftName(page)).toHaveValue('Heron')
  await save(page).click()
  await board.waitFor(68)
  expect(Buffer.from(board.settings.stored['12294/2'] ?? []).toString()).toContain('Heron')
})
