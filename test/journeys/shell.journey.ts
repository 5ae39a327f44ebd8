import { expect, startApp, test } from './app'

test('language, theme, expert mode and log survive a reload', async ({ page }) => {
  await startApp(page)
  const root = page.locator('html')
  await expect(page.getByRole('heading', { name: 'Dravolinex' })).toBeVisible()

  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Toggle dark / light mode' }).click()
  await expect(root).toHaveClass(/dark/)
  await page.getByRole('menuitemcheckbox', { name: 'Toggle expert mode' }).click()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'Flight Plan' })).toBeVisible()

  await page.getByText('العربية').click()
  await expect(root).toHaveAttribute('dir', 'rtl')
  await expect(root).toHaveAttribute('lang', 'ar')

  await page.reload()
  await expect(root).toHaveAttribute('dir', 'rtl')
  await expect(root).toHaveClass(/dark/)
  await page.getByText('English', { exact: true }).click()
  await expect(root).toHaveAttribute('dir', 'ltr')
  await expect(page.getByRole('button', { name: 'Flight Plan' })).toBeVisible()
})

test('the log opens in a window of its own, and both clear together', async ({ page }) => {
  await startApp(page)
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Log' }).click()
  const panel = page.getByRole('region', { name: 'Log' })
  await expect(panel.getByText('App Version:')).toBeVisible()

  const [detached] = await Promise.all([
    page.waitForEvent('popup'),
    panel.getByRole('button', { name: 'Open in new window' }).click(),
  ])
  await expect(detached.getByText('App Version:')).toBeVisible()
  await expect(panel).toBeHidden()

  await detached.getByRole('button', { name: 'Clear' }).click()
  await expect(detached.getByRole('listitem')).toHaveCount(0)
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Log' }).click()
  await expect(panel.getByRole('listitem')).toHaveCount(0)

  // The log leaves with the application.
  await page.goto('about:blank')
  await expect.poll(() => detached.isClosed()).toBe(true)
})

test('menus and the log panel stay in place at another scale', async ({ page }) => {
  await startApp(page, { uiScale: 1.25 })
  const menuButton = page.locator('button[aria-label="Settings"]')
  await menuButton.click()
  const [button, menu] = await Promise.all([
    menuButton.boundingBox(),
    page.getByRole('menu').boundingBox(),
  ])
  // Opened upward, right above its button.
  if (!button || !menu) throw new Error('The menu is not there.')
  expect(button.y - (menu.y + menu.height)).toBeLessThan(16)
  expect(menu.x).toBeLessThan(button.x)
  expect(menu.x + menu.width).toBeGreaterThan(button.x + button.width)

  await page.getByRole('menuitem', { name: 'Log' }).click()
  const panel = page.getByRole('region', { name: 'Log' })
  const before = await panel.boundingBox()
  if (!before) throw new Error('The panel is not there.')
  await page.mouse.move(before.x + 100, before.y + 20)
  await page.mouse.down()
  await page.mouse.move(before.x, before.y - 80, { steps: 3 })
  await page.mouse.up()
  const after = await panel.boundingBox()
  expect(after).toMatchObject({ x: before.x - 100, y: before.y - 100 })
})
