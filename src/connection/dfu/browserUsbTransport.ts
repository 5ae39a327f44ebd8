import { markRaw } from 'vue'
import { usbDfuFilters } from '../deviceTables'
import { Emitter } from '../emitter'
import { pause } from '@/shell/pause'
import type { DeviceRecord, TransportEvents } from '../transport'

export const getBrowserUsb = () => globalThis.navigator?.usb as USB | undefined
export { getBrowserUsb as getWebUsb }

const isDfuDevice = ({ vendorId, productId }: USBDevice) =>
  usbDfuFilters.filters.some((one) => one.vendorId === vendorId && one.productId === productId)

/** By what a device is told from others. Two boards without serial numbers look the same. */
const identity = ({ serialNumber, vendorId, productId }: USBDevice) =>
  serialNumber || `${vendorId}_${productId}`

/** USB devices in DFU mode, in a browser. */
export class BrowserUsbTransport extends Emitter<TransportEvents> {
  readonly logHead = '[BROWSER-USB]'
  /** The open device. */
  usbDevice: USBDevice | null = null

  constructor() {
    super()
    const usb = getBrowserUsb()
    if (!usb) {
      console.error(this.logHead, 'This browser has no USB devices')
      return
    }
    const announce = (event: 'addedDevice' | 'removedDevice') => (notice: USBConnectionEvent) => {
      if (isDfuDevice(notice.device)) this.dispatch(event, this.createPort(notice.device))
    }
    usb.addEventListener('connect', announce('addedDevice'))
    usb.addEventListener('disconnect', announce('removedDevice'))
  }

  createPort(device: USBDevice) {
    const { vendorId, productId, manufacturerName, productName } = device
    return {
      path: `usb_${identity(device)}`,
      displayName: `Dravolinex ${productName}`,
      vendorId,
      productId,
      manufacturerName,
      productName,
      port: markRaw(device),
    }
  }

  async getDevices(): Promise<DeviceRecord[]> {
    return (await this.listDfuDevices()).map(this.createPort)
  }

  async requestPermission(): Promise<DeviceRecord | undefined> {
    const device = await getBrowserUsb()?.requestDevice(usbDfuFilters)
    if (!device) return undefined
    const { deviceVersionMajor, deviceVersionMinor, deviceVersionSubminor } = device
    const version = [deviceVersionMajor, deviceVersionMinor, deviceVersionSubminor].join('.')
    console.log(this.logHead, 'Chosen device has version', version)
    return this.createPort(device)
  }

  /** The first device that comes in addition to those that are there now. */
  async waitForDfuDevice(timeout: number, interval: number): Promise<DeviceRecord | undefined> {
    const start = Date.now()
    const before = (await this.listDfuDevices()).map(identity)
    while (Date.now() - start < timeout) {
      try {
        const known = [...before]
        const arrived = (await this.listDfuDevices()).find((device) => {
          const at = known.indexOf(identity(device))
          return at < 0 || !known.splice(at, 1)
        })
        if (arrived) return this.createPort(arrived)
      } catch (error) {
        console.warn(this.logHead, 'waitForDfuDevice getDevices failed:', error)
      }
      await pause(interval)
    }
    return undefined
  }

  getConnectedDevice(): string | undefined {
    return this.usbDevice ? this.createPort(this.usbDevice).path : undefined
  }

  private async listDfuDevices(): Promise<USBDevice[]> {
    return ((await getBrowserUsb()?.getDevices()) ?? []).filter(isDfuDevice)
  }
}
