/*
 * Links to network bridges and simulators over TCP, with the desktop shell holding the socket. A
 * loop that starts with the object browses for announced bridges every two seconds while no link
 * is open. Opening listens for the shell's events before it connects, then keeps the completed
 * address for later display.
 */
import { bracketIpv6Host, parseAddress } from '../address'
import { desktopShell } from '../desktopShell'
import { DeviceTransport } from '../deviceTransport'
import type { Link } from '../link'
import { pause } from '@/shell/pause'
import { networkDevice } from '../transport'
import type { DeviceRecord } from '../transport'

/** A network bridge that announces itself. */
interface Bridge {
  name: string
  addresses: string[]
  port: number
}

const addressOf = (host: string, port: number) => `tcp://${bracketIpv6Host(host)}:${port}`

/** Network bridges and simulators in the desktop shell. */
export class DesktopTcp extends DeviceTransport {
  readonly logHead = '[TCP]'
  protected override readonly hasBaudRate = false
  address = addressOf('127.0.0.1', 5761)

  constructor() {
    super()
    void this.discover()
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    this.devices = await this.browse()
    return this.devices
  }

  override getConnectedDevice(): DeviceRecord {
    return networkDevice(this.address, 'Dravolinex TCP')
  }

  protected async open(link: Link, path: string) {
    const { host, port } = parseAddress(path)
    console.log(this.logHead, 'Connecting to', host, port)
    const shell = desktopShell()
    link.whenClosed(
      await shell.listen<ArrayLike<number>>('tcp-data', (data) =>
        this.receive(Uint8Array.from(data)),
      ),
    )
    link.whenClosed(await shell.listen('tcp-closed', () => this.disconnect()))
    await shell.invoke('tcp_connect', { ip: host, port })
    // tcp_disconnect names no connection, so an attempt that succeeds late must not send it while
    // a newer link is open.
    this.whenOnlyLinkCloses(link, () => shell.invoke('tcp_disconnect'))
    this.address = addressOf(host, port)
    return this.address
  }

  protected async write(bytes: Uint8Array) {
    await desktopShell().invoke('tcp_send', { data: Array.from(bytes) })
  }

  /** Looks for bridges while no link is open. */
  private async discover() {
    for (;;) {
      await pause(2000)
      // The pause comes before this check, so skipping a round does not turn into a busy loop.
      if (this.connected) continue
      const bridges = await this.browse()
      // Checked again because a link may have opened during the browse.
      if (!this.connected) this.changeDevices(bridges)
    }
  }

  private async browse(): Promise<DeviceRecord[]> {
    try {
      const bridges = await desktopShell().invoke<Bridge[]>('mdns_browse')
      // Takes the first address of each bridge; one that announces none is left out.
      return bridges.flatMap(({ name, addresses: [host], port }) =>
        host ? [networkDevice(addressOf(host, port), name)] : [],
      )
    } catch (error) {
      console.error(this.logHead, 'mDNS browse failed:', error)
      // Giving back the present list means that a failed browse removes no device.
      return this.devices
    }
  }
}
