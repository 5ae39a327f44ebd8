import { describeMemory, Flash, type Memory, smallFlash } from './flash'

/** What goes wrong at one request of the bootloader, counted from 1 on. */
export interface DfuFault {
  at: number
  what: 'unplug' | 'mute' | 'stall' | 'wrong status' | 'short answer' | 'flipped bit'
}

export interface DfuOptions {
  memories: Memory[]
  /** By which it places chunks; it need not tell. */
  transferSize: number
  tellsTransferSize: boolean
  /** How long it wants to be left alone with each piece of work, in milliseconds. */
  pollTime: number
  /** After an erase it stays busy until CLRSTATUS. */
  staysBusy: boolean
  /** How long it erases a page, in milliseconds. Its status waits until that is done. */
  eraseTime: number
  /** Its flash takes whole groups of so many bytes, each once after an erase. */
  groupSize: number
  /** So many of its option bytes can be read; it may name more. */
  optionBytes: number
  /** What a protected chip answers with an error: the pointer to the option bytes, or reading them. */
  protection?: 'pointer' | 'reading'
  /** What a protected chip does once it is wiped. */
  afterWipe: 'gone' | 'answers'
  fault?: DfuFault
}

const usual: DfuOptions = {
  memories: smallFlash,
  transferSize: 2048,
  tellsTransferSize: true,
  pollTime: 0,
  staysBusy: false,
  eraseTime: 0,
  groupSize: 32,
  optionBytes: Infinity,
  afterWipe: 'gone',
}

const state = {
  idle: 2,
  sync: 3,
  busy: 4,
  download: 5,
  leaving: 6,
  manifest: 7,
  upload: 9,
  error: 10,
}
const status = { ok: 0, write: 3, address: 8, vendor: 11, stalled: 15 }
const [DNLOAD, UPLOAD, GETSTATUS, CLRSTATUS, ABORT] = [1, 2, 3, 4, 6]

const u32 = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset).getUint32(1, true)

/** A request that the chip refuses or leaves without an answer. */
export class Refusal extends Error {
  constructor(readonly how: 'stall' | 'mute' | 'gone') {
    super(how)
  }
}

/** The bootloader in a chip, as it speaks USB DFU 1.1 with the commands of its maker. */
export class DfuChip {
  readonly options: DfuOptions
  readonly flash: Flash
  /** What no application should do. */
  readonly problems: string[] = []
  requests = 0
  /** Where the firmware was last started; nothing while the bootloader runs. */
  started?: number
  mute = false
  /** How long the last request has taken, in milliseconds. */
  duration = 0
  onGone = () => {}
  alt = 0

  private state = state.idle
  private status = status.ok
  private pointer = 0x08000000
  private work?: () => number
  private busyUntil = 0

  constructor(options: Partial<DfuOptions> = {}) {
    this.options = { ...usual, ...options }
    this.flash = new Flash(this.options.memories)
  }

  /** Plugged in with its boot button held. */
  powerUp() {
    Object.assign(this, { state: state.idle, status: status.ok, pointer: 0x08000000, alt: 0 })
    Object.assign(this, { started: undefined, mute: false, work: undefined })
  }

  settings = () => this.options.memories.map(describeMemory)

  /** The answer to a request; an outgoing one has data, and no answer but that it is taken. */
  transfer(request: number, value: number, length: number, data = new Uint8Array()): Uint8Array {
    if (this.mute) throw new Refusal('mute')
    this.duration = 0
    const fault = ++this.requests === this.options.fault?.at ? this.options.fault.what : undefined
    if (fault === 'unplug') {
      this.onGone()
      throw new Refusal('gone')
    }
    if (fault === 'mute') {
      this.mute = true
      throw new Refusal('mute')
    }
    if (fault === 'stall') return this.fail(status.stalled)
    const answer = this.answer(request, value, length, data)
    if (fault === 'wrong status' && request === GETSTATUS) answer[4] = state.error
    if (fault === 'flipped bit' && answer.length > 0) answer[0] = (answer[0] ?? 0) ^ 1
    return fault === 'short answer' ? answer.subarray(0, -1) : answer
  }

  private fail(why: number): never {
    this.state = state.error
    this.status = why
    throw new Refusal('stall')
  }

  private answer(request: number, value: number, length: number, data: Uint8Array): Uint8Array {
    const nothing = new Uint8Array()
    switch (request) {
      case GETSTATUS:
        return this.tellStatus()
      case CLRSTATUS:
        if (this.state !== state.error && !(this.options.staysBusy && this.state === state.busy)) {
          return this.fail(status.stalled)
        }
        this.state = state.idle
        this.status = status.ok
        return nothing
      case ABORT:
        if (![state.idle, state.download, state.upload].includes(this.state)) {
          return this.fail(status.stalled)
        }
        this.state = state.idle
        return nothing
      case UPLOAD:
        if (![state.idle, state.upload].includes(this.state)) return this.fail(status.stalled)
        return this.upload(value, length)
      case DNLOAD:
        if (![state.idle, state.download].includes(this.state)) return this.fail(status.stalled)
        this.state = data.length > 0 ? state.sync : state.leaving
        this.work = () => this.download(value, data)
        return nothing
      default:
        return this.fail(status.stalled)
    }
  }

  /** Work begins with the first question for the status. */
  private tellStatus(): Uint8Array {
    let pollTime = 0
    if (this.state === state.leaving) this.leave()
    if (this.state === state.sync) {
      pollTime = this.options.pollTime
      this.busyUntil = performance.now() + pollTime
      this.state = state.busy
    } else if (this.state === state.busy && performance.now() < this.busyUntil - 1) {
      this.problems.push('asked again before the time was over')
      pollTime = this.options.pollTime
    } else if (this.state === state.busy && this.work) {
      this.state = state.download
      this.status = this.work()
      this.work = undefined
      if (this.status !== status.ok) this.state = state.error
    }
    return Uint8Array.of(this.status, pollTime & 255, pollTime >> 8, 0, this.state, 0)
  }

  private placeOf = (block: number) => this.pointer + (block - 2) * this.options.transferSize

  private upload(block: number, length: number): Uint8Array {
    const address = this.placeOf(block)
    const most = this.isOption(address) ? this.options.optionBytes : length
    const read = this.flash.read(address, Math.min(length, most))
    if (this.options.protection) {
      this.state = state.error
      this.status = status.vendor
      return read.subarray(0, length / 2)
    }
    // A short answer is the last one.
    this.state = read.length < length ? state.idle : state.upload
    return read
  }

  private isOption(address: number) {
    const options = this.options.memories.find(({ name }) => name.startsWith('Option'))
    return options !== undefined && this.flash.has(address, options)
  }

  /** Option bytes answer in every setting. */
  private isInReach = (address: number) =>
    this.flash.has(address, this.options.memories[this.alt]) || this.isOption(address)

  private write(address: number, data: Uint8Array): number {
    const { groupSize } = this.options
    const isWhole = address % groupSize === 0 && data.length % groupSize === 0
    const isErased = this.flash.read(address, data.length).every((byte) => byte === 255)
    if (!isWhole || !isErased) return status.write
    return this.flash.write(address, data) ? status.ok : status.address
  }

  private download(block: number, data: Uint8Array): number {
    if (block > 1) {
      const address = this.placeOf(block)
      if (this.options.protection || !this.isInReach(address)) return status.address
      return this.write(address, data)
    }
    const [command] = data
    if (command === 0x92) return this.unprotect()
    const address = u32(data)
    if (!this.isInReach(address)) return status.address
    if (command === 0x21) {
      if (this.options.protection === 'pointer' && this.isOption(address)) return status.vendor
      this.pointer = address
      return status.ok
    }
    if (command !== 0x41 || this.options.protection || !this.flash.erase(address)) {
      return status.address
    }
    this.duration = this.options.eraseTime
    if (this.options.staysBusy) this.state = state.busy
    return status.ok
  }

  private unprotect(): number {
    if (this.options.afterWipe === 'answers') return status.ok
    this.flash.wipe()
    this.options.protection = undefined
    this.mute = true
    throw new Refusal('mute')
  }

  /** The firmware runs if there is any: its first word is where its stack begins. */
  private leave() {
    const stack = this.flash.read(this.pointer, 4)
    if (stack.some((byte) => byte !== 255)) this.started = this.pointer
    this.state = state.manifest
    this.onGone()
  }
}
