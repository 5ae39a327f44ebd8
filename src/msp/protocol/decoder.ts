import type { SendResult } from '@/connection/transport'
import { useConnectionStore } from '@/shell/connection'
import { MspDataView } from './dataView'
import { constants, crc8_dvb_s2, symbols } from './framing'

/** What the protocol needs of the link to the board. */
export interface Link {
  readonly connected: boolean
  readonly connectionId?: string
  readonly _protocol?: { shouldBypassCrc?(received: number, computed: number): boolean }
  send(
    bytes: Uint8Array<ArrayBuffer>,
    callback?: undefined,
    isUrgent?: boolean,
  ): Promise<SendResult>
  hurry?(bytes: Uint8Array<ArrayBuffer>): void
}

export const decoder_states = {
  IDLE: 0,
  PROTO_IDENTIFIER: 1,
  DIRECTION_V1: 2,
  DIRECTION_V2: 3,
  FLAG_V2: 4,
  PAYLOAD_LENGTH_V1: 5,
  PAYLOAD_LENGTH_JUMBO_LOW: 6,
  PAYLOAD_LENGTH_JUMBO_HIGH: 7,
  PAYLOAD_LENGTH_V2_LOW: 8,
  PAYLOAD_LENGTH_V2_HIGH: 9,
  CODE_V1: 10,
  CODE_JUMBO_V1: 11,
  CODE_V2_LOW: 12,
  CODE_V2_HIGH: 13,
  PAYLOAD_V1: 14,
  PAYLOAD_V2: 15,
  CHECKSUM_V1: 16,
  CHECKSUM_V2: 17,
  CLI_COMMAND: 18,
} as const
const S = decoder_states
type State = (typeof S)[keyof typeof S]

/** Takes one byte; gives the next state. */
type Step = (msp: Decoder, byte: number) => State
type Checksum = (sum: number, byte: number) => number

const xor: Checksum = (sum, byte) => sum ^ byte

const lowCode = (msp: Decoder, byte: number) => (msp.code = byte)
const highCode = (msp: Decoder, byte: number) => (msp.code |= byte << 8)
const lowLength = (msp: Decoder, byte: number) => (msp.message_length_expected = byte)
const highLength = (msp: Decoder, byte: number) => (msp.message_length_expected |= byte << 8)

const direction =
  (next: State): Step =>
  (msp, byte) => {
    if (byte === symbols.REQUEST) msp.onEcho?.()
    msp.unsupported = Number(byte === symbols.UNSUPPORTED)
    msp.message_checksum = 0
    return next
  }

/** A byte that tells the code or the length. */
const head =
  (checksum: Checksum, tell: (msp: Decoder, byte: number) => void, next: Step | State): Step =>
  (msp, byte) => {
    msp.message_checksum = checksum(msp.message_checksum, byte)
    tell(msp, byte)
    return typeof next === 'number' ? next : next(msp, byte)
  }

/** What follows the head: the payload, if there is one. */
const afterHead =
  (payload: State, checksum: State): Step =>
  (msp) => {
    msp.message_buffer = new Uint8Array(msp.message_length_expected)
    return msp.message_length_expected > 0 ? payload : checksum
  }

const payload =
  (checksum: Checksum, same: State, next: State): Step =>
  (msp, byte) => {
    msp.message_checksum = checksum(msp.message_checksum, byte)
    msp.message_buffer[msp.message_length_received++] = byte
    return msp.message_length_received < msp.message_length_expected ? same : next
  }

const afterHeadV1 = afterHead(S.PAYLOAD_V1, S.CHECKSUM_V1)
const afterHeadV2 = afterHead(S.PAYLOAD_V2, S.CHECKSUM_V2)

const steps: Record<State, Step> = {
  [S.IDLE](msp, byte) {
    if (byte === symbols.BEGIN) return S.PROTO_IDENTIFIER
    // Text comes only as the answer to a command. Otherwise this byte is noise.
    if (byte !== symbols.START_OF_TEXT || !msp.cli_callback) return S.IDLE
    msp.cli_buffer = ''
    msp.cli_output = []
    return S.CLI_COMMAND
  },
  [S.PROTO_IDENTIFIER](_, byte) {
    if (byte === symbols.PROTO_V1) return S.DIRECTION_V1
    if (byte === symbols.PROTO_V2) return S.DIRECTION_V2
    // The one before was noise.
    if (byte === symbols.BEGIN) return S.PROTO_IDENTIFIER
    console.log(`Unknown protocol char ${String.fromCharCode(byte)}`)
    return S.IDLE
  },

  [S.DIRECTION_V1]: direction(S.PAYLOAD_LENGTH_V1),
  [S.PAYLOAD_LENGTH_V1]: head(xor, lowLength, (_, byte) =>
    byte === constants.JUMBO_FRAME_MIN_SIZE ? S.CODE_JUMBO_V1 : S.CODE_V1,
  ),
  [S.CODE_V1]: head(xor, lowCode, afterHeadV1),
  [S.CODE_JUMBO_V1]: head(xor, lowCode, S.PAYLOAD_LENGTH_JUMBO_LOW),
  [S.PAYLOAD_LENGTH_JUMBO_LOW]: head(xor, lowLength, S.PAYLOAD_LENGTH_JUMBO_HIGH),
  [S.PAYLOAD_LENGTH_JUMBO_HIGH]: head(xor, highLength, afterHeadV1),
  [S.PAYLOAD_V1]: payload(xor, S.PAYLOAD_V1, S.CHECKSUM_V1),
  [S.CHECKSUM_V1]: (msp, byte) => msp._dispatch_message(byte),

  [S.DIRECTION_V2]: direction(S.FLAG_V2),
  // Always 0, which leaves the checksum at 0.
  [S.FLAG_V2]: () => S.CODE_V2_LOW,
  [S.CODE_V2_LOW]: head(crc8_dvb_s2, lowCode, S.CODE_V2_HIGH),
  [S.CODE_V2_HIGH]: head(crc8_dvb_s2, highCode, S.PAYLOAD_LENGTH_V2_LOW),
  [S.PAYLOAD_LENGTH_V2_LOW]: head(crc8_dvb_s2, lowLength, S.PAYLOAD_LENGTH_V2_HIGH),
  [S.PAYLOAD_LENGTH_V2_HIGH]: head(crc8_dvb_s2, highLength, afterHeadV2),
  [S.PAYLOAD_V2]: payload(crc8_dvb_s2, S.PAYLOAD_V2, S.CHECKSUM_V2),
  [S.CHECKSUM_V2]: (msp, byte) => msp._dispatch_message(byte),

  [S.CLI_COMMAND](msp, byte) {
    if (byte === symbols.CARRIAGE_RETURN) return S.CLI_COMMAND
    if (byte !== symbols.LINE_FEED && byte !== symbols.END_OF_TEXT) {
      msp.cli_buffer += String.fromCharCode(byte)
      return S.CLI_COMMAND
    }
    msp.cli_output.push(msp.cli_buffer)
    msp.cli_buffer = ''
    if (byte === symbols.LINE_FEED) return S.CLI_COMMAND
    msp.cli_callback?.(msp.cli_output)
    return S.IDLE
  },
}

/** Runs what somebody else has left to be called. His failure must not keep the others waiting. */
export function callSafely(name: string, callback: () => unknown): void {
  try {
    callback()
  } catch (error) {
    console.error(`${name} failed:`, error)
  }
}

/** Puts the bytes of the link together to frames, and to the answers of the command line. */
export class Decoder {
  state: State = S.IDLE
  code = 0
  /** 1 when the board does not know the request. */
  unsupported = 0
  message_length_expected = 0
  message_length_received = 0
  message_buffer = new Uint8Array()
  message_checksum = 0
  /** The payload of the frame that is being told to the listeners. */
  dataView = new MspDataView(new ArrayBuffer())
  crcError = false
  last_received_timestamp: number | null = null
  listeners: ((msp: this) => void)[] = []
  /** Told when a request comes back: what is at the other end takes it for typing. */
  onEcho: (() => void) | null = null

  /** The line that is coming in, and those before it. */
  cli_buffer = ''
  cli_output: string[] = []
  /** Gets the lines of the next text. */
  cli_callback: ((lines: string[]) => void) | null = null
  /** What arrives now is too late for the command that it answers. */
  cli_discarding = false

  constructor(readonly link: Link) {}

  get packet_error(): number {
    return useConnectionStore().packetErrors
  }
  set packet_error(count: number) {
    useConnectionStore().packetErrors = count
  }

  read(chunk: Uint8Array | { data: Uint8Array }): void {
    if (useConnectionStore().virtualMode) return
    const bytes = 'data' in chunk ? chunk.data : chunk
    for (const byte of bytes) this.state = steps[this.state](this, byte)
    this.last_received_timestamp = Date.now()
  }

  listen(listener: (msp: this) => void): void {
    if (!this.listeners.includes(listener)) this.listeners.push(listener)
  }

  clearListeners(): void {
    this.listeners = []
  }

  notify(): void {
    for (const listener of this.listeners) callSafely('MSP listener', () => listener(this))
  }

  /** Whether a reply is half here, and its bytes still come, with pauses of no more than so many milliseconds. */
  _is_receiving(code: number, pause: number): boolean {
    return this.message_length_received > 0 && this.code === code && this.silence < pause
  }

  /**
   * Gives up a frame of which nothing more comes. With a damaged length, it would go on swallowing
   * replies for minutes.
   */
  _drop_broken_frame(): void {
    if (this.state !== S.CLI_COMMAND && this.silence > 500) this._reset_decoder()
  }

  /** Since the last byte, in milliseconds. */
  protected get silence(): number {
    return Date.now() - (this.last_received_timestamp ?? 0)
  }

  _dispatch_message(received: number): State {
    const computed = this.message_checksum
    this.crcError =
      received !== computed && !this.link._protocol?.shouldBypassCrc?.(received, computed)
    this.dataView = new MspDataView(this.crcError ? new ArrayBuffer() : this.message_buffer.buffer)
    if (this.crcError) this.packet_error++
    // Replies go the way of the late text. The queue asks again for what it misses.
    if (!this.cli_discarding) this.notify()
    this._reset_decoder()
    return this.state
  }

  _reset_decoder(): void {
    this.state = S.IDLE
    this.message_length_received = 0
    this.crcError = false
  }
}
