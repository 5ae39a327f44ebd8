/*
 * Changes settings in the Configuration tab and checks what reaches the board, what survives a
 * restart, and what is dropped when the pilot leaves without saving. The page shows the values,
 * while the codes the board has received tell how often it was asked to save.
 */
import { codesOf, expect, openTab, test } from './boards'

test('general settings are saved once, and are there after the restart', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ bootMs: 300 })
  await openTab(page, board, 'configuration', { autoConnect: true })
  const save = page.getByRole('button', { name: 'Save and Reboot' })
  const transponder = page.getByRole('switch', { name: 'TRANSPONDER' })
  await expect(save).toBeDisabled()
  await transponder.click()
  await expect(save).toBeEnabled()
  // Switched back, there is nothing to save: the button follows the difference from the loaded
  // values, not the fact that something was touched.
  await transponder.click()
  await expect(save).toBeDisabled()

  await transponder.click()
  const craftName = page.getByLabel('Craft name')
  await craftName.fill('Жук 2')
  await save.click()
  await expect(craftName).toBeFocused()
  // Only the three letters are named; the space and the 2 in `Жук 2` are accepted.
  await expect(page.getByText('Not allowed here: Ж у к')).toBeVisible()
  await craftName.fill('Heron')
  await save.dblclick()
  await expect(page.getByRole('dialog')).toContainText('Rebooting')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(craftName).toHaveValue('Heron')
  await expect(transponder).toBeChecked()
  await expect(save).toBeDisabled()
  // Neither the refused name nor the second half of the double click may add another.
  expect(codesOf(board).filter((code) => code === 250)).toHaveLength(1)
})

test('what is not saved changes nothing outside the tab', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'configuration')
  const osdTab = page.getByRole('button', { name: 'OSD', exact: true })
  const osd = page.getByRole('switch', { name: 'OSD', exact: false }).first()
  await expect(osd).toBeChecked()
  await osd.click()
  await expect(osd).not.toBeChecked()
  await expect(osdTab).toBeVisible()

  await page.getByRole('button', { name: 'Setup', exact: true }).click()
  await expect(page.locator('.tab-setup')).toBeVisible()
  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  // The tab is built anew and shows the board's value again, not the one left behind.
  await expect(osd).toBeChecked()
})

test('names that the board does not keep are not asked for', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  board.faults.unsupported = { codes: [12294] }
  await openTab(page, board, 'configuration')
  // Waits for a field that is there in any case. A count of zero would also hold for a tab that
  // has not loaded yet.
  await expect(page.getByLabel('Camera angle')).toBeVisible()
  await expect(page.getByRole('textbox', { name: /name/i })).toHaveCount(0)
  await page.getByRole('button', { name: 'Power & Battery', exact: true }).click()
  await expect(page.getByLabel('Battery capacity')).toBeVisible()
  await expect(page.getByRole('textbox', { name: /name/i })).toHaveCount(0)
})
