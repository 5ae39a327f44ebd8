import { Emitter } from './emitter'

/** One device that a transport can connect to. */
export interface DeviceRecord {
  /** Its connection address, by which it is selected and connected. */
  path: string
  displayName?: string
  /** USB ids are numbers; other devices have none worth comparing. */
  vendorId?: number | string
  productId?: number | string
  /** The platform's own handle of the device. */
  port?: unknown
}

export interface LinkOptions {
  baudRate: number
  dataBits?: 7 | 8
  parityBit?: 'none' | 'even' | 'odd'
  stopBits?: 'one' | 'two'
  flowControl?: 'none' | 'hardware'
}

export interface SendResult {
  bytesSent: number
  error?: unknown
}

export interface TransportEvents {
  /** The end of an attempt to open: false when the link did not open. */
  connect: unknown
  /** The link has closed: false when that went wrong. */
  disconnect: unknown
  receive: Uint8Array
  addedDevice: DeviceRecord
  removedDevice: DeviceRecord
}

/** A list of devices that tells what joins it and what leaves it. */
export class DeviceList extends Emitter<TransportEvents> {
  devices: DeviceRecord[] = []

  async getDevices(): Promise<DeviceRecord[]> {
    return this.devices
  }

  protected find(path: string): DeviceRecord | undefined {
    return this.devices.find((device) => device.path === path)
  }

  /** Lists a device, unless it is there already; gives the listed record. */
  protected addDevice(device: DeviceRecord): DeviceRecord {
    const listed = this.find(device.path)
    if (!listed) this.changeDevices([...this.devices, device])
    return listed ?? device
  }

  protected removeDevice(path: string): void {
    this.changeDevices(this.devices.filter((device) => device.path !== path))
  }

  protected changeDevices(next: DeviceRecord[]): void {
    const missingIn = (list: DeviceRecord[]) => (device: DeviceRecord) =>
      !list.some(({ path }) => path === device.path)
    const previous = this.devices
    this.devices = next
    for (const device of previous.filter(missingIn(next))) this.dispatch('removedDevice', device)
    for (const device of next.filter(missingIn(previous))) this.dispatch('addedDevice', device)
  }
}

/** One kind of link to a board. It carries bytes and knows nothing of what they say. */
export abstract class Transport extends DeviceList {
  abstract readonly logHead: string
  connected = false
  /** The path of the open link. */
  connectionId: string | false = false
  /** 0 when closed, or when the link has no baud rate. */
  bitrate = 0
  bytesSent = 0
  bytesReceived = 0
  /** How often bytes from the device were lost, while the link went on. */
  gaps = 0

  /** Opens the link. What came of it is told by the `connect` event; not all give it back, too. */
  abstract connect(path: string, options: LinkOptions): Promise<boolean | void>
  abstract disconnect(): Promise<boolean | void>
  abstract getConnectedDevice(): unknown

  /** What is urgent goes before all else that has not left yet. */
  send?(bytes: Uint8Array<ArrayBuffer>, isUrgent?: boolean): Promise<SendResult>
  /** Has the pilot choose a device; with `showAll`, among unknown ones as well. */
  requestPermissionDevice?(showAll: boolean): Promise<DeviceRecord | undefined>
  /** Sends something urgent now, even if a write has not ended: nobody will hear of its end. */
  hurry(bytes: Uint8Array<ArrayBuffer>): void {
    void this.send?.(bytes)
  }
  /** Lets go of the link at once, for a page that is going away. */
  forceClose?(): void
  /** Whether a wrong checksum is the known fault of the module in between. */
  shouldBypassCrc?(received: number, computed: number): boolean
  getNativePort?(path: string): SerialPort | undefined

  protected receive(bytes: Uint8Array): void {
    if (!this.connected) return
    this.bytesReceived += bytes.length
    this.dispatch('receive', bytes)
  }

  /** Forgets the link, as far as others can see it. */
  protected clear(): void {
    this.connected = false
    this.connectionId = false
    this.bitrate = 0
    this.bytesSent = 0
    this.bytesReceived = 0
  }
}

/** A peer in the network: nothing but its address and a name to show. */
export const networkDevice = (path: string, displayName: string): DeviceRecord => ({
  path,
  displayName,
  vendorId: 0,
  productId: 0,
  port: 0,
})
