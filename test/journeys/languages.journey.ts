import { readFileSync } from 'node:fs'
import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import type { LogWindow } from '../../src/shell/log/channel'
import { storeOf } from '../storeOf'
import { expect, openTab, test as withBoards } from './boards'
import { startApp, test as withServices } from './services'

const test = mergeTests(withBoards, withServices)
const here = { latitude: 46.2, longitude: 6.15 }
test.use({ permissions: ['geolocation'], geolocation: here })

const russian = JSON.parse(readFileSync('public/locales/ru/messages.json', 'utf8'))

/** Words, labels and titles; but not the names of the languages, nor what was logged before. */
const russianTexts = (page: Page) =>
  page.evaluate(() => {
    const elements = document.body.querySelectorAll(
      ':not(script, [lang], .log-news *, .log-view__line *)',
    )
    const texts = [...elements].flatMap((element) => [
      ...Array.from(element.attributes, ({ value }) => value),
      ...Array.from(element.childNodes, (node) => (node instanceof Text ? node.data : '')),
    ])
    return texts.filter((text) => /\p{Script=Cyrillic}/u.test(text))
  })

/**
 * A text that is worked out only once stays in the old language. So each tab is opened in Russian, the
 * language is changed to English, and no Russian letter may be left.
 */
async function visitTabs(page: Page) {
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Log' }).click()
  const [log] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Open in new window' }).click(),
  ])
  /** The window of the log has its texts from this one, and so a change there is one here. */
  const speak = (language: 'en' | 'ru') =>
    log.evaluate((code) => (window as LogWindow).translations?.use(code), language)

  const navigation = await storeOf(page, 'navigation')
  const content = page.locator('#content')
  const expectEnglish = (place: string) =>
    expect
      .configure({ soft: true, timeout: 2000 })
      .poll(() => russianTexts(page), place)
      .toEqual([])

  async function changeLanguage(place: string) {
    await expect(content.locator('[data-loading]')).toHaveCount(0)
    for (const key of ['sensorConfigShowLiveData', 'preflightUseMyLocation']) {
      const more = content.getByRole('button', { name: russian[key].message })
      if (!(await more.isVisible())) continue
      await more.click()
      // What comes from the board, or from outside, takes a moment.
      await page.waitForTimeout(500)
    }
    await speak('en')
    await expectEnglish(place)
    // What shows only now may have been worked out before.
    const menus = content.locator('[aria-haspopup=menu]:enabled').filter({ visible: true })
    const dialogs = content.getByRole('button', { name: 'Edit', exact: true })
    for (const button of await menus.or(dialogs).all()) {
      const name = await button.getAttribute('aria-label')
      await button.click()
      await expectEnglish(`${place}: ${name}`)
      await page.keyboard.press('Escape')
      await expect(page.locator('[role=menu], [role=dialog]')).toHaveCount(0)
    }
    await speak('ru')
  }

  await speak('ru')
  for (const entry of await page.locator('nav').first().getByRole('button').all()) {
    await entry.click()
    await expect.poll(() => navigation.evaluate((now) => now.tabSwitchInProgress)).toBe(false)
    const tab = await navigation.evaluate(({ activeTab }) => activeTab)
    await changeLanguage(tab)
    for (const subtab of (await content.getByRole('tab').all()).slice(1)) {
      await subtab.click()
      await changeLanguage(`${tab}: ${await subtab.innerText()}`)
    }
  }
  // The one dialog in which the language can change.
  await navigation.evaluate((now) => (now.optionsDialogOpen = true))
  await expect(page.getByRole('dialog')).toBeVisible()
  await speak('en')
  await expectEnglish('options')
}

test('without a board, every tab follows a change of the language', async ({ page }) => {
  const waypoint = { ...here, uid: 'a', order: 0, altitude: 400, speed: 10, duration: 60 }
  await startApp(page, {
    expertMode: true,
    preflight_saved_locations: [{ label: 'Field', ...here }],
    flightPlans: { currentPlan: { waypoints: [{ ...waypoint, type: 'hold', pattern: 'orbit' }] } },
  })
  await visitTabs(page)
})

test('with a board, every tab follows a change of the language', async ({ page, makeBoard }) => {
  const board = await makeBoard({ gps: true })
  // All features, and a compass whose declination is that of another place.
  board.settings.read(36).fill(0xff)
  board.settings.read(150)[4] = 0b101111
  board.settings.read(133).fill(1)
  await openTab(page, board, 'setup', { expertMode: true })
  await visitTabs(page)
})
