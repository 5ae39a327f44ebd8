/*
 * Drives a board through real WebSockets: `connect` opens a link or a cable, and `ask` sends one
 * request and gives the next message as text. Each test starts its own board, which `afterEach`
 * closes.
 */
import { once } from 'node:events'
import { afterEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import type { Options } from './core'
import { startBoard } from './startBoard'
import { frame } from './wired'

let board: Awaited<ReturnType<typeof startBoard>>
const start = async (options?: Partial<Options>) => (board = await startBoard(options))
afterEach(() => board.close())

/** Gives a link that is open, or nothing if the board lets nobody in. */
async function connect(protocol = 'binary') {
  const socket = new WebSocket(board.url, protocol)
  const opened = once(socket, 'open').then(() => socket)
  // A refused upgrade ends in an "error" event, on which `once` rejects; that becomes undefined
  // here.
  return opened.catch(() => undefined)
}

async function ask(socket: WebSocket | undefined, code: number) {
  socket?.send(frame(code))
  const [reply] = socket ? await once(socket, 'message') : []
  // Latin-1 makes one character of each byte, so a name within a binary frame can be searched for.
  return reply?.toString('latin1')
}

it('answers whoever connected last, in the subprotocol that the application asks for', async () => {
  await start()
  const first = await connect()
  const second = await connect()
  expect(second?.protocol).toBe('binary')
  expect(await ask(second, 2)).toContain('DRVL')
  // Replies go to every link still open, so losing the older one must not silence the newer.
  first?.close()
  expect(await ask(second, 2)).toContain('DRVL')
})

it('lets nobody in while it reboots, and then is found at the same address', async () => {
  await start({ bootMs: 100, newDevice: true })
  const cable = await connect('cable')
  const news: string[] = []
  cable?.on('message', (text) => news.push(String(text)))
  const link = await connect()
  await ask(link, 68)
  if (link) await once(link, 'close')
  expect(await connect()).toBeUndefined()
  // The event for leaving came before the link closed, so the next one is the return, `bootMs`
  // later.
  await once(board, 'plugged')
  expect(await ask(await connect(), 2)).toContain('DRVL')
  expect(news).toEqual(['gone', 'new'])
})

it('refuses as many connections as it is told to', async () => {
  await start({ faults: { refuse: { times: 1 } } })
  expect(await connect()).toBeUndefined()
  expect(await ask(await connect(), 2)).toContain('DRVL')
})

it('comes back on its cable at once when only the link is cut', async () => {
  // The board stays plugged in, so its cable hears both news in a row, without a reboot between
  // them.
  await start({ faults: { cut: { where: 'after' } } })
  const cable = await connect('cable')
  const news: string[] = []
  cable?.on('message', (text) => news.push(String(text)))
  const link = await connect()
  expect(await ask(link, 2)).toContain('DRVL')
  if (link) await once(link, 'close')
  expect(news).toEqual(['gone', 'here'])
})
