/** The code by which boards compress the flash. Frequent bytes have short codes. */
export interface HuffmanEntry {
  /** The byte, or -1 for the end of the data. */
  value: number
  codeLen: number
  code: number
}

const END_OF_DATA = -1

/** The bytes that have codes of a length. A pair stands for all from the first to the second. */
const valuesOfLength: [codeLen: number, ...values: (number | [from: number, to: number])[]][] = [
  [2, 0],
  [3, 1],
  [4, 2],
  [5, 3, 4, 80],
  [6, [5, 8], 16],
  [7, [9, 15], 17, 18],
  [8, [19, 36], 48, 64, 240],
  [9, [37, 47], [49, 63], [65, 73], 76, 79, 81, 128, 224, 241, 255],
  [10, 74, 75, 77, 78, [82, 127], [129, 212], [214, 220], 222, 223, 225, 226, 228, 239],
  [11, 213, 221, 227, [229, 238], [242, 248], [250, 254]],
  [12, 249, END_OF_DATA],
]

function createTable(): HuffmanEntry[] {
  const table = valuesOfLength.flatMap(([codeLen, ...values]) =>
    values.flatMap((value) => {
      const [from, to] = Array.isArray(value) ? value : [value, value]
      return Array.from({ length: to - from + 1 }, (_, i) => ({
        value: from + i,
        codeLen,
        code: 0,
      }))
    }),
  )
  // Codes count up from the last entry, and lose their last bits where they get shorter.
  let code = 0
  let length = 12
  for (const entry of table.toReversed()) {
    code >>= length - entry.codeLen
    length = entry.codeLen
    entry.code = code++
  }
  return table
}

export const dataflashHuffmanTable: readonly HuffmanEntry[] = createTable()

/** Where the codes of each length begin in the table; -1 for a length that has none. */
export const huffmanCodeLengthIndex: readonly number[] = Array.from({ length: 13 }, (_, length) =>
  dataflashHuffmanTable.findIndex(({ codeLen }) => codeLen === length),
)

/** Gives up to `characterCount` bytes; fewer when the data ends before. */
export function huffmanDecode(
  stream: Uint8Array,
  characterCount: number,
  table: readonly HuffmanEntry[],
  codeLengthIndex: readonly number[],
): Uint8Array<ArrayBuffer> {
  const characters = new Uint8Array(characterCount)
  let count = 0
  let code = 0
  let length = 0
  for (let bit = 0; bit < stream.length * 8 && count < characterCount; bit++) {
    code = (code << 1) | (((stream[bit >> 3] ?? 0) >> (7 - (bit & 7))) & 1)
    length++
    const start = codeLengthIndex[length] ?? -1
    const first = start < 0 ? undefined : table[start]
    if (!first) continue
    // Within a length the codes fall by one from entry to entry.
    const entry = table[start + first.code - code]
    if (entry?.codeLen !== length) continue
    if (entry.value === END_OF_DATA) break
    characters[count++] = entry.value
    code = 0
    length = 0
  }
  return characters.slice(0, count)
}
