/*
 * Offers the browser's Web Serial ports as device records and carries bytes over the one that is
 * open. Page events, reloads and the permission chooser all turn ports into records in the same
 * way, which gives each port object a lasting path, and that path is how a caller names the port
 * when opening it. Opening registers an undo with the link after each resource is taken, then
 * leaves reading to begin at the connect event. From there a read loop hands chunks to the base
 * class until the link closes or the port has no new stream.
 */
import { markRaw } from 'vue'
import { serialDevices } from '../deviceTables'
import { DeviceTransport } from '../deviceTransport'
import type { Link } from '../link'
import type { DeviceRecord, LinkOptions } from '../transport'
import { batches, needsBatchWrite, portName } from '../usbSerial'

/**
 * Gives undefined where there is no navigator or no serial support, so callers have to allow for
 * that.
 */
const webSerial = () => globalThis.navigator?.serial as Serial | undefined

/**
 * Web Serial takes a number where the options carry a word: 'two' becomes 2.
 */
const stopBitCounts = { one: 1, two: 2 } as const

/** USB serial ports in a browser. */
export class BrowserSerial extends DeviceTransport {
  readonly logHead = '[BROWSER-SERIAL]'
  isNeedBatchWrite = false
  private port?: SerialPort
  private writer?: WritableStreamDefaultWriter<Uint8Array>
  /** A port has no name of its own. It keeps the one given here for as long as the page lives. */
  private readonly paths = new WeakMap<SerialPort, string>()
  /**
   * Rises when a port object without a path is met, so a number is not given out twice: serial_0,
   * then serial_1.
   */
  private portsSeen = 0
  private loads = 0

  constructor() {
    super()
    const serial = webSerial()
    if (!serial) {
      console.warn(this.logHead, 'This browser has no serial ports')
      return
    }
    serial.addEventListener('connect', ({ target }) => {
      const device = this.record(target as SerialPort)
      // A load may have been faster, as after the computer has slept. It is news all the same.
      this.devices = this.devices.filter(({ path }) => path !== device.path)
      this.addDevice(device)
    })
    serial.addEventListener('disconnect', ({ target }) => {
      this.removeDevice(this.pathOf(target as SerialPort))
    })
    void this.getDevices()
  }

  override async getDevices(): Promise<DeviceRecord[]> {
    // Loads can overlap. If load 1 still waits when load 2 starts, the counter stands at 2, so
    // load 1 leaves the list alone and returns what it holds by then.
    const load = ++this.loads
    try {
      const ports = (await webSerial()?.getPorts()) ?? []
      // A later load knows better.
      if (load === this.loads) this.devices = ports.map((port) => this.record(port))
    } catch (error) {
      console.error(this.logHead, 'Error loading devices:', error)
    }
    return this.devices
  }

  override async requestPermissionDevice(showAll: boolean): Promise<DeviceRecord | undefined> {
    const filters = serialDevices.map(({ vendorId, productId }) => ({
      usbVendorId: vendorId,
      usbProductId: productId,
    }))
    try {
      // With showAll the chooser is unfiltered, so ports outside the device table can be picked
      // too. Closing the chooser rejects, which ends as undefined below.
      const port = await webSerial()?.requestPort(showAll ? {} : { filters })
      return port && this.addDevice(this.record(port))
    } catch (error) {
      console.error(
        this.logHead,
        "User didn't select any SERIAL device when requesting permission:",
        error,
      )
      return undefined
    }
  }

  override getNativePort(path: string): SerialPort | undefined {
    return this.find(path)?.port as SerialPort | undefined
  }

  override getConnectedDevice(): SerialPort | undefined {
    return this.connected ? this.port : undefined
  }

  protected async open(link: Link, path: string, options: LinkOptions) {
    const port = this.getNativePort(path)
    if (!port) throw new Error(`Device not found: ${path}`)
    const { baudRate, dataBits, parityBit, stopBits, flowControl } = options
    // Settings left undefined fall back to the browser's defaults; the && keeps a missing stopBits
    // from being looked up.
    await port.open({
      baudRate,
      dataBits,
      parity: parityBit,
      stopBits: stopBits && stopBitCounts[stopBits],
      flowControl,
    })
    this.port = port
    // Registered before the check below can throw, so a port that opened is closed again even when
    // the rest fails.
    link.whenClosed(() => this.ignoreFailure(port.close()))
    if (!port.writable || !port.readable) throw new Error('The port was lost as it opened')

    const unplugged = () => this.disconnect()
    port.addEventListener('disconnect', unplugged)
    link.whenClosed(() => port.removeEventListener('disconnect', unplugged))

    const writer = port.writable.getWriter()
    this.writer = writer
    link.whenClosed(() => writer.releaseLock())

    let reader = port.readable.getReader()
    // Cancel comes before releaseLock because a released reader can no longer cancel. The variable
    // is read at closing time, so this reaches the reader of the latest stream, not just the
    // first. The port cannot close while a stream is locked.
    link.whenClosed(() => {
      const canceled = reader.cancel()
      reader.releaseLock()
      return this.ignoreFailure(canceled)
    })

    const info = port.getInfo()
    this.isNeedBatchWrite = needsBatchWrite(info.usbVendorId)
    // The stream keeps what comes before somebody listens.
    const startReading = async () => {
      for (;;) {
        await this.read(reader)
        // A disturbance on a UART ends no more than the stream, and the port offers a new one.
        const { readable } = port
        // The ended stream is still locked by our own reader, so a port that offers the same one
        // again ends the loop here, where getReader would throw.
        if (link.closed || !readable || readable.locked) return
        reader = readable.getReader()
        this.gaps++
      }
    }
    // Reading waits for the connect event, so listeners hear of the link before its first bytes.
    this.once('connect', startReading)
    link.whenClosed(() => this.off('connect', startReading))
    return info
  }

  protected async write(bytes: Uint8Array<ArrayBuffer>) {
    for (const batch of this.isNeedBatchWrite ? batches(bytes) : [bytes]) {
      await this.writer?.write(batch)
    }
  }

  /**
   * Resolves whether the stream is done or has failed, and leaves it to the caller to look at the
   * port and decide about going on.
   */
  private async read(reader: ReadableStreamDefaultReader<Uint8Array>) {
    try {
      for (;;) {
        const { value, done } = await reader.read()
        if (done) return
        this.receive(value)
      }
    } catch (error) {
      console.warn(this.logHead, 'Reading has ended:', error)
    }
  }

  private pathOf(port: SerialPort): string {
    const path = this.paths.get(port) ?? `serial_${this.portsSeen++}`
    this.paths.set(port, path)
    return path
  }

  private record(port: SerialPort): DeviceRecord {
    const { usbVendorId, usbProductId } = port.getInfo()
    const path = this.pathOf(port)
    // markRaw keeps Vue from wrapping the port in a proxy. A proxy is another object: the path
    // lookup would miss it, and native port methods would refuse it.
    return {
      path,
      displayName: portName(path, usbVendorId, usbProductId),
      vendorId: usbVendorId,
      productId: usbProductId,
      port: markRaw(port),
    }
  }
}
