import { flightState, quadFields } from '../logs/craft'
import { writeLog } from '../logs/generator'
import { expect, startApp, test } from './app'

const { bytes } = writeLog({
  seconds: 3,
  fields: quadFields,
  slow: flightState,
  headers: { 'Craft name': 'Sparrow', rollPID: '45,80,40', gyro_soft_type: 0, features: 541130760 },
})

test('the settings of a flight are arranged once and stay so', async ({ page }) => {
  await startApp(page)
  const open = async () => {
    await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
    await page
      .getByLabel('Log file', { exact: true })
      .setInputFiles({ name: 'flight.bbl', mimeType: '', buffer: Buffer.from(bytes) })
    await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
    await page.getByRole('button', { name: 'Show log header' }).click()
    return page.getByRole('region', { name: 'Sparrow' })
  }
  const header = await open()
  await expect(header.getByText('PID Settings', { exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'All Headers' }).click()
  await page.getByRole('button', { name: 'Hide PID Settings' }).click()
  await expect(header.locator('.pane').getByText('PID Settings', { exact: true })).toHaveCount(0)
  const first = () => header.locator('.pane').first().innerText()
  const before = await first()
  await header.locator('.pane-grip').first().dragTo(header.locator('.pane').nth(2))
  await expect.poll(first).not.toBe(before)
  const after = await first()

  // So it is with the values of its fields, for as long as the viewer lives.
  const statistics = page.getByRole('button', { name: 'Statistics' })
  await page.getByRole('button', { name: 'Show table' }).click()
  await statistics.click()
  await page.getByRole('button', { name: 'Hide table' }).click()
  await page.getByRole('button', { name: 'Show table' }).click()
  await expect(statistics).toHaveAttribute('aria-expanded', 'false')

  await page.reload()
  const again = await open()
  await expect(again.locator('.pane').getByText('PID Settings', { exact: true })).toHaveCount(0)
  expect(await first()).toBe(after)
})
