/**
 * Reads a payload field by field. A field that the payload does not hold is `null`, which counts as
 * 0 in arithmetic; firmware that lacks a feature sends shorter payloads.
 */
export class MspDataView extends DataView<ArrayBuffer> {
  offset = 0
  /** Whether a field was asked for that the payload does not hold. */
  exhausted = false

  remaining(): number {
    return this.byteLength - this.offset
  }

  readU8(): number | null {
    return this.remaining() < 1 ? this.missing() : this.getUint8(this.offset++)
  }

  readU16(): number | null {
    if (this.remaining() < 2) return this.missing()
    this.offset += 2
    return this.getUint16(this.offset - 2, true)
  }

  readU32(): number | null {
    if (this.remaining() < 4) return this.missing()
    this.offset += 4
    return this.getUint32(this.offset - 4, true)
  }

  read8(): number | null {
    return this.remaining() < 1 ? this.missing() : this.getInt8(this.offset++)
  }

  // These two step over a missing field as well, so that nothing after it is read from its rest.

  read16(): number | null {
    this.offset += 2
    return this.remaining() < 0 ? this.missing() : this.getInt16(this.offset - 2, true)
  }

  read32(): number | null {
    this.offset += 4
    return this.remaining() < 0 ? this.missing() : this.getInt32(this.offset - 4, true)
  }

  private missing(): null {
    this.exhausted = true
    return null
  }
}
