import { JSDOM } from 'jsdom'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createBoard } from '../../../test/board/core'
import type { Faults } from '../../../test/board/faults'
import { createDataflashRead } from './dataflash'
import { RequestQueue } from '../protocol/requestQueue'

// Replies may write into the status log, which needs a page as soon as it loads.
const { window } = new JSDOM()
Object.assign(globalThis, { window, document: window.document })
const { process_data } = await import('../messages/dispatch')

beforeEach(() => {
  setActivePinia(createPinia())
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

it.each<{ link: string; faults: Faults }>([
  { link: 'good', faults: {} },
  { link: 'noisy', faults: { split: {}, noise: {}, badChecksum: { every: 5 } } },
  { link: 'slow', faults: { delay: { ms: 1050, times: 2 } } },
])('a flight log comes whole over a $link link', async ({ faults }) => {
  const board = await createBoard({ faults })
  const msp = new RequestQueue({
    connected: true,
    async send(bytes) {
      queueMicrotask(() => board.receive(bytes))
      return { bytesSent: bytes.length }
    },
  })
  msp.listen(process_data)
  board.connect({ send: (bytes) => msp.read(bytes), close: () => {} })

  const read = createDataflashRead(msp)
  const log: number[] = []
  await new Promise<void>((resolve, reject) => {
    const readOn = () =>
      read(log.length, 4096, (_address, data, _compressedSize, error) => {
        if (error) return reject(error)
        if (data?.byteLength === 0) return resolve()
        if (data) log.push(...new Uint8Array(data.buffer, data.byteOffset, data.byteLength))
        readOn()
      })
    readOn()
  })
  expect(Buffer.from(log).equals(board.options.flash)).toBe(true)
  expect(msp.packet_error).toBe(faults.badChecksum?.struck ?? 0)
})
