import type { BluetoothProfile } from './deviceTables'
import { DeviceTransport } from './deviceTransport'
import type { LinkOptions } from './transport'

/** What the links through a Bluetooth module share. */
export abstract class BluetoothTransport extends DeviceTransport {
  /** The profile of the module in use. */
  protected deviceDescription?: BluetoothProfile
  private bt11_crc_corruption_logged = false

  override async connect(path: string, options: LinkOptions): Promise<boolean> {
    this.bt11_crc_corruption_logged = false
    if (!this.connected || path !== this.connectionId) return super.connect(path, options)
    // The link to the module outlives a reboot of the board behind it.
    this.bytesSent = 0
    this.bytesReceived = 0
    this.dispatch('connect', true)
    return true
  }

  override shouldBypassCrc(received: number, computed: number): boolean {
    const corrupted =
      this.connected &&
      this.deviceDescription?.susceptibleToCrcCorruption === true &&
      received === 0xff &&
      computed !== 0xff
    if (corrupted && !this.bt11_crc_corruption_logged) {
      console.log(this.logHead, 'Detected BT-11/CC2541 CRC corruption (0xff), skipping CRC check')
      this.bt11_crc_corruption_logged = true
    }
    return corrupted
  }
}
