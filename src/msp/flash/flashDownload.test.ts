import { JSDOM } from 'jsdom'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { createBoard } from '../../../test/board/core'
import type { Options } from '../../../test/board/core'
import type { Faults } from '../../../test/board/faults'
import { expectErrors } from '../../../test/console'
import { createFlashReader } from './dataflash'
import { RequestQueue } from '../protocol/requestQueue'

// Replies may write into the status log, which needs a page as soon as it loads.
const { window } = new JSDOM()
Object.assign(globalThis, { window, document: window.document })
const { process_data } = await import('../messages/dispatch')

beforeEach(() => setActivePinia(createPinia()))

/** The board's flash, read over a link with faults. */
async function connect(options: Partial<Options>) {
  const board = await createBoard(options)
  const msp = new RequestQueue({
    connected: true,
    async send(bytes) {
      queueMicrotask(() => board.receive(bytes))
      return { bytesSent: bytes.length }
    },
  })
  msp.listen(process_data)
  board.connect({ send: (bytes) => msp.read(bytes), close: () => {} })
  return { board, msp, ...createFlashReader(msp) }
}

it.each<{ link: string; faults: Faults }>([
  { link: 'good', faults: {} },
  { link: 'noisy', faults: { split: {}, noise: {}, badChecksum: { every: 5 } } },
  { link: 'slow', faults: { delay: { ms: 1050, times: 2 } } },
  { link: 'very bad', faults: { badChecksum: { times: 9 } } },
])('a flight log comes whole over a $link link', async ({ faults }) => {
  const { board, msp, readFlash } = await connect({ faults })
  const log: number[] = []
  for await (const { address, bytes } of readFlash(1e6)) {
    expect(address).toBe(log.length)
    log.push(...bytes)
  }
  expect(Buffer.from(log).equals(board.options.flash)).toBe(true)
  expect(msp.packet_error).toBe(faults.badChecksum?.struck ?? 0)
})

it('reads no more than is asked for, each block when it is wanted', async () => {
  const { board, readFlash } = await connect({})
  const sizes: number[] = []
  for await (const { bytes, compressedSize = 0 } of readFlash(10_000)) {
    expect(board.requests).toHaveLength(sizes.push(bytes.length))
    expect(compressedSize).toBeGreaterThan(0)
  }
  expect(sizes).toEqual([4096, 4096, 1808])
  for await (const { address } of readFlash(10_000)) if (address === 0) break
  expect(board.requests).toHaveLength(4)
})

it.each<{ what: string; faults: Faults; error: string; requests: number }>([
  {
    what: 'always damaged',
    faults: { badChecksum: { after: 1 } },
    error: 'block at 4096 came damaged 10 times',
    requests: 11,
  },
  {
    what: 'refused',
    faults: { unsupported: { after: 1 } },
    error: 'no flash to read',
    requests: 2,
  },
])('fails at a block that is $what', async ({ what, faults, error, requests }) => {
  if (what === 'refused') expectErrors(/no flash to read/)
  const { board, readFlash } = await connect({ faults })
  const blocks = readFlash(10_000)
  expect((await blocks.next()).done).toBe(false)
  await expect(blocks.next()).rejects.toThrow(error)
  expect(board.requests).toHaveLength(requests)
})
