import { isAndroidShell } from '@/shell/platform'
import { AndroidDfuTransport } from './dfu/androidDfuTransport'
import { BrowserUsbTransport } from './dfu/browserUsbTransport'
import { Emitter } from './emitter'
import type { DeviceRecord, TransportEvents } from './transport'

/** No device in DFU mode came that the application may use: the pilot has to grant it one. */
export class DFUAuthRequiredError extends Error {
  override readonly name = 'DFUAuthRequiredError'
  readonly code = 'DFU_AUTH_REQUIRED'

  constructor() {
    super('DFU_AUTH_REQUIRED')
  }
}

/** Boards that wait for new firmware on USB. `DfuFlasher` gives it to them. */
export class DfuProtocol extends Emitter<TransportEvents> {
  readonly logHead = '[USB DFU]'

  constructor(readonly transport: BrowserUsbTransport | AndroidDfuTransport) {
    super()
    transport.on('addedDevice', (device) => this.dispatch('addedDevice', device))
    transport.on('removedDevice', (device) => this.dispatch('removedDevice', device))
  }

  /** Whether a device is open. */
  get usbDevice(): boolean {
    return this.getConnectedDevice() !== undefined
  }

  getDevices(): Promise<DeviceRecord[]> {
    return this.transport.getDevices()
  }

  async requestPermission(): Promise<DeviceRecord | undefined> {
    try {
      return await this.transport.requestPermission()
    } catch (error) {
      console.error(
        this.logHead,
        "User didn't select any USB device when requesting permission:",
        error,
      )
      return undefined
    }
  }

  /** Has the pilot choose a device, which is then taken for one that has just been plugged in. */
  async requestNewDevice(): Promise<DeviceRecord | undefined> {
    const device = await this.requestPermission()
    const isAnnounced = this.transport.emitsAddedDeviceOnPermissionGrant
    if (device && !isAnnounced) this.dispatch('addedDevice', device)
    return device
  }

  /** Waits for a board that restarts into its bootloader. */
  async waitForDfu(timeout = 10_000, interval = 500): Promise<DeviceRecord> {
    const device = await this.transport.waitForDfuDevice(timeout, interval)
    if (!device) throw new DFUAuthRequiredError()
    return device
  }

  /** The path of the open device. */
  getConnectedDevice(): string | undefined {
    return this.transport.getConnectedDevice()
  }
}

export const dfuProtocol = new DfuProtocol(
  isAndroidShell() ? new AndroidDfuTransport() : new BrowserUsbTransport(),
)
