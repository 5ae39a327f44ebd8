import type { HexBlock, ParsedHex } from '../hexImage'
import { parseDfuSegment } from './segment'
import type { DfuSegment } from './segment'

/** The memories of a board in DFU mode, and what of them an image needs. */

export interface FlashSector extends DfuSegment {
  start_address: number
  total_size: number
}

export interface MemoryRegion {
  /** As the device calls it. */
  type: string
  start_address: number
  /** Back to back, from the start of the region on. */
  sectors: FlashSector[]
  total_size: number
  writable: boolean
  /** The alternate setting in which the device gives access to it. */
  alt: number
}

/** By name in lower case, such as "internal_flash". */
export type ChipInfo = Record<string, MemoryRegion>

export interface FlashPage {
  sector: number
  page: number
  address: number
  size: number
}

/** Boards whose bootloaders describe their memories wrongly, and what they should say. */
const knownFaults: Record<string, string> = {
  '@External Flash /0x90000000/1001*128Kg,3*128Kg,20*128Ka':
    '@External Flash /0x90000000/998*128Kg,1*128Kg,4*128Kg,21*128Ka',
  '@Option byte   /0x1FFFC000/01*4096 g': '@Option bytes   /0x1FFFC000/01*4096 g',
  '@Option byte   /0x1FFFC000/01*512 g': '@Option bytes   /0x1FFFC000/01*512 g',
}
const correct = (text: string) =>
  (knownFaults[text] ?? text).replace(/^@InternalFlash/, '@Internal Flash')

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

function parseDescriptor(text: string, alt: number): MemoryRegion | undefined {
  const fields = text.replace(/[^\x20-\x7e]+/g, '').split('/')
  if (fields.length > 3) console.log('parseDescriptor: shrinking long descriptor', text)
  const [name = '', start = '', segments] = fields
  if (segments === undefined || !name.startsWith('@')) return undefined
  const start_address = parseInt(start, /^\s*0x/i.test(start) ? 16 : 10)
  if (Number.isNaN(start_address)) return undefined

  const sectors: FlashSector[] = []
  let next = start_address
  for (const segment of segments.split(',').map(parseDfuSegment)) {
    if (!segment) return undefined
    const total_size = segment.num_pages * segment.page_size
    sectors.push({ ...segment, start_address: next, total_size })
    next += total_size
  }
  return {
    type: name.trim().slice(1).trim(),
    start_address,
    sectors,
    total_size: next - start_address,
    writable: sectors.some((sector) => sector.writable),
    alt,
  }
}

/** Reads the names of the alternate settings, each of which tells of one memory or more. */
export function readChipInfo(settings: readonly string[]): ChipInfo {
  const chip: ChipInfo = {}
  for (const [alt, setting] of settings.entries()) {
    for (const text of setting.split(/(?=@)/).map((piece) => piece.trim())) {
      if (text === '') continue
      const region = parseDescriptor(correct(text), alt)
      if (region) chip[region.type.toLowerCase().replace(' ', '_')] = region
      else console.warn('Skipping unparseable memory descriptor:', text)
    }
  }
  return chip
}

const endOf = (part: FlashSector | MemoryRegion) => part.start_address + part.total_size

/** Whether all bytes lie in sectors, without a gap between them. */
export function isBlockUsable(address: number, length: number, layout: MemoryRegion): boolean {
  const end = address + length
  let at = address
  do {
    const sector = layout.sectors.find((each) => each.start_address <= at && at < endOf(each))
    if (!sector) return false
    at = endOf(sector)
  } while (at < end)
  return true
}

const fits = ({ address, bytes }: HexBlock, layout: MemoryRegion) =>
  isBlockUsable(address, bytes, layout)

/** The memories that an image goes to: the primary one, and those that take what it cannot hold. */
export function collectFlashTargets(
  chip: ChipInfo,
  primary: MemoryRegion,
  { data }: ParsedHex,
): MemoryRegion[] {
  const rest = data.filter((block) => !fits(block, primary))
  const others = Object.values(chip)
    .filter((region) => region !== primary && region.writable && /flash/i.test(region.type))
    .map((region) => ({ ...region, sectors: region.sectors.filter(({ writable }) => writable) }))
    .filter((region) => rest.some((block) => fits(block, region)))
  for (const { type, alt } of others) console.log(`Hex also writes to ${type}, alternate ${alt}`)
  return [primary, ...others]
}

export const hasPlaceFor = (targets: readonly MemoryRegion[], block: HexBlock) =>
  targets.some((target) => fits(block, target))

export const memoryFor = (targets: readonly MemoryRegion[], address: number) =>
  targets.find((target) => target.start_address <= address && address < endOf(target))

export const totalSize = (targets: readonly MemoryRegion[]) =>
  sum(targets.map((target) => target.total_size))

/** The pages that hold data of the image, and with a full erase all that can be written. */
export function pagesToErase(
  targets: readonly MemoryRegion[],
  { data }: ParsedHex,
  eraseAll: boolean,
): FlashPage[] {
  const pages: FlashPage[] = []
  for (const { sectors } of targets) {
    for (const [
      sector,
      { num_pages, page_size: size, start_address, writable },
    ] of sectors.entries()) {
      for (let page = 0; page < num_pages; page++) {
        const address = start_address + page * size
        const holdsData = data.some(
          (block) => block.address < address + size && block.address + block.bytes > address,
        )
        if ((eraseAll && writable) || holdsData) pages.push({ sector, page, address, size })
      }
    }
  }
  return pages
}
