import type { HexBlock, ParsedHex } from './hexImage'

/** Where an image tells of the room that it keeps for a configuration: its start and its end. */
const pointerAddress = 0x08002800
const blockSize = 16384

const endOf = ({ address, bytes }: HexBlock) => address + bytes

/** The place of the first block that ends above an address; behind the last one when none does. */
function placeOf({ data }: ParsedHex, address: number): number {
  const place = data.findIndex((block) => endOf(block) > address)
  return place < 0 ? data.length : place
}

function readByte(image: ParsedHex, address: number): number | undefined {
  const block = image.data[placeOf(image, address)]
  return block && block.data[address - block.address]
}

function readWord(image: ParsedHex, address: number): number | undefined {
  let word = 0
  for (let i = 3; i >= 0; i--) {
    const byte = readByte(image, address + i)
    if (byte === undefined) return undefined
    word = word * 256 + byte
  }
  return word
}

export function readCustomDefaultsArea(image: ParsedHex) {
  const startAddress = readWord(image, pointerAddress)
  const endAddress = readWord(image, pointerAddress + 4)
  if (startAddress === undefined || endAddress === undefined) return undefined
  return { startAddress, endAddress }
}

/** Whether a board flashed with this image can start with a configuration of its own. */
export function hasCustomDefaultsArea(image: ParsedHex): boolean {
  const area = readCustomDefaultsArea(image)
  return area !== undefined && area.startAddress !== area.endAddress
}

/** Puts a text into the image, as blocks at their place by address; all of it or nothing. */
export function insertConfigBlocks(image: ParsedHex, text: string, startAddress: number): void {
  const place = placeOf(image, startAddress)
  const next = image.data[place]
  if (next && next.address <= startAddress) {
    throw new Error('Configuration area in firmware not free.')
  }
  if (next && startAddress + text.length > next.address) {
    throw new Error('Aborting data generation, free area too small.')
  }
  // The configuration holds no character above 255.
  const bytes = Uint8Array.from(text, (letter) => letter.charCodeAt(0))
  const blocks: HexBlock[] = []
  for (let at = 0; at < bytes.length; at += blockSize) {
    const data = bytes.subarray(at, at + blockSize)
    blocks.push({ address: startAddress + at, bytes: data.length, data })
  }
  image.data.splice(place, 0, ...blocks)
  image.bytes_total += bytes.length
}

/** Has the flashed board start with a configuration. Gives false when the image has no room for any. */
export function insertConfig(image: ParsedHex, config: string): boolean {
  const label = 'Custom defaults inserted in'
  console.time(label)
  try {
    const area = readCustomDefaultsArea(image)
    if (!area || area.startAddress === area.endAddress) return false
    const text = `# Dravolinex\n${config}\0`
    const size = area.endAddress - area.startAddress
    if (text.length >= size) {
      throw new Error(
        `Custom defaults area too small (${size} bytes), ${text.length + 1} bytes needed.`,
      )
    }
    insertConfigBlocks(image, text, area.startAddress)
    return true
  } finally {
    console.timeEnd(label)
  }
}
