import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import { anyFirmware, hexFile } from '../board/chip/hexFile'
import { scriptedSerial } from '../board/page/serial'
import { expect, startApp, test as withBoards } from './boards'
import { scriptUsb } from './chips'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)

const boardMenu = (page: Page) => page.getByRole('button', { name: 'Board', exact: true })
const loadOnline = (page: Page) => page.getByRole('button', { name: 'Load Firmware [Online]' })

async function openFlasher(page: Page, settings = {}) {
  await scriptUsb(page)
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Firmware Flasher' }).click()
}

test('a pilot has his board found, and is warned when he flashes another', async ({
  page,
  makeBoard,
  services,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await openFlasher(page, { backupOnFlash: 0 })
  await page.getByRole('button', { name: 'Detect' }).click()
  await expect(boardMenu(page)).toHaveText('Wren 7')
  await expect(page.getByText('Verified by the firmware')).toBeVisible()
  await expect(page.getByRole('combobox', { name: 'Firmware Version' })).toHaveText(
    '4.5.10 [Newest]',
  )

  // A name from a service is text, whatever it holds.
  const target = '<img src=x onerror=alert(1)>'
  const record = { target, release: '4.5.10', releaseType: 'Stable', cloudBuild: false }
  services.next('GET /build/api/builds/4.5.10/DODOF3', { body: record })
  await boardMenu(page).click()
  await page.getByRole('option', { name: 'DODOF3' }).click()
  await expect(page.getByText('A legacy board')).toBeVisible()
  await loadOnline(page).click()
  await expect(page.getByText('10,248 bytes', { exact: true })).toBeVisible()
  board.requests.length = 0
  await page.getByRole('button', { name: 'Flash Firmware' }).click()
  const question = page.getByRole('dialog', { name: 'Warning' })
  await expect(question).toContainText(target)
  await expect(question).toContainText('Wren 7')
  await question.getByRole('button', { name: 'Abort' }).click()
  // It restarts as it was, and not into its bootloader.
  await expect.poll(() => board.requests.at(-1)?.payload[0]).toBe(0)
})

test('the boards are listed at once, however many there are', async ({ page, services }) => {
  const many = Array.from({ length: 1500 }, (_, i) => ({ target: `BOARD${i}F7`, group: 'legacy' }))
  services.next('GET /build/api/targets', { body: many })
  await openFlasher(page)
  await boardMenu(page).click()
  await expect(page.getByRole('option').first()).toBeVisible()
  await page.keyboard.type('board149f')
  await expect(page.getByRole('option').first()).toHaveText('BOARD149F7')
  expect(await page.getByRole('option').count()).toBe(1)
  await page.keyboard.press('Control+A')
  await page.keyboard.press('Delete')
  const time = await page.evaluate(async () => {
    const input = document.activeElement as HTMLInputElement
    const start = performance.now()
    input.value = 'b'
    input.dispatchEvent(new Event('input', { bubbles: true }))
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    return performance.now() - start
  })
  console.log('one key typed:', Math.round(time), 'ms')
  expect(await page.getByRole('option').count()).toBeLessThanOrEqual(60)
})

test.describe('without the service', () => {
  test.use({ expectedErrors: [/Failed to load|has not answered/] })
  test('a file from the computer works', async ({ page, services }) => {
    services.next('GET /build/api/targets', { status: 500 })
    await openFlasher(page)
    await expect(page.getByText('are listed here while it can be reached')).toBeVisible()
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
