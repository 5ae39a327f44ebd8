/*
 * Times four things: reading a large HEX text, flashing a scripted chip over USB, the same over a
 * serial port, and typing into the menu of boards. The two flashing runs go through inPage, which
 * loads the scripted chips and the flashing code into an empty page, so that the application does
 * no work beside them. The last one drives the whole application, with a scripted answer for its
 * list of boards.
 */
import { chromium } from '@playwright/test'
import { findChromium } from '../scripts/chromium.js'
import { parseHex } from '../src/flasher/hexImage'
import { anyFirmware, hexFile } from '../test/board/chip/hexFile'
import { bundle } from '../test/bundle'
import { manyBoards } from '../test/services/build'
import { nameServices } from '../test/services/nameServices'
import { startServices } from '../test/services/startServices'
import { inBrowser, typing } from './browser'
import { milliseconds } from './measure'
import type { Bench } from './measure'

declare const chips: typeof import('../test/board/page/usb').chips
declare const dfu: typeof import('../src/flasher/dfu/dfuFlasher')
declare const uart: typeof import('../test/board/page/uart').uart
declare const flasher: typeof import('./flasherPage')

const size = 1 << 20
const start = 0x08000000
const file = hexFile([{ address: start, data: anyFirmware(size) }])

const parsing: Bench = {
  title: 'a HEX file of 65,536 records read',
  unit: 'ms',
  bar: 200,
  run: () =>
    milliseconds(() => {
      // A text that cannot be read, or only in part, fails here instead of passing for a quick
      // run. 65,536 records of 16 bytes make the 1,048,576 expected.
      if (parseHex(file)?.bytes_total !== size) throw new Error('The image is not whole.')
    }),
}

/**
 * Playwright sends the job to the page as text, so it sees nothing of this module: only its
 * argument and the globals that the scripts below have set. That is why the size is handed over
 * and the address is written out again in each job.
 */
async function inPage(job: (size: number) => Promise<number>): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    // Only a page with an address may keep settings.
    await page.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
    await page.goto('http://localhost/')
    await page.addScriptTag({ content: await bundle('test/board/page/usb.ts', 'scriptedUsb') })
    await page.addScriptTag({ content: await bundle('test/board/page/uart.ts', 'scriptedUart') })
    await page.addScriptTag({ content: await bundle('src/flasher/dfu/dfuFlasher.ts', 'dfu') })
    await page.addScriptTag({ content: await bundle('bench/flasherPage.ts', 'flasher') })
    return await page.evaluate(job, size)
  } finally {
    await browser.close()
  }
}

const flashing: Bench = {
  title: '1 MiB written to a chip that answers at once, and verified',
  unit: 'ms',
  bar: 1000,
  run: () =>
    inPage(async (size) => {
      const address = 0x08000000
      // 1,048,576 / 131,072 gives 8 pages, which the image fills to the last byte.
      const pages: [number, number, 'g'][] = [[size / 131072, 131072, 'g']]
      const chip = new chips.DfuChip({
        memories: [{ name: 'Internal Flash', start: address, pages }],
      })
      chips.usb.plugIn(chip)
      // Sixteen blocks of 64 KiB, filled with 1 to 16. As no two are alike, a block that landed at
      // the address of another would not match when it is read back.
      const data = Array.from({ length: size / 65536 }, (_, i) => ({
        address: address + i * 65536,
        bytes: 65536,
        data: new Uint8Array(65536).fill(i + 1),
      }))
      const image = { data, bytes_total: size, end_of_file: true, start_linear_address: 0 }
      const [port] = await navigator.usb.getDevices()
      // The clock starts once the chip, the image and the port are ready, so it covers the
      // connection, the writing and the verifying alone.
      const begin = performance.now()
      const outcome = await dfu.dfuFlasher.connect({ path: 'usb', port }, image, {
        flashingMessage() {},
        flashProgress() {},
      })
      // A run that gives up early would look fast, so only a success yields a time.
      if (outcome !== 'success') throw new Error(`The run has ${outcome}.`)
      return performance.now() - begin
    }),
}

const flashingOverUart: Bench = {
  title: '250 KiB written over a serial port that answers at once, and verified',
  unit: 'ms',
  bar: 2000,
  run: () =>
    inPage(async () => {
      const address = 0x08000000
      // 128 pages of 2 KiB make 256 KiB; the image of 250 KiB takes 125 of them.
      const chip = new uart.UartChip({
        id: 0x414,
        memories: [{ name: 'Internal Flash', start: address, pages: [[128, 2048, 'g']] }],
      })
      uart.port.plugIn(chip)
      const bytes = 250 * 1024
      const data = new Uint8Array(bytes).fill(1)
      const image = {
        data: [{ address, bytes, data }],
        bytes_total: bytes,
        end_of_file: true,
        start_linear_address: 0,
      }
      const begin = performance.now()
      const outcome = await flasher.flashOverUart('serial_0', 115200, image, false, {
        flashingMessage() {},
        flashProgress() {},
      })
      if (outcome !== 'success') throw new Error(`The run has ${outcome}.`)
      return performance.now() - begin
    }),
}

/** Types the name of a board among 1,500. */
const finding = () =>
  inBrowser(async (page, address) => {
    const services = await startServices()
    // The answer has to be in place before the page loads and asks for its boards.
    services.next('GET /build/api/targets', { body: manyBoards(1500) })
    try {
      await nameServices(page.context(), services.url)
      await page.goto(address)
      await page.getByRole('button', { name: 'Firmware Flasher' }).click()
      await page.getByRole('button', { name: 'Board', exact: true }).click()
      await page.getByRole('option').first().waitFor()
      const time = await typing(page, 'board1', '[role=option]')
      const rows = await page.getByRole('option').count()
      // A short time counts only while the menu keeps few rows in the document, however many
      // boards there are to choose from.
      if (rows > 60) throw new Error(`There are ${rows} rows in the page.`)
      return time
    } finally {
      services.close()
    }
  })

const boardMenu: Bench = {
  title: 'from a letter typed to the painted list of 1,500 boards, the slowest',
  unit: 'ms',
  bar: 40,
  run: finding,
}

export default [parsing, flashing, flashingOverUart, boardMenu]
