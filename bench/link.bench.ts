/*
 * Measures how fast the serial connection passes on what a port delivers. plugInBoard puts a
 * scripted port in place of navigator.serial before the connection's code is loaded, and
 * receiveAll then connects to it and counts bytes until the whole dump is there.
 */
import { chromium } from '@playwright/test'
import { findChromium } from '../scripts/chromium.js'
import { bundle } from '../test/bundle'
import type { Bench } from './measure'

declare const link: typeof import('../src/connection/serial')

/** A port that has a flash dump to tell: 100,000 chunks as USB brings them. */
function plugInBoard() {
  let chunks = 0
  const port = Object.assign(new EventTarget(), {
    getInfo: () => ({ usbVendorId: 0x0483, usbProductId: 0x5740 }),
    open: async () => {},
    writable: new WritableStream(),
    readable: new ReadableStream({
      // The stream calls this whenever its queue has room, so the reader sets the pace. After the
      // last chunk it adds nothing and leaves the stream open: the port falls silent but does not
      // disconnect.
      pull(board) {
        if (chunks++ < 100_000) board.enqueue(new Uint8Array(64))
      },
    }),
  })
  const serial = Object.assign(new EventTarget(), { getPorts: async () => [port] })
  Object.defineProperty(navigator, 'serial', { value: serial })
}

/** The milliseconds from the open port to the last byte. */
async function receiveAll() {
  const { serial } = link
  await serial.getDevices('serial')
  let bytes = 0
  const start = performance.now()
  await new Promise<void>((resolve) => {
    // The listener is in place before the connection opens, so the first chunk is counted too.
    // 100,000 chunks of 64 bytes make 6,400,000.
    serial.on('receive', ({ data }) => {
      bytes += data.length
      if (bytes === 6_400_000) resolve()
    })
    void serial.connect('serial_0')
  })
  return performance.now() - start
}

async function inPage(): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    await page.evaluate(plugInBoard)
    await page.addScriptTag({ content: await bundle('src/connection/serial.ts', 'link') })
    return await page.evaluate(receiveAll)
  } finally {
    await browser.close()
  }
}

export default {
  title: '100,000 chunks of 64 bytes from the port to a listener',
  unit: 'ms',
  bar: 1000,
  run: inPage,
} satisfies Bench
