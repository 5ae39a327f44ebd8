import { networkDevice, Transport } from '../transport'
import type { SendResult } from '../transport'

/** The link to a simulator or a network bridge that speaks WebSocket. */
export class Websocket extends Transport {
  readonly logHead = '[WEBSOCKET]'
  address = 'ws://127.0.0.1:5761'
  private ws?: WebSocket
  private handlers = new AbortController()

  /**
   * Completes before the socket has opened. A peer that does not answer is told by a `disconnect`
   * event, as one that goes away later.
   */
  async connect(address: string) {
    this.address = address
    console.log(this.logHead, 'Connecting to', address)
    // Nobody wants to hear of the socket before this one.
    this.handlers.abort()
    this.close()
    try {
      this.ws = new WebSocket(address, 'binary')
    } catch (error) {
      console.error(this.logHead, 'Failed to open', address, error)
      this.dispatch('connect', false)
      return
    }
    this.ws.binaryType = 'arraybuffer'
    this.handlers = new AbortController()
    const on = <E extends keyof WebSocketEventMap>(
      event: E,
      handler: (event: WebSocketEventMap[E]) => void,
    ) => this.ws?.addEventListener(event, handler, { signal: this.handlers.signal })

    on('open', () => {
      console.log(this.logHead, 'Connected:', address)
      this.connected = true
      this.dispatch('connect', { socketId: address })
    })
    on('message', ({ data }) =>
      this.receive(
        typeof data === 'string' ? new TextEncoder().encode(data) : new Uint8Array(data),
      ),
    )
    on('error', () => console.error(this.logHead, 'Connection error:', address))
    on('close', () => {
      console.log(this.logHead, 'Connection closed:', address)
      this.clear()
      this.dispatch('disconnect', { socketId: address })
    })
  }

  async disconnect() {
    this.close()
  }

  override async send(bytes: Uint8Array<ArrayBuffer>): Promise<SendResult> {
    if (this.ws?.readyState !== WebSocket.OPEN) return { bytesSent: 0 }
    this.ws.send(bytes)
    this.bytesSent += bytes.length
    return { bytesSent: bytes.length }
  }

  getConnectedDevice() {
    return networkDevice(this.address, 'Dravolinex SITL')
  }

  private close() {
    this.clear()
    this.ws?.close()
  }
}
