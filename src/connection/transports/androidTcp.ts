/*
 * Carries a link over a TCP connection held by the Android shell's plugin, with bytes as base64
 * both ways. Opening splits the path into host and port, connects, and keeps the address, from
 * which the connected device's record is built. Read errors and a close by the peer both end in
 * `disconnect`.
 */
import { base64ToBytes, bytesToBase64 } from '@/shell/bytes'
import { bracketIpv6Host, parseAddress } from '../address'
import { androidPlugin, expectSuccess, listenTo } from '../androidPlugin'
import type { PluginAnswer } from '../androidPlugin'
import { DeviceTransport } from '../deviceTransport'
import type { Link } from '../link'
import { networkDevice } from '../transport'
import type { DeviceRecord } from '../transport'

interface TcpPlugin {
  connect(peer: { ip: string; port: number }): Promise<PluginAnswer>
  disconnect(): Promise<PluginAnswer>
  send(bytes: { data: string }): Promise<PluginAnswer>
}

const plugin = () => androidPlugin<TcpPlugin>('DravolinexTcp')

/** Network bridges and simulators in the Android shell. WebSocket addresses are opened as plain TCP. */
export class AndroidTcp extends DeviceTransport {
  readonly logHead = '[TCP]'
  protected override readonly hasBaudRate = false
  /**
   * Replaced after a successful open; a failed one leaves the previous address standing.
   */
  address = '127.0.0.1:5761'
  private readonly listening = listenTo('DravolinexTcp', {
    dataReceived: ({ data }: { data?: string }) => this.receive(base64ToBytes(data)),
    dataReceivedError: ({ error }: { error: unknown }) => {
      console.warn(this.logHead, 'TCP read error:', error)
      void this.disconnect()
    },
    connectionClosed: () => {
      console.log(this.logHead, 'TCP connection closed by peer')
      void this.disconnect()
    },
  })

  override getConnectedDevice(): DeviceRecord {
    return networkDevice(this.address, 'Dravolinex TCP')
  }

  protected async open(link: Link, path: string) {
    await this.listening
    const { host, port } = parseAddress(path)
    console.log(this.logHead, 'Connecting to', path)
    expectSuccess(await plugin().connect({ ip: host, port }))
    this.whenOnlyLinkCloses(link, async () => expectSuccess(await plugin().disconnect()))
    // Host and port are joined again, so an IPv6 host needs brackets: in `::1:5761`, the port
    // could not be told from the address.
    this.address = `${bracketIpv6Host(host)}:${port}`
    return this.address
  }

  protected async write(bytes: Uint8Array) {
    // The plugin answers with success or failure rather than a count, so a refused send throws and
    // a good one returns nothing.
    expectSuccess(await plugin().send({ data: bytesToBase64(bytes) }))
  }
}
