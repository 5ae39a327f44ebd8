import type { Page } from '@playwright/test'
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny'
import { quadFields } from '../logs/craft'
import { writeLog } from '../logs/generator'
import { storeOf } from '../storeOf'
import { expect, startApp, test } from './app'

const { bytes } = writeLog({
  seconds: 8,
  fields: quadFields,
  headers: { 'Craft name': 'Sparrow' },
})

/** Opens a log and marks a stretch of it, in seconds from its begin. */
async function markStretch(page: Page, begin: number, end: number, settings = {}) {
  await page.addInitScript(() => {
    window.showSaveFilePicker = async ({ suggestedName = '' }) => {
      const folder = await navigator.storage.getDirectory()
      return folder.getFileHandle(suggestedName, { create: true })
    }
  })
  await startApp(page, settings)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await page
    .getByLabel('Log file', { exact: true })
    .setInputFiles({ name: 'flight.01.bbl', mimeType: '', buffer: Buffer.from(bytes) })
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
  const time = page.getByRole('textbox', { name: 'Enter a time to jump to' })
  for (const [key, seconds] of [
    ['i', begin],
    ['o', end],
  ] as const) {
    await time.fill(`0:0${seconds}`)
    await time.press('Enter')
    await page.locator('.blackbox-viewer-root').press(key)
  }
}

/** The film's frames as a player finds them. */
async function readFilm(page: Page, name: string) {
  const file = await page.evaluate(async (name) => {
    const folder = await navigator.storage.getDirectory()
    const bytes = await (await (await folder.getFileHandle(name)).getFile()).arrayBuffer()
    return Array.from(new Uint8Array(bytes))
  }, name)
  const input = new Input({
    formats: ALL_FORMATS,
    source: new BufferSource(Uint8Array.from(file)),
  })
  const track = await input.getPrimaryVideoTrack()
  const stats = await track?.computePacketStats()
  return {
    width: track?.displayWidth,
    height: track?.displayHeight,
    frames: stats?.packetCount,
    rate: Math.round(stats?.averagePacketRate ?? 0),
  }
}

const viewerState = async (page: Page) => ({
  canvas: await page
    .locator('#graphCanvas')
    .evaluate(({ width, height }: HTMLCanvasElement) => [width, height]),
  playing: await (await storeOf(page, 'playback')).evaluate(({ isPlaying }) => isPlaying),
})

test('the marked range becomes a film of the chosen size and rate', async ({ page }) => {
  let hasEncoder = false
  page.on('request', (request) => (hasEncoder ||= /encoder/.test(request.url())))
  await markStretch(page, 2, 4)
  const before = await viewerState(page)
  const button = page.getByRole('button', { name: 'Export Video' })
  await expect(button).toBeEnabled()
  expect(hasEncoder).toBe(false)
  await button.click()
  const dialog = page.getByRole('dialog', { name: 'Export Video' })
  await expect(dialog).toContainText('60 frames · estimated')
  await expect.poll(() => hasEncoder).toBe(true)
  await dialog.getByRole('combobox', { name: 'Framerate' }).click()
  await page.getByRole('option', { name: '50' }).click()
  await dialog.getByRole('combobox', { name: 'Resolution' }).click()
  await page.getByRole('option', { name: '1080p' }).click()
  await dialog.getByRole('button', { name: 'Start Export' }).click()
  await expect(dialog).toContainText('Saved flight.01.mp4 — 100 frames', { timeout: 60_000 })
  expect(await readFilm(page, 'flight.01.mp4')).toEqual({
    width: 1920,
    height: 1080,
    frames: 100,
    rate: 50,
  })
  expect(await viewerState(page)).toEqual(before)
})

test('a flight that is opened meanwhile waits until the film is made', async ({ page }) => {
  await markStretch(page, 1, 2)
  await page.getByRole('button', { name: 'Export Video' }).click()
  const other = writeLog({ seconds: 1, fields: quadFields, headers: { 'Craft name': 'Wasp' } })
  await page
    .getByLabel('Log file', { exact: true })
    .setInputFiles({ name: 'other.bbl', mimeType: '', buffer: Buffer.from(other.bytes) })
  const dialog = page.getByRole('dialog', { name: 'Export Video' })
  await dialog.getByRole('button', { name: 'Start Export' }).click()
  await expect(dialog).toContainText('Saved flight.01.mp4 — 30 frames', { timeout: 60_000 })
  await expect(page.locator('#bbv-statusbar')).toContainText('Sparrow')
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  await expect(page.locator('#bbv-statusbar')).toContainText('Wasp')
})

test('a film that is cancelled half-way gives the viewer back as it was', async ({ page }) => {
  const videoConfig = { width: 1920, height: 1080, frameRate: 50 }
  await markStretch(page, 1, 7, { videoConfig })
  await page.locator('.blackbox-viewer-root').press('Home')
  // Slowly, so that the log does not end before the film begins.
  await (await storeOf(page, 'playback')).evaluate((player) => player.applyPlaybackRate?.(10))
  await page.getByRole('button', { name: 'Play/Pause' }).click()
  const before = await viewerState(page)
  expect(before.playing).toBe(true)
  await page.getByRole('button', { name: 'Export Video' }).click()
  const dialog = page.getByRole('dialog', { name: 'Export Video' })
  await dialog.getByRole('button', { name: 'Start Export' }).click()
  await expect(dialog).toContainText(/Rendering frame \d\d of 300/)
  expect((await viewerState(page)).canvas).toEqual([1920, 1080])
  await dialog.getByRole('button', { name: 'Cancel export' }).click()
  await expect(dialog).toContainText('Export cancelled')
  expect(await viewerState(page)).toEqual(before)
})

test('a disk that takes no more is told, not a film that is none', async ({ page }) => {
  await markStretch(page, 1, 2)
  const before = await viewerState(page)
  await page.evaluate(() => {
    const file = {
      write: () => Promise.reject(new Error('The disk is full')),
      close: () => Promise.resolve(),
    }
    const handle = { queryPermission: async () => 'granted', createWritable: async () => file }
    window.showSaveFilePicker = async () => handle as unknown as FileSystemFileHandle
  })
  await page.getByRole('button', { name: 'Export Video' }).click()
  const dialog = page.getByRole('dialog', { name: 'Export Video' })
  await dialog.getByRole('button', { name: 'Start Export' }).click()
  await expect(dialog).toContainText(/Video export failed\s*The disk is full/, { timeout: 60_000 })
  expect(await viewerState(page)).toEqual(before)
})

test('without an encoder the button tells why it rests', async ({ page }) => {
  await page.addInitScript(() => Reflect.deleteProperty(window, 'VideoEncoder'))
  await markStretch(page, 1, 2)
  await expect(
    page.getByRole('group', { name: /^Export Video unavailable: This browser cannot encode/ }),
  ).toBeVisible()
})
