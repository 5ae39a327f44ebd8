import { expect, startApp, test } from './app'

test.use({ serviceWorkers: 'allow', locale: 'de-DE' })

test('after one visit the application starts without a network', async ({ page, context }) => {
  await startApp(page)
  const settings = page.getByRole('button', { name: 'Einstellungen', exact: true })
  await expect(settings).toBeVisible()
  // The pilot leaves as soon as he may.
  const worker = context.serviceWorkers()[0] ?? (await context.waitForEvent('serviceworker'))
  await page.goto('about:blank')
  const state = () =>
    worker.evaluate(
      () =>
        (self as unknown as { registration: ServiceWorkerRegistration }).registration.active?.state,
    )
  await expect.poll(state, { timeout: 60_000 }).toBe('activated')

  await context.setOffline(true)
  await page.goto('')
  await expect(settings.locator('svg')).toBeVisible()
  // What the first visit had no use for is there as well.
  await page.getByText('English', { exact: true }).click()
  await page.getByRole('button', { name: 'Firmware Flasher' }).click()
  await expect(page.locator('.tab-firmware_flasher')).toBeVisible()

  await page.goto('/?from=shortcut')
  await expect(page.getByRole('button', { name: 'Settings', exact: true })).toBeVisible()
  await page.goto('/delete')
  await expect(page.getByRole('dialog', { name: 'Sign in' })).toBeVisible()
})
