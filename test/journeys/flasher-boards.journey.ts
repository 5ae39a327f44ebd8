import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import { anyFirmware, hexFile } from '../board/chip/hexFile'
import { scriptedSerial } from '../board/page/serial'
import { codesOf, expect, startApp, test as withBoards } from './boards'
import { scriptUsb } from './chips'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)

const boardMenu = (page: Page) => page.getByRole('button', { name: 'Board', exact: true })
const release = (page: Page) => page.getByRole('combobox', { name: 'Firmware Version' })

async function openFlasher(page: Page, settings = {}) {
  await scriptUsb(page)
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Firmware Flasher' }).click()
}

test('a pilot has his board detected, and chooses among its releases', async ({
  page,
  makeBoard,
  services,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await openFlasher(page, { expertMode: true })
  await page.getByRole('button', { name: 'Detect' }).dblclick()
  await expect(boardMenu(page)).toHaveText('Wren 7')
  await expect(release(page)).toHaveText('4.5.10 [Newest]')
  await expect(page.getByText('Verified by the developers')).toBeVisible()
  expect(codesOf(board).filter((code) => code === 1)).toHaveLength(1)

  await page.getByRole('switch', { name: 'Show release candidates' }).click()
  await page.getByRole('combobox', { name: 'Release type' }).click()
  await page.getByRole('option', { name: 'development' }).click()
  await expect(release(page)).toHaveText('2026.12.0-dev [Tonight]')
  await page.getByRole('switch', { name: 'Expert Mode' }).click()
  await expect(release(page)).toHaveText('4.5.10 [Newest]')
  await release(page).click()
  await page.getByRole('option', { name: '4.5.2' }).click()
  await expect(page.getByRole('button', { name: 'Load Firmware [Online]' })).toBeEnabled()
  expect(services.heard.at(-1)?.path).toBe('/build/api/options/4.5.2')
})

test('firmware for one board is not flashed on another without a question', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await openFlasher(page, { backupOnFlash: 0 })
  await boardMenu(page).click()
  await page.keyboard.type('dodo')
  await page.getByRole('option').click()
  await page.getByRole('button', { name: 'Load Firmware [Online]' }).click()
  await page.getByRole('button', { name: 'Flash Firmware' }).click()
  const question = page.getByRole('dialog')
  await expect(question).toContainText('DODO<b>F3</b>')
  await expect(question).toContainText('Wren 7')
  await question.getByRole('button', { name: 'Abort' }).click()
  // It restarts as it was, and not into its bootloader.
  await expect.poll(() => codesOf(board).at(-1)).toBe(68)
  expect(board.requests.at(-1)?.payload).toEqual(Uint8Array.of(0))
  await expect(page.getByRole('button', { name: 'Flash Firmware' })).toBeEnabled()
})

test('without a network, a pilot reads why there are no boards', async ({ page, services }) => {
  await openFlasher(page, { meteredConnection: true })
  await expect(page.getByText('You can still load a firmware file')).toBeVisible()
  await expect(boardMenu(page)).toBeDisabled()
  expect(services.heard.filter(({ path }) => path.includes('targets'))).toEqual([])
})

test.describe('without the service', () => {
  test.use({ expectedErrors: [/Failed to load|has not answered/] })
  test('a file from the computer works', async ({ page, services }) => {
    services.next('GET /build/api/targets', { status: 500 })
    await openFlasher(page)
    await expect(page.getByText('there are no boards or releases to choose from')).toBeVisible()
    const choosing = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Load Firmware [Local]' }).click()
    const buffer = Buffer.from(hexFile([{ address: 0x08000000, data: anyFirmware(100) }]))
    await (await choosing).setFiles({ name: 'wren.hex', mimeType: '', buffer })
    await expect(page.getByRole('button', { name: 'Flash Firmware' })).toBeEnabled()
    await page.getByRole('tab', { name: 'Board and build' }).click()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(boardMenu(page)).toBeEnabled()
  })
})
