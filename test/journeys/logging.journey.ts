import type { Page } from '@playwright/test'
import { expect, openTab, test } from './boards'
import { scriptHiding } from './hiding'

/** Answers the file picker with a file of the page's own, and reads it again. */
async function answerPicker(page: Page) {
  await page.addInitScript(() => {
    window.showSaveFilePicker = async () => {
      const folder = await navigator.storage.getDirectory()
      return folder.getFileHandle('log.csv', { create: true })
    }
  })
  return () =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory()
      return (await (await folder.getFileHandle('log.csv')).getFile()).text()
    })
}

test('records until the tab is left, and loses no row', async ({ page, makeBoard }) => {
  const readLog = await answerPicker(page)
  await openTab(page, await makeBoard(), 'logging', { expertMode: true })
  const start = page.getByRole('button', { name: 'Start logging' })
  await expect(start).toBeDisabled()
  await page.getByRole('button', { name: 'Choose log file' }).click()
  await start.click()
  await page.getByText('Select at least one property').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()

  await page.getByRole('checkbox', { name: 'MSP_RC' }).check()
  await page.getByRole('checkbox', { name: 'MSP_ANALOG' }).check()
  await start.click()
  await expect(page.locator('dd').first()).not.toHaveText('0')
  await page.getByRole('button', { name: 'Setup', exact: true }).click()
  await expect(page.locator('.tab-setup')).toBeVisible()

  await expect.poll(readLog).toMatch(/\n$/)
  const [header = '', ...rows] = (await readLog()).trimEnd().split('\n')
  expect(header).toMatch(/^timestamp,RC0,.*,voltage,amperage,mAhdrawn,rssi$/)
  expect(rows.length).toBeGreaterThan(8)
  const columns = header.split(',').length
  expect(rows.filter((row) => row.split(',').length !== columns)).toEqual([])
})

test('goes on while nobody looks, and is in its file before it ends', async ({
  page,
  makeBoard,
}) => {
  const readLog = await answerPicker(page)
  const hide = await scriptHiding(page)
  await openTab(page, await makeBoard(), 'logging', { expertMode: true })
  await page.getByRole('button', { name: 'Choose log file' }).click()
  await page.getByRole('checkbox', { name: 'MSP_ANALOG' }).check()
  await page.getByRole('button', { name: 'Start logging' }).click()
  const stop = page.getByRole('button', { name: 'Stop logging' })
  await expect(stop).toBeVisible()
  await hide()
  await expect(page.locator('dd').first()).not.toHaveText('0')
  const rows = (await readLog()).trimEnd().split('\n').slice(1)
  await expect(page.locator('dd').first()).toHaveText(String(rows.length))
  expect(rows.length).toBeGreaterThan(30)

  /** Whether the browser would ask before it closes the page. */
  const asks = () =>
    page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))
  expect(await asks()).toBe(true)
  await stop.click()
  await expect.poll(asks).toBe(false)
})
