/** When something goes wrong: always, unless it says otherwise. */
export interface Fault {
  /** Only for these MSP codes. */
  codes?: number[]
  /** So many messages go well first. */
  after?: number
  /** Then only every nth. */
  every?: number
  /** It stops by itself after so many. */
  times?: number
  /** How many messages it has looked at, and how many it has struck; the board counts. */
  seen?: number
  struck?: number
}

/** Set one to switch it on, at any moment of the run; set it to undefined to switch it off. */
export interface Faults {
  /** The board takes no notice of requests and commands. */
  silent?: Fault
  /** It refuses them, like firmware that was built without them. */
  unsupported?: Fault
  delay?: Fault & { ms: number }
  twice?: Fault
  badChecksum?: Fault
  /** The sum byte is FF, as some Bluetooth modules leave it. */
  checksumFF?: Fault
  /** Bytes that mean nothing, before the reply. */
  noise?: Fault
  /** Replies come in pieces of so many bytes, of random sizes without a number. */
  split?: Fault & { size?: number }
  /** Replies wait 20 ms for others and come in one piece with them. */
  merge?: Fault
  /** The link closes before, within or after the reply. */
  cut?: Fault & { where: 'before' | 'within' | 'after' }
  /** No new connections. */
  refuse?: Fault
  /**
   * Reading the flight log gives a block from elsewhere, one that nobody can unpack, too few bytes,
   * or a size that promises too many.
   */
  flash?: Fault & { block: 'elsewhere' | 'unknown' | 'short' | 'oversized' }
  cliLate?: Fault & { ms: number }
  cliError?: Fault
}

/** The fault, if it strikes this time. */
export function struck<Name extends keyof Faults>(
  faults: Faults,
  name: Name,
  code?: number,
): Faults[Name] {
  const fault = faults[name]
  if (!fault || (fault.codes && !fault.codes.some((each) => each === code))) return undefined
  const { after = 0, every = 1, times = Infinity, struck = 0 } = fault
  fault.seen = (fault.seen ?? 0) + 1
  const turn = fault.seen - after
  if (turn <= 0 || turn % every !== 0 || struck === times) return undefined
  fault.struck = struck + 1
  return fault
}

/** The other end of the wire. */
export interface Link {
  send: (bytes: Uint8Array) => void
  close: () => void
}

/** From 0 up to 1; the same seed gives the same series. */
function randomSeries(seed: number) {
  return () => (seed = (seed * 16807) % 2147483647) / 2147483647
}

/** Takes the board's bytes to a link, as well as the faults let it. */
export function createCarrier(link: Link, { faults, seed }: { faults: Faults; seed: number }) {
  const random = randomSeries(seed)
  let waiting: Uint8Array[] = []

  /** A start that is none, and a text that is no answer. The reply behind them stays whole. */
  function noise() {
    const any = () => 4 + Math.floor(random() * 30)
    return Uint8Array.of(any(), 0x24, any(), 2, any(), any(), 3)
  }

  function inPieces(bytes: Uint8Array, size?: number) {
    for (let from = 0; from < bytes.length;) {
      const to = from + (size ?? 1 + Math.floor(random() * 30))
      link.send(bytes.subarray(from, to))
      from = to
    }
  }

  function pass(bytes: Uint8Array, code?: number) {
    const split = struck(faults, 'split', code)
    if (split) inPieces(bytes, split.size)
    else link.send(bytes)
  }

  function carry(bytes: Uint8Array, code?: number) {
    if (!struck(faults, 'merge', code)) return pass(bytes, code)
    if (waiting.push(bytes) > 1) return
    setTimeout(() => {
      pass(Buffer.concat(waiting), code)
      waiting = []
    }, 20)
  }

  function carryFrame(frame: Uint8Array, code: number) {
    const sum = frame.length - 1
    if (struck(faults, 'badChecksum', code)) frame[sum] = (frame[sum] ?? 0) ^ 0x55
    if (struck(faults, 'checksumFF', code)) frame[sum] = 0xff
    if (struck(faults, 'twice', code)) frame = Buffer.concat([frame, frame])
    if (struck(faults, 'noise', code)) frame = Buffer.concat([noise(), frame])

    const cut = struck(faults, 'cut', code)
    const send = () => {
      if (cut?.where === 'within') carry(frame.subarray(0, frame.length / 2), code)
      else if (cut?.where !== 'before') carry(frame, code)
      if (cut) link.close()
    }
    const delay = struck(faults, 'delay', code)
    if (delay) setTimeout(send, delay.ms)
    else send()
  }

  return { carry, carryFrame }
}
