/*
 * Orders firmware from a build service in the browser, with scripted answers. Both tests go
 * through chooseBoard, which takes over the page's clock and then brings up the flasher with a
 * board chosen. From there the build moves on as the test runs that clock forward, while services
 * keeps the requests it heard for comparison.
 */
import type { Page } from '@playwright/test'
import { expect, startApp, test } from './services'

const loadOnline = (page: Page) => page.getByRole('button', { name: 'Load Firmware [Online]' })
const build = (page: Page) => page.getByRole('progressbar', { name: 'Progress of the build' })
const loaded = (page: Page) => page.getByText('10,248 bytes', { exact: true })

/** Finds the test's board by a part of its name. */
async function chooseBoard(page: Page) {
  // The clock has to be replaced before the app starts, so that runFor can advance the timers the
  // app sets.
  await page.clock.install()
  await startApp(page)
  await page.getByRole('button', { name: 'Firmware Flasher' }).click()
  await page.getByRole('button', { name: 'Board', exact: true }).click()
  await page.keyboard.type('wren')
  await page.getByRole('option', { name: 'Wren 7', exact: true }).click()
  await expect(loadOnline(page)).toBeEnabled()
}

async function chooseOsd(page: Page) {
  await page.getByRole('combobox', { name: 'OSD protocol' }).click()
  await page.getByRole('option', { name: 'Digital' }).click()
}

test('a pilot has firmware built for his board, as he wants it', async ({ page, services }) => {
  await chooseBoard(page)
  await loadOnline(page).click()
  // The first click on Load sends no build request: the check further down finds one request,
  // although Load has been clicked twice by then.
  await page.getByRole('button', { name: 'Choose one' }).click()
  await chooseOsd(page)
  await page.getByRole('button', { name: 'Remove GPS' }).click()
  await loadOnline(page).click()
  await expect(page.getByText('Waiting in the queue')).toBeVisible()
  await expect(page.getByText('[default]')).toBeVisible()
  // Each runFor fires the timers due within five seconds. The check after it waits in real time
  // for the page to catch up before the clock moves again.
  await page.clock.runFor(5000)
  await expect(build(page)).toHaveAttribute('aria-valuenow', '10')
  await page.clock.runFor(5000)
  await expect(page.getByText('Building the firmware')).toBeVisible()
  await page.clock.runFor(5000)
  await expect(build(page)).toHaveAttribute('aria-valuenow', '33')
  await page.clock.runFor(5000)
  await expect(page.getByText('The firmware is built')).toBeVisible()
  await expect(loaded(page)).toBeVisible()
  await expect(page.getByRole('button', { name: 'Flash Firmware' })).toBeEnabled()
  const requests = services.heard.filter(({ path }) => path === '/build/api/builds')
  // concat makes one list of nine options, so a single request with this order of options is
  // expected.
  expect(requests.map(({ body }) => (JSON.parse(body) as { options: string[] }).options)).toEqual([
    [
      'CLOUD_BUILD',
      'USE_SERIALRX_CRSF',
      '-1',
      'USE_OSD_HD',
      'USE_DSHOT',
      'USE_ACRO_TRAINER',
    ].concat(['USE_LED_STRIP', 'USE_PINIO', 'USE_VTX']),
  ])

  await loadOnline(page).click()
  await expect(page.getByText('ready at once')).toBeVisible()
  await expect(loaded(page)).toBeVisible()
})

test.describe('when the build service fails', () => {
  test.use({ expectedErrors: [/503/] })

  test('he reads it, can give up, and try again', async ({ page, services }) => {
    services.next('POST /build/api/builds', { status: 503 })
    await chooseBoard(page)
    await chooseOsd(page)
    await loadOnline(page).click()
    await expect(page.getByText('Build request failed')).toBeVisible()
    await loadOnline(page).click()
    await page.getByRole('button', { name: 'Cancel' }).click()
    await expect(page.getByText('The build was canceled').first()).toBeVisible()
    await loadOnline(page).click()
    // The number of polls is left open: each round adds five seconds and looks for 100 ms, until
    // the firmware is there.
    await expect(async () => {
      await page.clock.runFor(5000)
      await expect(loaded(page)).toBeVisible({ timeout: 100 })
    }).toPass()
  })
})
