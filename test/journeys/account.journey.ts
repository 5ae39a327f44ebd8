import type { Page } from '@playwright/test'
import { emailedCode } from '../services/account'
import { expect, startApp, test } from './services'
import { account, press, signInWithCode } from './signIn'

const email = 'ada+quad@example.org'

/** The device's own passkeys. They ask nobody. */
async function addAuthenticator(page: Page) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('WebAuthn.enable')
  await devtools.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
}

async function openDialog(page: Page) {
  await press(page, 'Sign in')
  await page.getByLabel('E-mail address').fill(email)
}

/** Everything that the page has stored, as far as text can show it. */
const storedTexts = (page: Page) =>
  page.evaluate(async () => {
    const texts = [JSON.stringify(localStorage), JSON.stringify(sessionStorage)]
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await new Promise<IDBDatabase>((done) => {
        const opening = indexedDB.open(name)
        opening.onsuccess = () => done(opening.result)
      })
      for (const list of database.objectStoreNames) {
        const records = await new Promise<Record<string, unknown>[]>((done) => {
          const request = database.transaction(list).objectStore(list).getAll()
          request.onsuccess = () => done(request.result)
        })
        const read = (value: unknown) =>
          value instanceof ArrayBuffer ? new TextDecoder().decode(value) : String(value)
        texts.push(...records.flatMap((record) => Object.values(record).map(read)))
      }
    }
    return texts.join('\n')
  })

test('a new passkey signs in, now and later, and its secrets stay secret', async ({
  page,
  services,
}) => {
  await addAuthenticator(page)
  await startApp(page)
  await openDialog(page)
  await press(page, 'Set one up')
  await page.getByLabel('Code', { exact: true }).fill(emailedCode)
  await press(page, 'Submit')
  await expect(account(page)).toBeVisible()

  await page.reload()
  await account(page).click()
  await expect(page.getByText('Ada Pilot')).toBeVisible()
  expect(await storedTexts(page)).toContain('[object CryptoKey]')
  expect(await storedTexts(page)).not.toContain('secret')

  await page.getByRole('menuitem', { name: 'User Profile' }).click()
  await expect(page.locator('.tab-user_profile')).toBeVisible()
  services.next('DELETE /login/api/user/tokens/current', { delay: 60_000 })
  await account(page).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.locator('.tab-landing')).toBeVisible()
  await expect.poll(() => services.heard.map(({ method }) => method)).toContain('DELETE')

  await openDialog(page)
  await press(page, 'Sign in with a passkey')
  await expect(account(page)).toBeVisible()
})

test('a closed passkey prompt ends the matter', async ({ page }) => {
  // Without a passkey, the virtual prompt closes by itself.
  await addAuthenticator(page)
  await startApp(page)
  await openDialog(page)
  await press(page, 'Sign in with a passkey')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
  await expect(page.getByText('Signing in failed')).toHaveCount(0)
})

test.describe('when the service refuses a code', () => {
  test.use({ expectedErrors: [/status of 400/] })

  test('the pilot reads why, and signs in with the right one', async ({ page }) => {
    await startApp(page)
    await openDialog(page)
    await press(page, 'Sign in with a code by e-mail')
    await page.getByLabel('E-mail address').fill('nonsense')
    await press(page, 'Send the code')
    await expect(page.getByText('Enter your e-mail address.')).toBeVisible()
    await page.getByLabel('E-mail address').fill(email)
    await press(page, 'Send the code')
    const code = page.getByLabel('Code', { exact: true })
    await code.pressSequentially('123456789')
    await expect(code).toHaveValue('12345678')
    await page.keyboard.press('Enter')
    await expect(page.getByText('This code is not valid.', { exact: true })).toBeVisible()
    await code.fill(emailedCode)
    await page.keyboard.press('Enter')
    await expect(account(page)).toBeVisible()
  })
})

test.describe('when the user service does not know the pilot', () => {
  test.use({ expectedErrors: [/status of 401/] })

  test('he is not told that he is signed in', async ({ page, services }) => {
    await startApp(page)
    await press(page, 'Sign in')
    services.next('GET /user/api/user', { status: 401 })
    await signInWithCode(page)
    await expect(page.getByRole('dialog')).toContainText('Unauthorized access')
    await page.keyboard.press('Escape')
    await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
    await expect(page.getByText('You are signed in.')).toHaveCount(0)
  })
})

test('the link that deletes an account asks who one is', async ({ page }) => {
  await startApp(page, {}, 'delete?x=1')
  await expect(page.locator('.tab-user_profile')).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'Sign in' })).toBeVisible()
  expect(new URL(page.url()).pathname).toBe('/')
})

test('without encryption, a sign-in lasts as long as the page', async ({ page }) => {
  await page.addInitScript(() => Object.defineProperty(crypto, 'subtle', { value: undefined }))
  await startApp(page)
  await press(page, 'Sign in')
  await signInWithCode(page)
  await expect(account(page)).toBeVisible()
  expect(await storedTexts(page)).not.toContain('secret')
  await page.reload()
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
})

test('with a full disk, too', async ({ page }) => {
  await startApp(page)
  const devtools = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 })
  await press(page, 'Sign in')
  await signInWithCode(page)
  await expect(account(page)).toBeVisible()
})

test('the address stays the one to which the code is being sent', async ({ page, services }) => {
  await startApp(page)
  await openDialog(page)
  await press(page, 'Sign in with a code by e-mail')
  const path = `/login/api/user/verify/${encodeURIComponent(email)}/request`
  services.next(`POST ${path}`, { delay: 2000 })
  await press(page, 'Send the code')
  await expect(page.getByLabel('E-mail address')).not.toBeEditable()
  await expect(page.getByText(email)).toBeVisible()
})

test('the welcome page shows a sponsor, but without internet access nobody is asked', async ({
  page,
  services,
}) => {
  const route = 'GET /build/api/app/sponsors/light/landing'
  const tile = `<style>aside { display: none }</style><i style="position: fixed; inset: 0"></i>
    <b onclick="alert()">Long-range motors</b>`
  services.next(route, { body: tile })
  await startApp(page, { darkTheme: 1 })
  await expect(page.getByText('Long-range motors')).toBeVisible()
  await expect(page.locator('[onclick]')).toHaveCount(0)
  // The tile lies over nothing but itself.
  await press(page, 'Documentation & Support')

  await press(page, 'Sign in')
  await signInWithCode(page)
  await expect(account(page)).toBeVisible()
  await page.waitForLoadState('networkidle')

  await page.evaluate(() => localStorage.setItem('meteredConnection', 'true'))
  services.heard.length = 0
  await page.reload()
  await expect(account(page)).toBeVisible()
  await page.waitForLoadState('networkidle')
  expect(services.heard).toEqual([])
})

for (const analyticsOptOut of [false, true]) {
  test(`usage statistics hear ${analyticsOptOut ? 'nothing' : 'of each start'}`, async ({
    page,
    services,
  }) => {
    await startApp(page, { analyticsOptOut })
    await page.waitForLoadState('networkidle')
    await page.reload()
    await press(page, 'Preflight')
    await expect(page.locator('.tab-preflight')).toBeVisible()
    await page.waitForLoadState('networkidle')
    const reports = services.heard
      .filter(({ path }) => path.startsWith('/analytics'))
      .map(({ body }) => JSON.parse(body))
    const told = reports.map(({ event, view }) => event?.action ?? view ?? 'settings').sort()
    const start = ['AppStart', 'ExpertMode', 'landing', 'settings']
    expect(told).toEqual(analyticsOptOut ? [] : [...start, ...start, 'preflight'].sort())
    const different = (name: string) => new Set(reports.map((report) => report[name])).size
    expect([different('userId'), different('sessionId')]).toEqual(analyticsOptOut ? [0, 0] : [1, 2])
  })
}

test('who opts out of them does so in all windows', async ({ page, context, services }) => {
  await startApp(page)
  const other = await context.newPage()
  await startApp(other)
  await press(other, 'Settings')
  await other.getByRole('menuitem', { name: 'Options' }).click()
  await other.getByRole('switch', { name: /^Opt out/ }).click()
  await page.waitForLoadState('networkidle')
  services.heard.length = 0
  await press(page, 'Preflight')
  await expect(page.locator('.tab-preflight')).toBeVisible()
  await page.waitForLoadState('networkidle')
  expect(services.heard.filter(({ path }) => path.startsWith('/analytics'))).toEqual([])
})
