import { Flash, type Memory } from './flash'

/** What goes wrong at one answer of the bootloader, counted from 1 on. */
export interface UartFault {
  at: number
  what: 'unplug' | 'mute' | 'refusal' | 'short answer' | 'flipped bit'
}

export interface UartOptions {
  /** The first one is the flash, in pages of one size. */
  memories: Memory[]
  id: number
  extendedErase: boolean
  /** How long it erases a page, in milliseconds. */
  pageTime: number
  /** Answers come byte by byte. */
  bytewise: boolean
  isProtected: boolean
  fault?: UartFault
}

const mediumFlash: Memory = {
  name: 'Internal Flash',
  start: 0x08000000,
  pages: [[128, 1024, 'g']],
}
const usual: UartOptions = {
  memories: [mediumFlash],
  id: 0x410,
  extendedErase: false,
  pageTime: 0,
  bytewise: false,
  isProtected: false,
}

const ACK = 0x79
const NACK = 0x1f
const sumOf = (bytes: readonly number[]) => bytes.reduce((sum, byte) => sum ^ byte, 0)
const numberIn = (bytes: readonly number[]) => bytes.reduce((sum, byte) => sum * 256 + byte, 0)

/** The next so many bytes. */
type Listening<Result> = Generator<number, Result, number[]>

/** The bootloader in a chip, as it speaks on a serial port. */
export class UartChip {
  readonly options: UartOptions
  /** How many answers it has given. */
  answers = 0
  /** Where the firmware was last started; nothing while the bootloader runs. */
  started?: number
  onGone = () => {}
  say: (bytes: Uint8Array) => void = () => {}

  private isMute = false
  private heard: number[] = []
  private session?: Listening<void>
  private wanted = 0

  constructor(
    options: Partial<UartOptions> = {},
    /** Shared with the other ways into the chip. */
    readonly flash = new Flash(options.memories ?? [mediumFlash]),
  ) {
    this.options = { ...usual, ...options }
  }

  /** Plugged in with its boot pins bridged. */
  powerUp() {
    Object.assign(this, { started: undefined, isMute: false, heard: [] })
    this.session = this.speak()
    this.wanted = this.session.next().value ?? 0
  }

  /** It understands nothing without even parity and one stop bit. */
  setLine({ parity, stopBits = 1 }: SerialOptions) {
    this.isMute ||= parity !== 'even' || stopBits !== 1
  }

  receive(bytes: Uint8Array) {
    this.heard.push(...bytes)
    while (!this.isMute && this.heard.length >= this.wanted) {
      const { value } = this.session?.next(this.heard.splice(0, this.wanted)) ?? {}
      this.wanted = value ?? Infinity
    }
  }

  private answer(...bytes: number[]) {
    if (this.isMute) return
    const fault = ++this.answers === this.options.fault?.at ? this.options.fault.what : undefined
    if (fault === 'unplug') this.onGone()
    if (fault === 'unplug' || fault === 'mute') return void (this.isMute = true)
    if (fault === 'refusal') bytes = [NACK]
    if (fault === 'short answer') bytes.pop()
    if (fault === 'flipped bit') bytes.push((bytes.pop() ?? 0) ^ 1)
    const pieces = this.options.bytewise ? bytes.map((byte) => [byte]) : [bytes]
    for (const piece of pieces) this.say(Uint8Array.from(piece))
  }

  /** Until it starts the firmware. */
  private *speak(): Listening<void> {
    while ((yield 1)[0] !== 0x7f);
    this.answer(ACK)
    while (this.started === undefined) {
      const [code = 0, complement = 0] = yield 2
      const isLocked = this.options.isProtected && code > 2
      const isHeard = (code ^ complement) === 0xff && !isLocked
      if (!isHeard || !(yield* this.execute(code))) this.answer(NACK)
    }
  }

  /** Gives false for what it refuses. */
  private *execute(code: number): Listening<boolean> {
    const { extendedErase, id } = this.options
    const erase = extendedErase ? 0x44 : 0x43
    switch (code) {
      case 0x00: {
        const codes = [0x00, 0x01, 0x02, 0x11, 0x21, 0x31, erase, 0x63, 0x73, 0x82, 0x92]
        this.answer(ACK, codes.length, 0x22, ...codes, ACK)
        return true
      }
      case 0x02:
        this.answer(ACK, 1, id >> 8, id & 255, ACK)
        return true
      case erase:
        this.answer(ACK)
        return yield* this.erase(extendedErase ? 2 : 1)
      case 0x11:
      case 0x21:
      case 0x31:
        this.answer(ACK)
        return yield* this.useMemory(code)
      default:
        return false
    }
  }

  /** A list of pages behind its length, or only ones, which means all. */
  private *erase(numberSize: number): Listening<boolean> {
    const { start, pages } = this.flash.memories[0] ?? mediumFlash
    const [count, size] = pages[0] ?? [0, 0]
    const list = yield numberSize
    const isAll = list.every((byte) => byte === 0xff)
    if (!isAll) list.push(...(yield (numberIn(list) + 1) * numberSize))
    const [sum] = yield 1
    if (sum !== (isAll ? 0 : sumOf(list))) return false

    const numbers = isAll ? [...Array(count).keys()] : []
    for (let at = numberSize; at < list.length; at += numberSize) {
      numbers.push(numberIn(list.slice(at, at + numberSize)))
    }
    if (!numbers.every((number) => this.flash.erase(start + number * size))) return false
    const time = numbers.length * this.options.pageTime
    if (time > 0) setTimeout(() => this.answer(ACK), time)
    else this.answer(ACK)
    return true
  }

  private *useMemory(code: number): Listening<boolean> {
    const [sum, ...place] = (yield 5).reverse()
    const address = numberIn(place.reverse())
    if (sum !== sumOf(place) || !this.flash.has(address)) return false
    this.answer(ACK)
    if (code === 0x21) {
      this.started = address
      return true
    }
    const [last = 0] = yield 1
    if (code === 0x11) {
      const [complement = 0] = yield 1
      const bytes = this.flash.read(address, last + 1)
      if ((last ^ complement) !== 0xff || bytes.length <= last) return false
      this.answer(ACK, ...bytes)
      return true
    }
    const data = yield last + 1
    const [check] = yield 1
    // It writes whole words.
    const isWhole = check === sumOf([last, ...data]) && data.length % 4 === 0
    if (!isWhole || !this.flash.write(address, Uint8Array.from(data))) return false
    this.answer(ACK)
    return true
  }
}
