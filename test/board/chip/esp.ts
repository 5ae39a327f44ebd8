/*
 * Plays an ESP32-C3 on a serial port, down to the bytes. What is written to the port goes to the
 * chip, which gathers it into frames, answers each command and yields framed replies for the
 * port's readable stream. The signal lines decide whether the chip runs its firmware, in which it
 * ignores all bytes, or listens in its boot loader. Port and chip each have a baud rate, and bytes
 * pass only while the two agree.
 */
import { md5 } from '@/shell/hashes'
import { hexToBytes } from '@/shell/bytes'

const command = {
  FLASH_DEFL_BEGIN: 0x10,
  FLASH_DEFL_DATA: 0x11,
  FLASH_DEFL_END: 0x12,
  MEM_BEGIN: 0x05,
  MEM_END: 0x06,
  MEM_DATA: 0x07,
  SYNC: 0x08,
  WRITE_REG: 0x09,
  READ_REG: 0x0a,
  CHANGE_BAUDRATE: 0x0f,
  SPI_FLASH_MD5: 0x13,
  GET_SECURITY_INFO: 0x14,
}

/** What goes wrong at one command of the boot loader. */
export interface EspFault {
  on: keyof typeof command
  what: 'unplug' | 'mute' | 'refusal' | 'flipped bit'
}

const dataCommands = [command.FLASH_DEFL_DATA, command.MEM_DATA]
const [END, ESCAPE, ESCAPED_END, ESCAPED_ESCAPE] = [0xc0, 0xdb, 0xdc, 0xdd]

const esp32c3 = 5
/** Where the identity of the flash memory stands after it has been asked for. */
const registers = new Map([[0x60002058, 0x164020]])
const sectorSize = 4096

function frame(bytes: Iterable<number>): Uint8Array<ArrayBuffer> {
  const escaped = Array.from(bytes, (byte) => {
    // The two special bytes become pairs, so that 0xc0 occurs only at the ends: 01 c0 db goes out
    // as c0 01 db dc db dd c0.
    if (byte === END) return [ESCAPE, ESCAPED_END]
    return byte === ESCAPE ? [ESCAPE, ESCAPED_ESCAPE] : [byte]
  })
  return Uint8Array.from([END, ...escaped.flat(), END])
}

function unframe(bytes: readonly number[]): Uint8Array {
  const plain: number[] = []
  for (let i = 0; i < bytes.length; i++) {
    const byte = bytes[i] ?? 0
    if (byte === ESCAPE) plain.push(bytes[++i] === ESCAPED_END ? END : ESCAPE)
    else plain.push(byte)
  }
  return Uint8Array.from(plain)
}

async function inflate(packed: readonly number[]): Promise<Uint8Array> {
  const { body } = new Response(Uint8Array.from(packed))
  const stream = body?.pipeThrough(new DecompressionStream('deflate'))
  return new Uint8Array(await new Response(stream).arrayBuffer())
}

/** An ESP32-C3 with its flash: the boot loader in its ROM, and the one that a flasher adds to it. */
export class EspChip {
  readonly flash = new Uint8Array(4 << 20).fill(0x55)
  running: 'firmware' | 'ROM' | 'stub' = 'firmware'
  /** How often the firmware was started by a reset. */
  starts = 0
  baudRate = 115200
  onGone = () => {}
  private isInReset = false
  private isMute = false
  private received: number[] = []
  private packed: number[] = []
  private offset = 0

  constructor(private readonly fault?: EspFault) {}

  /** Both lines of the port together do nothing, so that opening it leaves the board alone. */
  setLines({ dtr, rts }: { dtr: boolean; rts: boolean }) {
    // RTS alone holds the chip in reset, and what counts is the state in which it is let go: DTR
    // alone then gives the ROM loader, anything else starts the firmware. Going from RTS to both
    // lines and then to DTR therefore ends in the firmware.
    const isReset = rts && !dtr
    if (this.isInReset && !isReset) {
      this.running = dtr && !rts ? 'ROM' : 'firmware'
      if (this.running === 'firmware') this.starts++
      this.baudRate = 115200
    }
    this.isInReset = isReset
  }

  /** Takes bytes from the port, and gives its answers to the whole frames among them. */
  async *receive(bytes: Uint8Array): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    if (this.running === 'firmware' || this.isInReset) return
    for (const byte of bytes) {
      // A frame begins and ends with the same byte, so an END with nothing before it is skipped. A
      // frame may be spread over several calls, as its bytes stay in the field until the closing
      // END.
      if (byte !== END) this.received.push(byte)
      else if (this.received.length > 0) {
        const packet = unframe(this.received)
        this.received = []
        yield* this.answer(packet)
      }
    }
  }

  private async *answer(packet: Uint8Array): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    const view = new DataView(packet.buffer)
    const [code, data] = [packet[1] ?? 0, packet.subarray(8)]
    const word = (at: number) => view.getUint32(8 + 4 * at, true)
    // The length counts the two closing bytes too. An answer to SYNC is 01 08 02 00, the value as
    // 07 07 12 20, then 00 00.
    const reply = (value = 0, more: Iterable<number> = [], status = 0) => {
      const bytes = [...more, status, 0]
      const header = new Uint8Array(8)
      header.set([1, code, bytes.length])
      new DataView(header.buffer).setUint32(4, value, true)
      return frame([...header, ...bytes])
    }

    const fault = this.fault && command[this.fault.on] === code ? this.fault.what : undefined
    if (fault === 'unplug') this.onGone()
    // Nothing clears this again, not even a reset, whereas a refusal strikes only the command it
    // names.
    if (fault === 'mute') this.isMute = true
    if (this.isMute || fault === 'unplug') return
    // The first 16 bytes of the body are not part of the sum: data 01 02 gives ef ^ 01 ^ 02 = ec.
    // Only the two data commands are held to it.
    const sum = data.subarray(16).reduce((total, byte) => total ^ byte, 0xef)
    const isDamaged = dataCommands.includes(code) && sum !== view.getUint32(4, true)
    if (fault === 'refusal' || isDamaged) return yield reply(0, [], 1)

    switch (code) {
      case command.SYNC:
        for (let i = 0; i < 8; i++) yield reply(0x20120707)
        return
      case command.GET_SECURITY_INFO:
        return yield reply(0, [...new Uint8Array(12), esp32c3, ...new Uint8Array(7)])
      case command.READ_REG:
        return yield reply(registers.get(word(0)))
      case command.MEM_END:
        this.running = 'stub'
        yield reply()
        return yield frame(new TextEncoder().encode('OHAI'))
      case command.CHANGE_BAUDRATE:
        yield reply()
        // The generator goes on only once the reply has been taken, so the reply leaves at the old
        // rate. From here on the port drops what is written until it is opened at the new one.
        this.baudRate = word(0)
        return
      case command.FLASH_DEFL_BEGIN:
        this.offset = word(3)
        this.packed = []
        // Only the end is rounded up to a sector: offset 4096 with 5000 bytes erases from 4096 up
        // to 12288, as 9096 / 4096 goes up to 3.
        this.flash.fill(
          255,
          this.offset,
          Math.ceil((this.offset + word(0)) / sectorSize) * sectorSize,
        )
        return yield reply()
      case command.FLASH_DEFL_DATA:
        this.packed.push(...data.subarray(16))
        return yield reply()
      case command.FLASH_DEFL_END:
        this.flash.set(await inflate(this.packed), this.offset)
        if (fault === 'flipped bit') this.flash.fill(0, this.offset, this.offset + 1)
        return yield reply()
      case command.SPI_FLASH_MD5: {
        const [from, length] = [word(0), word(1)]
        return yield reply(0, hexToBytes(md5(this.flash.subarray(from, from + length))))
      }
      // Acknowledged without any effect; MEM_DATA has still had to pass the checksum above.
      case command.WRITE_REG:
      case command.MEM_BEGIN:
      case command.MEM_DATA:
        return yield reply()
      default:
        return yield reply(0, [], 1)
    }
  }
}

/** A serial port as browsers offer it, with the chip at its other end. */
export class EspPort extends EventTarget {
  readable: ReadableStream<Uint8Array> | null = null
  writable: WritableStream<Uint8Array> | null = null
  private lines = { dtr: false, rts: false }
  private baudRate = 0

  constructor(readonly chip: EspChip) {
    super()
  }

  getInfo = () => ({ usbVendorId: 0x10c4, usbProductId: 0xea60 })

  async open({ baudRate }: SerialOptions) {
    if (this.readable) throw new DOMException('The port is already open.', 'InvalidStateError')
    this.baudRate = baudRate
    let reading: ReadableStreamDefaultController<Uint8Array>
    this.readable = new ReadableStream({ start: (controller) => void (reading = controller) })
    const answer = async (bytes: Uint8Array) => {
      for await (const answer of this.chip.receive(bytes)) reading.enqueue(answer)
    }
    this.writable = new WritableStream({
      write: (bytes) => {
        // The port has taken the bytes before the chip answers them.
        if (this.baudRate === this.chip.baudRate) void answer(bytes)
      },
    })
    this.chip.onGone = () => {
      reading.error(new DOMException('The device has been lost.', 'NetworkError'))
      // Cleared ahead of the event, so that a listener already finds the port closed and may open
      // it again.
      this.readable = this.writable = null
      this.dispatchEvent(new Event('disconnect', { bubbles: true }))
    }
  }

  async close() {
    if (this.readable?.locked || this.writable?.locked) throw new TypeError('The port is in use.')
    this.readable = this.writable = null
  }

  async setSignals({ dataTerminalReady, requestToSend }: SerialOutputSignals) {
    if (!this.readable) throw new DOMException('The port is closed.', 'InvalidStateError')
    // A signal left out keeps its last level, so changing one at a time takes the chip through the
    // states between.
    this.lines = {
      dtr: dataTerminalReady ?? this.lines.dtr,
      rts: requestToSend ?? this.lines.rts,
    }
    this.chip.setLines(this.lines)
  }
}
