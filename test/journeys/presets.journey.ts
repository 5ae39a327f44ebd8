import type { Page } from '@playwright/test'
import { mergeTests } from '@playwright/test'
import { expect, logLines, openTab, test as withBoards } from './boards'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)
const settings = { autoConnect: true }

const dialog = (page: Page) => page.getByRole('dialog').last()
const press = (page: Page, name: string) =>
  dialog(page).getByRole('button', { name, exact: true }).click()
const open = (page: Page, title: string) =>
  page.getByRole('button', { name: title, exact: true }).click()

test('the board gets what the pilot has read, and restarts', async ({
  page,
  makeBoard,
  services,
}) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'presets', settings)
  await board.waitFor(1)
  // Those for other firmware are left out at first.
  await expect(page.getByRole('article')).toHaveCount(3)

  await open(page, 'Calm freestyle')
  await expect(dialog(page).getByRole('heading', { name: 'For calm hands' })).toBeVisible()
  await expect(dialog(page).getByRole('link', { name: 'softly' })).toHaveAttribute(
    'target',
    '_blank',
  )
  await dialog(page).getByText('1 of 2 selected').click()
  await dialog(page).getByRole('checkbox', { name: '4S' }).uncheck()
  await dialog(page).getByRole('checkbox', { name: '6S' }).check()
  await press(page, 'Show commands')
  const shown = await dialog(page).locator('pre').textContent()
  await press(page, 'Pick')

  await open(page, 'Sharp race')
  await press(page, 'Pick')
  await expect(dialog(page)).toContainText('<b>Sharp</b> & quick')
  await press(page, 'Yes, go on')
  await page.getByRole('button', { name: 'Save and Reboot' }).click()
  await expect.poll(() => board.commands.at(-1)).toBe('save')
  expect(board.commands).toEqual([
    'set align_mag = CW180',
    'set align_mag = CW270',
    'set mag_calibration = 1,2,3',
    'set mag_calibration = 4,5,6',
    'save',
  ])
  expect(shown?.split('\n').slice(0, 4)).toEqual([
    'set align_mag = CW180',
    'set align_mag = CW270',
    '# rates',
    'set mag_calibration = 1,2,3',
  ])
  expect(await page.title()).not.toBe('owned')
  await expect
    .poll(() => logLines(page))
    .toContainEqual(expect.stringMatching(/presets are applied/))
  await board.waitFor(1)
})

test.describe('a preset without an end', () => {
  test.use({ expectedErrors: [/too many files|too large/] })
  test('says so, and the board refuses what it does not know', async ({
    page,
    makeBoard,
    services,
  }) => {
    void services
    const board = await makeBoard({ faults: { cliError: { times: 1 } } })
    await openTab(page, board, 'presets', settings)
    await board.waitFor(1)
    await open(page, 'Endless')
    await expect(dialog(page).getByRole('alert')).toHaveText('The presets could not be loaded.')
    await page.keyboard.press('Escape')

    await open(page, 'Sharp race')
    await press(page, 'Pick')
    await press(page, 'Yes, go on')
    await page.getByRole('button', { name: 'Save and Reboot' }).click()
    await expect(dialog(page)).toContainText('set mag_calibration = 4,5,6')
    await press(page, 'Cancel')
    await expect.poll(() => board.commands.at(-1)).toBe('exit')
    await board.waitFor(1)
  })
})

test('OK keeps the sources as they stand in the dialog', async ({ page, makeBoard, services }) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'presets', settings)
  await open(page, 'Preset sources')
  await press(page, 'Add a source')
  await dialog(page).getByLabel('Name').fill('Club')
  await dialog(page).getByLabel('Url').fill('https://example.com/club')
  // Another card is looked at meanwhile.
  await dialog(page).locator('button[aria-expanded=false]').first().click()
  await press(page, 'OK')
  await open(page, 'Preset sources')
  await press(page, 'Club')
  await expect(dialog(page).getByLabel('Url')).toHaveValue('https://example.com/club')
})

test('a click beside the open options closes them', async ({ page, makeBoard, services }) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'presets', settings)
  await open(page, 'Calm freestyle')
  const option = dialog(page).getByRole('checkbox', { name: '4S' })
  await dialog(page).getByText('1 of 2 selected').click()
  await option.uncheck()
  await expect(option).toBeVisible()
  await dialog(page).getByRole('heading', { name: 'For calm hands' }).click()
  await expect(option).toBeHidden()
})
