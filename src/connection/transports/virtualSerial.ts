import { Transport } from '../transport'

/** The link to the demo board. It carries no bytes: the board's answers are made up on this side. */
export class VirtualSerial extends Transport {
  readonly logHead = '[VIRTUAL]'
  override devices = [{ path: 'virtual' }]

  async connect() {
    this.connected = true
    this.connectionId = 'virtual'
    this.bitrate = 115200
    this.dispatch('connect', { connectionId: this.connectionId })
    return true
  }

  async disconnect() {
    const wasOpen = this.connected
    this.clear()
    if (wasOpen) this.dispatch('disconnect', true)
    return wasOpen
  }

  getConnectedDevice() {
    return this.connectionId
  }
}
