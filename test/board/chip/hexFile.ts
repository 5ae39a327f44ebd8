import type { ParsedHex } from '@/flasher/hexImage'

/** Writes Intel HEX, for tests to load. */

export function record(type: number, offset: number, data: ArrayLike<number> = []): string {
  const bytes = [data.length, offset >> 8, offset & 255, type, ...Array.from(data)]
  const sum = bytes.reduce((total, byte) => total + byte, 0)
  const hex = [...bytes, -sum & 255].map((byte) => byte.toString(16).padStart(2, '0')).join('')
  return `:${hex.toUpperCase()}`
}

export interface Piece {
  address: number
  data: Uint8Array
}

/** What the application makes of a file with these pieces. */
export function parsedHex(...pieces: Piece[]): ParsedHex {
  const data = pieces
    .filter(({ data }) => data.length > 0)
    .map((piece) => ({ ...piece, bytes: piece.data.length }))
  const bytes_total = data.reduce((sum, { bytes }) => sum + bytes, 0)
  return { data, bytes_total, end_of_file: true, start_linear_address: 0 }
}

/** A whole file, in records of 16 bytes. */
export function hexFile(pieces: readonly Piece[]): string {
  const lines: string[] = []
  let base = 0
  for (const { address, data } of pieces) {
    for (let at = 0; at < data.length; at += 16) {
      const high = (address + at) >>> 16
      if (high !== base) lines.push(record(4, 0, [high >> 8, high & 255]))
      base = high
      lines.push(record(0, (address + at) & 0xffff, data.subarray(at, at + 16)))
    }
  }
  return [...lines, record(1, 0), ''].join('\n')
}

/** Bytes of which no page is like another; the first word is a stack, so that they boot. */
export const anyFirmware = (length: number, seed = 1) =>
  Uint8Array.from({ length }, (_, i) => (i * 31 + (i >> 8) * 7 + seed) & 255)
