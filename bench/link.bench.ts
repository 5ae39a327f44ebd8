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
    serial.on('receive', ({ data }) => {
      bytes += data.length
      if (bytes === 6_400_000) resolve()
    })
    void serial.connect('serial_0')
  })
  return performance.now() - start
}

function dispatchAll() {
  const source = new EventTarget()
  let bytes = 0
  source.addEventListener('receive', (event) => {
    bytes += (event as CustomEvent<Uint8Array>).detail.length
  })
  const start = performance.now()
  for (let i = 0; i < 100_000; i++) {
    source.dispatchEvent(new CustomEvent('receive', { detail: new Uint8Array(64) }))
  }
  if (bytes !== 6_400_000) throw new Error(`${bytes} bytes came.`)
  return performance.now() - start
}

async function inPage(job: () => number | Promise<number>): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    await page.evaluate(plugInBoard)
    await page.addScriptTag({ content: await bundle('src/connection/serial.ts', 'link') })
    return await page.evaluate(job)
  } finally {
    await browser.close()
  }
}

export default {
  title: '100,000 chunks of 64 bytes from the port to a listener',
  unit: 'ms',
  bar: 1000,
  run: () => inPage(receiveAll),
  baseline: { title: 'as many plain browser events', run: () => inPage(dispatchAll) },
} satisfies Bench
