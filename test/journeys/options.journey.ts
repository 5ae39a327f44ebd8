import type { Page } from '@playwright/test'
import { expect, startApp, test } from './app'

async function openOptions(page: Page) {
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Options' }).click()
  return page.getByRole('dialog', { name: 'Options' })
}

const stored = (page: Page, setting: string) =>
  page.evaluate((key) => localStorage.getItem(key), setting)

const list = (page: Page, name: string) =>
  page.getByRole('combobox', { name }).or(page.getByRole('button', { name }))

async function choose(page: Page, name: string, entry: string) {
  await list(page, name).click()
  await page.getByRole('option', { name: entry, exact: true }).click()
}

test('on a page that came over plain http, the first start says what is missing, then shows the options, both once', async ({
  page,
}) => {
  await page.addInitScript(() => {
    for (const name of ['serial', 'usb', 'bluetooth']) {
      Reflect.deleteProperty(Navigator.prototype, name)
    }
    Object.defineProperty(window, 'isSecureContext', { value: false })
  })
  await page.goto('')
  const notice = page.getByRole('dialog', { name: 'Network connections only' })
  await expect(notice.getByRole('listitem')).toHaveCount(3)
  await expect(notice).toContainText('For USB or Bluetooth, open it over https')
  const options = page.getByRole('dialog', { name: 'Options' })
  await expect(options).toBeHidden()
  await notice.getByRole('button', { name: 'OK' }).click()
  await expect(options).toBeVisible()

  await page.reload()
  await expect(page.locator('.tab-landing')).toBeVisible()
  await page.waitForTimeout(300)
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('expert mode brings its options, and they outlast a restart', async ({ page }) => {
  await startApp(page, { automaticDevOptions: false })
  let options = await openOptions(page)
  await expect(options.getByRole('switch', { name: 'virtual connection' })).toHaveCount(0)
  await options.getByRole('switch', { name: 'Enable Expert Mode' }).click()
  await options.getByRole('switch', { name: 'virtual connection' }).click()
  await expect(page.getByRole('button', { name: 'Flight Plan', includeHidden: true })).toBeVisible()

  await page.reload()
  options = await openOptions(page)
  await expect(options.getByRole('switch', { name: 'Enable Expert Mode' })).toBeChecked()
  await expect(options.getByRole('switch', { name: 'virtual connection' })).toBeChecked()
  await expect(options.getByRole('switch', { name: 'manual connection' })).not.toBeChecked()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Connect' }).last().click()
  await expect(page.getByRole('menuitem', { name: 'Virtual Mode' })).toBeVisible()
})

test('the contrast theme is dark, and a language chosen elsewhere shows', async ({ page }) => {
  await startApp(page, { darkTheme: 1 })
  await page.getByText('English', { exact: true }).click()
  await openOptions(page)
  await expect(list(page, 'default language')).toHaveText('English')
  const root = page.locator('html')
  await expect(root).not.toHaveClass(/dark/)
  await choose(page, 'Color theme', 'High contrast')
  await expect(root).toHaveClass(/dark/)
  await choose(page, 'Dark theme', 'Off')
  await expect(list(page, 'Dark theme')).toHaveText('On')
  await choose(page, 'Color theme', 'Amber')
  await expect(root).toHaveClass(/dark/)
  await expect(page.locator('body')).toHaveAttribute('data-theme', 'amber')

  await choose(page, 'default language', 'Deutsch')
  await expect(root).toHaveAttribute('lang', 'de')
})

for (const viewport of [
  { width: 1440, height: 900 },
  { width: 390, height: 844 },
]) {
  test(`every option is within reach at every scale, ${viewport.width} wide`, async ({ page }) => {
    await page.setViewportSize(viewport)
    // The first start opens them by itself.
    await startApp(page, { expertMode: true, firstRun: undefined })
    const options = page.getByRole('dialog', { name: 'Options' })
    for (const scale of ['150%', '50%']) {
      const button = options.getByRole('button', { name: scale, exact: true })
      await button.click()
      await expect(button).toHaveAttribute('aria-pressed', 'true')
      const hidden = await options.evaluate((dialog) =>
        [...dialog.querySelectorAll(':not(.truncate)')].filter(
          (part) => part.clientWidth > 0 && part.scrollWidth > part.clientWidth,
        ),
      )
      expect(hidden).toEqual([])
      const last = options.getByRole('switch').last()
      await last.click()
      await last.click()
    }
    await options.getByRole('button', { name: 'Close' }).click()
    await expect.poll(() => stored(page, 'uiScale')).toBe('0.5')
    await page.reload()
    await expect(page.locator('body')).toHaveAttribute('style', /--ui-scale: 0.5/)
  })
}

test('a drag of the scale applies every step and stores the last', async ({ page }) => {
  await page.clock.install()
  await startApp(page)
  const options = await openOptions(page)
  const thumb = await options.getByRole('slider').boundingBox()
  if (!thumb) throw new Error('The slider is not there.')
  await page.clock.pauseAt(Date.now() + 60_000)

  const [x, y] = [thumb.x + thumb.width / 2, thumb.y + thumb.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  const scales: number[] = []
  for (let step = 1; step <= 10; step++) {
    await page.mouse.move(x + 6 * step, y)
    scales.push(
      await page.evaluate(() => Number(document.body.style.getPropertyValue('--ui-scale'))),
    )
    await page.clock.runFor(100)
  }
  await page.mouse.up()
  // The slider itself grows under the pointer, and must not run away from it.
  expect(scales).toEqual([...new Set(scales)].sort((a, b) => a - b))
  expect(await stored(page, 'uiScale')).toBeNull()
  await page.clock.runFor(50)
  expect(await stored(page, 'uiScale')).toBe(String(scales.at(-1)))
})

test('refused notifications stay off, and the pilot learns why', async ({ page }) => {
  await startApp(page)
  const options = await openOptions(page)
  const notify = options.getByRole('switch', { name: 'Notify me' })
  await notify.click()
  await page
    .getByRole('dialog', { name: 'Notifications are blocked' })
    .getByRole('button', { name: 'OK' })
    .click()
  await expect(notify).not.toBeChecked()
  await expect(options).toBeVisible()
})

test('a setting is found by its name and brought into view', async ({ page }) => {
  await startApp(page)
  // From a Russian keyboard.
  await page.evaluate(() =>
    dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyK', key: 'л', ctrlKey: true })),
  )
  const search = page.getByRole('dialog', { name: 'Search settings' })
  await expect(search.getByRole('textbox')).toBeFocused()
  await page.keyboard.type('xyzzy')
  await expect(search.getByText('No settings found')).toBeVisible()
  await search.getByRole('textbox').fill('  ')
  await expect(search.getByText('No settings found')).toBeHidden()
  // Without a board, only the flasher has settings to find.
  await search.getByRole('textbox').fill('e')
  const results = search.getByRole('listitem')
  await expect(results.filter({ hasText: 'Firmware Flasher' })).toHaveCount(14)
  await expect(results).toHaveCount(14)

  await search.getByRole('textbox').fill('CUSTOM def')
  // With this key, others choose among Japanese words.
  const composing = { key: 'ArrowDown', isComposing: true }
  await search.getByRole('textbox').dispatchEvent('keydown', composing)
  await expect(search.getByRole('textbox')).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(page.locator('.tab-firmware_flasher')).toBeVisible()
  // A row as the tabs have them. The closing dialog must not take the focus back from it.
  await page.locator('.tab-firmware_flasher').evaluate((tab) => {
    const row = document.createElement('p')
    row.dataset.settingSearchId = 'firmware_flasher:board-build:firmwareFlasherBuildCustomDefines:1'
    tab.append(row)
    row.textContent = 'Custom defines'
  })
  const row = page.locator('p[data-setting-search-id]')
  await expect(row).toBeFocused()
  await expect(search).toHaveCount(0)
  await page.waitForTimeout(100)
  await expect(row).toBeFocused()
  await row.blur()
  await expect(row).not.toHaveAttribute('tabindex')
})
