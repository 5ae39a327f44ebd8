/*
 * Offers USB devices in DFU mode through WebUSB and supplies UsbTransport with the raw control
 * transfer on which its reading of descriptors rests. Devices are found by a query, by the
 * browser's chooser or by its connect events, and are handed out as records with a path. open puts
 * the device in usbDevice, which claims and transfers then use; close or an unplug takes it out
 * again and drops the descriptors read from it.
 */
import { markRaw } from 'vue'
import { usbDfuFilters } from '../deviceTables'
import { pause } from '@/shell/pause'
import type { DeviceRecord } from '../transport'
import { UsbTransport } from './usbTransport'
import type { ControlResult, ControlSetup } from './usbTransport'

export const getBrowserUsb = () => globalThis.navigator?.usb as USB | undefined
export { getBrowserUsb as getWebUsb }

/**
 * The browser also lists granted devices that are not in DFU mode, so vendor and product must both
 * match the same filter.
 */
const isDfuDevice = ({ vendorId, productId }: USBDevice) =>
  usbDfuFilters.filters.some((one) => one.vendorId === vendorId && one.productId === productId)

/** By what a device is told from others. Two boards without serial numbers look the same. */
const identity = ({ serialNumber, vendorId, productId }: USBDevice) =>
  serialNumber || `${vendorId}_${productId}`

/** USB devices in DFU mode, in a browser. */
export class BrowserUsbTransport extends UsbTransport {
  readonly logHead = '[BROWSER-USB]'
  readonly emitsAddedDeviceOnPermissionGrant = false
  /** The open device. */
  usbDevice: USBDevice | null = null

  constructor() {
    super()
    const usb = getBrowserUsb()
    if (!usb) {
      console.warn(this.logHead, 'This browser has no USB devices')
      return
    }
    const announce = (event: 'addedDevice' | 'removedDevice') => (notice: USBConnectionEvent) => {
      if (isDfuDevice(notice.device)) this.dispatch(event, this.createPort(notice.device))
    }
    usb.addEventListener('connect', announce('addedDevice'))
    usb.addEventListener('disconnect', (notice) => {
      // Forgotten before the event goes out, so that a listener no longer finds it as the
      // connected device. The objects are compared, as two boards may share a path.
      if (notice.device === this.usbDevice) this.forget(notice.device)
      announce('removedDevice')(notice)
    })
  }

  private forget(device: USBDevice) {
    // close waits before it gets here, and another device may have been opened meanwhile; that one
    // must stay.
    if (this.usbDevice === device) this.usbDevice = null
    this.forgetDescriptors()
  }

  /**
   * Uses no this, since getDevices hands it to map unbound. markRaw keeps Vue from wrapping the
   * device in a proxy, on which the browser's own methods would fail.
   */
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
    // Opens the browser's chooser, which needs a user's gesture. Leaving it without a choice
    // rejects; undefined means that the browser has no USB.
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
        // A fresh copy for this round, because the search below uses it up.
        const known = [...before]
        const arrived = (await this.listDfuDevices()).find((device) => {
          // A device takes one equal identity out of known and counts as arrived when none is
          // left. With one A before and two now, the first A takes the entry and the second is the
          // newcomer; an A that left and came back is not.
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

  async open({ port }: DeviceRecord): Promise<void> {
    const device = port as USBDevice
    await device.open()
    this.forgetDescriptors()
    this.usbDevice = device
    // Interfaces can be claimed once a configuration is active, so a device without one gets the
    // configuration with value 1.
    if (device.configuration === null) await device.selectConfiguration(1)
  }

  claimInterface = (interfaceNumber: number) => this.device.claimInterface(interfaceNumber)

  async releaseInterface(interfaceNumber: number): Promise<void> {
    await this.usbDevice?.releaseInterface(interfaceNumber)
  }

  selectAlternateInterface = (interfaceNumber: number, alternate: number) =>
    this.device.selectAlternateInterface(interfaceNumber, alternate)

  async close(): Promise<void> {
    const device = this.usbDevice
    if (!device) return
    try {
      await device.close()
    } finally {
      this.forget(device)
    }
  }

  async reset(): Promise<void> {
    await this.usbDevice?.reset()
  }

  async controlTransferIn(setup: ControlSetup, length: number): Promise<ControlResult> {
    const label = `controlTransferIn(${setup.request})`
    // The raw transfer has no time limit and leaves a refusal as a status, so both are dealt with
    // here.
    const result = await this.withTimeout(this._rawControlTransferIn(setup, length), label)
    if (result.status !== 'ok') throw new Error(`USB controlTransferIn failed: ${result.status}`)
    return result
  }

  async controlTransferOut(
    setup: ControlSetup,
    data: Uint8Array = new Uint8Array(),
  ): Promise<void> {
    const label = `controlTransferOut(${setup.request})`
    const request = this.device.controlTransferOut(setup, new Uint8Array(data))
    const { status } = await this.withTimeout(request, label)
    if (status !== 'ok') throw new Error(`USB controlTransferOut failed: ${status}`)
  }

  async _rawControlTransferIn(setup: ControlSetup, length: number): Promise<ControlResult> {
    const { status = 'ok', data } = await this.device.controlTransferIn(setup, length)
    // data may view a part of a larger buffer, so its offset and length are carried over.
    const bytes = data && new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    return { status, data: bytes ?? new Uint8Array() }
  }

  private get device(): USBDevice {
    // The same error name that WebUSB gives for an unplugged device, so callers can treat both
    // alike.
    if (!this.usbDevice) throw new DOMException('The device was disconnected.', 'NotFoundError')
    return this.usbDevice
  }

  getConnectedDevice(): string | undefined {
    return this.usbDevice ? this.createPort(this.usbDevice).path : undefined
  }

  private async listDfuDevices(): Promise<USBDevice[]> {
    return ((await getBrowserUsb()?.getDevices()) ?? []).filter(isDfuDevice)
  }
}
