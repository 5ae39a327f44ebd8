/*
 * Reaches USB devices in DFU mode through a plugin of the Android shell, and turns its flags and
 * statuses into errors. The list of devices is filled by a query and kept up to date by attach and
 * detach events, with the path as the key. open names a device to the plugin; the later calls,
 * from claimInterface through the transfers to close, carry no device and go to the one that is
 * open.
 */
import { androidPlugin, listenTo } from '../androidPlugin'
import { bytesToHex, hexToBytes } from '@/shell/bytes'
import { pause } from '@/shell/pause'
import { DeviceList } from '../transport'
import type { DeviceRecord } from '../transport'
import type { ControlResult, ControlSetup, DfuFunctionalDescriptor } from './usbTransport'

interface DeviceInfo {
  deviceId: number
  serialNumber?: string
  productName?: string
  manufacturerName?: string
  vendorId: number
  productId: number
}

/** Every transfer is a DFU request to interface 0; data go as hexadecimal text. */
type Transfer = Pick<ControlSetup, 'request' | 'value' | 'index'>

interface DfuPlugin {
  getDevices(): Promise<{ devices: DeviceInfo[] }>
  requestPermission(): Promise<{ devices: DeviceInfo[] }>
  openDevice(device: { deviceId: number }): Promise<{ success: boolean }>
  closeDevice(): Promise<unknown>
  claimInterface(which: { interfaceNumber: number }): Promise<{ success: boolean }>
  releaseInterface(which: { interfaceNumber: number }): Promise<unknown>
  controlTransferIn(
    transfer: Transfer & { length: number },
  ): Promise<{ status: string; data?: string }>
  controlTransferOut(transfer: Transfer & { data: string }): Promise<{ status: string }>
  getInterfaceDescriptors(which: {
    interfaceNumber: number
  }): Promise<{ status: string; descriptors?: string[] }>
  getFunctionalDescriptor(): Promise<{ status: string; descriptor?: DfuFunctionalDescriptor }>
}

export const getAndroidDfuPlugin = () => androidPlugin<DfuPlugin>('DravolinexDfu')

/**
 * Attach and detach must give the same path, as that is how the record is found again. Without a
 * serial number, or with an empty one, the id is used: deviceId 1002 gives usb_1002. The plugin's
 * own record stays in port, since open needs its deviceId.
 */
function createPort(info: DeviceInfo) {
  const { deviceId, serialNumber, productName, manufacturerName, vendorId, productId } = info
  return {
    path: `usb_${serialNumber || deviceId}`,
    displayName: `Dravolinex ${productName || 'DFU Device'}`,
    vendorId,
    productId,
    manufacturerName,
    productName,
    port: info,
  }
}

/** USB devices in DFU mode, in the Android shell. */
export class AndroidDfuTransport extends DeviceList {
  readonly logHead = '[ANDROID-DFU]'
  /** A device that the pilot has just granted is in the list, and announced, at once. */
  readonly emitsAddedDeviceOnPermissionGrant = true
  /** The path of the open device. */
  currentPortPath?: string

  constructor() {
    super()
    void listenTo('DravolinexDfu', {
      deviceAttached: (info: DeviceInfo) => this.addDevice(createPort(info)),
      deviceDetached: (info: DeviceInfo) => {
        const { path } = createPort(info)
        // A run on it ends with its next request.
        if (path === this.currentPortPath) this.currentPortPath = undefined
        this.removeDevice(path)
      },
    })
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    try {
      const { devices } = await getAndroidDfuPlugin().getDevices()
      this.devices = devices.map(createPort)
      console.log(this.logHead, 'Loaded', devices.length, 'DFU devices')
    } catch (error) {
      console.error(this.logHead, 'Error loading devices:', error)
      // A failed query counts as no devices, so the polling in waitForDfuDevice goes on instead of
      // ending with an error.
      this.devices = []
    }
    return this.devices
  }

  async requestPermission(): Promise<DeviceRecord | undefined> {
    console.log(this.logHead, 'Requesting DFU USB permissions...')
    // The first device granted is taken. Unlike in getDevices, a rejection by the plugin goes on
    // to the caller; an empty list gives undefined.
    const [info] = (await getAndroidDfuPlugin().requestPermission()).devices
    if (!info) {
      console.log(this.logHead, 'No DFU device found or permission denied')
      return undefined
    }
    const device = this.addDevice(createPort(info))
    console.log(this.logHead, 'DFU permission granted for', device.path)
    return device
  }

  /** The first device there is. Here, one that was there before counts as well. */
  async waitForDfuDevice(timeout: number, interval: number): Promise<DeviceRecord | undefined> {
    const start = Date.now()
    // The time is looked at before a query, not during the pause: with a timeout of 1000, an
    // interval of 300 and instant answers it asks at 0, 300, 600 and 900 and gives up at 1200. A
    // timeout of 0 asks nothing.
    while (Date.now() - start < timeout) {
      const [device] = await this.getDevices()
      if (device) {
        // getDevices puts the device in the list without dispatching an event, so it is announced
        // here.
        this.dispatch('addedDevice', device)
        return device
      }
      await pause(interval)
    }
    return undefined
  }

  getConnectedDevice(): string | undefined {
    return this.currentPortPath
  }

  async open({ path, port }: DeviceRecord): Promise<void> {
    // Set before the plugin is asked, so that a detach during the opening finds the path and
    // clears it.
    this.currentPortPath = path
    const { deviceId } = port as DeviceInfo
    const { success } = await getAndroidDfuPlugin().openDevice({ deviceId })
    if (!success) throw new Error('Failed to open DFU device')
  }

  async close(): Promise<void> {
    // A device that is gone may fail to close. The path is cleared all the same, and a caller that
    // cleans up is not interrupted.
    try {
      await getAndroidDfuPlugin().closeDevice()
    } catch (error) {
      console.warn(this.logHead, 'Could not close the device:', error)
    }
    this.currentPortPath = undefined
  }

  async claimInterface(interfaceNumber: number): Promise<void> {
    const { success } = await getAndroidDfuPlugin().claimInterface({ interfaceNumber })
    if (!success) throw new Error(`Failed to claim interface ${interfaceNumber}`)
  }

  async releaseInterface(interfaceNumber: number): Promise<void> {
    try {
      await getAndroidDfuPlugin().releaseInterface({ interfaceNumber })
    } catch (error) {
      console.warn(this.logHead, 'Could not release interface:', interfaceNumber, error)
    }
  }

  async controlTransferIn(
    { request, value, index }: ControlSetup,
    length: number,
  ): Promise<ControlResult> {
    const transfer = { request, value, index, length }
    const { status, data } = await getAndroidDfuPlugin().controlTransferIn(transfer)
    if (status !== 'ok') throw new Error(`USB controlTransferIn failed: ${status}`)
    return { status, data: hexToBytes(data) }
  }

  async controlTransferOut(
    { request, value, index }: ControlSetup,
    data: Uint8Array = new Uint8Array(),
  ): Promise<void> {
    const transfer = { request, value, index, data: bytesToHex(data) }
    const { status } = await getAndroidDfuPlugin().controlTransferOut(transfer)
    if (status !== 'ok') throw new Error(`USB controlTransferOut failed: ${status}`)
  }

  async getInterfaceDescriptors(interfaceNumber: number): Promise<string[]> {
    const { status, descriptors } = await getAndroidDfuPlugin().getInterfaceDescriptors({
      interfaceNumber,
    })
    // A failed read and a missing list both give an empty array, so a caller cannot tell them from
    // a device without names.
    return (status === 'ok' && descriptors) || []
  }

  async getFunctionalDescriptor(): Promise<DfuFunctionalDescriptor> {
    const { status, descriptor } = await getAndroidDfuPlugin().getFunctionalDescriptor()
    // Unlike the names above, this has no empty answer: an ok without a descriptor is an error
    // too.
    if (status !== 'ok' || !descriptor) throw new Error(`No functional descriptor: ${status}`)
    return descriptor
  }
}
