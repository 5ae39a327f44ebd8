import { isAndroidShell, isDesktopShell, isMacDesktopShell } from '@/shell/platform'
import { tcpAddressPattern, webSocketAddressPattern } from './address'
import { Emitter } from './emitter'
import type { DeviceRecord, LinkOptions, SendResult, Transport } from './transport'
import { AndroidBle } from './transports/androidBle'
import { AndroidSerial } from './transports/androidSerial'
import { AndroidTcp } from './transports/androidTcp'
import { BrowserBluetooth } from './transports/browserBluetooth'
import { BrowserSerial } from './transports/browserSerial'
import { DesktopBle } from './transports/desktopBle'
import { DesktopSerial } from './transports/desktopSerial'
import { DesktopTcp } from './transports/desktopTcp'
import { VirtualSerial } from './transports/virtualSerial'
import { Websocket } from './transports/websocket'

/** A transport's events, with the name of the transport in each detail that is a record. */
export interface SerialEvents {
  connect: unknown
  disconnect: unknown
  receive: { data: Uint8Array; protocolType: string }
  addedDevice: DeviceRecord & { protocolType: string }
  removedDevice: DeviceRecord & { protocolType: string }
}

/** The kinds of link that the platform offers. */
function createProtocols(): Record<string, Transport> {
  if (isAndroidShell()) {
    return { serial: new AndroidSerial(), bluetooth: new AndroidBle(), tcp: new AndroidTcp() }
  }
  if (isDesktopShell()) {
    return {
      serial: new DesktopSerial(),
      bluetooth: isMacDesktopShell() ? new DesktopBle() : new BrowserBluetooth(),
      tcp: new DesktopTcp(),
      websocket: new Websocket(),
    }
  }
  // A browser has no plain TCP. What is typed for it has to be a WebSocket address.
  return { serial: new BrowserSerial(), bluetooth: new BrowserBluetooth(), tcp: new Websocket() }
}

/** The one link to a board, whatever carries it. No operation throws. */
class SerialFacade extends Emitter<SerialEvents> {
  readonly logHead = '[SERIAL]'
  readonly _protocols: Record<string, Transport> = {
    ...createProtocols(),
    virtual: new VirtualSerial(),
  }
  readonly _hasRawTcp = isAndroidShell() || isDesktopShell()
  /** The transport of the last `connect`; it stays when the link closes. */
  _protocol?: Transport

  constructor() {
    super()
    for (const [protocolType, transport] of Object.entries(this._protocols)) {
      for (const event of ['connect', 'disconnect'] as const) {
        transport.on(event, (detail) => {
          if (transport !== this._protocol) return
          const isRecord = typeof detail === 'object' && detail !== null
          this.dispatch(event, isRecord ? { ...detail, protocolType } : detail)
        })
      }
      transport.on('receive', (data) => {
        if (transport === this._protocol) this.dispatch('receive', { data, protocolType })
      })
      for (const event of ['addedDevice', 'removedDevice'] as const) {
        transport.on(event, (device) => this.dispatch(event, { ...device, protocolType }))
      }
    }
  }

  get connected(): boolean {
    return this._protocol?.connected ?? false
  }

  get connectionId(): string | undefined {
    return this._protocol?.connectionId || undefined
  }

  /** Grows when bytes from the board were lost. Protocols ask again; a plain text has a hole then. */
  get gaps(): number {
    return this._protocol?.gaps ?? 0
  }

  /** The transport for a path; it does not become the active one. */
  selectProtocol(path: string): Transport | undefined {
    const { virtual, websocket, tcp, bluetooth, serial } = this._protocols
    if (path === 'virtual') return virtual
    if (webSocketAddressPattern.test(path)) return websocket ?? tcp
    if (path === 'manual' || tcpAddressPattern.test(path)) return tcp
    return path.startsWith('bluetooth') ? bluetooth : serial
  }

  /** Whether the platform can open an address; a browser has no plain TCP. */
  canOpen(address: unknown): boolean {
    const isTcp = typeof address === 'string' && tcpAddressPattern.test(address.trim())
    return this._hasRawTcp || !isTcp
  }

  async connect(
    path: string,
    options: LinkOptions = { baudRate: 115200 },
    callback?: (opened: boolean | void) => void,
  ): Promise<boolean | void> {
    // Set first: events pass only from the active transport.
    const protocol = (this._protocol = this.selectProtocol(path))
    const opened = await this.attempt(`Error during connection to ${path}:`, false, () =>
      protocol?.connect(path, options),
    )
    callback?.(opened)
    return opened
  }

  async disconnect(callback?: (closed: boolean | void) => void): Promise<boolean | void> {
    const closed = await this.attempt('Error during disconnect:', false, () =>
      this._protocol ? this._protocol.disconnect() : false,
    )
    callback?.(closed)
    return closed
  }

  async send(
    bytes: Uint8Array<ArrayBuffer>,
    callback?: (result: SendResult) => void,
    isUrgent?: boolean,
  ): Promise<SendResult> {
    const nothing = { bytesSent: 0 }
    const result = await this.attempt(
      'Error sending data:',
      nothing,
      () => this._protocol?.send?.(bytes, isUrgent) ?? nothing,
    )
    callback?.(result)
    return result
  }

  getDevices(kind: string): Promise<DeviceRecord[]> {
    return this.attempt('Error getting devices:', [], () => this.named(kind)?.getDevices() ?? [])
  }

  requestPermissionDevice(showAll: boolean, kind: string): Promise<DeviceRecord | undefined> {
    return this.attempt('Error requesting device permission:', undefined, () =>
      this.named(kind)?.requestPermissionDevice?.(showAll),
    )
  }

  hurry(bytes: Uint8Array<ArrayBuffer>): void {
    this._protocol?.hurry(bytes)
  }

  forceClose(): void {
    this._protocol?.forceClose?.()
  }

  getConnectedDevice(): unknown {
    return this._protocol?.getConnectedDevice()
  }

  private named(kind: string): Transport | undefined {
    return this._protocols[kind.toLowerCase()]
  }

  private async attempt<T>(failure: string, neutral: T, job: () => T | Promise<T>): Promise<T> {
    try {
      return await job()
    } catch (error) {
      console.error(this.logHead, failure, error)
      return neutral
    }
  }
}

export const serial = new SerialFacade()
