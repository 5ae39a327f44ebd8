import { truncate, writeFile } from 'node:fs/promises'
import type { Page, TestInfo } from '@playwright/test'
import { flightState, quadFields } from '../logs/craft'
import { joined, writeLog } from '../logs/generator'
import { longLog } from '../logs/longLog'
import { startApp } from './app'
import { expect, openTab, test } from './boards'

const flightOf = (name: string, seconds: number) =>
  writeLog({ seconds, fields: quadFields, slow: flightState, headers: { 'Craft name': name } })
const sparrow = flightOf('Sparrow', 20)
const wasp = flightOf('Wasp', 2)

async function openViewer(page: Page) {
  await startApp(page)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await expect(page.locator('#bbv-welcome')).toBeVisible()
}

const choose = (page: Page, file: string | { name: string; content: Uint8Array }) =>
  page
    .getByLabel('Log file', { exact: true })
    .first()
    .setInputFiles(
      typeof file === 'string'
        ? file
        : { name: file.name, mimeType: '', buffer: Buffer.from(file.content) },
    )

/** A flight with so many empty bytes behind it that the file has this size. */
async function largeFile(info: TestInfo, name: string, size: number) {
  const path = info.outputPath(name)
  await writeFile(path, wasp.bytes)
  await truncate(path, size)
  return path
}

test('a file chosen meanwhile takes the place of the one that is being read', async ({
  page,
}, info) => {
  await openViewer(page)
  await choose(page, await largeFile(info, 'long.bbl', 2 ** 29))
  await expect(page.locator('#bbv-welcome')).toContainText(/long\.bbl\s*\d+ %/)
  await choose(page, { name: 'short.bbl', content: wasp.bytes })
  await expect(page.locator('#bbv-statusbar')).toContainText('Wasp')
  await expect(page.locator('#bbv-navbar')).toContainText('short.bbl')
  // Nobody reads the long one any more.
  await expect.poll(() => page.workers().length).toBe(0)
  await expect(page.locator('#bbv-navbar')).not.toContainText('%')
})

test.describe('a file larger than browsers hand over', () => {
  test.use({ expectedErrors: [/too large\. The limit is 2 GB/] })

  test('is called too large', async ({ page }, info) => {
    await openViewer(page)
    const told = page.waitForEvent('dialog')
    await choose(page, await largeFile(info, 'huge.bbl', 2 ** 31 - 2 ** 21 + 1))
    expect((await told).message()).toMatch(/^huge\.bbl cannot be read:\s+The file is too large/)
    await expect(page.locator('#bbv-welcome')).toContainText('Open a flight log')
  })
})

test('an export goes on with its flight while another one is shown', async ({ page }) => {
  await page.addInitScript(() => {
    window.showSaveFilePicker = async () => {
      const folder = await navigator.storage.getDirectory()
      return folder.getFileHandle('export', { create: true })
    }
  })
  await openViewer(page)
  await choose(page, { name: 'flights.bbl', content: joined([sparrow.bytes, wasp.bytes]) })
  await page.getByRole('button', { name: 'CSV' }).click()
  await page.getByRole('combobox', { name: 'Switch log' }).click()
  await page.getByRole('option').last().click()
  await expect(page.locator('#bbv-statusbar')).toContainText('Wasp')
  await expect(page.getByText('flights.csv is saved')).toBeVisible({ timeout: 30_000 })
  const text = await page.evaluate(async () => {
    const folder = await navigator.storage.getDirectory()
    return (await (await folder.getFileHandle('export')).getFile()).text()
  })
  expect(text).toContain('"Craft name","Sparrow"')
  expect(text.slice(text.indexOf('"loopIteration"')).split('\n')).toHaveLength(
    1 + sparrow.rows.length,
  )
})

test('pressing "Download from FC" ends the reading of a file', async ({
  page,
  makeBoard,
}, info) => {
  const board = await makeBoard({ flash: sparrow.bytes })
  await openTab(page, board, 'blackbox_viewer')
  await choose(page, await largeFile(info, 'long.bbl', 2 ** 29))
  await expect(page.locator('#bbv-welcome')).toContainText(/long\.bbl\s*\d+ %/)
  await page.getByRole('button', { name: 'Download from FC' }).first().click()
  await expect(page.locator('#bbv-welcome')).not.toContainText('long.bbl')
  await expect.poll(() => page.workers().length).toBe(0)
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
})

test('leaving the viewer ends its download, without a message box over the next tab', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ flash: longLog(2) })
  await openTab(page, board, 'blackbox_viewer')
  await page.getByRole('button', { name: 'Download from FC' }).first().click()
  await expect(page.getByRole('button', { name: /Downloading… [1-9]/ }).first()).toBeVisible()
  await page.getByRole('button', { name: 'Setup' }).first().click()
  await expect(page.getByText('Leaving the viewer has ended the download.').first()).toBeVisible()
})
