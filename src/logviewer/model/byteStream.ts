/** What a byte read gives at the end of the window. */
export const EOF = -1

/** The lowest `bits` of a value as a two's-complement number. */
const signExtend = (value: number, bits: number): number => (value << (32 - bits)) >> (32 - bits)

/** Where the readers of several values at once leave them: any kind of array. */
type Values = Record<number, number>

/**
 * A cursor over a window of a log file. Reading past the window never fails: it sets `eof`, and
 * what was read is meaningless.
 */
export class LogByteStream {
  pos: number
  eof = false

  constructor(
    readonly data: Uint8Array,
    public start = 0,
    public end = data.length,
  ) {
    this.pos = start
  }

  setWindow(start: number, end: number) {
    this.start = start
    this.end = end
    this.pos = start
    this.eof = false
  }

  readByte(): number {
    if (this.pos < this.end) return this.data[this.pos++] ?? EOF
    this.eof = true
    return EOF
  }

  readChar(): string {
    const byte = this.readByte()
    return byte === EOF ? '' : String.fromCharCode(byte)
  }

  unreadChar() {
    if (this.pos > this.start) this.pos--
  }

  readS8(): number {
    return signExtend(this.readByte(), 8)
  }

  readU16(): number {
    return this.readByte() | (this.readByte() << 8)
  }

  readS16(): number {
    return signExtend(this.readU16(), 16)
  }

  readU32(): number {
    return (this.readU16() | (this.readU16() << 16)) >>> 0
  }

  /** Seven bits a byte, the lowest first; the high bit says that another byte follows. */
  readUnsignedVB(): number {
    let value = 0
    for (let shift = 0; shift < 35; shift += 7) {
      const byte = this.readByte()
      if (byte === EOF) return 0
      value |= (byte & 0x7f) << shift
      if (byte < 0x80) return value >>> 0
    }
    return 0
  }

  /** Signed numbers alternate around zero: 0, -1, 1, -2, 2 ... */
  readSignedVB(): number {
    const value = this.readUnsignedVB()
    return (value >>> 1) ^ -(value & 1)
  }

  readString(length: number): string {
    let text = ''
    for (let i = 0; i < length; i++) text += this.readChar()
    return text
  }

  /** Where the pattern next lies whole inside the window; -1 when nowhere. */
  nextOffsetOf(pattern: Uint8Array): number {
    const { data, end } = this
    const last = pattern.length - 1
    // The byte under the pattern's last place says how far the pattern may move at once: to where it
    // has this byte, too, or past it.
    const steps = new Uint8Array(256).fill(pattern.length)
    pattern.subarray(0, last).forEach((byte, i) => (steps[byte] = last - i))
    for (let at = this.pos + last; at < end; at += steps[data[at] ?? 0] ?? 1) {
      const start = at - last
      if (data[at] === pattern[last] && pattern.every((byte, i) => data[start + i] === byte))
        return start
    }
    return -1
  }

  readTag2_3S32(values: Values) {
    const lead = this.readByte()
    switch (lead >> 6) {
      case 0:
        readTwoBitTriple(values, lead)
        break
      case 1: {
        const next = this.readByte()
        values[0] = signExtend(lead, 4)
        values[1] = signExtend(next >> 4, 4)
        values[2] = signExtend(next, 4)
        break
      }
      case 2:
        values[0] = signExtend(lead, 6)
        values[1] = signExtend(this.readByte(), 6)
        values[2] = signExtend(this.readByte(), 6)
        break
      default:
        readSizedTriple(this, values, lead)
    }
  }

  readTag2_3SVariable(values: Values) {
    const lead = this.readByte()
    switch (lead >> 6) {
      case 0:
        readTwoBitTriple(values, lead)
        break
      case 1: {
        const bits = (lead << 8) | this.readByte()
        values[0] = signExtend(bits >> 9, 5)
        values[1] = signExtend(bits >> 4, 5)
        values[2] = signExtend(bits, 4)
        break
      }
      case 2: {
        const bits = (lead << 16) | (this.readByte() << 8) | this.readByte()
        values[0] = signExtend(bits >> 14, 8)
        values[1] = signExtend(bits >> 7, 7)
        values[2] = signExtend(bits, 7)
        break
      }
      default:
        readSizedTriple(this, values, lead)
    }
  }

  /** Whole bytes, except that two 4-bit fields in a row share one. */
  readTag8_4S16_v1(values: Values) {
    const selectors = this.readByte()
    for (let i = 0; i < 4; i++) {
      switch ((selectors >> (2 * i)) & 3) {
        case 0:
          values[i] = 0
          break
        case 1: {
          const pair = this.readByte()
          values[i] = signExtend(pair, 4)
          values[++i] = signExtend(pair >> 4, 4)
          break
        }
        case 2:
          values[i] = this.readS8()
          break
        case 3:
          values[i] = this.readS16()
      }
    }
  }

  /** A stream of 4-bit units, the high nibble of each byte first. */
  readTag8_4S16_v2(values: Values) {
    const selectors = this.readByte()
    let bits = 0
    let bitCount = 0
    for (let i = 0; i < 4; i++) {
      const selector = (selectors >> (2 * i)) & 3
      const width = selector && 2 << selector
      while (bitCount < width) {
        bits = (bits << 8) | (this.readByte() & 0xff)
        bitCount += 8
      }
      bitCount -= width
      values[i] = width && signExtend(bits >> bitCount, width)
    }
  }

  readTag8_8SVB(values: Values, count: number) {
    if (count === 1) {
      values[0] = this.readSignedVB()
      return
    }
    const present = this.readByte()
    for (let i = 0; i < count; i++) values[i] = present & (1 << i) ? this.readSignedVB() : 0
  }
}

function readTwoBitTriple(values: Values, lead: number) {
  values[0] = signExtend(lead >> 4, 2)
  values[1] = signExtend(lead >> 2, 2)
  values[2] = signExtend(lead, 2)
}

/** Three fields of one to four bytes each, as the lead byte's low bit pairs say. */
function readSizedTriple(stream: LogByteStream, values: Values, lead: number) {
  for (let i = 0; i < 3; i++) {
    const bytes = ((lead >> (2 * i)) & 3) + 1
    let value = 0
    for (let byte = 0; byte < bytes; byte++) value |= stream.readByte() << (8 * byte)
    values[i] = signExtend(value, 8 * bytes)
  }
}
