import type { Page } from '@playwright/test'
import { expect, startApp, test as base } from './services'

const test = base.extend({
  services: async ({ services }, use) => {
    services.allowHeaders('client_id', 'client_secret', 'x-openaip-api-key')
    await use(services)
  },
})

// One journey takes the weather service down.
test.use({ expectedErrors: [/status of 503/] })

const field = { label: 'Field', latitude: 47, longitude: 8.5 }
const hill = { label: 'Hill', latitude: 52.52, longitude: 13.405 }
const kept = { preflight_saved_locations: [field, hill] }
const forecast = 'GET /weather/v1/forecast'

async function openPreflight(page: Page, settings = {}) {
  await startApp(page, { userLanguageSelect: 'en', ...settings })
  await page.getByRole('button', { name: 'Preflight', exact: true }).click()
}
async function choose(page: Page, name: string) {
  await page.getByRole('combobox', { name: 'Saved locations' }).click()
  await page.getByRole('option', { name }).click()
}
const chosen = (page: Page) => page.locator('p').filter({ hasText: /\((saved|ip)\)$/ })
const status = (page: Page) => page.locator('section').filter({ hasText: 'Launch status' })
const wind = (page: Page) => page.locator('dl > div').filter({ hasText: /^Wind/ })

test('a pilot sees whether today is a day to fly, and the worst check decides', async ({
  page,
  services,
}) => {
  await openPreflight(page)
  await page.getByPlaceholder('Latitude').fill('91')
  await page.getByPlaceholder('Longitude').fill('8,5 E')
  await expect(page.getByRole('button', { name: 'Apply' })).toBeDisabled()
  await page.getByPlaceholder('Latitude').fill('47')
  await page.getByPlaceholder('Longitude').press('Enter')

  await expect(status(page)).toContainText('Caution')
  await expect(status(page).getByRole('listitem')).toHaveCount(6)
  await expect(wind(page)).toContainText('4.7 m/s')
  await expect(page.getByRole('row', { name: /Thunderstorm/ })).toContainText('21.3')
  await expect(page.locator('canvas').first()).toBeVisible()

  services.next(forecast, { status: 503 }, { body: { current: { wind_gusts_10m: 15 } } })
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByText('Weather API error: 503')).toBeVisible()
  await expect(status(page).getByRole('listitem')).toHaveText(['Space weatherUnsettled'])
  // Only one value came.
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(status(page)).toContainText('No-go')
  await expect(wind(page)).toContainText('-')
})

test('a page that stays open says "Go" no longer than it knows', async ({ page, services }) => {
  await page.clock.install()
  const quiet = [{ time_tag: new Date().toISOString().slice(0, 19), Kp: 1.33 }]
  services.next('GET /spaceWeather/products/noaa-planetary-k-index.json', { body: quiet })
  await openPreflight(page, kept)
  await choose(page, 'Field')
  await expect(status(page).getByText('Go', { exact: true })).toBeVisible()
  await page.clock.runFor(50 * 60_000)
  await expect(status(page).getByText('Go', { exact: true })).toBeVisible()
  // As if the laptop had been shut.
  await page.clock.fastForward(20 * 60_000)
  await expect(status(page)).toContainText('No data')
  await expect(status(page)).toContainText('Refresh it before you fly')
  await expect(page.getByText('Weather now')).toHaveCount(0)
})

test('a refresh brings no answer that the browser has kept', async ({ page, services }) => {
  const headers = { 'Cache-Control': 'max-age=300' }
  services.next(forecast, { headers, body: { current: { wind_gusts_10m: 1 } } })
  services.next(forecast, { body: { current: { wind_gusts_10m: 15 } } })
  await openPreflight(page, kept)
  await choose(page, 'Field')
  await expect(status(page)).toContainText('Calm')
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(status(page)).toContainText('No-go')
})

test('of two places chosen in a hurry, the second one shows', async ({ page, services }) => {
  await openPreflight(page, kept)
  services.next(forecast, { delay: 1500, body: { current: { wind_speed_10m: 19 } } })
  await choose(page, 'Field')
  await choose(page, 'Hill')
  await expect(wind(page)).toContainText('5.3 m/s')
  await page.waitForTimeout(1500)
  await expect(wind(page)).toContainText('5.3 m/s')
})

test('the list of places names none that the page is not about', async ({ page }) => {
  await openPreflight(page, kept)
  await choose(page, 'Field')
  await page.getByPlaceholder('Latitude').fill('60')
  await page.getByRole('button', { name: 'Apply' }).click()
  await expect(wind(page)).toContainText('6.0 m/s')
  await expect(page.getByRole('combobox', { name: 'Saved locations' })).not.toContainText('Field')
  await choose(page, 'Field')
  await expect(wind(page)).toContainText('4.7 m/s')
})

test('a pilot keeps a place, renames it and finds it again', async ({ page }) => {
  await openPreflight(page)
  await page.getByPlaceholder('Latitude').fill('47')
  await page.getByPlaceholder('Longitude').fill('8.5')
  await page.getByRole('button', { name: 'Apply' }).click()
  await page.getByRole('button', { name: 'Save this location' }).click()
  await page.getByPlaceholder('Name of the location').fill('Mill')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Rename the location' }).click()
  await page.getByPlaceholder('Name of the location').fill('Old mill')
  await page.keyboard.press('Enter')
  await page.reload()
  await page.getByRole('button', { name: 'Preflight', exact: true }).click()
  await choose(page, 'Old mill')
  await expect(chosen(page)).toHaveText('Old mill(saved)')
})

test('credentials for notices stay, and nobody reads them out of the browser', async ({
  page,
  services,
}) => {
  await openPreflight(page, { ...kept, preflight_notam_provider: 'faa' })
  await choose(page, 'Field')
  await expect(page.getByText('Enter your API key')).toBeVisible()
  await page.getByText('NOTAMs on this page').click()
  const key = page.getByLabel('API credentials')
  await expect(key).toHaveAttribute('type', 'password')
  await key.fill('me:top-secret')
  await key.blur()
  await expect(page.getByText('<b>Crane</b> near the field.')).toBeVisible()
  await page.getByRole('button', { name: 'Show more' }).click()
  await expect(page.getByRole('button', { name: 'Show less' })).toBeVisible()
  expect(services.heard.find(({ path }) => path.startsWith('/notam'))?.headers).toMatchObject({
    client_secret: 'top-secret',
  })

  const dump = JSON.stringify(await page.context().storageState({ indexedDB: true }))
  expect(dump).toContain('preflight_notam_faa_api_key')
  expect(dump).not.toContain('top-secret')

  await page.reload()
  await page.getByRole('button', { name: 'Preflight', exact: true }).click()
  await choose(page, 'Field')
  await expect(page.getByText('Fireworks')).toBeVisible()
})

test('the page opens when no position can be had, and asks before it asks outside', async ({
  page,
  context,
  services,
}) => {
  await context.clearPermissions()
  await openPreflight(page)
  const here = page.getByRole('button', { name: 'Use my location' })
  await here.click()
  await page.getByRole('button', { name: "Don't allow" }).click()
  await expect(page.getByText('Your position could not be found')).toBeVisible()
  expect(services.heard.filter(({ path }) => path.startsWith('/ipLocation'))).toEqual([])
  await here.click()
  await page.getByRole('button', { name: 'Allow', exact: true }).click()
  await expect(chosen(page)).toHaveText('47.3700, 8.5400(ip)')
})

test('the light of the day shows its times, and a new day brings a new forecast', async ({
  page,
  services,
}) => {
  await page.clock.install({ time: new Date('2026-06-21T21:50:00Z') })
  await openPreflight(page, kept)
  await choose(page, 'Hill')
  // Sunrise and sunset of Berlin.
  await expect(page.getByText('04:43 – 21:33')).toBeVisible()
  await page.getByRole('button', { name: 'Blue hour', exact: true }).click()
  await expect(page.getByText('Morning · 03:29 – 04:13')).toBeVisible()
  await page.getByRole('button', { name: /^Evening · Golden hour, / }).hover()
  await expect(page.getByText('Evening · Golden hour', { exact: true })).toBeVisible()

  const asked = () => services.heard.filter(({ path }) => path.endsWith('/forecast')).length
  expect(asked()).toBe(1)
  await page.clock.runFor(11 * 60_000)
  await expect.poll(asked).toBe(2)
})
