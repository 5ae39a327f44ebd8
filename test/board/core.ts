import { EventEmitter, once } from 'node:events'
import type { Angles } from '../../src/components/tabs/sensors/magnetometer/matrix'
import type { BuildOption } from '../../src/msp/board/buildOptions'
import { flatten } from './bytes'
import { createTerminal, runCommand } from './cli'
import { createCarrier, type Faults, type Link, struck } from './faults'
import { createReader, encodeLines, encodeReply, type Request } from './frames'
import { holdBack } from './messages/identity'
import { hearRadio, type Radio } from './radio'
import { type Attitude, type Compass, rocking } from './motion'
import { type Firmware, loadFirmware, Settings } from './state'
import { createWire, type Wire } from './wire'

/** What a board is like. What is not fixed may change while it runs. */
export interface Options {
  /** "1.43" to "1.49". */
  readonly api: string
  readonly identifier: string
  readonly firmware: string
  /** It has a GPS receiver, with a fix. */
  readonly gps: boolean
  /** What the firmware was built with; it tells that from API 1.46 on. */
  readonly buildOptions: readonly BuildOption[]
  /** Moves channels and switches modes. Without one, the channels stay as they were last set. */
  radio?: Radio
  /** How the craft is held, so many milliseconds after the board was made. */
  attitude: (ms: number) => Attitude
  /** How the board sits on the craft, which it does not know by itself. */
  mounting: Angles
  readonly compass?: Compass
  /** How long it takes to calibrate the compass. */
  compassMs: number
  /** The flight log on its flash chip, and whether it packs the blocks that it sends of it. */
  flash: Uint8Array
  packsFlash: boolean
  eraseMs: number
  /** How long it takes to measure what is level. */
  accelerometerMs: number
  /** How long it takes to store its settings. It hears nothing meanwhile. */
  storeMs: number
  /** How long it still hears nothing when its port has appeared. */
  startMs: number
  /** How long it works on each request. */
  requestMs: number
  /** Once a second, it does something else for so long, and hears nothing. */
  pauseMs: number
  /**
   * It is reached over a UART of this speed. Of what comes while it hears nothing, that keeps 256 bytes,
   * and none before it has started. USB keeps all.
   */
  readonly baudRate?: number
  /**
   * A reboot seen from outside: the link drops and the board is found again later; or the link is
   * kept and the board silent for a while, as over a UART; or the board stays away.
   */
  reboot: 'drop' | 'keep' | 'away'
  bootMs: number
  /** After a reboot the computer takes it for another device. */
  newDevice: boolean
  /** The command "save" is answered before the board reboots. */
  answersSave: boolean
  readonly faults: Faults
  /** For everything random. */
  readonly seed: number
}

const usual: Omit<Options, 'faults'> = {
  api: '1.48',
  identifier: 'DRVL',
  firmware: '2026.6.0',
  gps: false,
  buildOptions: [
    'USE_SERIALRX_CRSF',
    'USE_SERIALRX_SBUS',
    'USE_TELEMETRY_SMARTPORT',
    'USE_DSHOT',
    'USE_ACRO_TRAINER',
    'USE_CAMERA_CONTROL',
    'USE_GPS',
    'USE_LED_STRIP',
    'USE_MAG',
    'USE_OSD_SD',
    'USE_OSD_HD',
    'USE_PINIO',
    'USE_SERVOS',
    'USE_VTX',
    'USE_SOFTSERIAL',
    'USE_FLIGHT_PLAN',
  ],
  attitude: rocking,
  // As its factory settings say.
  mounting: { roll: 2, pitch: -3, yaw: 45 },
  compassMs: 30_000,
  eraseMs: 1000,
  accelerometerMs: 0,
  storeMs: 0,
  startMs: 0,
  requestMs: 0,
  pauseMs: 0,
  flash: Uint8Array.from({ length: 50_000 }, (_, i) => (i % 5) * (i % 7) + (i >> 12)),
  packsFlash: true,
  reboot: 'drop',
  bootMs: 1200,
  newDevice: false,
  answersSave: true,
  seed: 1,
}

export interface LoggedRequest {
  /** Milliseconds since the board was made. */
  time: number
  code: number
  payload: Uint8Array
}

interface Events {
  request: [LoggedRequest]
  problem: [string]
  /** The board can be found, or no more. */
  plugged: [boolean]
}

/** What a UART keeps in each direction. */
const UART_BUFFER = 256

export async function createBoard(options: Partial<Options> = {}): Promise<Board> {
  const reboot = options.baudRate ? 'keep' : usual.reboot
  const whole = { ...usual, reboot, faults: {}, ...options }
  return new Board(whole, await loadFirmware(whole))
}

/** A flight controller: bytes in, bytes out. What carries them is not its business. */
export class Board extends EventEmitter<Events> {
  readonly requests: LoggedRequest[] = []
  /** Every line that came to its command line, whichever road it took. */
  readonly commands: string[] = []
  /** What no application should send. */
  readonly problems = new Set<string>()
  readonly settings: Settings
  /** What its motors have been told since it has started. */
  outputs: readonly number[] = []
  plugged = true
  rebooting = false

  private waitedFor?: LoggedRequest
  private readonly made = performance.now()
  private running = true
  private isStarting = false
  private startTimer?: NodeJS.Timeout
  /** What has come, and waits until the board has time for it. */
  private input: number[] = []
  /** What it does before that. */
  private tasks: { ms: number; finish: () => void }[] = []
  private isBusy = false
  private taskTimer?: NodeJS.Timeout
  private toBoard?: Wire
  private fromBoard?: Wire
  private link?: Link
  private carrier?: ReturnType<typeof createCarrier>
  private reader = this.newReader()
  /** Takes the bytes instead of the reader once a "#" has switched the link over. */
  private terminal?: (byte: number) => void

  constructor(
    readonly options: Options,
    readonly firmware: Firmware,
  ) {
    super()
    this.settings = new Settings(firmware.messages)
    this.start()
  }

  get faults() {
    return this.options.faults
  }
  get now() {
    return performance.now() - this.made
  }

  /** From now on the board speaks to this link. */
  connect(link: Link) {
    const { baudRate } = this.options
    this.link = link
    this.reader = this.newReader()
    this.toBoard = baudRate ? createWire(baudRate, (bytes) => this.take(bytes)) : undefined
    this.fromBoard = baudRate ? createWire(baudRate, (bytes) => link.send(bytes)) : undefined
    this.carrier = createCarrier({ ...link, ...this.fromBoard }, this.options)
  }

  receive(chunk: Uint8Array) {
    if (this.toBoard) this.toBoard.send(chunk)
    else this.take(chunk)
  }

  private take(chunk: Uint8Array) {
    const { baudRate } = this.options
    const room = baudRate ? (this.isStarting ? 0 : UART_BUFFER) : Infinity
    for (const byte of chunk) {
      if (this.running && this.input.length < room) this.input.push(byte)
      this.goOn()
    }
  }

  /** Does something that takes so long, behind all that it has begun. It hears nothing meanwhile. */
  work(ms: number, finish = () => {}) {
    this.tasks.push({ ms, finish })
    this.goOn()
  }

  /** Whoever looks at what is stored finds it at once; the board still takes its time. */
  storeSettings() {
    this.settings.save()
    this.work(this.options.storeMs)
  }

  /** How long it hears nothing now, in a pause or while a long answer has no room yet. */
  private restMs() {
    const { pauseMs } = this.options
    const pause = pauseMs > 0 ? pauseMs - (this.now % 1000) : 0
    return Math.max(pause, this.fromBoard?.msUntil(UART_BUFFER) ?? 0)
  }

  /** One thing after the other. */
  private goOn() {
    if (this.isBusy) return
    this.isBusy = true
    while (this.running) {
      const rest = this.restMs()
      if (rest > 0) this.tasks.unshift({ ms: rest, finish() {} })
      const task = this.tasks.shift()
      if (task && task.ms > 0) {
        this.taskTimer = setTimeout(() => {
          task.finish()
          this.isBusy = false
          this.goOn()
        }, task.ms)
        return
      }
      if (task) task.finish()
      else if (this.input.length > 0) this.hear(this.input.shift() ?? 0)
      else break
    }
    this.isBusy = false
  }

  private hear(byte: number) {
    if (this.terminal) this.terminal(byte)
    else this.reader(byte)
  }

  /** Leaves time for the reply, then starts anew with the stored settings. */
  reboot(how = this.options.reboot) {
    this.rebooting = true
    this.work(0, () => {
      clearTimeout(this.startTimer)
      this.startTimer = setTimeout(() => {
        if (how === 'keep') this.stop()
        else this.unplug()
        if (how !== 'away') this.startTimer = setTimeout(() => this.plugIn(), this.options.bootMs)
      }, 20)
    })
  }

  private stop() {
    this.outputs = []
    clearTimeout(this.startTimer)
    clearTimeout(this.taskTimer)
    this.running = this.isBusy = false
    this.tasks = []
    this.input = []
  }

  private start() {
    this.running = this.isStarting = true
    this.work(this.options.startMs, () => (this.isStarting = false))
  }

  /** Pulls its cable, and with it the power. */
  unplug() {
    this.stop()
    this.plugged = false
    this.emit('plugged', false)
    this.link?.close()
  }

  plugIn() {
    this.stop()
    this.settings.load()
    holdBack(this.settings, false)
    this.reader = this.newReader()
    this.terminal = undefined
    this.rebooting = false
    this.start()
    if (this.plugged) return
    this.plugged = true
    this.emit('plugged', true)
  }

  /** The next request of this code after the one that was last waited for. */
  async waitFor(code: number, ms = 15_000): Promise<LoggedRequest> {
    const signal = AbortSignal.timeout(ms)
    for (;;) {
      // Tests may empty the list in between.
      const seen = this.requests.findIndex((each) => each === this.waitedFor) + 1
      const request = this.requests.slice(seen).find((each) => each.code === code)
      if (request) return (this.waitedFor = request)
      await once(this, 'request', { signal }).catch((cause: unknown) => {
        throw new Error(`MSP ${code} did not come within ${ms} ms`, { cause })
      })
    }
  }

  /** Fails on everything that no application should send, except what the test expects. */
  check(...expected: RegExp[]) {
    const rest = [...this.problems].filter(
      (problem) => !expected.some((each) => each.test(problem)),
    )
    if (rest.length > 0) throw new Error(`The board was sent ${rest.join('; ')}`)
  }

  private newReader() {
    return createReader({
      request: (request) => this.takeRequest(request),
      damaged: () => this.report('a damaged request'),
      command: (line) => this.takeCommand(line),
      stray: (byte) => {
        if (byte === 0x23) this.terminal = createTerminal(this, (text) => this.print(text))
      },
    })
  }

  private takeRequest(request: Request) {
    const { code, payload } = request
    const logged = { time: this.now, code, payload }
    this.requests.push(logged)
    this.emit('request', logged)
    if (struck(this.faults, 'silent', code)) return
    const refused = struck(this.faults, 'unsupported', code)
    const reply = refused ? undefined : this.answer(code, payload)
    this.work(this.options.requestMs, () => {
      this.carrier?.carryFrame(encodeReply(request, reply), code)
    })
  }

  /** Kept bytes come first: a test can lay some in the place of what the board works out. */
  private answer(code: number, payload: Uint8Array): Uint8Array | undefined {
    hearRadio(this)
    const kept = this.settings.live[code]
    if (kept) return kept
    const handler = this.firmware.messages[code]
    if (handler === undefined) this.report(`MSP ${code}, which the board does not know`)
    if (typeof handler !== 'function') return undefined
    try {
      const reply = handler(payload, this) || undefined
      return Array.isArray(reply) ? Uint8Array.from(flatten(reply)) : reply
    } catch (error) {
      this.report(`MSP ${code} with [${payload.join(' ')}]: ${error}`)
      return undefined
    }
  }

  private takeCommand(line: string) {
    // Older firmware has its command line on the raw link only.
    if (this.options.firmware.localeCompare('4.5.4', 'en', { numeric: true }) < 0) return
    runCommand(line, this, (lines) => {
      if (!this.rebooting || this.options.answersSave) this.say(encodeLines(lines))
    })
  }

  private print(text: string) {
    this.say(Buffer.from(text, 'latin1'))
  }

  private say(bytes: Uint8Array) {
    this.work(0, () => this.carrier?.carry(bytes))
  }

  private report(problem: string) {
    this.problems.add(problem)
    this.emit('problem', problem)
  }
}
