import { expect, mainButton, openTab, startApp, test } from './boards'

test('without a mouse, the focus stays near, and what was done is read out', async ({
  page,
  makeBoard,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const focus = page.locator(':focus')
  const spoken = page.locator('.log-news [role="log"]')
  const board = await makeBoard()
  await startApp(page, { expertMode: true, showManualMode: true, portOverride: board.url })
  // What is read out does not stay for long.
  await Promise.all([expect(spoken).toContainText('opened'), mainButton(page).press('Enter')])
  await expect(focus).toHaveText(/^Disconnect/)
  await button('Modes').press('Enter')

  const arm = page.getByRole('listitem').filter({ has: page.getByText('ARM', { exact: true }) })
  await arm.getByRole('button', { name: 'Remove' }).press('Enter')
  await expect(focus.getByText('ARM', { exact: true })).toBeVisible()
  await button('Save').press('Enter')
  await expect(spoken).toContainText('Settings saved on the flight controller')
  await expect(focus.filter({ has: button('Save') })).toHaveText('Save')

  await button('OSD').press('Enter')
  await button('Align to: Altitude').press('Enter')
  await button('Top center').press('Enter')
  await expect(button('Align to: Altitude')).toBeFocused()

  await button('CLI').press('Enter')
  const line = page.getByRole('textbox')
  // It gets the focus once more when its completion is ready.
  await expect(page.getByText('Done!')).toBeVisible()
  await expect(line).toBeFocused()
  await line.press('Shift+Tab')
  await expect(line).not.toBeFocused()
  await line.press('Tab')
  await expect(line).toBeFocused()
  // The first one closes the list that the Tab key has opened.
  await line.press('Escape')
  await line.press('Escape')
  await line.press('Tab')
  await expect(line).not.toBeFocused()
})

test('a reboot is read out in spite of its dialog, and leaves the keyboard in the tab', async ({
  page,
  makeBoard,
}) => {
  await openTab(page, await makeBoard(), 'configuration', { autoConnect: true })
  await page.getByRole('switch').first().press('Space')
  await page.getByRole('button', { name: 'Save and Reboot' }).press('Enter')
  await expect(page.getByRole('dialog')).toBeVisible()
  expect(await page.getByRole('log').count()).toBe(1)
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.locator('#content')).toBeFocused()
})

test('the help that comes with the Tab key takes no press meant for the field below it', async ({
  page,
  makeBoard,
}) => {
  await openTab(page, await makeBoard(), 'power')
  await page.getByLabel('Voltage divider').fill('12')
  await page.keyboard.press('Tab')
  const help = page.getByRole('tooltip').locator('xpath=../..')
  await expect(help).toBeVisible()
  const offset = page.getByLabel('Current offset')
  const [covered, cover] = [await offset.boundingBox(), await help.boundingBox()]
  if (!covered || !cover) throw new Error('There is nothing to press')
  // Where one lies over the other.
  const x = Math.max(covered.x, cover.x) + 5
  const y = Math.max(covered.y, cover.y) + 5
  expect(x).toBeLessThan(Math.min(covered.x + covered.width, cover.x + cover.width))
  expect(y).toBeLessThan(Math.min(covered.y + covered.height, cover.y + cover.height))
  await page.mouse.click(x, y)
  await expect(offset).toBeFocused()
})
