/*
 * Reads the descriptors of a USB device by control transfers and picks out the names of interface
 * settings and the DFU transfer size. A subclass supplies the raw transfer; readDescriptor adds
 * the time limit and demandDescriptor turns a refusal into an error. The configuration and the
 * language are kept after the first reading, so a subclass must call forgetDescriptors when the
 * device changes. That also raises a generation number, which a reading compares before it stores
 * its result.
 */
import { Emitter } from '../emitter'
import type { TransportEvents } from '../transport'

export interface ControlSetup {
  requestType: 'standard' | 'class'
  recipient: 'device' | 'interface'
  request: number
  /**
   * For a descriptor, this has the type in the high byte and the number in the low one: string 4
   * is 0x0304.
   */
  value: number
  index: number
}

export interface ControlResult {
  /** "ok", or how the device refused. */
  status: string
  data: Uint8Array
}

export interface InterfaceDescriptor {
  bLength: number
  bDescriptorType: number
  bInterfaceNumber: number
  bAlternateSetting: number
  bNumEndpoints: number
  bInterfaceClass: number
  bInterfaceSubclass: number
  bInterfaceProtocol: number
  iInterface: number
}

export interface DfuFunctionalDescriptor {
  bLength: number
  bDescriptorType: number
  bmAttributes: number
  wDetachTimeOut: number
  /** The most that one request may carry. */
  wTransferSize: number
  bcdDFUVersion: number
}

const requestTimeout = 5000
const getDescriptor = 6
const descriptorType = { configuration: 2, string: 3, interface: 4, dfu: 0x21 }
const english = 0x0409

/**
 * Low byte first, and a missing byte counts as 0: 0x88, 0x13 gives 0x1388, which is 5000.
 */
const word = (bytes: Uint8Array, at: number) => (bytes[at] ?? 0) | ((bytes[at + 1] ?? 0) << 8)

function readInterfaceDescriptor(bytes: Uint8Array): InterfaceDescriptor {
  const [
    bLength = 0,
    bDescriptorType = 0,
    bInterfaceNumber = 0,
    bAlternateSetting = 0,
    bNumEndpoints = 0,
    bInterfaceClass = 0,
    bInterfaceSubclass = 0,
    bInterfaceProtocol = 0,
    iInterface = 0,
  ] = bytes
  return {
    bLength,
    bDescriptorType,
    bInterfaceNumber,
    bAlternateSetting,
    bNumEndpoints,
    bInterfaceClass,
    bInterfaceSubclass,
    bInterfaceProtocol,
    iInterface,
  }
}

function readFunctionalDescriptor(bytes: Uint8Array): DfuFunctionalDescriptor | undefined {
  const [bLength = 0, bDescriptorType = 0, bmAttributes = 0] = bytes
  const wTransferSize = word(bytes, 5)
  // bytes may run on into later descriptors, so the stated length is checked as well as the bytes
  // at hand; a short descriptor would have its size read from its neighbour.
  const isWhole = bLength >= 9 && bytes.length >= 9
  if (bDescriptorType !== descriptorType.dfu || !isWhole || wTransferSize === 0) return undefined
  const [wDetachTimeOut, bcdDFUVersion] = [word(bytes, 3), word(bytes, 7)]
  return { bLength, bDescriptorType, bmAttributes, wDetachTimeOut, wTransferSize, bcdDFUVersion }
}

/** Each descriptor of a configuration, from its first byte to the end of the configuration. */
function* walk(config: Uint8Array): Generator<Uint8Array> {
  // Goes on by the length that a descriptor states in its first byte: three of 9 bytes begin at 0,
  // 9 and 18. A length of 0 counts as 1, or the loop would not end.
  for (let at = 0; at < config.length; at += config[at] || 1) yield config.subarray(at)
}

const isInterface = (descriptor: Uint8Array) =>
  descriptor[1] === descriptorType.interface && descriptor.length >= 9

/** What a USB device tells of itself, read once for each device that is opened. */
export abstract class UsbTransport extends Emitter<TransportEvents> {
  abstract readonly logHead: string
  _langId?: number
  _configDescriptor?: Uint8Array
  /** Keeps an answer that comes late from counting for the next device. */
  _descriptorGeneration = 0

  abstract _rawControlTransferIn(setup: ControlSetup, length: number): Promise<ControlResult>

  /** A late answer, or a late failure, is nobody's business any more. */
  protected async withTimeout<T>(request: Promise<T>, label: string): Promise<T> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const limit = new Promise<never>((_, reject) => {
      const text = `${this.logHead} USB ${label} timed out after ${requestTimeout}ms`
      timer = setTimeout(() => reject(new Error(text)), requestTimeout)
    })
    try {
      // The race ends the wait, not the request, which may still be running. It also handles a
      // late rejection, so that one is not reported as unhandled.
      return await Promise.race([request, limit])
    } finally {
      clearTimeout(timer)
    }
  }

  protected forgetDescriptors() {
    this._langId = undefined
    this._configDescriptor = undefined
    this._descriptorGeneration++
  }

  private readDescriptor(
    label: string,
    value: number,
    length: number,
    { index = 0, recipient = 'device' }: Partial<ControlSetup> = {},
  ): Promise<ControlResult> {
    const setup = {
      requestType: 'standard',
      recipient,
      request: getDescriptor,
      value,
      index,
    } as const
    return this.withTimeout(this._rawControlTransferIn(setup, length), label)
  }

  /** Gives the bytes, or says what has failed. */
  private async demandDescriptor(
    label: string,
    what: string,
    ...request: [value: number, length: number, more?: Partial<ControlSetup>]
  ): Promise<Uint8Array> {
    const { status, data } = await this.readDescriptor(label, ...request)
    if (status !== 'ok') throw new Error(`USB ${what} failed: ${status}`)
    return data
  }

  /** The first language that the device speaks. */
  async getLangId(): Promise<number> {
    if (this._langId !== undefined) return this._langId
    const generation = this._descriptorGeneration
    let langId = english
    try {
      // String 0 holds the list of languages: 2 bytes of header, then 2 bytes for each, so the
      // first one needs an answer of 4. 255 is the most that a length byte can state.
      const { status, data } = await this.readDescriptor('getLangId', 0x0300, 255)
      if (status === 'ok' && data.length >= 4) langId = word(data, 2)
    } catch (error) {
      console.warn(this.logHead, 'Failed to read LANGID, falling back to 0x0409:', error)
    }
    // The default is kept as well, so a device that fails here is not asked again for the next
    // string. An answer for a former device is returned but not stored.
    if (generation === this._descriptorGeneration) this._langId = langId
    return langId
  }

  async getString(index: number): Promise<string> {
    if (index === 0) return ''
    const langId = await this.getLangId()
    const data = await this.demandDescriptor(
      `getString(${index})`,
      'getString',
      (descriptorType.string << 8) + index,
      255,
      { index: langId },
    )
    // The shorter of stated and received length counts, rounded down to whole 16-bit units: 10
    // stated but 7 received gives 6, so two units after the header.
    const end = Math.min(data[0] ?? 0, data.length) & ~1
    return new TextDecoder('utf-16le').decode(data.subarray(2, Math.max(2, end)))
  }

  async getConfigDescriptor(): Promise<Uint8Array> {
    if (this._configDescriptor) return this._configDescriptor
    const generation = this._descriptorGeneration
    const name = 'getConfigDescriptor'
    const value = descriptorType.configuration << 8
    // The header comes first, as its bytes 2 and 3 tell how much to ask for in the second request.
    const header = await this.demandDescriptor(`${name}(header)`, name, value, 9)
    if (header.length < 4) throw new Error(`USB ${name} returned a ${header.length}-byte header`)
    const total = word(header, 2)
    // Less than the 9 bytes of the header itself cannot be right, and the upper limit keeps a
    // garbled length from becoming a huge request.
    if (total < 9 || total > 4096) {
      throw new Error(`USB ${name} reported an implausible length of ${total}`)
    }
    const config = await this.demandDescriptor(name, name, value, total)
    if (config.length < total) {
      throw new Error(`USB ${name} returned ${config.length} of ${total} bytes`)
    }
    if (generation === this._descriptorGeneration) this._configDescriptor = config
    return config
  }

  private async interfaceDescriptors(): Promise<InterfaceDescriptor[]> {
    return [...walk(await this.getConfigDescriptor())]
      .filter(isInterface)
      .map(readInterfaceDescriptor)
  }

  /** An interface has a descriptor for each of its alternate settings. */
  async getInterfaceDescriptor(position: number): Promise<InterfaceDescriptor> {
    // position counts the descriptors of all interfaces and settings: where interface 0 comes
    // first with three settings, 2 is its third, not interface 2.
    const descriptor = (await this.interfaceDescriptors())[position]
    if (!descriptor) throw new Error(`USB interface descriptor ${position} not found`)
    return descriptor
  }

  /** What the settings of an interface are called; a board in DFU mode names its memories there. */
  async getInterfaceDescriptors(interfaceNumber: number): Promise<string[]> {
    const strings: string[] = []
    for (const [position, descriptor] of (await this.interfaceDescriptors()).entries()) {
      if (descriptor.bInterfaceNumber !== interfaceNumber) continue
      try {
        strings.push(await this.getString(descriptor.iInterface))
      } catch (error) {
        console.error(this.logHead, `Error reading interface descriptor ${position}:`, error)
        // Stops instead of skipping, so that a name's place in the list still matches its setting;
        // what was read so far is returned.
        break
      }
    }
    return strings
  }

  async getFunctionalDescriptor(): Promise<DfuFunctionalDescriptor> {
    try {
      let isDfu = false
      for (const descriptor of walk(await this.getConfigDescriptor())) {
        // A functional descriptor belongs to the interface before it. Type 0x21 also occurs under
        // other classes, such as HID, so it counts only after an interface of class 0xfe and
        // subclass 1.
        if (isInterface(descriptor)) isDfu = descriptor[5] === 0xfe && descriptor[6] === 1
        const found = isDfu && readFunctionalDescriptor(descriptor)
        if (!found) continue
        const size = found.wTransferSize
        console.log(this.logHead, `DFU functional descriptor from config: wTransferSize=${size}`)
        return found
      }
      console.warn(
        this.logHead,
        'DFU functional descriptor not in config blob; trying standalone request',
      )
    } catch (error) {
      console.warn(
        this.logHead,
        'Could not read config descriptor for functional descriptor:',
        error,
      )
    }
    // Reached when the configuration holds no usable descriptor or could not be read. The index
    // stays at its default of 0, so interface 0 is asked.
    const name = 'getFunctionalDescriptor'
    const value = descriptorType.dfu << 8
    const data = await this.demandDescriptor(name, name, value, 255, { recipient: 'interface' })
    const alone = readFunctionalDescriptor(data)
    if (!alone) {
      throw new Error(`${this.logHead} Invalid DFU functional descriptor in standalone response`)
    }
    return alone
  }
}
