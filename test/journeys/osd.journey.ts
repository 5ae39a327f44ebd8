/*
 * Drives the OSD tab in a browser and checks both what the page shows and what a board made for
 * the test has stored. Small locator helpers find buttons, grid cells and profile boxes; `drag`
 * and `save` act on them, and `placeOf` decodes positions from the stored reply. Stored bytes are
 * compared after waiting for the board's message that ends a save or upload. For pictures and font
 * files, the browser's file picker is replaced first and the button clicked afterwards. The last
 * test runs on the demo board, so it can check the page alone.
 */
import type { Locator, Page } from '@playwright/test'
import { drawFont } from '../../scripts/osd-fonts.js'
import { storeOf } from '../storeOf'
import {
  choose,
  codesOf,
  expect,
  logLines,
  mainButton,
  openDeviceMenu,
  openTab,
  startApp,
  test,
} from './boards'

type Board = Parameters<typeof codesOf>[0]

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * Both numbers count from 0, column first, as in the pairs that `placeOf` returns.
 */
const cell = (page: Page, x: number, y: number) =>
  page.locator(`.tab-osd [data-x="${x}"][data-y="${y}"]`)
const shows = (page: Page, element: string, profile: number) =>
  page.getByRole('checkbox', { name: `Show ${element} in OSD profile ${profile}`, exact: true })

/**
 * Goes through real mouse events, so the steps must keep this order: the button goes down over the
 * source and up over the target. The second hover is forced because Playwright would otherwise
 * wait until the target itself can receive the pointer, which something under the pointer during a
 * drag may prevent.
 */
async function drag(page: Page, from: Locator, to: Locator) {
  await from.hover()
  await page.mouse.down()
  await to.hover({ force: true })
  await page.mouse.up()
}

/**
 * Waits for the board to get message 250 before looking at the button, so stored bytes can be read
 * as soon as this returns. It needs unsaved changes, since the click waits for an enabled button.
 */
async function save(page: Page, board: Board) {
  await button(page, 'Save').click()
  await board.waitFor(250)
  await expect(button(page, 'Save')).toBeDisabled()
}

/** Column and row of an element, as the board has stored it. */
function placeOf({ settings }: Board, element: number) {
  // A reply that is not there gives [0, 0] for each element instead of an error.
  const reply = settings.stored[84] ?? []
  // Two bytes for each element, low byte first, starting at byte 10. Element 5 is in bytes 20 and
  // 21; 43 and 1 there make the word 299.
  const word = (reply[10 + element * 2] ?? 0) | ((reply[11 + element * 2] ?? 0) << 8)
  // The row is in bits 5 to 9. The column has its low five bits in bits 0 to 4 and its sixth in
  // bit 10, which the shift brings down to the value 32. So 299 gives column 11, row 9, and column
  // 52 needs bit 10 for its 32 and leaves 20 in the low bits.
  return [(word & 31) | ((word >> 5) & 32), (word >> 5) & 31]
}

test('what the pilot has laid out is there after a restart', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'osd', { autoConnect: true })
  await shows(page, 'Signal strength', 1).uncheck()
  await expect(cell(page, 1, 1).locator('img')).toHaveCount(0)
  // Taken by its second character.
  await drag(page, cell(page, 23, 1), cell(page, 12, 9))
  // The element starts at column 22 and was held at 23, so dropping it on 12 puts its start on 11.
  await expect(cell(page, 11, 9).locator('img')).toBeVisible()
  const alarm = page.getByRole('spinbutton', { name: 'Timer alarm' }).first()
  await alarm.fill('255')
  await save(page, board)
  expect(placeOf(board, 5)).toEqual([11, 9])

  // A second change goes through the other way of saving, so the restart has to keep both this and
  // what was saved before.
  await shows(page, 'Altitude', 1).uncheck()
  await button(page, 'More ways to save').click()
  await page.getByRole('menuitem', { name: 'Save and Reboot' }).click()
  await board.waitFor(68)
  // The tab must be gone first. Otherwise the button's text from the old connection could pass for
  // the new one.
  await expect(page.locator('.tab-osd')).toHaveCount(0)
  await expect(mainButton(page)).toHaveText(/^Disconnect/, { timeout: 20_000 })
  await page.locator('nav').getByText('OSD', { exact: true }).click()
  await expect(shows(page, 'Signal strength', 1)).not.toBeChecked()
  await expect(shows(page, 'Altitude', 1)).not.toBeChecked()
  // A box nobody touched, to tell a kept layout from one where every box came back empty.
  await expect(shows(page, 'Craft name', 1)).toBeChecked()
  // `alarm` is a locator, looked up again at each use, so it finds the field of the newly opened
  // tab.
  await expect(alarm).toHaveValue('255')
  await expect(cell(page, 11, 9).locator('img')).toBeVisible()
})

test('every element keeps its row and column in HD', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'osd')
  const places = () => Array.from({ length: 97 }, (_, i) => placeOf(board, i))
  const before = places()
  await choose(page, 'Video format', 'HD')
  // Column 52 is beyond the 32 columns that five bits can hold, so this cell proves the wider grid
  // is there.
  await expect(cell(page, 52, 19)).toBeVisible()
  await save(page, board)
  // Shows that the new format has reached the board. Without it, a save that changed nothing would
  // also pass the comparison of places.
  expect(board.settings.stored[84]?.[1]).toBe(3)
  expect(places()).toEqual(before)
})

/** Answers the file picker with these bytes. */
const answerPicker = (page: Page, name: string, bytes: Buffer) =>
  page.evaluate(
    ([name, text]) => {
      // The bytes come over as base64 text. `atob` turns that into one letter per byte, whose code
      // is the byte itself.
      const content = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
      // Stays in place until the next call replaces it, so it has to be set before the click that
      // opens the picker.
      window.showOpenFilePicker = async () => {
        const folder = await navigator.storage.getDirectory()
        const file = await folder.getFileHandle(name, { create: true })
        const writer = await file.createWritable()
        await writer.write(content)
        // What was written gets into the file on closing; a handle returned earlier would lead to
        // the old or empty content.
        await writer.close()
        return [file]
      }
    },
    [name, bytes.toString('base64')] as const,
  )

/**
 * Drops the heading line and reads each other line as one byte in binary digits, so "01010101"
 * becomes 85.
 */
const bytesOf = (font: string) =>
  font
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => parseInt(line, 2))

test('another font shows at once, and is on the board after the upload', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'osd', { autoConnect: true })
  const picture = cell(page, 2, 1).locator('img')
  const before = await picture.getAttribute('src')
  await choose(page, 'OSD font', 'Bold')
  // Nothing has been uploaded yet, so the new picture comes from the choice alone.
  await expect(picture).not.toHaveAttribute('src', before ?? '')

  await button(page, 'Font manager').click()
  await button(page, 'Upload font').click()
  await board.waitFor(68)
  const bold = bytesOf(drawFont('bold'))
  // A character the board did not get becomes an empty list, which cannot equal the 54 bytes
  // expected for it.
  const uploaded = Array.from({ length: 256 }, (_, i) => [
    ...(board.settings.stored[`87/${i}`] ?? []),
  ])
  // The font has 64 bytes per character, of which the first 54 are compared. Character 2 is bytes
  // 128 to 181.
  expect(uploaded).toEqual(uploaded.map((_, i) => bold.slice(i * 64, i * 64 + 54)))
  await expect(mainButton(page)).toHaveText(/^Disconnect/, { timeout: 20_000 })
})

test('a screen with room for small characters only gets the font for it', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  // A frame buffer of 60 × 22 characters.
  board.settings.read(84)[0] = 0b101
  // Both replies are changed before the tab opens, so that the app finds this screen on its first
  // read.
  board.settings.read(189).set([60, 22])
  await openTab(page, board, 'osd')
  await expect(page.getByRole('combobox', { name: 'OSD font' })).toHaveText(/^Small/)
  await choose(page, 'OSD font', 'Bold')
  await button(page, 'Font manager').click()
  await expect(page.getByRole('dialog').getByRole('combobox')).toHaveText(/^Small/)
})

test.describe('when the link breaks during an upload', () => {
  test.use({ expectedErrors: [/Font upload failed|WebSocket/] })
  test('the pilot is told, and all tabs open again', async ({ page, makeBoard }) => {
    // Message 87 carries the characters, as the keys in the upload test show, so the cut falls
    // into the upload itself.
    const board = await makeBoard({ faults: { cut: { codes: [87], after: 100, where: 'before' } } })
    await openTab(page, board, 'osd')
    await button(page, 'Font manager').click()
    await button(page, 'Upload font').click()
    await expect
      .poll(() => logLines(page))
      .toContainEqual(expect.stringContaining('font could not be uploaded'))
    // After a whole upload this message follows; after a broken one it must not.
    expect(codesOf(board)).not.toContain(68)
    // The fault has to go before connecting again, or it would still be set for the new link.
    board.options.faults.cut = undefined
    const connection = await storeOf(page, 'connection')
    // Connecting has to wait until the lock held during the upload is released.
    await expect.poll(() => connection.evaluate(({ connectLock }) => connectLock)).toBe(false)
    await mainButton(page).click()
    await page.locator('nav').getByText('OSD', { exact: true }).click()
    await expect(page.locator('.tab-osd')).toBeVisible()
  })
})

/** A picture of one colour, but for one pixel. */
const drawPicture = (page: Page, width: number, type: string, pixel = '#fff') =>
  page.evaluate(
    ([width, type, pixel]) => {
      // The size is set before drawing, because setting it clears a canvas.
      const canvas = Object.assign(document.createElement('canvas'), { width, height: 72 })
      const context = canvas.getContext('2d')
      if (!context) throw new Error('No canvas')
      context.fillStyle = '#0f0'
      context.fillRect(0, 0, width, 72)
      context.fillStyle = pixel
      context.fillRect(7, 3, 1, 1)
      // Cuts off the data URL's head up to the comma, leaving the base64 that `openLogo` decodes.
      return canvas.toDataURL(type).replace(/^.*,/, '')
    },
    [width, type, pixel] as const,
  )

test.describe('of pictures and fonts', () => {
  test.use({ expectedErrors: [/Failed to load/] })
  test('only those are taken that the OSD can show', async ({ page, makeBoard }) => {
    await openTab(page, await makeBoard(), 'osd')
    await button(page, 'Font manager').click()
    const dialog = page.getByRole('dialog')
    // The picture's pixel at column 7, row 3 later appears at that place in this character, so it
    // takes the logo's top left corner.
    const corner = dialog.getByTitle('0xa0')
    const before = await corner.getAttribute('src')

    const openLogo = async (picture: string) => {
      await answerPicker(page, 'logo.png', Buffer.from(picture, 'base64'))
      await dialog.getByRole('button', { name: 'Open a picture…' }).click()
    }
    // One case for each reason: a green that is one step off the pure one, a width one pixel too
    // large, JPEG, whose lossy colours are not pure, and bytes that are no image.
    const refusals: [picture: string, reason: string][] = [
      [await drawPicture(page, 288, 'image/png', '#00fe00'), 'The pixel at column 7, row 3'],
      [await drawPicture(page, 289, 'image/png'), '289 × 72 pixels'],
      [await drawPicture(page, 288, 'image/jpeg'), 'may only have pure black'],
      [Buffer.from('no picture').toString('base64'), 'holds no picture'],
    ]
    for (const [picture, reason] of refusals) {
      await openLogo(picture)
      await expect.poll(() => logLines(page)).toContainEqual(expect.stringContaining(reason))
    }
    await answerPicker(page, 'cut.mcm', Buffer.from(drawFont('bold').slice(0, 50_000)))
    await dialog.getByRole('button', { name: 'Open a font file…' }).click()
    await expect
      .poll(() => logLines(page))
      .toContainEqual(expect.stringContaining('font could not'))
    // After four refused pictures and a font file cut short, the font must still be the one from
    // the start.
    await expect(corner).toHaveAttribute('src', before ?? '')

    await openLogo(await drawPicture(page, 288, 'image/png'))
    await expect(corner).toHaveAttribute('src', /x="7" y="3" width="1" height="1" fill="white"/)
    await expect(dialog.getByRole('combobox')).toHaveText('Your own font')

    const hint = dialog.getByText('The logo is in the font now')
    await expect(hint).toBeVisible()
    await choose(page, 'Choose a font', 'Bold')
    // This character looks the same in Bold as in the font at the start, so `before` serves again
    // to show that the logo is gone.
    await expect(corner).toHaveAttribute('src', before ?? '')
    await expect(hint).toBeHidden()
  })
})

test('the demo board has an OSD to try everything on', async ({ page }) => {
  await startApp(page, { expertMode: true, showVirtualMode: true })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Virtual Mode' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
  await page.locator('nav').getByText('OSD', { exact: true }).click()
  // Each of 77 elements has a box for each of 3 profiles, 231 in all.
  await expect(page.locator('.tab-osd li input[type=checkbox]')).toHaveCount(77 * 3)
  // Shown in profile 2 before that profile becomes the active one, so that the preview has it to
  // align.
  await shows(page, 'Altitude', 2).check()
  await choose(page, 'Active OSD profile', 'Profile 2')
  await page.getByRole('button', { name: 'Align to: Altitude', exact: true }).click()
  await button(page, 'Bottom left').click()
  await expect(cell(page, 1, 14).locator('img')).toBeVisible()
  await drag(page, cell(page, 1, 14), cell(page, 3, 3))
  await expect(cell(page, 3, 3).locator('img')).toBeVisible()
  // The `save` helper needs a board to wait for, and the demo has none, so the button alone tells
  // that saving is done.
  await button(page, 'Save').click()
  await expect(button(page, 'Save')).toBeDisabled()
})
