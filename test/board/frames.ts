import { readU16, u16 } from './bytes'

export interface Request {
  version: 1 | 2
  code: number
  payload: Uint8Array
}

const DOLLAR = 0x24
const V1 = 0x4d
const V2 = 0x58
const REQUEST = 0x3c
const REPLY = 0x3e
const REFUSAL = 0x21
const START_OF_TEXT = 2
const END_OF_TEXT = 3
const LINE_FEED = 10

/** CRC-8/DVB-S2: what each byte makes of an empty sum. */
const crcOfByte = Uint8Array.from({ length: 256 }, (_, byte) => {
  for (let bit = 0; bit < 8; bit++) byte = byte & 0x80 ? (byte << 1) ^ 0xd5 : byte << 1
  return byte
})

export function crc8(bytes: ArrayLike<number>, from = 0, to = bytes.length): number {
  let sum = 0
  for (let i = from; i < to; i++) sum = crcOfByte[sum ^ (bytes[i] ?? 0)] ?? 0
  return sum
}

function xor(bytes: ArrayLike<number>, from: number, to: number): number {
  let sum = 0
  for (let i = from; i < to; i++) sum ^= bytes[i] ?? 0
  return sum
}

/** The sum that belongs into the last byte of a frame. */
export const checksum = (frame: ArrayLike<number>) =>
  (frame[1] === V2 ? crc8 : xor)(frame, 3, frame.length - 1)

/** The board's answer in the version of the request; without a payload it refuses the request. */
export function encodeReply({ version, code }: Request, payload?: Uint8Array): Uint8Array {
  const length = payload?.length ?? 0
  const start = [DOLLAR, version === 1 ? V1 : V2, payload ? REPLY : REFUSAL]
  if (version === 2) start.push(0, ...u16(code), ...u16(length))
  else if (length < 255) start.push(length, code)
  else start.push(255, code, ...u16(length))

  const frame = new Uint8Array(start.length + length + 1)
  frame.set(start)
  if (payload) frame.set(payload, start.length)
  frame[frame.length - 1] = checksum(frame)
  return frame
}

/** The lines of a command's answer, as they travel between frames. */
export const encodeLines = (lines: string[]) =>
  Buffer.from(`\x02${lines.map((line) => `${line}\n`).join('')}\x03`, 'latin1')

/** How long the frame becomes, as far as its first bytes tell. */
function frameLength(frame: number[]): number {
  if (frame[1] === V1) return (frame[3] ?? 0) + 6
  return frame.length < 8 ? Infinity : readU16(frame, 6) + 9
}

export interface Heard {
  request: (request: Request) => void
  /** A frame whose checksum is wrong. */
  damaged: () => void
  /** A command between frames. */
  command: (line: string) => void
  /** A byte that belongs to neither. */
  stray: (byte: number) => void
}

/** Finds requests and commands in the stream; the result takes one byte at a time. */
export function createReader(heard: Heard): (byte: number) => void {
  let held: number[] = []

  function finishFrame(frame: number[]) {
    if (frame.at(-1) !== checksum(frame)) return heard.damaged()
    const [version, code, start] =
      frame[1] === V1 ? ([1, frame[4] ?? 0, 5] as const) : ([2, readU16(frame, 4), 8] as const)
    heard.request({ version, code, payload: Uint8Array.from(frame.slice(start, -1)) })
  }

  return (byte) => {
    held.push(byte)
    if (held[0] === START_OF_TEXT) {
      if (byte !== END_OF_TEXT) return
      const line = String.fromCharCode(...held.slice(1, -1).filter((each) => each !== LINE_FEED))
      held = []
      heard.command(line)
    } else if (held[0] !== DOLLAR) {
      held = []
      heard.stray(byte)
    } else if (
      (held.length === 2 && byte !== V1 && byte !== V2) ||
      (held.length === 3 && byte !== REQUEST)
    ) {
      held = []
    } else if (held.length >= 6 && held.length === frameLength(held)) {
      const frame = held
      held = []
      finishFrame(frame)
    }
  }
}
