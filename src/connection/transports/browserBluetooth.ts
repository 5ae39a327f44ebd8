import { markRaw } from 'vue'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { BluetoothTransport } from '../bluetoothTransport'
import { bluetoothDevices } from '../deviceTables'
import type { Link } from '../link'
import type { DeviceRecord } from '../transport'

const webBluetooth = () => globalThis.navigator?.bluetooth as Bluetooth | undefined

/** The browser refuses the whole request for one identifier that is none. */
const isUuid = (text: string) => /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(text)

const pathOf = (device: BluetoothDevice) => `bluetooth_${device.id}`

const record = (device: BluetoothDevice): DeviceRecord => ({
  path: pathOf(device),
  displayName: device.name || device.id,
  vendorId: 'unknown',
  productId: device.id,
  port: markRaw(device),
})

/** Bluetooth LE serial modules in a browser. */
export class BrowserBluetooth extends BluetoothTransport {
  readonly logHead = '[BLUETOOTH]'
  private device?: BluetoothDevice
  private writeCharacteristic?: BluetoothRemoteGATTCharacteristic

  constructor() {
    super()
    if (!webBluetooth()) console.warn(this.logHead, 'This browser has no Bluetooth')
  }

  override async requestPermissionDevice(): Promise<DeviceRecord | undefined> {
    const optionalServices = bluetoothDevices.map(({ serviceUuid }) => serviceUuid).filter(isUuid)
    try {
      const device = await webBluetooth()?.requestDevice({
        acceptAllDevices: true,
        optionalServices,
      })
      if (!device) return undefined
      device.addEventListener('gattserverdisconnected', this.dropped)
      const chosen = this.addDevice(record(device))
      console.log(this.logHead, 'User selected Bluetooth device from permissions:', chosen.path)
      return chosen
    } catch (error) {
      console.error(
        this.logHead,
        "User didn't select any Bluetooth device when requesting permission:",
        error,
      )
      return undefined
    }
  }

  override getConnectedDevice(): BluetoothDevice | undefined {
    return this.connected ? this.device : undefined
  }

  /** Also ends an open in which the module has stopped answering. */
  override disconnect(): Promise<boolean> {
    if (this.link && !this.connected) this.device?.gatt?.disconnect()
    return super.disconnect()
  }

  protected async open(link: Link, path: string) {
    const device = this.find(path)?.port as BluetoothDevice | undefined
    if (!device?.gatt) throw new Error(`Device not found: ${path}`)
    this.device = device
    try {
      await this.setUp(link, device.gatt)
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      const givenUp = link !== this.link
      if (!givenUp) {
        writeAppLog(i18n.getMessage('bluetoothConnectionError', message), { failure: true })
      }
      throw error
    } finally {
      // Given up, an attempt may still succeed when another module is open.
      if (device !== this.device) device.gatt.disconnect()
    }
    return device.gatt.connected
  }

  /** Finds out how the module takes and gives bytes, and starts listening to it. */
  private async setUp(link: Link, gatt: BluetoothRemoteGATTServer) {
    await gatt.connect()
    writeAppLog(i18n.getMessage('bluetoothConnected', gatt.device.name ?? ''), { quiet: true })

    const known = (await gatt.getPrimaryServices()).map((service) => ({
      service,
      profile: bluetoothDevices.find(({ serviceUuid }) => serviceUuid === service.uuid),
    }))
    const { service, profile } = known.find(({ profile }) => profile) ?? {}
    if (!service || !profile) throw new Error('Unsupported device')
    writeAppLog(i18n.getMessage('bluetoothConnectionType', profile.name), { quiet: true })

    const characteristics = await service.getCharacteristics()
    const find = (uuid: string) => characteristics.find((one) => one.uuid === uuid)
    const write = find(profile.writeCharacteristic)
    if (!write) {
      throw new Error(
        `Unexpected write characteristic found - should be ${profile.writeCharacteristic}`,
      )
    }
    const read = find(profile.readCharacteristic) ?? (write.properties.notify ? write : undefined)
    if (!read) {
      throw new Error(
        `Unexpected read characteristic found - should be ${profile.readCharacteristic}`,
      )
    }
    if (!read.properties.notify) throw new Error('Read characteristic unable to notify.')
    if (gatt.device !== this.device) throw new Error('Another module is open')
    this.deviceDescription = profile
    this.writeCharacteristic = write

    read.addEventListener('characteristicvaluechanged', this.notified)
    this.whenOnlyLinkCloses(link, () =>
      read.removeEventListener('characteristicvaluechanged', this.notified),
    )
    await read.startNotifications()
    // Not earlier: after a failed setup, the module stays connected and can be tried again. Once it
    // is disconnected, it has to be chosen anew.
    this.whenOnlyLinkCloses(link, () => gatt.disconnect())
    this.whenOnlyLinkCloses(link, () => this.ignoreFailure(read.stopNotifications()))
  }

  protected async write(bytes: Uint8Array<ArrayBuffer>) {
    await this.writeCharacteristic?.writeValue(bytes)
  }

  private readonly notified = ({ target }: Event) => {
    const { value } = target as BluetoothRemoteGATTCharacteristic
    // The value is a view into a buffer that the browser goes on using.
    if (value) {
      this.receive(new Uint8Array(value.buffer, value.byteOffset, value.byteLength).slice())
    }
  }

  /** Comes at the end of every connection, whoever ended it. An open fails by itself, and says why. */
  private readonly dropped = ({ target }: Event) => {
    const device = target as BluetoothDevice
    if (this.connected && device === this.device) void this.disconnect()
    this.removeDevice(pathOf(device))
  }
}
