/** A run of equal pages in the memory of a board, as its bootloader describes it. */
export interface DfuSegment {
  num_pages: number
  page_size: number
  writable: boolean
}

const multipliers: Record<string, number> = { K: 1024, M: 1024 * 1024 }

/** Reads a text such as "04*016Kg": 4 pages of 16 KB, and what may be done with them. */
export function parseDfuSegment(text: string): DfuSegment | undefined {
  const [count = '', size = '', ...more] = text.split('*')
  const num_pages = parseInt(count, 10)
  const unitSize = parseInt(size, 10)
  if (more.length > 0 || Number.isNaN(num_pages) || !unitSize) return undefined
  return {
    num_pages,
    page_size: unitSize * (multipliers[size.at(-2) ?? ''] ?? 1),
    // "a" to "g" stand for 1 to 7, where 1 is readable, 2 erasable and 4 writable.
    writable: 'defg'.includes(size.trim().slice(-1)),
  }
}
