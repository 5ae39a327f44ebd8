import { Link } from './link'
import { pause } from '@/shell/pause'
import { Transport } from './transport'
import type { LinkOptions, SendResult } from './transport'

/**
 * What all links to a device share: the road from closed to open and back, and the order of writes.
 * A kind of link says how it is opened, and how bytes are written to it.
 */
export abstract class DeviceTransport extends Transport {
  protected readonly hasBaudRate: boolean = true
  /** The link that is open or opening. Whatever finds another one here has come too late. */
  protected link?: Link
  /** Ends when all links before have closed. */
  private closing: Promise<unknown> = Promise.resolve()

  /** Opens the device and gives the detail of the `connect` event, or throws. */
  protected abstract open(link: Link, path: string, options: LinkOptions): Promise<unknown>
  /** Writes to the device; gives how many bytes when that may be fewer. */
  protected abstract write(bytes: Uint8Array<ArrayBuffer>): Promise<number | void>

  async connect(path: string, options: LinkOptions): Promise<boolean> {
    if (this.link) {
      console.log(this.logHead, 'Already open or opening, not connecting again')
      return this.connected
    }
    const link = new Link(this.logHead)
    this.link = link
    await this.closing
    let opened: unknown
    try {
      opened = link === this.link && (await this.open(link, path, options))
    } catch (error) {
      console.error(this.logHead, 'Error connecting:', error)
    }
    if (opened && link === this.link) {
      this.connected = true
      this.connectionId = path
      this.bitrate = this.hasBaudRate ? options.baudRate : 0
      this.dispatch('connect', opened)
      return true
    }

    // It failed, or a close came meanwhile.
    if (link === this.link) this.link = undefined
    await this.holdNext(link.close())
    // Not while the next attempt is on its way: it would be taken for the end of that one.
    if (!this.link) this.dispatch('connect', false)
    return false
  }

  async disconnect(): Promise<boolean> {
    const { connected, link } = this
    this.link = undefined
    this.connected = false
    if (!link) {
      // Whoever asks may open the next link at once, and would take the end of this one for its own.
      await this.closing
      return true
    }
    if (connected) return this.holdNext(this.close(link))
    console.log(this.logHead, 'Closed while opening: what has been opened is closed again')
    void this.holdNext(link.close())
    return true
  }

  override forceClose(): void {
    this.link?.forceClose()
    this.link = undefined
    this.clear()
  }

  override hurry(bytes: Uint8Array<ArrayBuffer>): void {
    // What was urgent before must not follow this.
    for (const write of this.link?.waiting ?? []) if (write.isUrgent) write.bytes = bytes
    void this.ignoreFailure(this.write(bytes))
  }

  /** Writes one buffer after the other, each to the link that it was meant for; first what is urgent. */
  override async send(bytes: Uint8Array<ArrayBuffer>, isUrgent = false): Promise<SendResult> {
    const { connected, link } = this
    if (!connected || !link) return { bytesSent: 0, error: 'No link is open' }
    return new Promise((tell) => {
      const others = link.waiting.filter((write) => write.isUrgent || !isUrgent)
      link.waiting.splice(others.length, 0, { bytes, isUrgent, tell })
      link.writes = link.writes.then(async () => {
        const write = link.waiting.shift()
        write?.tell(await this.writeTo(link, write.bytes))
      })
    })
  }

  getConnectedDevice(): unknown {
    return this.connectionId ? this.find(this.connectionId) : undefined
  }

  /**
   * Like `link.whenClosed`, where the platform holds one link only: an attempt that was given up and
   * succeeds late must not close the link that came after it.
   */
  protected whenOnlyLinkCloses(link: Link, undo: () => unknown): void {
    if (!link.closed || !this.link) link.whenClosed(undo)
  }

  /** The device has ended the link itself. */
  protected lost(): void {
    if (!this.connected) return
    this.link?.takeSteps()
    this.link = undefined
    this.ended(true)
  }

  /** For a step that fails when the device has gone, which then needs it no more. */
  protected async ignoreFailure(step: Promise<unknown>): Promise<void> {
    await step.catch((error: unknown) => console.warn(this.logHead, 'Can be ignored:', error))
  }

  /** Has the next link wait for a close. */
  private holdNext(closed: Promise<boolean>): Promise<boolean> {
    const { closing } = this
    this.closing = closed.then(() => closing)
    return closed
  }

  private async close(link: Link): Promise<boolean> {
    await pause(50) // for the last bytes to get out
    const clean = await link.close()
    this.ended(clean)
    return clean
  }

  private ended(clean: boolean): void {
    console.log(this.logHead, `Closed: ${this.bytesSent} sent, ${this.bytesReceived} received`)
    this.clear()
    this.dispatch('disconnect', clean)
  }

  private async writeTo(link: Link, bytes: Uint8Array<ArrayBuffer>): Promise<SendResult> {
    try {
      if (link.closed) throw new Error('The link has closed')
      const bytesSent = (await this.write(bytes)) ?? bytes.length
      if (!link.closed) this.bytesSent += bytesSent
      return { bytesSent }
    } catch (error) {
      console.error(this.logHead, 'Error sending data:', error)
      return { bytesSent: 0, error }
    }
  }
}
