import type { Page } from '@playwright/test'
import { flightState, gpsFix, gpsHome, quadFields } from '../logs/craft'
import { writeLog } from '../logs/generator'
import { startApp } from './app'
import { expect, openTab, test } from './boards'

const { bytes, rows } = writeLog({
  seconds: 8,
  fields: quadFields,
  slow: flightState,
  gps: gpsFix,
  home: gpsHome,
  headers: { 'Craft name': '5" Sparrow', 'Log start datetime': '2026-05-01T12:00:00.000+00:00' },
})

/** Answers the file pickers with a file of the page's own, and reads it again. */
async function answerPicker(page: Page) {
  await page.addInitScript(() => {
    window.showSaveFilePicker = async () => {
      const folder = await navigator.storage.getDirectory()
      return folder.getFileHandle('export', { create: true })
    }
  })
  return () =>
    page
      .evaluate(async () => {
        const folder = await navigator.storage.getDirectory()
        return (await (await folder.getFileHandle('export')).getFile()).text()
      })
      // For a moment, the next export takes the place of the one before.
      .catch(() => '')
}

test('a flight leaves as a table, as a track and as a spectrum', async ({ page }) => {
  const readFile = await answerPicker(page)
  // A power spectral density.
  await startApp(page, { userSettings: { spectrumType: 3 } })
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await page
    .getByLabel('Log file', { exact: true })
    .setInputFiles({ name: 'a.b.bbl', mimeType: '', buffer: Buffer.from(bytes) })
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')

  await page.getByRole('button', { name: 'CSV' }).click()
  await expect(page.getByText('a.b.csv is saved')).toBeVisible({ timeout: 60_000 })
  await expect.poll(readFile, { timeout: 20_000 }).toContain('"Craft name","5"" Sparrow"')
  const lines = (await readFile()).split('\n')
  const head = lines.findIndex((line) => line.startsWith('"loopIteration","time"'))
  expect(lines.length - head - 1).toBe(rows.length)
  expect(lines.at(-1)?.split(',').slice(0, 2).map(Number)).toEqual(rows.at(-1)?.slice(0, 2))

  await page.getByRole('button', { name: 'GPX' }).click()
  await expect(page.getByText('a.b.gpx is saved')).toBeVisible({ timeout: 60_000 })
  const text = await readFile()
  const isValid = await page.evaluate(
    (xml) => new DOMParser().parseFromString(xml, 'text/xml').querySelector('parsererror') === null,
    text,
  )
  expect(isValid).toBe(true)
  // The recorder's clock runs since power-on; the first position comes soon after the begin.
  expect(text).toMatch(
    /<trkseg>\s*<trkpt lat="-33\.85\d+" lon="151\.21\d+"><ele>[\d.]+<\/ele><time>2026-05-01T12:00:00/,
  )

  await page.getByRole('button', { name: 'Show analyser' }).click()
  await page.locator('.view-analyser-fullscreen').click()
  await page.locator('#spectrumComparison button').click()
  await page.getByRole('menuitem', { name: 'Export' }).click()
  await expect.poll(readFile, { timeout: 20_000 }).toMatch(/^x,y\n0,-?\d/)
})

test('the log in the board opens, though a reply comes damaged', async ({ page, makeBoard }) => {
  const board = await makeBoard({
    flash: bytes,
    faults: { badChecksum: { codes: [71], after: 2, times: 1 } },
  })
  await openTab(page, board, 'blackbox_viewer')
  await page
    .getByRole('button', { name: /Download from FC/ })
    .first()
    .click()
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow', { timeout: 30_000 })
})
