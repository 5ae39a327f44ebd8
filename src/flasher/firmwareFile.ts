import type { TargetRecord } from '@/account/buildApi'
import { parseHex } from './hexImage'
import type { ParsedHex } from './hexImage'

/** HEX goes into a chip, UF2 is copied to the board by the pilot, BIN is for ESP chips. */
type FirmwareContent =
  | { type: 'HEX'; image: ParsedHex; text: string }
  | { type: 'UF2'; bytes: Uint8Array }
  | { type: 'BIN'; bytes: Uint8Array }

/** The board and release that a firmware was built for, as they were then. */
export interface BuiltTarget extends TargetRecord {
  /** The state of the source. */
  commitHash?: string
}

export type Firmware = FirmwareContent & {
  name: string
  /** In bytes of the image. */
  size: number
  /** What it was built for; a file of the pilot does not say. */
  target?: BuiltTarget
}

/** The type of a file from its name or address, in lower case. */
export const fileExtension = (name: string) =>
  (/\.([^.]*)$/.exec(name.replace(/[?#].*$/, ''))?.[1] ?? '').toLowerCase()

/** Reads a firmware file, or says what is wrong with it. */
export function readFirmware(
  name: string,
  data: string | Uint8Array,
): Firmware | 'unknown type' | 'empty' | 'damaged' {
  const extension = fileExtension(name)
  if (extension === 'hex') {
    const text = typeof data === 'string' ? data : new TextDecoder().decode(data)
    if (text === '') return 'empty'
    const image = parseHex(text)
    return image ? { type: 'HEX', name, size: image.bytes_total, image, text } : 'damaged'
  }
  if (extension !== 'uf2' && extension !== 'bin') return 'unknown type'
  if (typeof data === 'string' || data.length === 0) return 'empty'
  return { type: extension === 'uf2' ? 'UF2' : 'BIN', name, size: data.length, bytes: data }
}
