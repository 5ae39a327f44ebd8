import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Board } from './core'
import { struck } from './faults'

/** What the application did with a scripted serial port. */
interface PortCall {
  call: 'open' | 'close' | 'requestPort'
  options?: unknown
}

/**
 * Lets the board be reached over WebSocket. Beside the links that carry its bytes there are cables
 * (subprotocol "cable"): they tell the scripted devices of a page whether the board is there.
 */
export async function listen(board: Board, port: number) {
  const server = createServer()
  const sockets = new WebSocketServer({ noServer: true })
  const cables = new Set<WebSocket>()
  /** Some systems let several windows open a port. Each then hears all that the board says. */
  const links = new Set<WebSocket>()
  const portCalls: PortCall[] = []

  function tellCables(news: 'here' | 'gone' | 'new') {
    for (const cable of cables) cable.send(news)
  }

  function connect(socket: WebSocket) {
    links.add(socket)
    socket.on('close', () => links.delete(socket))
    board.connect({
      send(bytes) {
        for (const link of links) link.send(bytes)
      },
      close() {
        for (const link of links) link.close()
        if (!board.plugged) return
        // A board that has only lost its link comes back on its cable at once.
        tellCables('gone')
        tellCables('here')
      },
    })
    socket.on('message', (bytes: Buffer) => board.receive(bytes))
  }

  function plugIn(cable: WebSocket) {
    cables.add(cable)
    cable.on('close', () => cables.delete(cable))
    cable.on('message', (call: Buffer) => portCalls.push(JSON.parse(call.toString())))
    cable.send(board.plugged ? 'here' : 'gone')
  }

  board.on('plugged', (here) => {
    tellCables(here ? (board.options.newDevice ? 'new' : 'here') : 'gone')
  })

  // The port stays taken while the board is away, so that nobody else can get it.
  server.on('upgrade', (request, socket, head) => {
    const isCable = request.headers['sec-websocket-protocol'] === 'cable'
    if (!isCable && (!board.plugged || struck(board.faults, 'refuse'))) return socket.destroy()
    sockets.handleUpgrade(request, socket, head, isCable ? plugIn : connect)
  })

  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address() as AddressInfo

  return {
    url: `ws://127.0.0.1:${address.port}`,
    portCalls,
    async close() {
      board.unplug()
      for (const client of sockets.clients) client.terminate()
      server.close()
      await once(server, 'close')
    },
  }
}
