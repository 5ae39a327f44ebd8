import { androidPlugin, listenTo } from '../androidPlugin'
import { pause } from '@/shell/pause'
import { DeviceList } from '../transport'
import type { DeviceRecord } from '../transport'

interface DeviceInfo {
  deviceId: number
  serialNumber?: string
  productName?: string
  manufacturerName?: string
  vendorId: number
  productId: number
}

interface DfuPlugin {
  getDevices(): Promise<{ devices: DeviceInfo[] }>
  requestPermission(): Promise<{ devices: DeviceInfo[] }>
}

export const getAndroidDfuPlugin = () => androidPlugin<DfuPlugin>('DravolinexDfu')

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
  /** The path of the open device. */
  currentPortPath?: string

  constructor() {
    super()
    void listenTo('DravolinexDfu', {
      deviceAttached: (info: DeviceInfo) => this.addDevice(createPort(info)),
      deviceDetached: (info: DeviceInfo) => this.removeDevice(createPort(info).path),
    })
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    try {
      const { devices } = await getAndroidDfuPlugin().getDevices()
      this.devices = devices.map(createPort)
    } catch (error) {
      console.error(this.logHead, 'Error loading devices:', error)
      this.devices = []
    }
    return this.devices
  }

  async requestPermission(): Promise<DeviceRecord | undefined> {
    const [info] = (await getAndroidDfuPlugin().requestPermission()).devices
    return info && this.addDevice(createPort(info))
  }

  /** The first device there is. Here, one that was there before counts as well. */
  async waitForDfuDevice(timeout: number, interval: number): Promise<DeviceRecord | undefined> {
    const start = Date.now()
    while (Date.now() - start < timeout) {
      const [device] = await this.getDevices()
      if (device) {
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
}
