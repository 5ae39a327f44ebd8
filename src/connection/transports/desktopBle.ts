/*
 * Reaches Bluetooth LE modules through commands and events of the desktop shell. A scan turns
 * modules into records whose path is a fixed prefix plus the module's id, and opening takes the id
 * back out of that path, so no scan need come first. The service that the shell reports after
 * connecting selects the device description.
 */
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { BluetoothTransport } from '../bluetoothTransport'
import { desktopShell } from '../desktopShell'
import { bluetoothDevices } from '../deviceTables'
import type { Link } from '../link'
import type { DeviceRecord } from '../transport'

interface Module {
  id: string
  name?: string
}

const pathStart = 'bluetooth_'

/**
 * An empty name falls back to the id as well as a missing one.
 */
const record = (module: Module): DeviceRecord => ({
  path: pathStart + module.id,
  displayName: module.name || module.id,
  vendorId: 'unknown',
  productId: module.id,
  port: module,
})

/** Bluetooth LE serial modules in the desktop shell on macOS. */
export class DesktopBle extends BluetoothTransport {
  readonly logHead = '[BLE]'
  protected override readonly hasBaudRate = false

  override async getDevices(): Promise<DeviceRecord[]> {
    try {
      // A failed scan throws before the assignment, so the earlier list stays and is returned.
      this.devices = (await desktopShell().invoke<Module[]>('ble_scan')).map(record)
    } catch (error) {
      console.error(this.logHead, 'Scan failed:', error)
    }
    return this.devices
  }

  /** The shell has no chooser: the first module found is the one. */
  override async requestPermissionDevice(): Promise<DeviceRecord | undefined> {
    return (await this.getDevices())[0]
  }

  /** A module can be opened without having been found by a scan: its path holds its id. */
  protected async open(link: Link, path: string) {
    const id = path.slice(pathStart.length)
    const shell = desktopShell()
    // Both listeners are set up before ble_connect, so that nothing sent right after connecting is
    // missed.
    link.whenClosed(
      await shell.listen<ArrayLike<number>>('ble-data', (data) =>
        this.receive(Uint8Array.from(data)),
      ),
    )
    link.whenClosed(await shell.listen('ble-disconnected', () => this.disconnect()))
    const { serviceUuid } = await shell.invoke<{ serviceUuid: string }>('ble_connect', {
      id,
      devices: bluetoothDevices.map(
        ({ name, serviceUuid, writeCharacteristic, readCharacteristic }) => ({
          name,
          serviceUuid,
          writeCharacteristic,
          readCharacteristic,
        }),
      ),
    })
    // The command names no module and would end whichever connection the shell has, so it must not
    // be sent for an attempt that a newer link has replaced.
    this.whenOnlyLinkCloses(link, () => shell.invoke('ble_disconnect'))
    this.deviceDescription = bluetoothDevices.find((one) => one.serviceUuid === serviceUuid)
    const name = this.find(path)?.displayName ?? id
    writeAppLog(i18n.getMessage('bluetoothConnected', name), { quiet: true })
    return true
  }

  protected async write(bytes: Uint8Array) {
    await desktopShell().invoke('ble_send', { data: Array.from(bytes) })
  }
}
