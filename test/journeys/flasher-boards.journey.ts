import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import { anyFirmware, hexFile } from '../board/chip/hexFile'
import { scriptedSerial } from '../board/page/serial'
import type { startBoard } from '../board/startBoard'
import { codesOf, expect, startApp, test as withBoards } from './boards'
import { makeChip, scriptUsb } from './chips'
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
  await expect(release(page)).toHaveText('2026.06.1 [Newest]')
  await expect(page.getByText('Verified by the developers')).toBeVisible()
  expect(codesOf(board).filter((code) => code === 1)).toHaveLength(1)

  await page.getByRole('switch', { name: 'Show release candidates' }).click()
  await page.getByRole('combobox', { name: 'Release type' }).click()
  await page.getByRole('option', { name: 'development' }).click()
  await expect(release(page)).toHaveText('2026.12.0-dev [Tonight]')
  await page.getByRole('switch', { name: 'Expert Mode' }).click()
  await expect(release(page)).toHaveText('2026.06.1 [Newest]')
  await release(page).click()
  await page.getByRole('option', { name: '2025.12.1' }).click()
  await expect(page.getByRole('button', { name: 'Load Firmware [Online]' })).toBeEnabled()
  expect(services.heard.at(-1)?.path).toBe('/build/api/options/2025.12.1')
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

type Board = Awaited<ReturnType<typeof startBoard>>

/** Firmware of the pilot's own, with room for the defaults of a board. */
const start = 0x08000000
const defaults = start + 0x10000
const image = anyFirmware(0x2808)
image.set(new Uint8Array(Uint32Array.of(defaults, defaults + 0x400).buffer), 0x2800)

/** Makes another craft of the usual one. */
function become(board: Board, name: string, craft: string) {
  const { settings } = board
  const info = Buffer.from(settings.read(4)).toString('latin1')
  const own = info.replace('\x06Wren 7', `${String.fromCharCode(name.length)}${name}`)
  settings.live[4] = Uint8Array.from(Buffer.from(own, 'latin1'))
  settings.live[10] = Uint8Array.from(Buffer.from(craft))
  settings.read(160)[0] = 9
  settings.save()
}

test('two crafts, flashed one after the other, each keep their own', async ({
  page,
  makeBoard,
}) => {
  const [owl, robin] = [await makeBoard(), await makeBoard()]
  become(robin, 'ROBINF405', 'Redbreast')
  robin.unplug()
  for (const { url } of [owl, robin]) await page.addInitScript(scriptedSerial, { url })
  await openFlasher(page)

  const flashButton = page.getByRole('button', { name: 'Flash Firmware' })
  const question = page.getByRole('dialog')
  async function load() {
    const choosing = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'More ways to load' }).click()
    await page.getByRole('menuitem', { name: 'Load Firmware [Local]' }).click()
    const buffer = Buffer.from(hexFile([{ address: start, data: image }]))
    await (await choosing).setFiles({ name: 'mine.hex', mimeType: '', buffer })
  }
  async function detect(name: string) {
    await page.getByRole('tab', { name: 'Board and build' }).click()
    await page.getByRole('button', { name: 'Detect' }).click()
    await expect(boardMenu(page)).toHaveText(name)
    await expect(page.getByRole('button', { name: 'Load Firmware [Online]' })).toBeEnabled()
    await page.getByRole('tab', { name: 'Flash' }).click()
    await expect(page.locator('#target-value')).toContainText(name)
  }
  /** Gives the backup, and the defaults that the board starts with. */
  async function flash(board: Board) {
    const chip = await makeChip(page)
    board.on('plugged', function enter(isHere) {
      if (isHere || board.requests.at(-1)?.payload[0] !== 1) return
      board.off('plugged', enter)
      void chip.plugIn()
    })
    const saving = page.waitForEvent('download')
    await flashButton.click()
    const backup = await saving
    await expect(page.getByText('Programming: SUCCESSFUL')).toBeVisible({ timeout: 30_000 })
    const written = await chip.read(defaults, 64)
    return { backup, written: Buffer.from(written).toString('latin1') }
  }

  await load()
  await detect('Wren 7')
  const first = await flash(owl)
  expect(first.backup.suggestedFilename()).toMatch(/^DRVL_cli_backup_OWL_/)
  expect(first.written).toContain('# Wren 7')
  owl.unplug()

  // A craft that is flashed by its boot button does not say which one it is, and may be another.
  const nameless = await makeChip(page)
  await nameless.plugIn()
  await load()
  await flashButton.click()
  await question.getByRole('button', { name: 'Flash it' }).click()
  await expect(page.getByRole('status').filter({ hasText: 'SUCCESSFUL' })).toContainText(
    'settings that Owl had before',
  )
  await nameless.unplug()

  robin.plugIn()
  await load()
  const attached = page.locator('button.main')
  await expect(attached).toContainText('STM')
  const saving = page.waitForEvent('download')
  await flashButton.click()
  await saving
  await expect(question).toContainText('ROBINF405', { timeout: 20_000 })
  const restarted = new Promise<void>((resolve) => {
    robin.on('plugged', (isHere) => isHere && resolve())
  })
  await question.getByRole('button', { name: 'Abort' }).click()
  await restarted
  await expect(attached).toContainText('STM')
  await expect(flashButton).toBeEnabled()
  await detect('ROBINF405')
  const second = await flash(robin)
  expect(second.backup.suggestedFilename()).toMatch(/^DRVL_cli_backup_REDBREAST_/)
  expect(second.written).toContain('# ROBINF405')

  // The craft that is plugged in is not the one whose settings these are. That comes beside it.
  robin.unplug()
  owl.plugIn()
  owl.commands.length = robin.commands.length = owl.requests.length = 0
  await expect(attached).toContainText('STM')
  await page.getByRole('button', { name: 'Restore settings' }).click()
  await question.getByRole('button', { name: 'Yes' }).click()
  await expect(question).toContainText('Waiting for the flight controller')
  await owl.waitFor(160)
  robin.plugIn()
  await expect.poll(() => robin.commands.at(-1)).toBe('save')
  expect(owl.commands).toEqual([])
})
