import type { Page } from '@playwright/test'
import { chirpLog } from '../logs/chirp'
import { joined } from '../logs/generator'
import { smallLog } from '../logs/smallLog'
import { storeOf } from '../storeOf'
import { codesOf, expect, openTab, startApp, test } from './boards'

const flight = Buffer.from(chirpLog()).toString('base64')
const ordinaryLog = Buffer.from(smallLog({ I: ['time'] }, [])).toString('base64')

/** The file that the next picker gives; none when the pilot closes it. */
async function offerFile(page: Page, content?: string) {
  await page.evaluate((bytes) => {
    window.showOpenFilePicker = async () => {
      if (!bytes) throw new DOMException('closed', 'AbortError')
      const folder = await navigator.storage.getDirectory()
      const handle = await folder.getFileHandle('chirp.bbl', { create: true })
      const writer = await handle.createWritable()
      await writer.write(Uint8Array.from(atob(bytes), (char) => char.charCodeAt(0)))
      await writer.close()
      return [handle]
    }
  }, content)
}
const importLog = async (page: Page, content?: string) => {
  await offerFile(page, content)
  await page.getByRole('button', { name: /Import|Try Again/ }).click()
}
const settings = { expertMode: true, rememberLastTab: true, lastTab: 'tab_autotune' }

test('reads a chirp without a board, and says what is wrong with other files', async ({ page }) => {
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Autotune', exact: true }).click()
  await importLog(page)
  await expect(page.getByText('recorded with debug_mode = CHIRP')).toBeVisible()
  await importLog(page, btoa('no log'))
  await expect(page.locator('.tab-autotune').getByRole('alert')).toHaveText(
    'No log segments found in the file.',
  )
  await importLog(page, ordinaryLog)
  await expect(page.locator('.tab-autotune').getByRole('alert')).toContainText(
    'not recorded with debug_mode = CHIRP',
  )

  await importLog(page, flight)
  await expect(page.getByText('Roll, Pitch, Yaw')).toBeVisible()
  await expect(page.getByText('1000 Hz')).toBeVisible()
  await expect(page.getByRole('row', { name: 'Gain Crossover' })).toContainText(/(19|20)\.\d Hz/)
  await expect(page.getByRole('button', { name: 'Apply Gains' })).toBeDisabled()

  // Hiding an axis takes it away everywhere; the last one stays.
  await page.getByRole('checkbox', { name: 'Pitch' }).uncheck()
  await page.getByRole('checkbox', { name: 'Yaw' }).uncheck()
  await expect(page.getByRole('columnheader', { name: 'Pitch' })).toHaveCount(0)
  await expect(page.locator('canvas')).toHaveCount(1)
  await page.getByRole('checkbox', { name: 'Roll' }).click()
  await expect(page.getByRole('checkbox', { name: 'Roll' })).toBeChecked()

  await page.getByRole('button', { name: 'Welcome', exact: true }).click()
  await page.getByRole('button', { name: 'Autotune', exact: true }).click()
  await expect(page.getByText('chirp.bbl')).toBeVisible()
})

const sliders = 140
const saves = 250

test('writes the proposed sliders and has the board keep them', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'autotune', settings)
  await importLog(page, flight)
  const before = [...board.settings.read(sliders)]
  await page.getByRole('button', { name: 'Apply Gains' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  expect(codesOf(board)).not.toContain(141)

  await page.getByRole('button', { name: 'Apply Gains' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Apply Gains' }).click()
  await expect(page.getByText('Gains applied and saved.')).toBeVisible()
  expect(codesOf(board).filter((code) => [141, 145, saves].includes(code))).toEqual([
    145,
    141,
    145,
    saves,
  ])
  const after = [...board.settings.read(sliders)]
  expect(after).not.toEqual(before)
  // The modes of the sliders, and those that the proposal does not know, stay.
  expect([after[0], after[2], after[6], after[8]]).toEqual([
    before[0],
    before[2],
    before[6],
    before[8],
  ])
})

test('names the flight, and the craft when another one is connected', async ({
  page,
  makeBoard,
}) => {
  const headers = { 'Craft name': 'Wasp', DeviceUID: '0x000000020000002000000abc' }
  const flights = joined([smallLog({ I: ['time'] }, []), chirpLog({ headers }, [0])])
  await openTab(page, await makeBoard(), 'autotune', settings)
  await importLog(page, Buffer.from(flights).toString('base64'))
  await expect(page.getByText('Flight 2 of 2')).toBeVisible()
  await page.getByRole('button', { name: 'Apply Gains' }).click()
  await expect(page.getByRole('dialog')).toContainText(/another flight controller.*Wasp.*Owl/)
})

test.describe('when the gains were set by hand', () => {
  test.use({ expectedErrors: [/switched off/] })
  test('they stay', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    const gains = board.settings.read(112)
    gains[0] = (gains[0] ?? 0) + 7
    await openTab(page, board, 'autotune', settings)
    await importLog(page, flight)
    await page.getByRole('button', { name: 'Apply Gains' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Apply Gains' }).click()
    await expect(page.locator('.tab-autotune').getByRole('alert')).toContainText(
      'Failed to apply gains',
    )
    expect(codesOf(board)).not.toContain(141)
  })
})

test.describe('when the board refuses to keep them', () => {
  test.use({ expectedErrors: [/refused/] })
  test('the old sliders come back', async ({ page, makeBoard }) => {
    const board = await makeBoard({ faults: { unsupported: { codes: [saves] } } })
    await openTab(page, board, 'autotune', settings)
    await importLog(page, flight)
    const before = [...board.settings.read(sliders)]
    await page.getByRole('button', { name: 'Apply Gains' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Apply Gains' }).click()
    await expect(page.locator('.tab-autotune').getByRole('alert')).toContainText(
      'Failed to apply gains',
    )
    expect([...board.settings.read(sliders)]).toEqual(before)
    const connection = await storeOf(page, 'connection')
    expect(await connection.evaluate(({ connectionValid }) => connectionValid)).toBe(true)
  })
})
