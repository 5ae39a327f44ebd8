/**
 * A second reader of flight logs, plain and slow: it says what has to come out of damaged files. It
 * shares no code with the application's reader, nor with the generator.
 */

export interface FrameSummary {
  accepted: number
  /**
   * Frames that ran past the end, were not followed by a frame marker or were too long.
   */
  corrupt: number
  /**
   * Frames that were read completely but did not count: out of sequence, an unknown event, or GPS
   * data before any home position.
   */
  rejected: number
  /** The range of each field in the accepted frames. */
  fields: { min: number; max: number }[]
}

export interface LogSummary {
  frames: Record<string, FrameSummary>
  /** The accepted main frames, each with the latest slow and GPS values behind its own. */
  rows: number[][]
  /** Iterations for which the recorder meant to write nothing. */
  absentIterations: number
}

/**
 * The three lists run in parallel: one index stands for one field.
 */
interface Definition {
  name: string[]
  predictor: number[]
  encoding: number[]
}

/** Where in the log a main frame stands, or where the recorder went on after a pause. */
interface Place {
  iteration: number
  time: number
}

const markers = 'IPGHSE'

/** The bytes of a log. Past their end everything reads as 0 and `ranOut` is set. */
class Bytes {
  pos = 0
  /**
   * Moves forward to the current position once the end-of-log event is read, so that nothing after
   * it is looked at.
   */
  end: number
  ranOut = false

  constructor(readonly log: Uint8Array) {
    this.end = log.length
  }

  next(): number {
    if (this.pos < this.end) return this.log[this.pos++] ?? 0
    this.ranOut = true
    return 0
  }

  /** The next bytes as ones and zeros, highest bit first. */
  bits(count: number): string {
    return Array.from({ length: count }, () => this.next().toString(2).padStart(8, '0')).join('')
  }

  littleEndian(count: number): number {
    // Cuts the bits into bytes and reverses these: 0x34 0x12 becomes 0x1234. A count of 0 gives an
    // empty string, which counts as 0.
    return twosComplement((this.bits(count).match(/.{8}/g) ?? []).reverse().join(''))
  }

  unsigned(): number {
    let value = 0
    for (let i = 0; i < 5; i++) {
      const byte = this.next()
      // Seven bits a byte, lowest first: 172, 2 gives 44 + 2 * 128 = 300. Multiplying avoids the
      // signed 32-bit results of shifts.
      value += (byte % 128) * 128 ** i
      if (byte < 128) return this.ranOut ? 0 : value % 2 ** 32
    }
    // The fifth byte still announced another one, so the number is given up as 0.
    return 0
  }

  signed(): number {
    const value = this.unsigned()
    // Even numbers are the positive ones: 4 means 2, and 3 means -2.
    return value % 2 === 0 ? value / 2 : -(value + 1) / 2
  }
}

/**
 * A leading 1 marks a negative number: 1111 is 15 - 16 = -1.
 */
const twosComplement = (bits: string) =>
  bits === '' ? 0 : parseInt(bits, 2) - (bits.startsWith('1') ? 2 ** bits.length : 0)

/** Where three numbers stand among the bits, by the first two of these. */
const tripleLayouts: Record<string, RegExp> = {
  '00': /^..(..)(..)(..)$/,
  '01': /^....(.{4})(.{4})(.{4})$/,
  '10': /^..(.{6})..(.{6})..(.{6})$/,
}
const tightTripleLayouts: Record<string, RegExp> = {
  '00': /^..(..)(..)(..)$/,
  '01': /^..(.{5})(.{5})(.{4})$/,
  '10': /^..(.{8})(.{7})(.{7})$/,
}

function readTriple(bytes: Bytes, layouts: Record<string, RegExp>): number[] {
  const lead = bytes.bits(1)
  const kind = lead.slice(0, 2)
  const layout = layouts[kind]
  if (layout) {
    // The first two bits, read as a number, also say how many bytes follow the lead: none, one or
    // two.
    const fields = layout.exec(lead + bytes.bits(parseInt(kind, 2))) ?? []
    return fields.slice(1).map(twosComplement)
  }
  // Lead bits 11 have no layout: each number then takes whole bytes. The lowest pair of bits
  // belongs to the first number, and 00 means one byte, 11 four.
  const widths = [lead.slice(6), lead.slice(4, 6), lead.slice(2, 4)]
  return widths.map((width) => bytes.littleEndian(parseInt(width, 2) + 1))
}

function readQuad(bytes: Bytes, isOldLayout: boolean): number[] {
  const header = bytes.bits(1)
  // The lowest two bits describe the first value.
  const selectors = [header.slice(6), header.slice(4, 6), header.slice(2, 4), header.slice(0, 2)]
  const widths = selectors.map((selector) => [0, 4, 8, 16][parseInt(selector, 2)] ?? 0)
  const values: number[] = []
  if (!isOldLayout) {
    // Values stand bit against bit, and only the sum is rounded up to bytes: widths 4, 16, 0 and 0
    // need 20 bits, so three bytes.
    let rest = bytes.bits(Math.ceil(widths.reduce((sum, width) => sum + width) / 8))
    for (const width of widths) {
      values.push(twosComplement(rest.slice(0, width)))
      rest = rest.slice(width)
    }
  } else {
    while (values.length < 4) {
      const width = widths[values.length] ?? 0
      // In the old layout a four-bit value shares its byte with the next value, which is taken
      // from the high half whatever its own selector says.
      if (width === 4) {
        const both = bytes.bits(1)
        values.push(twosComplement(both.slice(4)), twosComplement(both.slice(0, 4)))
      } else values.push(bytes.littleEndian(width / 8))
    }
  }
  // A pair that begins at the fourth value yields a fifth, which belongs to no field.
  return values.slice(0, 4)
}

/** The values that one field's encoding reads: its own, and those of fields after it. */
function readGroup(bytes: Bytes, encodings: number[], isOldLayout: boolean): number[] {
  const [encoding] = encodings
  switch (encoding) {
    case 0:
      return [bytes.signed()]
    case 1:
      return [bytes.unsigned()]
    case 3: {
      const value = bytes.unsigned()
      // Bit 13 is the sign of a 14-bit number that was stored negated: 5 gives -5, and 16383 gives
      // 1. Subtracting from 0 avoids a -0.
      const isNegative = Math.floor(value / 0x2000) % 2 === 1
      return [isNegative ? 0x4000 - (value % 0x4000) : 0 - value]
    }
    case 6: {
      // The group is the run of fields with this encoding, eight at most. The writer must split
      // the fields in the same way, or all later values shift.
      const others = encodings.slice(0, 8).findIndex((other) => other !== 6)
      const size = others < 0 ? Math.min(8, encodings.length) : others
      // A field on its own has no byte of presence bits before it.
      if (size === 1) return [bytes.signed()]
      const present = bytes.bits(1)
      // The lowest bit stands for the first field: 00000101 means that fields 0 and 2 have bytes
      // and the others are 0.
      return Array.from({ length: size }, (_, i) => (present[7 - i] === '1' ? bytes.signed() : 0))
    }
    case 7:
      return readTriple(bytes, tripleLayouts)
    case 10:
      return readTriple(bytes, tightTripleLayouts)
    case 8:
      return readQuad(bytes, isOldLayout)
    case 9:
      return [0]
    default:
      throw new Error(`Unsupported field encoding ${encoding}`)
  }
}

/**
 * Payloads are read only to get past them to the next frame; their values are not used.
 */
const eventLayouts: Record<number, (bytes: Bytes) => unknown> = {
  0: (bytes) => bytes.unsigned(),
  10: (bytes) => bytes.bits(5),
  11: (bytes) => bytes.bits(4),
  12: (bytes) => bytes.bits(8),
  13: (bytes) => (bytes.next() < 128 ? bytes.signed() : bytes.bits(4)),
  15: (bytes) => bytes.unsigned(),
  20: (bytes) => [bytes.next(), bytes.signed(), bytes.bits(2)],
  30: (bytes) => [bytes.unsigned(), bytes.unsigned()],
  40: (bytes) => bytes.bits(5),
}

/** The header's lines by name. Headers are taken to be sound. */
function readHeader(log: Uint8Array) {
  // Latin-1 makes one character of each byte, so the header's length is also the offset of the
  // first frame.
  const [header] = /^(H .*\n)*/.exec(Buffer.from(log).toString('latin1')) ?? ['']
  const lines = new Map<string, string>()
  for (const [, name = '', value = ''] of header.matchAll(/^H (.*?):(.*)$/gm))
    lines.set(name, value)
  return { lines, dataStart: header.length }
}

function readDefinition(lines: Map<string, string>, type: string): Definition | undefined {
  const list = (property: string, of = type) => lines.get(`Field ${of} ${property}`)?.split(',')
  // P-frames have the names of the I-frames.
  const name = list('name', type === 'P' ? 'I' : type)
  return (
    name && {
      name,
      predictor: (list('predictor') ?? []).map(Number),
      encoding: (list('encoding') ?? []).map(Number),
    }
  )
}

/** What is in the one log that the bytes hold. */
export function summarise(log: Uint8Array): LogSummary {
  const { lines, dataStart } = readHeader(log)
  const definitions = new Map(Array.from('IPGHS', (type) => [type, readDefinition(lines, type)]))
  const setting = (name: string) => parseInt(lines.get(name) ?? '')
  const intraInterval = setting('I interval')
  const [numerator = 1, denominator = 1] = (lines.get('P interval') ?? '').split('/').map(Number)
  // A missing version gives NaN, which is not below 2, so the newer layout applies.
  const isOldLayout = setting('Data version') < 2
  const motor = definitions.get('I')?.name.indexOf('motor[0]') ?? -1

  const carriesFrame = (iteration: number) => {
    const place = iteration % intraInterval
    // With 1/2 the even places carry a frame. With 2/3 places 2, 3, 5 and 6 do, while 1 and 4 do
    // not.
    return place === 0 || (place + numerator - 1) % denominator < numerator
  }

  const bytes = new Bytes(log)
  let previous: number[] | undefined
  let beforePrevious: number[] | undefined
  let home: number[] | undefined
  // NaN stands in the rows until the first frame of this type arrives.
  let slow = (definitions.get('S')?.name ?? []).map(() => NaN)
  let gps = (definitions.get('G')?.name ?? []).map(() => NaN)
  let last: Place | undefined
  let lastIntraTime = 0
  let resumed: Place | undefined
  // P-frames count only while this is true. It takes an accepted I-frame to set it, since
  // differences mean nothing without a sound row before them.
  let isValid = false

  const summary: LogSummary = { frames: {}, rows: [], absentIterations: 0 }

  function readFields(type: string, definition: Definition, skipped: number): number[] {
    const isMain = type === 'I' || type === 'P'
    const values: number[] = []
    const predicted = (value: number): number => {
      // The number of values already read is the index of the field being decoded, so each result
      // must be pushed before the next is predicted.
      const field = values.length
      const before = (isMain && previous?.[field]) || 0
      const secondBefore = (isMain && beforePrevious?.[field]) || 0
      const predictor = definition.predictor[field]
      switch (predictor) {
        case 0:
          return value
        case 1:
          return value + before
        case 2:
          return value + 2 * before - secondBefore
        case 3:
          // The bitwise operation cuts towards zero: -5 / 2 gives -2.
          return value + (((before + secondBefore) / 2) | 0)
        case 4:
          return (value | 0) + setting('minthrottle')
        case 5:
          return value + (values[motor] ?? 0)
        case 7: {
          // Two neighbouring GPS fields with this predictor take the two home coordinates in turn.
          const isSecond = type === 'G' && definition.predictor[field - 1] === 7
          return value + (home?.[isSecond ? 1 : 0] ?? 0)
        }
        case 8:
          return value + 1500
        case 9:
          return value + setting('vbatref')
        case 10:
          return value + (previous?.[1] ?? 0)
        case 11:
          return (value | 0) + setting('motorOutput')
        default:
          throw new Error(`Unsupported field predictor ${predictor}`)
      }
    }
    while (values.length < definition.name.length) {
      const field = values.length
      if (definition.predictor[field] === 6)
        values.push(((isMain && previous?.[field]) || 0) + skipped + 1)
      else
        for (const value of readGroup(bytes, definition.encoding.slice(field), isOldLayout))
          if (values.length < definition.name.length) values.push(predicted(value))
    }
    return values
  }

  /** Whether the event is one that a reader knows. */
  function readEvent(): boolean {
    const code = bytes.next()
    if (code === 14) resumed = { iteration: bytes.unsigned(), time: bytes.unsigned() }
    else if (code === 255) {
      const text = Array.from({ length: 11 }, () => String.fromCharCode(bytes.next())).join('')
      if (text !== 'End of log\0') return false
      bytes.end = bytes.pos
    } else eventLayouts[code]?.(bytes)
    return code === 14 || code === 255 || code in eventLayouts
  }

  /** Whether a complete frame counts; if so, the frames after it are judged by it. */
  function accepts(type: string, values: number[], skipped: number): boolean {
    const [iteration = 0, time = 0] = values
    switch (type) {
      case 'I':
        isValid =
          !last ||
          (iteration >= last.iteration &&
            iteration < last.iteration + 5000 &&
            time >= lastIntraTime &&
            time < last.time + 10_000_000)
        // Done even for a rejected frame. Both rows become this one, so that the next P-frame has
        // no older history.
        previous = beforePrevious = values
        if (!isValid) return false
        // Counts only iterations that were never due. Due ones that are missing were lost, and are
        // left out.
        for (let i = (last?.iteration ?? iteration) + 1; i < iteration; i++)
          if (!carriesFrame(i)) summary.absentIterations++
        lastIntraTime = time
        break
      case 'P':
        if (last && (time > last.time + 10_000_000 || iteration > last.iteration + 5000))
          isValid = false
        if (last && time < last.time) isValid = false
        // The history stays as it was, and further P-frames are rejected until an I-frame is
        // accepted.
        if (!isValid) return false
        summary.absentIterations += skipped
        beforePrevious = previous
        previous = values
        break
      case 'H':
        home = values
        return true
      case 'G':
        gps = values
        return home !== undefined
      case 'S':
        slow = values
        return true
      default:
        // After a pause, the limits on jumps are measured from where the recorder says it resumed.
        last = resumed ?? last
        lastIntraTime = resumed?.time ?? lastIntraTime
        return true
    }
    last = { iteration, time }
    summary.rows.push([...values, ...slow, ...gps.slice(1)])
    return true
  }

  bytes.pos = dataStart
  while (bytes.pos < bytes.end) {
    const start = bytes.pos
    const type = String.fromCharCode(bytes.next())
    const definition = definitions.get(type)
    if (!definition && type !== 'E') {
      // A byte that begins no frame is passed over singly; the P-frames behind it can no longer be
      // relied on.
      isValid = false
      continue
    }

    let skipped = 0
    // Looks ahead to the next iteration that is due. The search stops at the latest at an
    // I-frame's place.
    if (type === 'P' && last) while (!carriesFrame(last.iteration + 1 + skipped)) skipped++
    bytes.ranOut = false
    resumed = undefined
    const isKnown = type !== 'E' || readEvent()
    const values = definition ? readFields(type, definition, skipped) : []

    const isAtEnd = bytes.pos === bytes.end
    const isFollowed = markers.includes(String.fromCharCode(log[bytes.pos] ?? 0))
    // The marker of the next frame counts too, so a frame in mid-log may have 255 bytes of its
    // own.
    const size = bytes.pos - start + (isAtEnd ? 0 : 1)
    const frame = (summary.frames[type] ??= { accepted: 0, corrupt: 0, rejected: 0, fields: [] })
    if (!(isAtEnd ? !bytes.ranOut : isFollowed) || size > 256) {
      frame.corrupt++
      isValid = false
      // Only the marker is skipped, because a sound frame may begin within the bytes just misread.
      bytes.pos = start + 1
    } else if (isKnown && accepts(type, values, skipped)) {
      frame.accepted++
      frame.fields = values.map((value, i) => {
        const { min, max } = frame.fields[i] ?? { min: value, max: value }
        return { min: Math.min(min, value), max: Math.max(max, value) }
      })
    } else frame.rejected++
  }
  return summary
}
