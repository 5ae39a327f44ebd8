// @vitest-environment jsdom
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import type { WebSocket as Peer } from 'ws'
import { expectErrors } from '../../../test/console'
import { Websocket } from './websocket'

let server: WebSocketServer
let address: string
let link: Websocket
let events: unknown[]

beforeEach(async () => {
  // Port 0 lets the system pick a free port, so the address can be read once the server listens.
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await once(server, 'listening')
  address = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`
  link = new Websocket()
  events = []
  link.on('connect', (detail) => events.push(['connect', detail]))
  link.on('disconnect', (detail) => events.push(['disconnect', detail]))
  link.on('receive', (bytes) => events.push([...bytes]))
})
afterEach(() => {
  // Closing the server does not end connections that are already open, so each is cut first.
  for (const peer of server.clients) peer.terminate()
  server.close()
})

async function open(): Promise<Peer> {
  // The wait for the connection is set up before connect is called, so its event cannot be missed.
  const [[peer]] = await Promise.all([once(server, 'connection'), link.connect(address)])
  // connect completes before the socket has opened, hence the extra wait.
  await vi.waitFor(() => expect(link.connected).toBe(true))
  return peer as Peer
}

it('carries bytes both ways until the peer closes', async () => {
  const peer = await open()
  expect(peer.protocol).toBe('binary')
  const message = once(peer, 'message')
  expect(await link.send(Uint8Array.of(1, 2))).toEqual({ bytesSent: 2 })
  expect([...((await message)[0] as Buffer)]).toEqual([1, 2])
  peer.send(Uint8Array.of(36, 77))
  // A text message is encoded to bytes: '#' arrives as 35 and brings the count to three.
  peer.send('#')
  await vi.waitFor(() => expect(link.bytesReceived).toBe(3))
  peer.close()
  await vi.waitFor(() => expect(link.connected).toBe(false))
  expect(events).toEqual([
    ['connect', { socketId: address }],
    [36, 77],
    [35],
    ['disconnect', { socketId: address }],
  ])
  expect(await link.send(Uint8Array.of(1))).toEqual({ bytesSent: 0 })
})

it('tells of a peer that does not answer by a close, and of a wrong address by a failed open', async () => {
  expectErrors(/Connection error/, /Failed to open/)
  // Nothing is expected to listen on port 1. The socket is still created, so the failure comes as
  // a disconnect without a connect before it.
  await link.connect('ws://127.0.0.1:1')
  await vi.waitFor(() => expect(events).toEqual([['disconnect', { socketId: 'ws://127.0.0.1:1' }]]))
  // A malformed address makes the constructor throw, which is told at once as a failed connect.
  await link.connect('ws://[')
  expect(events[1]).toEqual(['connect', false])
})

it('forgets a socket for the next one', async () => {
  await open()
  events.length = 0
  // Not awaited, and replaced at once by the next open. Neither the first socket's close nor this
  // attempt's failure may show up among the events.
  void link.connect('ws://127.0.0.1:1')
  await open()
  expect(events).toEqual([['connect', { socketId: address }]])
})
