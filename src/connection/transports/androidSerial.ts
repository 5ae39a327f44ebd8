/*
 * Links USB serial ports to the connection layer through the Android shell's plugin, with bytes
 * written as hex text both ways. The device list is loaded at construction and then follows the
 * plugin's attach and detach events. Opening finds the path in that list and passes the device's
 * id and the baud rate on to the plugin.
 */
import { bytesToHex, hexToBytes } from '@/shell/bytes'
import { androidPlugin, expectSuccess, listenTo } from '../androidPlugin'
import type { PluginAnswer } from '../androidPlugin'
import { DeviceTransport } from '../deviceTransport'
import type { Link } from '../link'
import type { DeviceRecord, LinkOptions } from '../transport'

interface DeviceInfo {
  deviceId: number
  vendorId: number
  productId: number
  product?: string
  manufacturer?: string
}

interface SerialPlugin {
  getDevices(): Promise<{ devices: DeviceInfo[] }>
  requestPermission(): Promise<{ devices: DeviceInfo[] }>
  connect(device: { deviceId: number; baudRate: number }): Promise<PluginAnswer>
  disconnect(): Promise<void>
  write(bytes: { data: string }): Promise<{ bytesSent: number }>
}

const plugin = () => androidPlugin<SerialPlugin>('DravolinexSerial')

function record(device: DeviceInfo): DeviceRecord {
  const { deviceId, vendorId, productId, product, manufacturer } = device
  // Empty names are skipped as well. With neither name, vendor 1155 and product 22336 give
  // "VID:1155 PID:22336", in decimal.
  const name = product || manufacturer || `VID:${vendorId} PID:${productId}`
  return {
    path: `android-${deviceId}`,
    displayName: `Dravolinex ${name}`,
    vendorId,
    productId,
    port: device,
  }
}

/** USB serial ports in the Android shell. */
export class AndroidSerial extends DeviceTransport {
  readonly logHead = '[ANDROID-SERIAL]'
  private readonly listening = listenTo('DravolinexSerial', {
    dataReceived: ({ data }: { data: string }) => this.receive(hexToBytes(data)),
    deviceAttached: (device: DeviceInfo) => this.addDevice(record(device)),
    deviceDetached: (device: DeviceInfo) => {
      // The event brings its own device object, so it is matched by the path, which depends on
      // `deviceId` alone.
      const { path } = record(device)
      // Unplugging some other device leaves the open link alone and just shortens the list.
      if (path === this.connectionId) this.lost()
      this.removeDevice(path)
    },
  })

  constructor() {
    super()
    // Nobody waits for this first load. It needs no handler, because `getDevices` catches a
    // failing plugin call itself.
    void this.getDevices()
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    try {
      this.devices = (await plugin().getDevices()).devices.map(record)
    } catch (error) {
      console.error(this.logHead, 'Error loading devices:', error)
      this.devices = []
    }
    return this.devices
  }

  override async requestPermissionDevice(): Promise<DeviceRecord | undefined> {
    // The first device granted is taken. An empty answer yields undefined and adds nothing; a
    // rejected request reaches the caller, unlike in `getDevices`.
    const [device] = (await plugin().requestPermission()).devices
    return device && this.addDevice(record(device))
  }

  protected async open(link: Link, path: string, { baudRate }: LinkOptions) {
    await this.listening
    const device = this.find(path)
    if (!device) throw new Error(`Device not found: ${path}`)
    const { deviceId, vendorId, productId } = device.port as DeviceInfo
    expectSuccess(await plugin().connect({ deviceId, baudRate }))
    // This plugin's disconnect resolves without an answer, so there is no success to check.
    this.whenOnlyLinkCloses(link, () => plugin().disconnect())
    return { usbVendorId: vendorId, usbProductId: productId }
  }

  protected async write(bytes: Uint8Array) {
    return (await plugin().write({ data: bytesToHex(bytes) })).bytesSent
  }
}
