/*
 * Tests the VTX tab from both of its ends: the files a pilot loads and saves, and the bytes that
 * reach the board. `answerPickers` swaps the browser's file pickers for ones that hand out files
 * from the page's private storage; `offer` fills the file to be opened next, and `written` reads
 * what the page has saved. After a save, the tests look into `board.settings.stored`, where the
 * data lie under their message codes.
 */
import type { Page } from '@playwright/test'
import { choose, expect, logLines, openTab, test } from './boards'

/**
 * The second label is a quote and a backslash after a letter, which both JSON and Lua have to
 * escape.
 */
const levels = [
  { value: 14, label: '25' },
  { value: 20, label: 'a"\\' },
]
const table = {
  description: 'Mine',
  version: '1.0',
  vtx_table: {
    bands_list: [
      { name: 'LOW', letter: 'L', is_factory_band: false, frequencies: [5362, 5399, 5436] },
      { name: 'RACE', letter: 'R', is_factory_band: true, frequencies: [5658, 5695, 5732] },
    ],
    powerlevels_list: levels,
  },
}

/** The page's own files, in place of the pilot's. What is offered next is put into `picked.json`. */
const answerPickers = (page: Page) =>
  page.addInitScript(() => {
    const file = async (name: string) =>
      (await navigator.storage.getDirectory()).getFileHandle(name, { create: true })
    window.showOpenFilePicker = async () => [await file('picked.json')]
    // A saved file is kept under its extension alone: a suggested name that ends in `.json`
    // becomes `json`, the name `written` asks for.
    window.showSaveFilePicker = (options) => file(options?.suggestedName?.split('.').at(-1) ?? '')
  })
const offer = (page: Page, text: string) =>
  page.evaluate(async (content) => {
    const folder = await navigator.storage.getDirectory()
    const writer = await (
      await folder.getFileHandle('picked.json', { create: true })
    ).createWritable()
    await writer.write(content)
    // The content only gets into the file when the writer is closed, so a load must not begin
    // before this.
    await writer.close()
  }, text)
const written = (page: Page, name: string) =>
  page.evaluate(async (extension) => {
    const folder = await navigator.storage.getDirectory()
    // Creating the file if need be gives an empty text before the page has saved, so that a poll
    // can go on instead of failing.
    return (await (await folder.getFileHandle(extension, { create: true })).getFile()).text()
  }, name)

test.use({ expectedErrors: [/Failed loading VTX/] })

test('a table from a file is to be checked until the board has it', async ({ page, makeBoard }) => {
  // Comes before the tab is opened, since an init script only works on pages loaded after it.
  await answerPickers(page)
  const board = await makeBoard()
  await openTab(page, board, 'vtx')
  const load = page.getByRole('button', { name: 'Load from File' })
  const save = page.getByRole('button', { name: 'Save', exact: true })
  const note = page.getByText('not saved yet')
  const names = page.getByRole('textbox', { name: 'Name' })
  await expect(names).toHaveCount(5)

  // Three ways to be wrong: not JSON at all, a version other than the table's 1.0, and a power
  // level without its fields. Each must leave the five names in place and nothing to save.
  for (const wrong of [
    'no table',
    JSON.stringify({ ...table, version: '2.0' }),
    JSON.stringify({ ...table, vtx_table: { ...table.vtx_table, powerlevels_list: [{}] } }),
  ]) {
    await offer(page, wrong)
    await load.click()
    await expect.poll(async () => (await logLines(page)).at(-1)).toContain('not be loaded')
    await expect(names).toHaveCount(5)
    await expect(save).toBeDisabled()
  }

  await offer(page, JSON.stringify(table))
  await load.click()
  await expect(names).toHaveCount(2)
  await expect(note).toBeVisible()
  await save.click()
  // What is stored is read only after message 250 has reached the board, the sign that the test
  // takes for a finished save.
  await board.waitFor(250)
  await expect(note).toHaveCount(0)
  await expect(save).toBeDisabled()

  const { stored } = board.settings
  const bytes = (code: string) => Buffer.from(stored[code] ?? [])
  // One entry for each of the two bands under 137, and one for each of the two levels under 138.
  expect(Object.keys(stored).filter((code) => /^13[78]\//.test(code))).toHaveLength(4)
  // The name starts at byte 2 with the letter right behind it: `LOW` and `L` fill bytes 2 to 5.
  // `RACE` and `R` take one byte more, which puts the third of its 16-bit frequencies at byte 13.
  expect(bytes('137/1').toString('latin1', 2, 6)).toBe('LOWL')
  expect(bytes('137/2').readUInt16LE(13)).toBe(5732)
  expect(bytes('138/2').toString('latin1', 4)).toBe('a"\\')
  // Two bands, three channels, two levels.
  expect([...bytes('88')].slice(-3)).toEqual([2, 3, 2])

  await page.getByRole('button', { name: 'Save to File' }).click()
  // The file may still be empty at the first tries. `null` is then parsed in its place, as an
  // empty text would throw. Only the description differs from the table that was loaded.
  await expect
    .poll(async () => JSON.parse((await written(page, 'json')) || 'null'))
    .toEqual({ ...table, description: 'Dravolinex VTX Config file' })
  await page.getByRole('button', { name: 'More ways to save the table' }).click()
  await page.getByRole('menuitem', { name: 'Save as Lua Table' }).click()
  // `String.raw` keeps the backslashes, so the Lua file must hold the quote and the backslash each
  // with one in front.
  await expect.poll(() => written(page, 'lua')).toContain(String.raw`[2]="a\"\\"`)
})

test('a frequency takes the place of band and channel', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'vtx')
  await page.getByRole('switch', { name: 'Enter a frequency directly' }).click()
  await page.getByRole('spinbutton', { name: 'VTX frequency' }).fill('5740')
  const label = page.getByRole('group', { name: 'Level 1' }).getByRole('textbox')
  // Leaving the field turns the label into capitals and drops the space at its end.
  await label.fill('ab ')
  await label.blur()
  await expect(label).toHaveValue('AB')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(250)
  const config = Buffer.from(board.settings.stored[88] ?? [])
  // A direct frequency goes out with band and channel both 0, and as a 16-bit number from byte 5.
  expect([config[1], config[2], config.readUInt16LE(5)]).toEqual([0, 0, 5740])
  await expect(page.getByRole('spinbutton', { name: 'VTX frequency' })).toHaveValue('5740')
})

test('a frequency is there to begin with, also after the table went through a file', async ({
  page,
  makeBoard,
}) => {
  await answerPickers(page)
  const board = await makeBoard()
  await openTab(page, board, 'vtx')
  await page.getByRole('button', { name: 'Save to File' }).click()
  // Waits until the page has written the file; only then can its text be offered back for loading.
  await expect.poll(() => written(page, 'json')).toContain('RACE')
  await offer(page, await written(page, 'json'))
  await page.getByRole('button', { name: 'Load from File' }).click()
  await expect(page.getByText('not saved yet')).toBeVisible()
  await choose(page, 'VTX channel', 'Channel 3')
  await expect(page.getByText('5732 MHz')).toBeVisible()
  // The switch takes over the frequency of the chosen band and channel, here the 5732 of channel
  // 3, so the field does not start without a value.
  await page.getByRole('switch', { name: 'Enter a frequency directly' }).click()
  await expect(page.getByRole('spinbutton', { name: 'VTX frequency' })).toHaveValue('5732')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(250)
  const config = Buffer.from(board.settings.stored[88] ?? [])
  expect([config[1], config[2], config.readUInt16LE(5)]).toEqual([0, 0, 5732])
})

test('firmware without VTX control says so, and is sent nothing', async ({ page, makeBoard }) => {
  // This board refuses the four messages that the tab relies on. The tab has to explain that and
  // offer neither buttons that work nor numbers to fill in.
  const board = await makeBoard({
    api: '1.44',
    faults: { unsupported: { codes: [88, 89, 137, 138] } },
  })
  await openTab(page, board, 'vtx')
  await expect(page.getByText('was built without VTX control')).toBeVisible()
  for (const name of ['Save', 'Load from File']) {
    await expect(page.getByRole('button', { name, exact: true })).toBeDisabled()
  }
  await expect(page.getByRole('spinbutton')).toHaveCount(0)
})
