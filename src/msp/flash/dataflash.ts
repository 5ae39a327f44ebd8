import { MspBuffer } from '../protocol/buffer'
import { MspCode } from '../protocol/codes'
import { MspDataView } from '../protocol/dataView'
import { MspCrcError, MspError } from '../protocol/errors'
import { dataflashHuffmanTable, huffmanCodeLengthIndex, huffmanDecode } from './huffman'
import type { RequestQueue } from '../protocol/requestQueue'

interface FlashBlock {
  data?: MspDataView
  /** What crossed the link, when the block was compressed. */
  compressedSize?: number
  error?: unknown
}

export type FlashCallback = (
  address: number,
  data?: MspDataView,
  compressedSize?: number,
  error?: unknown,
) => void

/** A stretch of the flash, as `readFlash` gives it. */
export interface FlashBytes {
  address: number
  bytes: Uint8Array<ArrayBuffer>
  /** What crossed the link, when the block was compressed. */
  compressedSize?: number
}

const BLOCK_SIZE = 4096
/** How often a block is asked for that comes damaged, before the link is called too bad. */
const MAX_TRIES = 10

const COMPRESSION = { none: 0, huffman: 1 }
const HEADER_SIZE = 7

/** Reads what follows the address. */
function unpack(reply: MspDataView): FlashBlock {
  const dataSize = reply.readU16() ?? 0
  const compression = reply.readU8()
  if (dataSize > reply.remaining()) {
    throw new Error(`Dataflash block of ${dataSize} bytes has only ${reply.remaining()}`)
  }
  const start = reply.byteOffset + HEADER_SIZE
  if (compression === COMPRESSION.none) {
    return { data: new MspDataView(reply.buffer, start, dataSize) }
  }
  if (compression !== COMPRESSION.huffman) {
    throw new Error(`Unknown dataflash compression type ${compression}`)
  }
  const characterCount = reply.readU16() ?? 0
  const stream = new Uint8Array(reply.buffer, start + 2, Math.max(0, dataSize - 2))
  const bytes = huffmanDecode(stream, characterCount, dataflashHuffmanTable, huffmanCodeLengthIndex)
  return { data: new MspDataView(bytes.buffer), compressedSize: dataSize }
}

/** Gives the ways to read the board's flash: one block, or all of them. */
export function createFlashReader(msp: Pick<RequestQueue, 'promise'>) {
  /** The read that got the reply to an older one, so that its own is still on its way. */
  let overtaken: number | null = null

  async function readBlock(address: number, size: number): Promise<FlashBlock> {
    const replyIsComing = address === overtaken
    overtaken = null
    const request = new MspBuffer().push32(address).push16(size).push8(1)
    try {
      const reply = await msp.promise(MspCode.MSP_DATAFLASH_READ, request, { replyIsComing })
      if (!reply || reply.unsupported) throw new Error('This board has no flash to read')
      const received = reply.data.readU32()
      if (received === address) return unpack(reply.data)
      console.warn(`Expected address ${address} but received ${received} - retrying`)
      if (received !== null) overtaken = address
      return {}
    } catch (error) {
      if (error instanceof MspCrcError) {
        console.warn(`CRC error for address ${address} - retrying`)
        return {}
      }
      if (!(error instanceof MspError)) console.error(error)
      return { error }
    }
  }

  /** The callback is called once. With neither data nor an error, the read has to be made again. */
  function dataflashRead(address: number, size: number, callback: FlashCallback): void {
    void readBlock(address, size).then(({ data, compressedSize, error }) =>
      callback(address, data, compressedSize, error),
    )
  }

  async function readWhole(address: number): Promise<FlashBytes> {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      const { data, compressedSize, error } = await readBlock(address, BLOCK_SIZE)
      if (error) throw error
      if (!data) continue
      const { buffer, byteOffset, byteLength } = data
      return { address, bytes: new Uint8Array(buffer, byteOffset, byteLength), compressedSize }
    }
    throw new Error(`The flash block at ${address} came damaged ${MAX_TRIES} times`)
  }

  /**
   * Reads so many bytes from the start, a block at a time; the next one is read when it is wanted. Ends
   * early where the flash does, and fails when a read does.
   */
  async function* readFlash(size: number): AsyncGenerator<FlashBytes, void, undefined> {
    for (let address = 0; address < size;) {
      const block = await readWhole(address)
      const bytes = block.bytes.subarray(0, size - address)
      if (bytes.length === 0) return
      yield { ...block, bytes }
      address += bytes.length
    }
  }

  return { dataflashRead, readFlash }
}
