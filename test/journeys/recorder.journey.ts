/*
 * Plays a pilot at the onboard logging tab and compares what the page shows with the codes the
 * board has received. Code 72, the erase, must come after a complete download, stay away after a
 * damaged one, and come once when the pilot leaves the tab and returns. Downloads land in the
 * browser's private file system, where the test reads them back. The last journey compares the
 * bytes of one setting before and after a save.
 */
import type { Page } from '@playwright/test'
import { choose, codesOf, expect, logLines, openTab, test } from './boards'

/**
 * The low byte of i * 7 repeats every 256 bytes, and i >> 8 shifts each such run by one: byte 0 is
 * 0, byte 256 is (1792 + 1) & 255 = 1. A run that is lost, doubled or swapped therefore changes
 * the comparison.
 */
const flash = Uint8Array.from({ length: 30_000 }, (_, i) => (i * 7 + (i >> 8)) & 255)
const erase = 72

/** Answers the file picker with a file of the page's own, and reads it again. */
async function answerPicker(page: Page) {
  // Init scripts run when a page loads, ahead of its own scripts, so answerPicker has to be called
  // before openTab.
  await page.addInitScript(() => {
    window.showSaveFilePicker = async () => {
      const folder = await navigator.storage.getDirectory()
      return folder.getFileHandle('log.bbl', { create: true })
    }
  })
  return async () => {
    const bytes = await page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory()
      const file = await (await folder.getFileHandle('log.bbl')).getFile()
      return [...new Uint8Array(await file.arrayBuffer())]
    })
    return Uint8Array.from(bytes)
  }
}

test('the flash is empty only after all of it is in a file', async ({ page, makeBoard }) => {
  const readFile = await answerPicker(page)
  const board = await makeBoard({ flash })
  await openTab(page, board, 'onboard_logging')
  await page.getByRole('button', { name: 'Save, then erase' }).click()
  // The file is read as soon as the erase has been requested, so one that was still incomplete at
  // that moment can show up as different bytes.
  await board.waitFor(erase)
  expect(Buffer.from(await readFile()).equals(flash)).toBe(true)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Erase flash' })).toBeDisabled()
})

test.describe('when blocks come damaged again and again', () => {
  test.use({ expectedErrors: [/Error saving blackbox file/] })
  test('the pilot reads why, and nothing is erased', async ({ page, makeBoard }) => {
    await answerPicker(page)
    const board = await makeBoard({ flash, faults: { badChecksum: { codes: [71], after: 2 } } })
    await openTab(page, board, 'onboard_logging')
    await page.getByRole('button', { name: 'Save, then erase' }).click()
    await expect.poll(() => logLines(page)).toContainEqual(expect.stringContaining('came damaged'))
    await expect(page.getByRole('dialog')).toHaveCount(0)
    // Checked last, after the log line and the closed dialog. Earlier it would pass simply because
    // nothing had happened yet.
    expect(codesOf(board)).not.toContain(erase)
  })
})

test('an erase goes on when its dialog is closed, and when the tab is left', async ({
  page,
  makeBoard,
}) => {
  // The erase can't finish until eraseMs is set to 0 below, so the steps between don't depend on
  // timing.
  const board = await makeBoard({ flash, eraseMs: Infinity })
  await openTab(page, board, 'onboard_logging')
  const eraseButton = page.getByRole('button', { name: 'Erase flash' })
  await eraseButton.click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Erase' }).click()
  await dialog.getByRole('button', { name: 'Close' }).click()
  const erasing = page.locator('#content').getByText('Erasing, please wait')
  await expect(erasing).toBeVisible()
  await expect(eraseButton).toBeDisabled()
  await page.getByRole('button', { name: 'Setup', exact: true }).click()
  await page.getByRole('button', { name: 'Blackbox', exact: true }).click()
  await expect(erasing).toBeVisible()
  board.options.eraseMs = 0
  await expect(erasing).toBeHidden()
  await expect(page.getByText('Free 16.0MB')).toBeVisible()
  expect(codesOf(board).filter((code) => code === erase)).toHaveLength(1)
})

test('the recorder keeps what the pilot chose', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'onboard_logging')
  await choose(page, 'Logging rate', '1/4 (1kHz)')
  await page.getByRole('switch', { name: 'Gyro', exact: true }).click()
  // Copied, because read hands out the board's own bytes and the save may change them.
  const before = [...board.settings.read(80)]
  await page.getByRole('button', { name: 'Save and Reboot' }).click()
  await board.waitFor(68)
  const after = [...board.settings.read(80)]
  // Collects the indexes that differ: an equal byte adds nothing, a different one adds its
  // position.
  const changed = after.flatMap((byte, i) => (byte === before[i] ? [] : [i]))
  // The rate's two places, and the mask of what is left out.
  expect(after[6]).toBe(2)
  expect(after[4]).toBe(2)
  expect(changed).toEqual([4, 6, 7])
})
