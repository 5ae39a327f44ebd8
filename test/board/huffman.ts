/** The byte values by the length of their code. After the last comes the end of the data. */
const lengths: Record<number, (number | [from: number, to: number])[]> = {
  2: [0],
  3: [1],
  4: [2],
  5: [3, 4, 80],
  6: [[5, 8], 16],
  7: [[9, 15], 17, 18],
  8: [[19, 36], 48, 64, 240],
  9: [[37, 47], [49, 63], [65, 73], 76, 79, 81, 128, 224, 241, 255],
  10: [74, 75, 77, 78, [82, 127], [129, 212], [214, 220], 222, 223, 225, 226, 228, 239],
  11: [213, 221, 227, [229, 238], [242, 248], [250, 254]],
  12: [249, 256],
}

const codes = new Uint16Array(257)
const codeLengths = new Uint8Array(257)

// Codes are given from the last entry to the first, counting up and losing their last bits.
let nextCode = 0
let longer = 12
for (const [length, ranges] of Object.entries(lengths).reverse()) {
  nextCode >>= longer - Number(length)
  longer = Number(length)
  const values = ranges.flatMap((range) => {
    const [from, to] = typeof range === 'number' ? [range, range] : range
    return Array.from({ length: to - from + 1 }, (_, i) => from + i)
  })
  for (const value of values.reverse()) {
    codes[value] = nextCode++
    codeLengths[value] = longer
  }
}

/** The bytes as a stream of bits, highest first. */
export function pack(bytes: Uint8Array): Uint8Array {
  const packed = new Uint8Array(Math.ceil((bytes.length * 12) / 8))
  let size = 0
  let bits = 0
  let held = 0
  for (const byte of bytes) {
    const length = codeLengths[byte] ?? 0
    bits = (bits << length) | (codes[byte] ?? 0)
    held += length
    while (held >= 8) packed[size++] = bits >> (held -= 8)
    bits &= 255
  }
  if (held > 0) packed[size++] = bits << (8 - held)
  return packed.subarray(0, size)
}
