/** A payload to send: a list of bytes that grows field by field, lowest byte first. */
export class MspBuffer extends Array<number> {
  push8(value: number): this {
    this.push(value & 0xff)
    return this
  }

  push16(value: number): this {
    return this.push8(value).push8(value >> 8)
  }

  push32(value: number): this {
    return this.push16(value).push16(value >> 16)
  }
}
