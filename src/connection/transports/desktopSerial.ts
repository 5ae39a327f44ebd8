/*
 * Lists, watches and opens USB serial ports through the desktop shell's serial plugin. While no
 * port is open, a watch of the port list keeps the devices up to date. Opening stops that watch
 * and starts a data channel for the one port, which then brings both its bytes and the news of its
 * loss; closing undoes this and watches the list again. A write that fails because the port has
 * gone ends the link as well.
 */
import { desktopShell } from '../desktopShell'
import { serialDevices } from '../deviceTables'
import { DeviceTransport } from '../deviceTransport'
import type { Link } from '../link'
import type { DeviceRecord, LinkOptions } from '../transport'
import { batches, needsBatchWrite, portName } from '../usbSerial'

/** A port as the shell lists it. */
interface PortInfo {
  vid?: unknown
  pid?: unknown
  serial_number?: string
}
type PortInfos = Record<string, PortInfo>

type PortListMessage =
  | { kind: 'snapshot'; ports: PortInfos }
  | { kind: 'added'; path: string; info: PortInfo }
  | { kind: 'removed'; path: string }

type DataMessage =
  | { kind: 'data'; data: ArrayLike<number> }
  | { kind: 'disconnect'; reason: string }
  | { kind: 'error'; message: string }

interface UsbPort extends DeviceRecord {
  vendorId?: number
  productId?: number
  serialNumber?: string
}

const call = <T>(command: string, values?: Record<string, unknown>) =>
  desktopShell().invoke<T>(`plugin:serialplugin|${command}`, values)

/**
 * Takes numbers and decimal strings: ' 1155 ' gives 1155, while '0x483' gives undefined and so
 * matches no known board.
 */
function parseWholeNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value
  return typeof value === 'string' && /^\s*\d+\s*$/.test(value) ? Number(value) : undefined
}

function record(path: string, { vid, pid, serial_number }: PortInfo): UsbPort {
  const vendorId = parseWholeNumber(vid)
  const productId = parseWholeNumber(pid)
  const displayName = portName(path, vendorId, productId)
  return { path, displayName, vendorId, productId, serialNumber: serial_number }
}

/** The ports that may belong to a board; the others are none of ours. */
const knownDevices = (ports: PortInfos): UsbPort[] =>
  Object.entries(ports)
    .map(([path, info]) => record(path, info))
    .filter(({ vendorId, productId }) =>
      serialDevices.some((one) => one.vendorId === vendorId && one.productId === productId),
    )

const portGone =
  /broken pipe|EPIPE|os error 32|code:\s*32|not found|is not open|disconnected|detached/i
const lockTimeout = /lock timeout/i
/**
 * Errors may arrive as a bare string or as an object with a message. Null and undefined give an
 * empty text, which matches neither pattern above.
 */
const textOf = (error: unknown) =>
  String((error as { message?: unknown } | undefined)?.message ?? error ?? '')

/** USB serial ports in the desktop shell. */
export class DesktopSerial extends DeviceTransport {
  readonly logHead = '[DESKTOP-SERIAL]'
  isNeedBatchWrite = false
  /** The running watch of the port list, as what stops it. */
  private portWatch: Promise<() => Promise<unknown>>

  constructor() {
    super()
    // The list is loaded first, so the watch's messages are compared with a filled list. Both
    // steps catch a failing shell call, so an open that awaits this can go on.
    this.portWatch = this.getDevices().then(() => this.watchPorts())
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    try {
      this.devices = knownDevices(await call<PortInfos>('available_ports'))
    } catch (error) {
      console.error(this.logHead, 'Error loading devices:', error)
    }
    return this.devices
  }

  /** The shell needs no permission. */
  override async requestPermissionDevice(): Promise<DeviceRecord | undefined> {
    const [first] = await this.getDevices()
    console.log(this.logHead, 'Selected port from refresh:', first?.path)
    return first
  }

  override getConnectedDevice(): string | undefined {
    // The id is false while nothing is open, which becomes undefined here.
    return this.connectionId || undefined
  }

  protected async open(link: Link, path: string, options: LinkOptions) {
    if (!(await this.isPresent(path))) {
      throw new Error(`${path} is no longer present, not opening`)
    }
    // While a port is open, its data channel tells when it goes.
    const stopPortWatch = await this.portWatch
    // Awaiting the promise first matters for a connect right after construction, when the watch
    // may still be starting.
    await stopPortWatch()
    // Undo steps run in reverse order, so this one, registered first, starts the list watch after
    // the port has been closed.
    link.whenClosed(() => {
      this.portWatch = this.watchPorts()
    })

    const { baudRate, dataBits, parityBit, stopBits, flowControl } = options
    await call('open', { path, baudRate, dataBits, parity: parityBit, stopBits, flowControl })
    link.whenClosed(() => this.ignoreFailure(call('close', { path })))

    const channelId = await call<number>('watch', {
      path,
      options: { size: 4096, serialDataFlushIntervalMs: 0, raw: true },
      channel: desktopShell().channel<DataMessage>((message) => {
        // A channel can still deliver after its link has closed. Without this check, old bytes or
        // an old disconnect would reach the next link.
        if (!link.closed) this.onData(path, message)
      }),
    })
    link.whenClosed(() => this.ignoreFailure(call('unwatch', { channelId })))

    this.isNeedBatchWrite = needsBatchWrite(this.find(path)?.vendorId)
    return true
  }

  protected async write(bytes: Uint8Array<ArrayBuffer>) {
    try {
      for (const batch of this.isNeedBatchWrite ? batches(bytes) : [bytes]) {
        await this.writeBatch(batch)
      }
    } catch (error) {
      // Not awaited, and the error is thrown on, so the sender learns of the failure without
      // waiting for the closing.
      if (portGone.test(textOf(error))) void this.disconnect()
      throw error
    }
  }

  private async writeBatch(batch: Uint8Array) {
    // Remembers the link that the batch belongs to. The write reads connectionId anew at each
    // call, so a repeat after a change of link would send these bytes to another port.
    const { link } = this
    const write = () => call('write_binary', { path: this.connectionId, value: Array.from(batch) })
    try {
      await write()
    } catch (error) {
      if (!lockTimeout.test(textOf(error)) || link !== this.link) throw error
      console.warn(this.logHead, 'Write lock timeout, resending chunk')
      // Repeats once. A second failure goes to the caller, which also checks whether the port has
      // gone.
      await write()
    }
  }

  /**
   * Looks in the unfiltered list, so a port outside the device table counts as present too.
   */
  private async isPresent(path: string): Promise<boolean> {
    try {
      return path in (await call<PortInfos>('available_ports'))
    } catch (error) {
      console.warn(this.logHead, 'Could not verify port', path, error)
      // A failed check is no proof of absence, so the open is tried and may fail by itself.
      return true
    }
  }

  /** Follows the port list; gives what ends that. */
  private async watchPorts(): Promise<() => Promise<unknown>> {
    // Cleared before the shell is asked to stop, so messages that arrive until it has done so are
    // dropped.
    let current = true
    try {
      const channelId = await call<number>('watch_ports', {
        options: { pollIntervalMs: 1000 },
        channel: desktopShell().channel<PortListMessage>((message) => {
          if (current) this.onPortList(message)
        }),
      })
      return () => {
        current = false
        return this.ignoreFailure(call('unwatch_ports', { channelId }))
      }
    } catch (error) {
      console.error(this.logHead, 'Could not start device monitoring:', error)
      // Gives a function that does nothing, so that opening a port can call it without knowing
      // that the watch failed.
      return async () => {}
    }
  }

  private onPortList(message: PortListMessage) {
    if (message.kind === 'snapshot') {
      this.changeDevices(knownDevices(message.ports))
    } else if (message.kind === 'added') {
      // The old entry for this path goes first, so a port plugged in again is not listed twice. If
      // the new one is no known board, the path drops out of the list.
      const others = this.devices.filter(({ path }) => path !== message.path)
      this.changeDevices([...others, ...knownDevices({ [message.path]: message.info })])
    } else if (message.kind === 'removed') {
      this.removeDevice(message.path)
    } else {
      console.warn(this.logHead, 'Unknown port list event:', message)
    }
  }

  private onData(path: string, message: DataMessage) {
    if (message.kind === 'data') {
      this.receive(Uint8Array.from(message.data))
    } else if (message.kind === 'disconnect') {
      console.error(this.logHead, path, 'was disconnected:', message.reason)
      void this.disconnect()
    } else if (message.kind === 'error') {
      console.warn(this.logHead, 'Read error on', path, message.message)
    } else {
      console.warn(this.logHead, 'Unknown serial event:', message)
    }
  }
}
