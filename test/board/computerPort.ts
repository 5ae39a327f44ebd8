import type { SerialEvents } from '../../src/connection/serial'
import { Emitter } from '../../src/connection/emitter'
import type { Board } from './core'

/** The one port of a computer, in the place of `serial`, with a scripted board at its other end. */
class ComputerPort extends Emitter<SerialEvents> {
  connected = false
  board?: Board

  async connect() {
    this.board?.connect({
      send: (data) => this.dispatch('receive', { data, protocolType: 'serial' }),
      close: () => this.disconnect(),
    })
    this.connected = this.board?.plugged === true
    return this.connected
  }
  async disconnect() {
    if (this.connected) {
      this.connected = false
      this.dispatch('disconnect', true)
    }
    return true
  }
  async send(bytes: Uint8Array) {
    if (this.connected) queueMicrotask(() => this.board?.receive(bytes))
    return { bytesSent: bytes.length }
  }
}

export const serial = new ComputerPort()
