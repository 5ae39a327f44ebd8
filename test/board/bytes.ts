/** What a message carries, in wire order; `false` is a field that this firmware does not have. */
export type Fields = (number | false | Fields)[]

/** Numbers of several bytes, the lowest byte first. Negative ones in two's complement. */
export const u16 = (value: number) => [value & 255, (value >> 8) & 255]
export const u32 = (value: number) => [...u16(value), ...u16(value >> 16)]

export const chars = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0))
/** A text behind its length. */
export const text = (value: string) => [value.length, ...chars(value)]

export function flatten(fields: Fields): number[] {
  return fields.flatMap((field) => {
    if (field === false) return []
    return typeof field === 'number' ? field : flatten(field)
  })
}

export const readU16 = (bytes: ArrayLike<number>, at: number) =>
  (bytes[at] ?? 0) | ((bytes[at + 1] ?? 0) << 8)
export const readU32 = (bytes: ArrayLike<number>, at: number) =>
  (readU16(bytes, at) | (readU16(bytes, at + 2) << 16)) >>> 0
