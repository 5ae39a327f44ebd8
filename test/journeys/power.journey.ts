import type { Page } from '@playwright/test'
import { choose, codesOf, expect, openTab, test } from './boards'

type Board = Parameters<typeof codesOf>[0]

const saveButton = (page: Page) => page.getByRole('button', { name: 'Save', exact: true })

async function save(page: Page, board: Board) {
  await saveButton(page).click()
  await board.waitFor(250)
  await expect(saveButton(page)).toBeDisabled()
}

test('each value has its place on the board', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  /** The stored bytes that differ from those before, by message and position. */
  let before = structuredClone(board.settings.stored)
  function changes() {
    const { stored } = board.settings
    const changed = Object.entries(stored).flatMap(([code, bytes]) =>
      [...bytes].flatMap((byte, i) => (byte === before[code]?.[i] ? [] : [[code, i, byte]])),
    )
    before = structuredClone(stored)
    return changed
  }
  await openTab(page, board, 'power')

  const numbers: [
    label: string,
    value: string,
    ...changes: [code: string, at: number, byte: number][],
  ][] = [
    ['Minimum per cell', '3.21', ['32', 0, 32], ['32', 7, 65]],
    ['Maximum per cell', '4.35', ['32', 1, 44], ['32', 9, 179]],
    ['Warning per cell', '3.4', ['32', 2, 34], ['32', 11, 84]],
    ['Battery capacity', '1500', ['32', 3, 220]],
    ['Voltage scale', '111', ['56', 4, 111]],
    ['Voltage divider', '12', ['56', 5, 12]],
    ['Voltage multiplier', '2', ['56', 6, 2]],
    ['Current scale', '-5', ['40', 11, 251], ['40', 12, 255]],
    ['Current offset', '81', ['40', 13, 81]],
  ]
  for (const [label, value, ...expected] of numbers) {
    await page.getByRole('spinbutton', { name: label }).fill(value)
    await save(page, board)
    expect.soft(changes(), label).toEqual(expected)
  }
  await choose(page, 'Voltage meter', 'ESC sensor')
  // What the ESCs tell is taken as it is; the second scale belongs to another meter of the board.
  await expect(page.getByText('15.30 V')).toBeVisible()
  await expect(page.getByRole('spinbutton', { name: 'Voltage scale' })).toHaveCount(0)
  await save(page, board)
  expect.soft(changes()).toEqual([['32', 5, 2]])
  await choose(page, 'Current meter', 'MSP sensor')
  await save(page, board)
  expect.soft(changes()).toEqual([['32', 6, 4]])
  await page.getByRole('textbox', { name: 'Battery profile name' }).fill('Lifo')
  await save(page, board)
  expect.soft(changes()).toEqual([['12294/11', 4, 102]])
})

test('the voltages of another battery can be entered from top to bottom', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'power')
  // He types the next ones while the tab still reads the first back.
  board.faults.delay = { codes: [12294], ms: 500 }
  for (const voltages of [
    ['2.5', '4.2', '2.8'],
    // The minimum lies above the old warning until the new one is there.
    ['3.3', '4.35', '3.5'],
  ]) {
    const fields = ['Minimum', 'Maximum', 'Warning'].map((name) =>
      page.getByRole('spinbutton', { name: `${name} per cell` }),
    )
    for (const [i, field] of fields.entries()) await field.fill(voltages[i] ?? '')
    await save(page, board)
    // The tab reads everything anew, the profile's name last. No pilot types faster than that.
    await board.waitFor(12294)
    expect(await Promise.all(fields.map((field) => field.inputValue()))).toEqual(voltages)
  }
  const cells = Buffer.from(board.settings.stored[32] ?? [])
  expect([7, 9, 11].map((at) => cells.readUInt16LE(at))).toEqual([330, 435, 350])
})

test('a scale follows from what the pilot has measured, if he wants it', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'power')
  const scale = page.getByRole('spinbutton', { name: 'Voltage scale' })

  async function calibrate(answer: string) {
    await page.getByRole('button', { name: 'Calibrate' }).click()
    const dialog = page.getByRole('dialog')
    const workOut = dialog.getByRole('button', { name: 'Work out the scale' })
    await expect(workOut).toBeDisabled()
    // The board reads 15.4 V.
    await dialog.getByRole('spinbutton', { name: 'Measured voltage' }).fill('16.2')
    await workOut.click()
    await expect(dialog.getByRole('definition')).toHaveText('116')
    await dialog.getByRole('button', { name: answer }).click()
    await expect(dialog).toHaveCount(0)
  }
  await calibrate('Discard')
  await expect(scale).toHaveValue('110')
  await expect(saveButton(page)).toBeDisabled()
  await calibrate('Use new scale')
  await expect(scale).toHaveValue('116')
  await save(page, board)
  expect(board.settings.stored[56]?.[4]).toBe(116)
  expect(codesOf(board)).not.toContain(68)
})

test.describe('after a save that the board has refused', () => {
  test.use({ expectedErrors: [/Save failed/] })

  test('a new scale follows from the one that the board still has', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    board.faults.unsupported = { codes: [33], times: 1 }
    await openTab(page, board, 'power')
    await page.getByRole('spinbutton', { name: 'Voltage scale' }).fill('90')
    await saveButton(page).click()
    await expect(page.getByRole('button', { name: 'not saved' })).toBeVisible()
    await page.getByRole('button', { name: 'Calibrate' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByRole('spinbutton', { name: 'Measured voltage' }).fill('16.2')
    await dialog.getByRole('button', { name: 'Work out the scale' }).click()
    await expect(dialog.getByRole('definition')).toHaveText('116')
  })
})
