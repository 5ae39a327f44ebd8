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
  await transponder.click()
  await expect(save).toBeDisabled()

  await transponder.click()
  await page.getByLabel('Craft name').fill('Heron')
  await save.dblclick()
  await expect(page.getByRole('dialog')).toContainText('Rebooting')
  await expect(page.getByRole('dialog')).toHaveCount(0, { timeout: 10_000 })
  await expect(page.getByLabel('Craft name')).toHaveValue('Heron')
  await expect(transponder).toBeChecked()
  await expect(save).toBeDisabled()
  expect(codesOf(board).filter((code) => code === 250)).toHaveLength(1)
})
