import { expect, openTab, test } from './boards'

test('without a mouse, the focus stays near, and what was done is read out', async ({
  page,
  makeBoard,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const focus = page.locator(':focus')
  const spoken = page.locator('.log-news [role="log"]')
  await openTab(page, await makeBoard(), 'auxiliary')
  await expect(spoken).toContainText('opened')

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
  await expect(line).toBeFocused()
  await line.press('Shift+Tab')
  await expect(line).not.toBeFocused()
  await line.press('Tab')
  await expect(line).toBeFocused()
  await line.press('Escape')
  await line.press('Tab')
  await expect(line).not.toBeFocused()
})
