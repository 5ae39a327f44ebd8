/** A memory of a chip, as its bootloader describes it: runs of pages, back to back. */
export interface Memory {
  name: string
  start: number
  /** How many, how large, and what may be done with them: "g" is everything, "a" only reading. */
  pages: [count: number, size: number, may: 'a' | 'e' | 'g'][]
}

export const smallFlash: Memory[] = [
  {
    name: 'Internal Flash  ',
    start: 0x08000000,
    pages: [
      [4, 16384, 'g'],
      [1, 65536, 'g'],
    ],
  },
  { name: 'Option Bytes  ', start: 0x1fffc000, pages: [[1, 16, 'e']] },
]

const digits = (value: number, length: number) => String(value).padStart(length, '0')

/** "@Internal Flash  /0x08000000/04*016Kg,01*064Kg" */
export function describeMemory({ name, start, pages }: Memory): string {
  const runs = pages.map(([count, size, may]) => {
    const amount = size % 1024 === 0 ? `${digits(size / 1024, 3)}K` : `${digits(size, 3)} `
    return `${digits(count, 2)}*${amount}${may}`
  })
  return `@${name}/0x${start.toString(16).padStart(8, '0')}/${runs.join(',')}`
}

interface Page {
  start: number
  memory: Memory
  writable: boolean
  bytes: Uint8Array
}

/** It keeps its bytes without power. Erasing sets all bits of a page; writing only clears bits. */
export class Flash {
  private readonly pages: Page[]

  constructor(readonly memories: readonly Memory[]) {
    this.pages = memories.flatMap((memory) => {
      let { start } = memory
      return memory.pages.flatMap(([count, size, may]) =>
        Array.from({ length: count }, () => {
          const page = { start, memory, writable: may !== 'a', bytes: new Uint8Array(size) }
          start += size
          return page
        }),
      )
    })
    this.wipe()
  }

  private find(address: number, memory?: Memory) {
    return this.pages.find(
      (page) =>
        page.start <= address &&
        address < page.start + page.bytes.length &&
        (memory === undefined || page.memory === memory),
    )
  }

  has = (address: number, memory?: Memory) => this.find(address, memory) !== undefined

  wipe() {
    for (const page of this.pages) if (page.writable) page.bytes.fill(255)
  }

  erase(address: number): boolean {
    const page = this.find(address)
    if (!page?.writable) return false
    page.bytes.fill(255)
    return true
  }

  write(address: number, bytes: Uint8Array): boolean {
    for (const { page, at, from, to } of this.pieces(address, bytes.length)) {
      if (!page?.writable) return false
      for (let i = from; i < to; i++) {
        page.bytes[at + i - from] = (page.bytes[at + i - from] ?? 0) & (bytes[i] ?? 0)
      }
    }
    return true
  }

  /** As many bytes as there are. */
  read(address: number, length: number): Uint8Array {
    const read = new Uint8Array(length)
    for (const { page, at, from, to } of this.pieces(address, length)) {
      if (!page) return read.subarray(0, from)
      read.set(page.bytes.subarray(at, at + to - from), from)
    }
    return read
  }

  /** A stretch page by page: where each piece lies in its page, and where in the stretch. */
  private *pieces(address: number, length: number) {
    for (let from = 0; from < length;) {
      const page = this.find(address + from)
      const at = page ? address + from - page.start : 0
      const to = page ? Math.min(length, from + page.bytes.length - at) : length
      yield { page, at, from, to }
      from = to
    }
  }
}
