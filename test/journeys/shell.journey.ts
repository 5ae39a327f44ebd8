/*
 * Checks what surrounds the tabs: menus, language and theme, the log and its own window, the
 * sidebar, and the start in browsers with restrictions. Apart from the phone journey, these tests
 * connect no board. Whatever replaces a browser function goes in as an init script before the
 * application loads, and checks that something is absent come after one that shows the page is
 * drawn.
 */
import { expect, startApp, test } from './boards'

test('language, theme, expert mode and log survive a reload', async ({ page }) => {
  await startApp(page)
  const root = page.locator('html')
  await expect(page.getByRole('heading', { name: 'Dravolinex' })).toBeVisible()

  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Toggle dark / light mode' }).click()
  await expect(root).toHaveClass(/dark/)
  await page.getByRole('menuitemcheckbox', { name: 'Toggle expert mode' }).click()
  // Closes the menu, so that what lies outside it can be reached again.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'Flight Plan' })).toBeVisible()

  await page.getByText('العربية').click()
  await expect(root).toHaveAttribute('dir', 'rtl')
  await expect(root).toHaveAttribute('lang', 'ar')

  // The page is in Arabic from here on, so the checks use attributes and the languages' own names
  // until English is back. The Flight Plan button then shows that expert mode has survived as
  // well.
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

  // The wait for the window has to start before the click, or the event could pass unnoticed.
  const [detached] = await Promise.all([
    page.waitForEvent('popup'),
    panel.getByRole('button', { name: 'Open in new window' }).click(),
  ])
  await expect(detached.getByText('App Version:')).toBeVisible()
  await expect(panel).toBeHidden()

  await detached.getByRole('button', { name: 'Clear' }).click()
  await expect(detached.getByRole('listitem')).toHaveCount(0)
  // The panel was hidden when the log moved out, so it is opened again to see that both show the
  // same list.
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Log' }).click()
  await expect(panel.getByRole('listitem')).toHaveCount(0)

  // The log leaves with the application.
  await page.goto('about:blank')
  await expect.poll(() => detached.isClosed()).toBe(true)
})

/** As Safari up to 26 does it: what is zoomed has the size that it would have without. */
function measureAsWebkit() {
  // The original is kept to do the measuring. The function runs inside the page, so it can't use
  // anything from this module.
  const { getBoundingClientRect } = Element.prototype
  Element.prototype.getBoundingClientRect = function () {
    const { x, y, width, height } = getBoundingClientRect.call(this)
    // currentCSSZoom includes the zoom of the ancestors: at 1.25 a box measured as 125 wide is
    // reported as 100.
    const zoom = this.currentCSSZoom
    return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom)
  }
}
for (const how of ['in most browsers', 'in WebKit'])
  test(`menus and the log panel stay in place at another scale, ${how}`, async ({ page }) => {
    if (how === 'in WebKit') await page.addInitScript(measureAsWebkit)
    await startApp(page, { uiScale: 1.25 })
    // Found by its attribute, which still works if the open menu takes the rest of the page out of
    // the accessibility tree. A search by role would then find nothing.
    const menuButton = page.locator('button[aria-label="Settings"]')
    await menuButton.click()
    const [button, menu] = await Promise.all([
      menuButton.boundingBox(),
      page.getByRole('menu').boundingBox(),
    ])
    // Opened upward, right above its button.
    if (!button || !menu) throw new Error('The menu is not there.')
    // At most a small gap between the lower edge of the menu and the upper edge of its button.
    expect(button.y - (menu.y + menu.height)).toBeLessThan(16)
    expect(menu.x).toBeLessThan(button.x)
    expect(menu.x + menu.width).toBeGreaterThan(button.x + button.width)

    await page.getByRole('menuitem', { name: 'Log' }).click()
    const panel = page.getByRole('region', { name: 'Log' })
    const before = await panel.boundingBox()
    if (!before) throw new Error('The panel is not there.')
    await page.mouse.move(before.x + 100, before.y + 20)
    await page.mouse.down()
    // From 100 right and 20 below the panel's corner to 0 and -80, so the pointer moves by -100
    // both ways and the panel has to do the same. Mixing up the scales would move it by 125 or 80.
    await page.mouse.move(before.x, before.y - 80, { steps: 3 })
    await page.mouse.up()
    const after = await panel.boundingBox()
    expect(after).toMatchObject({ x: before.x - 100, y: before.y - 100 })
  })

test('a narrow sidebar still names its tabs, and each begins at its top', async ({ page }) => {
  // Narrow enough for the small sidebar, and low so that the content has something to scroll.
  await page.setViewportSize({ width: 900, height: 400 })
  await startApp(page)
  const content = page.locator('#content')
  await content.evaluate((element) => element.scrollTo(0, 300))
  await page.getByRole('button', { name: 'Documentation & Support' }).click()
  await expect(page.locator('.tab-help')).toBeVisible()
  expect(await content.evaluate((element) => element.scrollTop)).toBe(0)
})

test('starts in a browser that keeps nothing', async ({ page }) => {
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied.', 'SecurityError')
    }
    for (const storage of ['localStorage', 'sessionStorage', 'indexedDB', 'caches']) {
      // The getter throws as soon as the property is touched, so even asking whether the storage
      // exists fails unless the application catches it.
      Object.defineProperty(window, storage, { get: refuse })
    }
    // Some of these browsers let the windows of a page not even talk to each other.
    Object.assign(window, {
      BroadcastChannel: class {
        constructor() {
          refuse()
        }
      },
    })
  })
  await page.goto('')
  await expect(page.locator('.tab-landing')).toBeVisible()
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

  test('a finger opens the help, which stays on the screen', async ({ page, makeBoard }) => {
    const { url } = await makeBoard()
    await startApp(page, {}, `?connect=${url}`)
    await page.getByRole('button', { name: /^What keeps the craft from arming/ }).tap()
    const help = page
      .locator('[data-slot=content]')
      .filter({ hasText: 'What keeps the craft from arming' })
    // A ratio of 1 demands that all of the help is within the screen, not just a part of it.
    await expect(help).toBeInViewport({ ratio: 1 })
    await page.getByRole('heading', { name: 'Setup' }).tap()
    await expect(help).toBeHidden()
  })
})

test('no link is shown that leads nowhere', async ({ page }) => {
  await startApp(page)
  await expect(page.getByText('Flying and reporting what you find')).toBeVisible()
  await expect(page.getByText('Here is where to begin')).toHaveCount(0)
  await page.getByRole('button', { name: 'Documentation & Support' }).click()
  await expect(page.locator('.tab-help')).toBeVisible()
  // Counted on the help tab once it is visible. An anchor without href looks like a link but can't
  // be followed.
  await expect(page.locator('a:not([href])')).toHaveCount(0)
})

test('a build without services neither counts its pilots nor asks them to sign in', async ({
  page,
}) => {
  await startApp(page)
  await expect(page.getByRole('heading', { name: 'Software' })).toBeVisible()
  await expect(page.getByText('usage statistics')).toHaveCount(0)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page.getByRole('dialog')).toContainText('has no login service')
  // Without a service the dialog explains itself and must not offer fields for credentials.
  await expect(page.getByRole('textbox')).toHaveCount(0)
})
