/** A stretch of bytes without a gap. */
export interface HexBlock {
  address: number
  bytes: number
  data: Uint8Array
}

/** A firmware image, in the order of its addresses. No two blocks have a byte in common. */
export interface ParsedHex {
  data: HexBlock[]
  end_of_file: boolean
  /** Data bytes in all blocks. */
  bytes_total: number
  start_linear_address: number
}

const recordType = {
  data: 0,
  endOfFile: 1,
  extendedSegmentAddress: 2,
  startSegmentAddress: 3,
  extendedLinearAddress: 4,
  startLinearAddress: 5,
}

/** The value of each hexadecimal digit by its character code; NaN for all else. */
const digits = new Float64Array(128).fill(NaN)
for (let value = 0; value < 16; value++) {
  digits[value.toString(16).charCodeAt(0)] = value
  digits[value.toString(16).toUpperCase().charCodeAt(0)] = value
}
const byteAt = (line: string, at: number) =>
  (digits[line.charCodeAt(at)] ?? NaN) * 16 + (digits[line.charCodeAt(at + 1)] ?? NaN)

const bigEndian = (bytes: Uint8Array) => bytes.reduce((value, byte) => value * 256 + byte, 0)

/** Reads Intel HEX text. Gives nothing unless all of the image is there and intact. */
export function parseHex(text: string): ParsedHex | undefined {
  const label = 'HEX_PARSER - File parsed in'
  console.time(label)
  try {
    return readRecords(text.split('\n'))
  } finally {
    console.timeEnd(label)
  }
}

function readRecords(lines: string[]): ParsedHex | undefined {
  const image: ParsedHex = {
    data: [],
    end_of_file: false,
    bytes_total: 0,
    start_linear_address: 0,
  }
  // The bytes of all blocks, one after the other: each block is a part of this and never copied.
  const store = new Uint8Array(lines.reduce((sum, line) => sum + (line.length >> 1), 0))
  let filled = 0
  let base = 0
  let block: HexBlock | undefined

  for (const line of lines) {
    const count = byteAt(line, 1)
    const high = byteAt(line, 3)
    const low = byteAt(line, 5)
    const type = byteAt(line, 7)
    // A missing digit makes the sum NaN.
    let sum = count + high + low + type
    for (let i = 0; i <= count; i++) {
      const byte = byteAt(line, 9 + 2 * i)
      sum += byte
      if (i < count) store[filled + i] = byte
    }
    if (sum % 256 !== 0) {
      // Any other line may be a remark.
      if (line.startsWith(':') || type === recordType.data) return undefined
      continue
    }
    const data = store.subarray(filled, filled + count)

    switch (type) {
      case recordType.data: {
        if (count === 0) break
        const address = (base + high * 256 + low) >>> 0
        // A new 64 KiB page begins a new block, although its address may follow.
        if (!block || address !== block.address + block.bytes || (address & 0xffff) === 0) {
          block = { address, bytes: 0, data }
          image.data.push(block)
        }
        filled += count
        block.bytes += count
        break
      }
      case recordType.endOfFile:
        image.end_of_file = true
        break
      case recordType.extendedSegmentAddress:
      case recordType.startSegmentAddress:
        if (bigEndian(data) !== 0) {
          const name = type === recordType.startSegmentAddress ? 'start' : 'extended'
          console.log(`${name} segment address record found - NOT IMPLEMENTED !!!`)
        }
        break
      case recordType.extendedLinearAddress:
        base = (bigEndian(data) * 0x10000) >>> 0
        break
      case recordType.startLinearAddress:
        image.start_linear_address = bigEndian(data)
        break
    }
  }
  for (const each of image.data) {
    const start = each.data.byteOffset
    each.data = store.subarray(start, start + each.bytes)
  }
  const data = inOrder(image.data)
  if (!image.end_of_file || !data) return undefined
  return { ...image, data, bytes_total: data.reduce((sum, { bytes }) => sum + bytes, 0) }
}

/** Files that were joined may hold a stretch twice. Gives nothing when they differ in it. */
function inOrder(blocks: HexBlock[]): HexBlock[] | undefined {
  const ordered: HexBlock[] = []
  for (const { address, data } of blocks.sort((a, b) => a.address - b.address)) {
    const last = ordered.at(-1)
    const repeated = last ? Math.max(0, last.address + last.bytes - address) : 0
    const before = last?.data.subarray(address - last.address)
    if (data.subarray(0, repeated).some((byte, i) => byte !== before?.[i])) return undefined
    const rest = data.subarray(repeated)
    if (rest.length > 0) {
      ordered.push({ address: address + repeated, bytes: rest.length, data: rest })
    }
  }
  return ordered
}

/** The largest group of bytes that a chip writes at once, and only once after it was erased. */
const groupSize = 32

/** The image as any chip takes it: in whole groups, of which no two blocks share one. */
export function inWholeGroups(image: ParsedHex): ParsedHex {
  const data: HexBlock[] = []
  for (const block of image.data) {
    const last = data.at(-1)
    const start = block.address - (block.address % groupSize)
    const before = last && last.address + last.bytes > start ? data.pop() : undefined
    const address = before?.address ?? start
    const end = Math.ceil((block.address + block.bytes) / groupSize) * groupSize
    // What is not written stays erased.
    const bytes = new Uint8Array(end - address).fill(0xff)
    if (before) bytes.set(before.data)
    bytes.set(block.data, block.address - address)
    data.push({ address, bytes: bytes.length, data: bytes })
  }
  return { ...image, data, bytes_total: data.reduce((sum, { bytes }) => sum + bytes, 0) }
}
