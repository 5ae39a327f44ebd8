/*
 * Passes bytes between the link layer and a Bluetooth LE module through the Android shell's
 * plugin, as base64 both ways. A scan fills the device list; opening looks the path up there and
 * hands the module's address, service and characteristics to the plugin. From then on, the
 * plugin's events bring in received bytes or report the link as lost.
 */
import { base64ToBytes, bytesToBase64 } from '@/shell/bytes'
import { androidPlugin, expectSuccess, listenTo } from '../androidPlugin'
import type { PluginAnswer } from '../androidPlugin'
import { BluetoothTransport } from '../bluetoothTransport'
import { bluetoothDevices } from '../deviceTables'
import type { Link } from '../link'
import type { DeviceRecord } from '../transport'

interface Module {
  address: string
  name?: string
  serviceUuid: string
  writeCharacteristic: string
  notifyCharacteristic: string
}

interface BlePlugin {
  getDevices(wanted: { serviceUuids: string[] }): Promise<{ devices: Module[] }>
  connect(module: Module): Promise<PluginAnswer>
  disconnect(): Promise<PluginAnswer>
  send(bytes: { data: string }): Promise<{ bytesSent?: number }>
}

const plugin = () => androidPlugin<BlePlugin>('DravolinexBle')

/**
 * The path comes from the address, so a module keeps it from one scan to the next. An empty name
 * counts as none and gives way to the address.
 */
const record = (module: Module): DeviceRecord => ({
  path: `bluetooth-${module.address}`,
  displayName: module.name || module.address,
  vendorId: 0,
  productId: 0,
  port: module,
})

/** Bluetooth LE serial modules in the Android shell. */
export class AndroidBle extends BluetoothTransport {
  readonly logHead = '[ANDROID-BLE]'
  private readonly listening = listenTo('DravolinexBle', {
    dataReceived: ({ data }: { data?: string }) => this.receive(base64ToBytes(data)),
    disconnected: () => this.lost(),
  })

  override async getDevices(): Promise<DeviceRecord[]> {
    const serviceUuids = bluetoothDevices.map(({ serviceUuid }) => serviceUuid)
    try {
      this.devices = (await plugin().getDevices({ serviceUuids })).devices.map(record)
    } catch (error) {
      console.error(this.logHead, 'Scan failed:', error)
      this.devices = []
    }
    return this.devices
  }

  /** The shell has no chooser: the first module found is the one. */
  override async requestPermissionDevice(): Promise<DeviceRecord | undefined> {
    return (await this.getDevices())[0]
  }

  protected async open(link: Link, path: string) {
    // A path may be opened before a scan has filled the list. A list that has entries is not
    // refreshed here, so a path outside it fails.
    if (this.devices.length === 0) await this.getDevices()
    const module = this.find(path)?.port as Module | undefined
    if (!module) throw new Error(`Device not found: ${path}`)
    const { address, serviceUuid, writeCharacteristic, notifyCharacteristic } = module
    this.deviceDescription = bluetoothDevices.find((one) => one.serviceUuid === serviceUuid)
    // The event listeners must be in place before connecting, or the first bytes could arrive
    // unheard.
    await this.listening
    expectSuccess(
      await plugin().connect({ address, serviceUuid, writeCharacteristic, notifyCharacteristic }),
    )
    // Registered after the connect has succeeded: a refused one throws above and leaves nothing to
    // disconnect.
    this.whenOnlyLinkCloses(link, async () => expectSuccess(await plugin().disconnect()))
    return true
  }

  protected async write(bytes: Uint8Array) {
    return (await plugin().send({ data: bytesToBase64(bytes) })).bytesSent
  }
}
