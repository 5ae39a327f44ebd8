/*
 * Gives scripted DFU chips the face of WebUSB devices. Plugging in wraps a chip in a device
 * object, announces it and returns the function that unplugs it; a page finds it through the list
 * of devices or the chooser. Control transfers run through one function, which gets the bytes from
 * the chip, or from the descriptors built here for standard requests, and turns a Refusal into a
 * stall, a lost device or silence.
 */
import { type DfuChip, Refusal } from './dfu'

/** USB devices as a browser offers them, with scripted chips at their other ends. */

export interface Plug {
  vendorId?: number
  productId?: number
  serialNumber?: string
  /** The pilot has let the page use it before. */
  granted?: boolean
  /** So many times, the pilot closes the chooser without choosing it. */
  declined?: number
  /** The name of the error with which it refuses to open. */
  refuses?: string
  /** So many times, somebody else has its interface. */
  busy?: number
}

const u16 = (value: number) => [value & 255, value >> 8]

/** What the chip tells of itself, apart from the names of its settings. */
function configuration({ options }: DfuChip): Uint8Array {
  // One alternate setting for each memory, whose name is string 4 + alt; descriptor subtracts the
  // 4 again.
  const interfaces = options.memories.flatMap((_, alt) => [9, 4, 0, alt, 0, 0xfe, 1, 2, 4 + alt])
  const size = options.tellsTransferSize ? options.transferSize : 0
  const dfu = [9, 0x21, 11, 255, 0, ...u16(size), 0x1a, 1]
  const rest = [...interfaces, ...dfu]
  return Uint8Array.from([9, 2, ...u16(9 + rest.length), 1, 1, 0, 0xc0, 50, ...rest])
}

function descriptor(chip: DfuChip, value: number): Uint8Array {
  // The high byte is the kind, the low one the index: 0x0305 asks for the name of the second
  // setting. Indexes 1 to 3 and those past the end give an empty string, not a stall.
  const index = value & 255
  if (value >> 8 === 2) return configuration(chip)
  if (value >> 8 !== 3) throw new Refusal('stall')
  if (index === 0) return Uint8Array.of(4, 3, 9, 4)
  const text = chip.settings()[index - 4] ?? ''
  const letters = Array.from(text, (letter) => u16(letter.charCodeAt(0))).flat()
  return Uint8Array.from([2 + letters.length, 3, ...letters])
}

function makeDevice(chip: DfuChip, plug: Plug) {
  const failure = (name: string, message: string) => new DOMException(message, name)
  const gone = () => failure('NotFoundError', 'The device was disconnected.')
  let busy = plug.busy ?? 0

  async function answer(job: () => Uint8Array) {
    if (!device.opened) throw gone()
    try {
      const bytes = job()
      // Read after the job, so that a duration set by this very transfer counts already.
      if (chip.duration > 0) await new Promise((resolve) => setTimeout(resolve, chip.duration))
      return { status: 'ok', bytes }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      // This promise never settles, so a caller without a timeout of its own waits for ever.
      if (error.how === 'mute') await new Promise(() => {})
      if (error.how === 'gone') throw gone()
      return { status: 'stall', bytes: undefined }
    }
  }

  const device = {
    vendorId: plug.vendorId ?? 0x0483,
    productId: plug.productId ?? 0xdf11,
    serialNumber: plug.serialNumber ?? '',
    productName: 'STM32  BOOTLOADER',
    manufacturerName: 'STMicroelectronics',
    configuration: null as object | null,
    opened: false,
    claimed: false,
    declined: plug.declined ?? 0,

    async open() {
      if (plug.refuses) throw failure(plug.refuses, 'Access denied.')
      device.opened = true
    },
    async close() {
      device.opened = false
      device.claimed = false
    },
    async reset() {},
    async selectConfiguration() {
      device.configuration = {}
    },
    async claimInterface() {
      // Counts down at each try: with busy at 2, the third claim is the first to succeed.
      if (busy-- > 0) throw failure('NetworkError', 'Unable to claim interface.')
      device.claimed = true
    },
    async releaseInterface() {
      device.claimed = false
    },
    async selectAlternateInterface(_: number, alt: number) {
      chip.alt = alt
    },
    async controlTransferIn(setup: USBControlTransferParameters, length: number) {
      const { status, bytes } = await answer(() =>
        setup.requestType === 'standard'
          ? descriptor(chip, setup.value).slice(0, length)
          : chip.transfer(setup.request, setup.value, length),
      )
      // The copy has a buffer of exactly these bytes, where a view into a larger one would bring
      // its neighbours along.
      return { status, data: bytes && new DataView(bytes.slice().buffer) }
    },
    async controlTransferOut(setup: USBControlTransferParameters, data = new Uint8Array()) {
      const copy = data.slice()
      const { status } = await answer(() => chip.transfer(setup.request, setup.value, 0, copy))
      return { status, bytesWritten: copy.length }
    },
  }
  return device
}

/** Stands in the place of `navigator.usb`. */
export class ScriptedUsb extends EventTarget {
  private devices: ReturnType<typeof makeDevice>[] = []
  private readonly refused = new Set<object>()

  /** Gives what pulls its cable again. A chip that starts its firmware is gone by itself. */
  plugIn(chip: DfuChip, plug: Plug = {}) {
    const device = makeDevice(chip, plug)
    const pull = () => {
      // Pulling twice, or after the chip has gone by itself, does nothing and sends no second
      // event.
      if (!this.devices.includes(device)) return
      device.opened = false
      this.devices = this.devices.filter((each) => each !== device)
      this.tell('disconnect', device)
    }
    chip.powerUp()
    chip.onGone = pull
    // Must come before tell, which keeps quiet about a device the page may not use, its connect
    // event included.
    if (plug.granted === false) this.refused.add(device)
    this.devices.push(device)
    this.tell('connect', device)
    return pull
  }

  private tell(event: string, device: object) {
    if (!this.refused.has(device)) this.dispatchEvent(Object.assign(new Event(event), { device }))
  }

  getDevices = async () => this.devices.filter((device) => !this.refused.has(device))

  async requestDevice() {
    const device = this.devices.at(-1)
    if (!device || device.declined-- > 0)
      throw new DOMException('No device selected.', 'NotFoundError')
    // From here on, getDevices lists it and its disconnect is announced.
    this.refused.delete(device)
    return device
  }
}
