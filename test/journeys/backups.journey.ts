import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { mergeTests } from '@playwright/test'
import { expect, logLines, startApp, test as withBoards } from './boards'
import { test as withServices } from './services'
import { openAccountTab, press, signInWithCode } from './signIn'

const test = mergeTests(withBoards, withServices)

const row = (page: Page, name: string) => page.getByRole('row').filter({ hasText: name })
const act = (page: Page, name: string, action: string) =>
  row(page, name).getByRole('button', { name: action }).click()
const pressInDialog = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()

const restored = 'The settings were restored successfully. The flight controller reboots now.'

async function openBackups(page: Page, path = '') {
  await startApp(page, { autoConnect: true }, path)
  if (path) await expect(page.locator('.tab-setup')).toBeVisible()
  await press(page, 'Sign in')
  await signInWithCode(page)
  await openAccountTab(page, 'Backups')
  await expect(row(page, 'Race day')).toBeVisible()
}

async function restore(page: Page, name: string) {
  await act(page, name, 'Restore')
  await pressInDialog(page, 'Restore')
}

test('a board is backed up; the backup is renamed, downloaded and deleted', async ({
  page,
  makeBoard,
  services,
}) => {
  const board = await makeBoard()
  await openBackups(page, `?connect=${board.url}`)
  await press(page, 'Back up this board')
  await expect(row(page, 'New backup')).toBeVisible()
  const upload = services.heard.find(({ path }) => path === '/user/api/backups/file')
  expect(upload?.body).toMatch(/^# version\n/)

  await act(page, 'New backup', 'Edit')
  await page.getByRole('dialog').getByLabel('Name').fill('Fresh tune')
  await page.getByRole('dialog').getByLabel('Description').fill('Before the race')
  await pressInDialog(page, 'Save')
  await expect(row(page, 'Fresh tune')).toContainText('Before the race')

  const saving = page.waitForEvent('download')
  await act(page, 'Fresh tune', 'Download')
  const file = await saving
  expect(file.suggestedFilename()).toMatch(/^Wren 7 backup-\d+\.txt$/)
  expect(await readFile(await file.path(), 'utf8')).toBe(upload?.body)

  await act(page, 'Fresh tune', 'Delete')
  await pressInDialog(page, 'Yes')
  await expect(row(page, 'Fresh tune')).toHaveCount(0)
})

test('without a board, backups can be had but not restored', async ({ page }) => {
  await openBackups(page)
  await expect(page.getByRole('heading', { name: 'Unknown' })).toBeVisible()
  await expect(row(page, 'Race day').getByRole('button', { name: 'Restore' })).toBeDisabled()
  await expect(page.getByRole('button', { name: 'Back up this board' })).toBeDisabled()
  const saving = page.waitForEvent('download')
  await act(page, 'Before the crash', 'Download')
  expect((await saving).suggestedFilename()).toBe('Before the crash.txt')
})

test('a board gets its backup back, and keeps it', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openBackups(page, `?connect=${board.url}`)
  await restore(page, 'Race day')
  await expect.poll(() => board.commands.at(-1)).toBe('save')
  expect(board.commands).toEqual([
    'defaults nosave',
    'set align_mag = CW90',
    'set mag_declination = 40',
    'save',
  ])
  await expect.poll(() => logLines(page)).toContain(restored)
  await board.waitFor(1)
})

test('when the board refuses a command, the pilot decides what becomes of the rest', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openBackups(page, `?connect=${board.url}`)
  const { stored } = board.settings
  for (const [answer, last] of [
    ['Cancel', 'exit'],
    ['Save the rest anyway', 'save'],
  ] as const) {
    board.faults.cliError = { after: 1, times: 1 }
    await restore(page, 'Race day')
    await expect(page.getByRole('dialog')).toContainText('set align_mag = CW90')
    expect(board.commands).not.toContain('save')
    await pressInDialog(page, answer)
    await expect.poll(() => board.commands.at(-1)).toBe(last)
    if (last === 'exit') expect(board.settings.stored).toBe(stored)
    await board.waitFor(1)
    await expect(page.locator('.tab-setup')).toBeVisible()
    await openAccountTab(page, 'Backups')
  }
  expect(board.settings.stored).not.toBe(stored)
  const lines = await logLines(page)
  expect(lines).not.toContain(restored)
  expect(lines.filter((line) => line.includes('refused 1 of the commands'))).toHaveLength(1)
})

test('when nothing can be restored, the pilot reads why, and a file without settings reaches no board', async ({
  page,
  makeBoard,
  services,
}) => {
  const board = await makeBoard()
  await openBackups(page, `?connect=${board.url}`)
  const file = 'GET /user/api/backups/backup-1/file'
  services.next(file, { body: '###ERROR: diff: busy###\n' })
  await restore(page, 'Race day')
  await expect(page.getByText('could not be restored: There are no settings').first()).toBeVisible()
  expect(board.commands).toEqual([])

  board.faults.cliLate = { ms: 60_000 }
  await restore(page, 'Race day')
  await expect(page.getByText('Restoring the backup')).toBeVisible()
  await expect.poll(() => board.commands).toEqual(['defaults nosave'])
  board.unplug()
  await expect(page.getByText('settings were not saved').first()).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
