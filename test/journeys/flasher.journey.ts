/*
 * Drives the flasher from a local file to a written chip, with scripted chips on USB DFU, on a
 * serial bootloader and of the ESP kind. The scripts go into the page before the app starts;
 * openFlasher does that for USB and opens the tab, and load hands over the file. A successful
 * flash is checked twice, by the status text of the page and by the bytes read back from the chip.
 * The tests share one image and its HEX form, so none may change them.
 */
import type { Page } from '@playwright/test'
import { anyFirmware, hexFile } from '../board/chip/hexFile'
import { scriptedSerial } from '../board/page/serial'
import { bundle } from '../bundle'
import { expect, mainButton, startApp, test } from './boards'
import { makeChip, makeUartChip, scriptUart, scriptUsb } from './chips'
import { scriptHiding } from './hiding'

/** The scripted ESP chip of a page. */
declare const esp: typeof import('../board/page/esp').esp

const start = 0x08000000
const firmware = anyFirmware(9000)
/**
 * The HEX text carries the start address along with the bytes, so a test can check both where the
 * chip starts and what lies there.
 */
const hex = hexFile([{ address: start, data: firmware }])

async function openFlasher(page: Page, settings = {}) {
  await scriptUsb(page)
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Firmware Flasher' }).click()
}

async function load(page: Page, name: string, data: string | Uint8Array) {
  // The wait begins before the clicks and is awaited after them. Begun later it could miss the
  // event, and awaited here it would block the clicks that cause it.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'More ways to load firmware' }).click()
  await page.getByRole('menuitem', { name: 'Load Firmware [Local]' }).click()
  await (await choosing).setFiles({ name, mimeType: '', buffer: Buffer.from(data) })
}

const flashButton = (page: Page) => page.getByRole('button', { name: 'Flash Firmware' })
/**
 * The filter leaves out status regions that speak of neither programming nor a failure.
 */
const result = (page: Page) => page.getByRole('status').filter({ hasText: /Programming|Failed/ })

test('a pilot flashes a board in DFU mode from a file', async ({ page }) => {
  await openFlasher(page)
  const board = await makeChip(page)
  await board.plugIn()
  // A board alone is not enough; the button waits for a file.
  await expect(flashButton(page)).toBeDisabled()
  await load(page, 'wren.hex', hex)
  await expect(page.getByText('9,000 bytes', { exact: true })).toBeVisible()
  await flashButton(page).click()
  await expect(result(page)).toHaveText('Programming: SUCCESSFUL')
  expect(await board.started()).toBe(start)
  expect(await board.read(start, firmware.length)).toEqual(firmware)

  await page.getByRole('button', { name: 'Documentation & Support' }).click()
  await expect(page.locator('.tab-help')).toBeVisible()
})

test('nobody has to look on while a board is flashed', async ({ page }) => {
  const hide = await scriptHiding(page)
  await openFlasher(page)
  const board = await makeChip(page, { pollTime: 10 })
  await board.plugIn()
  await load(page, 'wren.hex', hex)
  await expect(flashButton(page)).toBeEnabled()
  // Hidden before the click, so that the whole flash runs in a page nobody sees, not just its end.
  await hide()
  await flashButton(page).click()
  await expect(result(page)).toHaveText('Programming: SUCCESSFUL')
  expect(await board.read(start, firmware.length)).toEqual(firmware)
})

test.describe('when the cable is pulled', () => {
  test.use({ expectedErrors: [/USB DFU/] })

  test('he reads it, and flashes again without loading the file', async ({ page }) => {
    await openFlasher(page)
    // The fault strikes once: after it is plugged in again, the same chip takes the second flash
    // whole.
    const board = await makeChip(page, { fault: { at: 40, what: 'unplug' } })
    await board.plugIn()
    await load(page, 'wren.hex', hex)
    await flashButton(page).click()
    await expect(result(page)).toContainText('Programming: FAILED. The flight controller is gone')
    await board.plugIn()
    await flashButton(page).click()
    await expect(result(page)).toHaveText('Programming: SUCCESSFUL')
    expect(await board.read(start, firmware.length)).toEqual(firmware)
  })
})

test('a pilot flashes an ESP board', async ({ page }) => {
  // An init script runs when a page loads, ahead of the app's own scripts, so it must be added
  // before openFlasher.
  await page.addInitScript(await bundle('test/board/page/esp.ts', 'scriptedEsp'))
  await openFlasher(page)
  await load(page, 'wren.bin', firmware)
  await flashButton(page).click()
  // A new board has nothing to back up.
  const question = page.getByRole('dialog').filter({ hasText: 'not backed up' })
  await question.getByRole('button', { name: 'Flash it' }).click()
  await expect(result(page)).toHaveText('Programming: SUCCESSFUL')
  // The callback runs in the page, where esp exists; in this process it is merely declared. The
  // bytes travel as a plain array and become a Uint8Array again below, to match the type of
  // firmware.
  const [written, starts] = await page.evaluate(
    (length) => [[...esp.flash.subarray(0, length)], esp.starts] as const,
    firmware.length,
  )
  expect(Uint8Array.from(written)).toEqual(firmware)
  expect(starts).toBe(1)
})

test('a damaged file is refused before anything is flashed', async ({ page }) => {
  await openFlasher(page)
  // With a string pattern, replace changes the first match alone. One digit turns from 0 to 1, and
  // its record no longer agrees with its length or checksum.
  await load(page, 'wren.hex', hex.replace('0', '1'))
  await expect(page.getByText('This HEX file is damaged or incomplete')).toBeVisible()
  await page.getByRole('tab', { name: 'Flash' }).click()
  await expect(flashButton(page)).toBeDisabled()
})

test.describe('from a running board', () => {
  test.use({ expectedErrors: [/select any USB device/] })
  test('a board that another window works with is not flashed unasked', async ({
    page,
    context,
    makeBoard,
  }) => {
    const board = await makeBoard()
    const other = await context.newPage()
    // Init scripts belong to one page, so each window needs its own, both leading to the same
    // board.
    for (const one of [page, other]) await one.addInitScript(scriptedSerial, { url: board.url })
    await startApp(other)
    await mainButton(other).click()
    await expect(other.locator('.tab-setup')).toBeVisible()
    await openFlasher(page)
    await load(page, 'wren.hex', hex)
    await flashButton(page).click()
    const question = page.getByRole('dialog', { name: 'Connected in another window?' })
    await question.getByRole('button', { name: 'Cancel' }).click()
    await expect(flashButton(page)).toBeEnabled()
    await expect(page.getByText('does not answer')).toBeHidden()
    // This one open came from the other window: after Cancel, the flasher has not opened the port.
    expect(board.portCalls.filter(({ call }) => call === 'open')).toHaveLength(1)
  })

  test('a running board gets new firmware, and then its settings back', async ({
    page,
    context,
    makeBoard,
  }) => {
    const board = await makeBoard()
    const setting = 'set align_mag = CW180'
    // Gives the board a saved setting, so that the backup has something to hold and the restore
    // something to bring back.
    board.firmware.commands.set?.('align_mag = CW180', board)
    board.settings.save()
    await page.addInitScript(scriptedSerial, { url: board.url })
    await openFlasher(page)
    // Another window would connect to whatever appears.
    const other = await context.newPage()
    await other.addInitScript(scriptedSerial, { url: board.url })
    await startApp(other, { autoConnect: true })
    const chip = await makeChip(page, {}, { granted: false, declined: 1 })
    // Board and chip are one device in two states. When the board vanishes after a request whose
    // first payload byte is 1, the chip appears in its place; otherwise the handler does nothing.
    board.on('plugged', (isHere) => {
      const isInBootloader = board.requests.at(-1)?.payload[0] === 1
      if (!isHere && isInBootloader) void chip.plugIn()
    })
    await load(page, 'wren.hex', hex)
    const saving = page.waitForEvent('download')
    await flashButton(page).click()
    const backup = await (await saving).createReadStream()
    let saved = ''
    for await (const piece of backup) saved += piece
    expect(saved).toContain(setting)
    // Neither the command that asked for the settings nor a prompt at the end belongs in the file.
    expect(saved).not.toMatch(/diff all|# $/)

    // The browser has never seen this board in DFU mode, and shows it only to a pilot who asks.
    const question = page.getByRole('dialog', { name: 'USB DFU not found' })
    await question.getByRole('button', { name: 'find my DFU device' }).click({ timeout: 20_000 })
    await expect(result(page)).toContainText('Programming: SUCCESSFUL')
    await expect(result(page)).toContainText((await saving).suggestedFilename())
    expect(await chip.read(start, firmware.length)).toEqual(firmware)
    // Setting the length to 0 empties the board's own arrays in place, so the checks below count
    // from the moment it is plugged in again.
    board.commands.length = 0
    board.requests.length = 0
    board.plugIn()
    await expect(mainButton(other)).toContainText('STM')
    // Silence can't be polled for. The half second gives the other window time to send something,
    // if it were going to.
    await other.waitForTimeout(500)
    expect(board.requests).toEqual([])
    await page.getByRole('button', { name: 'Restore settings' }).click()
    await page.getByRole('button', { name: 'Yes' }).click()
    // The save comes last, so once it is seen the whole list can be compared.
    await expect.poll(() => board.commands.at(-1)).toBe('save')
    expect(board.commands).toEqual(['defaults nosave', setting, 'save'])
    await expect(page.getByRole('button', { name: 'Restore settings' })).toBeHidden()
    await expect(mainButton(other)).toHaveText('Disconnect')
  })
})

test.describe('a board in the bootloader of its serial port', () => {
  test.use({ expectedErrors: [/STM32/] })
  // Both faults go through the same steps; the value names the test and tells the chip how to
  // fail.
  for (const what of ['flipped bit', 'unplug'] as const) {
    test(`can be flashed again after this: ${what}`, async ({ page }) => {
      await scriptUart(page)
      await openFlasher(page, { expertMode: true })
      // The last bit of the first packet that is read back.
      const board = await makeUartChip(page, { fault: { at: 17, what } })
      await board.plugIn()
      const image = firmware.subarray(0, 600)
      await load(page, 'wren.hex', hexFile([{ address: start, data: image }]))
      await page.getByRole('tab', { name: 'Flash' }).click()
      await page.getByRole('switch', { name: 'No reboot sequence' }).click()
      await flashButton(page).click()
      await expect(result(page)).toContainText('Programming: FAILED')
      // Firmware that was not written properly must not be started.
      expect(await board.started()).toBeUndefined()

      // After an unplug the chip has to be attached again; after a flipped bit it still is.
      if (what === 'unplug') await board.plugIn()
      await flashButton(page).click()
      await expect(result(page)).toHaveText('Programming: SUCCESSFUL')
      expect(await board.read(start, image.length)).toEqual(image)
      // The function itself is handed over, so poll can ask again until the chip reports its
      // start.
      await expect.poll(board.started).toBe(start)
      await page.getByRole('button', { name: 'Documentation & Support' }).click()
      await expect(page.locator('.tab-help')).toBeVisible()
    })
  }
})
