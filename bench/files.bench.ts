import { execFileSync } from 'node:child_process'
import { chromium, type Page } from '@playwright/test'
import { findChromium } from '../scripts/chromium.js'
import { bytesToHex } from '../src/shell/bytes'
import { openFilesPage } from '../test/filesPage'
import { type Bench, milliseconds, once } from './measure'

declare const files: typeof import('../src/shell/files')

/** What a page needs so that `fileAccess` takes the road in question. */
const platforms = {
  async browser() {
    const folder = await navigator.storage.getDirectory()
    const handle = await folder.getFileHandle('dump.bbl', { create: true })
    window.showSaveFilePicker = async () => handle
  },
  // The shells' own work is not ours to measure: these take the bytes and do nothing.
  desktop() {
    const invoke = async (command: string) => (command === 'file_save_dialog' ? '/dump.bbl' : null)
    Object.assign(window, { dravolinexDesktop: { invoke } })
  },
  android() {
    const done = async () => ({ fileId: '1', name: 'dump.bbl' })
    const plugin = () => ({ saveFile: done, writeFile: done, writeChunk: done, closeFile: done })
    Object.assign(window, { dravolinexNative: { platform: 'android', plugin } })
  },
  download() {
    Reflect.deleteProperty(window, 'showSaveFilePicker')
  },
}

/** 128 MB as a flash dump writes them: in chunks of 4,096 bytes. */
async function writeChunks() {
  const { fileAccess } = files
  const file = await fileAccess.pickSaveFile('dump', 'Flight logs', '.bbl')
  if (!file) throw new Error('Nothing was chosen')
  const writer = await fileAccess.openFile(file)
  const chunk = new Uint8Array(4096)
  for (let i = 0; i < 32768; i++) await fileAccess.writeChunck(writer, chunk.fill(i))
  await fileAccess.closeFile(writer)
}

/** How many seconds it takes in a page, and by how many megabytes the browser grows. */
async function measure(platform: keyof typeof platforms) {
  // With a profile on the disk: a private window would keep its files in memory.
  const context = await chromium.launchPersistentContext('', {
    executablePath: findChromium(),
    baseURL: 'http://localhost/',
  })
  const page: Page = await context.newPage()
  await openFilesPage(page)
  await page.evaluate(platforms[platform])

  const session = await context.browser()?.newBrowserCDPSession()
  const processes = (await session?.send('SystemInfo.getProcessInfo'))?.processInfo ?? []
  const ids = processes.map(({ id }) => id).join()
  const megabytes = () =>
    execFileSync('ps', ['-o', 'rss=', '-p', ids], { encoding: 'utf8' })
      .trim()
      .split('\n')
      .reduce((sum, kilobytes) => sum + Number(kilobytes) / 1024, 0)
  const before = megabytes()
  let peak = before
  const watch = setInterval(() => (peak = Math.max(peak, megabytes())), 100)
  const seconds = (await milliseconds(() => page.evaluate(writeChunks))) / 1000
  clearInterval(watch)
  await context.close()
  return { seconds, growth: peak - before }
}

const inBrowser = once(() => measure('browser'))

const writer = (platform: string, written: () => ReturnType<typeof measure>): Bench => ({
  title: `128 MB in small chunks, ${platform} writer`,
  unit: 's',
  bar: 5,
  run: async () => (await written()).seconds,
})

const megabyte = Uint8Array.from({ length: 2 ** 20 }, (_, i) => i)

export default [
  writer('browser', inBrowser),
  {
    title: 'memory that it takes for them',
    unit: 'MB',
    bar: 100,
    run: async () => (await inBrowser()).growth,
  },
  writer('desktop', () => measure('desktop')),
  writer('android', () => measure('android')),
  writer('download', () => measure('download')),
  {
    title: '1 MiB to hex text',
    unit: 'ms',
    bar: 50,
    run: () => milliseconds(() => bytesToHex(megabyte)),
  },
] satisfies Bench[]
