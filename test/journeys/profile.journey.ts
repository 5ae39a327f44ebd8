import type { Page } from '@playwright/test'
import { expect, startApp, test } from './services'
import { account, openAccountTab, press, signInWithCode } from './signIn'

const dialog = (page: Page) => page.getByRole('dialog')
const pressInDialog = (page: Page, name: string) =>
  dialog(page).getByRole('button', { name, exact: true }).click()

async function openProfile(page: Page) {
  await startApp(page)
  await press(page, 'Sign in')
  await signInWithCode(page)
  await openAccountTab(page, 'User Profile')
  await expect(page.getByText('Ada Pilot')).toBeVisible()
}

test('the link that deletes an account leads there after the sign-in, and deletes it', async ({
  page,
  services,
}) => {
  await page.setViewportSize({ width: 390, height: 700 })
  await startApp(page, {}, 'delete')
  await signInWithCode(page)
  const button = page.getByRole('button', { name: 'Delete my account' })
  await expect(button).toBeFocused()
  await expect(button).toBeInViewport({ ratio: 1 })

  await button.click()
  await pressInDialog(page, 'Cancel')
  expect(services.heard.filter(({ method }) => method === 'DELETE')).toEqual([])
  await button.click()
  await pressInDialog(page, 'Delete my account')
  await expect(page.locator('.tab-landing')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
  const deletions = services.heard.filter(({ method }) => method === 'DELETE')
  expect(deletions.map(({ path }) => path)).toEqual(['/user/api/user'])
})

test('a pilot ends the sign-in of another device', async ({ page, services }) => {
  await openProfile(page)
  const laptop = page.getByRole('row').filter({ hasText: 'Workshop laptop' })
  await expect(page.getByRole('row').filter({ hasText: 'passkey-1' })).toContainText('192.0.2.8')
  await laptop.getByRole('button', { name: 'Delete' }).click()
  await pressInDialog(page, 'Yes')
  await expect(laptop).toHaveCount(0)
  await expect(page.getByText('token-1')).toBeVisible()
  expect(services.heard.at(-1)?.path).toBe('/user/api/user/tokens/token-2')
})

test('the window of one pilot shows the next one nothing, and changes nothing of his', async ({
  page,
  context,
  services,
}) => {
  await openProfile(page)
  await press(page, 'Delete my account')

  const other = await context.newPage()
  await startApp(other)
  await account(other).click()
  await other.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.getByText('Ada Pilot')).toHaveCount(0)
  await press(other, 'Sign in')
  await signInWithCode(other, 'ben@example.org')
  await expect(page.getByText('ben@example.org')).toBeVisible()

  await pressInDialog(page, 'Delete my account')
  await expect(dialog(page)).toHaveCount(0)
  await page.reload()
  await expect(account(page)).toBeVisible()
  expect(services.heard.map(({ method, path }) => method + path)).not.toContain(
    'DELETE/user/api/user',
  )
})

test.describe('when the service refuses', () => {
  test.use({ expectedErrors: [/status of (400|500)/] })

  test('the edit stays open with the reason, until the service takes it', async ({
    page,
    services,
  }) => {
    await openProfile(page)
    await press(page, 'Edit')
    await dialog(page).getByLabel('Name').fill('Ada <b>Wing</b>')
    services.next('PUT /user/api/user', { status: 400, body: { error: 'This name is taken.' } })
    await pressInDialog(page, 'Save')
    await expect(dialog(page).getByRole('alert')).toHaveText(/changed: This name is taken\.$/)
    await page.keyboard.press('Escape')
    await dialog(page).getByLabel('Country').fill('Iceland')
    await page.keyboard.press('Enter')
    await expect(dialog(page)).toHaveCount(0)
    await expect(page.getByText('Ada <b>Wing</b>')).toBeVisible()
    await account(page).click()
    await expect(page.getByRole('menu')).toContainText('Ada <b>Wing</b>')

    await page.reload()
    await openAccountTab(page, 'User Profile')
    await expect(page.getByText('Iceland')).toBeVisible()
  })

  test('what could not be read is not told to be missing', async ({ page, services }) => {
    services.next('GET /user/api/user/tokens', { status: 500, body: 'Out of order' })
    await openProfile(page)
    const failure = 'Your signed-in devices could not be loaded'
    await expect(page.locator('#content').getByText(failure)).toBeVisible()
    await expect(page.getByText(`${failure}: Out of order`).first()).toBeVisible()
    await expect(page.getByText('passkey-1')).toBeVisible()
  })
})
