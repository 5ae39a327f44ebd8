/*
 * Tests reading the flash log in blocks over a scripted link, and the Huffman code in which blocks
 * can come. `board`, `read` and `heard` are made anew before each test. `readBlock` sends one
 * read, lets the test answer it and returns what the callback heard; the tests insist that it is
 * called exactly once, however the read ends.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { connect } from '../../../test/scriptedLink'
import { useConnectionStore } from '@/shell/connection'
import { MspCode } from '../protocol/codes'
import { createFlashReader } from './dataflash'
import { dataflashHuffmanTable, huffmanCodeLengthIndex, huffmanDecode } from './huffman'

const READ = MspCode.MSP_DATAFLASH_READ

let board: ReturnType<typeof connect>
let read: ReturnType<typeof createFlashReader>['dataflashRead']
let heard: unknown[][]
beforeEach(() => {
  board = connect()
  read = createFlashReader(board.msp).dataflashRead
  heard = []
})
afterEach(() => vi.useRealTimers())

/** Reads at 4096; gives what the callback was told besides the address. */
async function readBlock(answer: () => unknown) {
  read(4096, 512, (address, data, compressedSize, error) => {
    expect(address).toBe(4096)
    // The view may cover just a part of its buffer, so its offset and length have to be respected.
    const bytes = data && [...new Uint8Array(data.buffer, data.byteOffset, data.byteLength)]
    heard.push([bytes, compressedSize, error && (error as Error).message])
  })
  answer()
  await board.wait(0)
  return heard.at(-1)
}

// A reply holds the address in four bytes, low byte first (0, 16, 0, 0 is 4096), the length in
// two, the compression type in one, then the data. In the compressed block, the data start with
// the count of decoded bytes, 3, and the reported size of 4 includes those two bytes.
it.each([
  { what: 'a plain block', reply: [0, 16, 0, 0, 3, 0, 0, 7, 8, 9], told: [[7, 8, 9]] },
  { what: 'the end of the log', reply: [0, 16, 0, 0, 0, 0, 0], told: [[]] },
  {
    what: 'a compressed block',
    reply: [0, 16, 0, 0, 4, 0, 1, 3, 0, 0xec, 0x80],
    told: [[0, 1, 2], 4],
  },
  { what: 'another block, which is read again', reply: [0, 32, 0, 0, 1, 0, 0, 7], told: [] },
  { what: 'too little, which is read again', reply: [0, 16], told: [] },
  {
    what: 'an unknown compression',
    reply: [0, 16, 0, 0, 1, 0, 2, 7],
    told: [undefined, undefined, 'Unknown dataflash compression type 2'],
  },
  {
    what: 'less than it says',
    reply: [0, 16, 0, 0, 9, 0, 0, 7],
    told: [undefined, undefined, 'Dataflash block of 9 bytes has only 1'],
  },
])('takes $what', async ({ reply, told: [data, compressedSize, error] }) => {
  if (error) expectErrors(/[dD]ataflash/)
  expect(await readBlock(() => board.reply(READ, ...reply))).toEqual([data, compressedSize, error])
  // One request and no more: after a wrong or short block the callback gets neither data nor
  // error, and repeating is up to the caller.
  expect(board.sent).toEqual(['71 0 16 0 0 0 2 1'])
  expect(heard).toHaveLength(1)
})

it.each([
  {
    what: 'the demo board',
    answer: () => {},
    virtual: true,
    error: 'This board has no flash to read',
  },
  {
    what: 'a board without flash',
    answer: () => board.refuse(READ),
    error: 'This board has no flash to read',
  },
  {
    what: 'a tab that is left',
    answer: () => board.msp.callbacks_cleanup(),
    error: 'MSP queue cleared',
  },
  { what: 'a broken reply', answer: () => board.msp.read(Buffer.from('$M>\0\x47\x01')) },
])('ends a read of $what', async ({ answer, virtual = false, error }) => {
  if (error?.includes('no flash')) expectErrors(/no flash to read/)
  useConnectionStore().link = { is: 'CONNECTED', path: virtual ? 'virtual' : 'serial_1' }
  expect(await readBlock(answer)).toEqual([undefined, undefined, error])
  expect(heard).toHaveLength(1)
})

it('downloads each block once although every reply comes twice', async () => {
  const blocks: number[] = []
  const next = (address: number) =>
    read(address, 1, (_, data) => {
      if (data) blocks.push(data.getUint8(0))
      // Without data the count stays the same, so the same address is asked for again.
      if (blocks.length < 8) next(blocks.length)
    })
  next(0)
  // The list grows while the loop runs, as each reply that is taken sends the next request;
  // `for...of` picks those up too.
  for (const request of board.sent) {
    // Just the lowest byte of the address, which is enough for 0 to 7.
    const address = Number(request.split(' ')[1])
    for (let times = 0; times < 2; times++) {
      board.reply(READ, address, 0, 0, 0, 1, 0, 0, 100 + address)
      await board.wait(0)
    }
  }
  // Were the second copy of a reply taken for the next block, values would repeat or further
  // requests be sent.
  expect(blocks).toEqual([100, 101, 102, 103, 104, 105, 106, 107])
  expect(board.sent).toHaveLength(8)
})

it('has a complete code, in which no byte begins like another', () => {
  // As numbers the codes lose their leading zeros, which count here: a 1 of length 11 is ten zeros
  // and a one.
  const codes = dataflashHuffmanTable.map(({ code, codeLen }) =>
    code.toString(2).padStart(codeLen, '0'),
  )
  expect(codes).toHaveLength(257)
  // A code of n bits takes up 2^-n of all bit sequences. A sum of 1 means that no sequence is left
  // without a meaning.
  expect(codes.reduce((space, code) => space + 2 ** -code.length, 0)).toBe(1)
  const sorted = codes.toSorted()
  // Comparing neighbours is enough: after sorting, whatever begins with a code follows directly
  // behind it.
  expect(sorted.filter((code, i) => sorted[i + 1]?.startsWith(code))).toEqual([])
  const ofValue = (value: number) =>
    codes[dataflashHuffmanTable.findIndex((entry) => entry.value === value)]
  expect([0, 1, 2, 3, 4, 80, 254, 249, -1].map(ofValue)).toEqual(
    // prettier-ignore
    ['11', '101', '1001', '10001', '10000', '01111', '00000000001', '000000000001', '000000000000'],
  )
})

// 0xec 0x80 is 11 101 1001 and then zeros: 0, 1, 2. With the third byte there are twelve zeros,
// the end mark, which stops decoding before the count of 10. Otherwise the count ends it, or the
// end of the input: 0xff holds four times 11.
it.each([
  { stream: [0xec, 0x80, 0x00], count: 10, bytes: [0, 1, 2] },
  { stream: [0xec, 0x80, 0x00], count: 0, bytes: [] },
  { stream: [0xff, 0xff], count: 3, bytes: [0, 0, 0] },
  { stream: [0xff], count: 10, bytes: [0, 0, 0, 0] },
])('decodes $stream up to $count bytes', ({ stream, count, bytes }) => {
  const decoded = huffmanDecode(
    Uint8Array.from(stream),
    count,
    dataflashHuffmanTable,
    huffmanCodeLengthIndex,
  )
  expect([...decoded]).toEqual(bytes)
})
