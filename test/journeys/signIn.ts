import type { Page } from '@playwright/test'
import { emailedCode } from '../services/account'

export const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click()

/** Signs in by e-mail, in the dialog that is open. */
export async function signInWithCode(page: Page, email = 'ada+quad@example.org') {
  await page.getByLabel('E-mail address').fill(email)
  await press(page, 'Sign in with a code by e-mail')
  await press(page, 'Send the code')
  await page.getByLabel('Code', { exact: true }).fill(emailedCode)
  await page.keyboard.press('Enter')
}

/** The menu of whoever is signed in. */
export const account = (page: Page) => page.getByRole('button', { name: 'User Profile' })

export async function openAccountTab(page: Page, name: 'User Profile' | 'Backups') {
  await account(page).click()
  await page.getByRole('menuitem', { name }).click()
}
