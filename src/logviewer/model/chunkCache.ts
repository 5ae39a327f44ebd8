import type { LogChunk } from './chunkDecoder'

/** Chunks kept beyond those of the widest request, so that scrolling back and forth is free. */
const spareChunks = 200

/** Makes chunks when they are asked for and keeps those that were used last. */
export class ChunkCache {
  private capacity = spareChunks
  /** By index, least recently used first. */
  private readonly chunks = new Map<number, LogChunk>()

  constructor(private readonly make: (index: number) => LogChunk) {}

  /** The chunks from `first` to `last`, both included. */
  getRange(first: number, last: number): LogChunk[] {
    const count = last - first + 1
    this.capacity = Math.max(this.capacity, count + spareChunks)
    return Array.from({ length: count }, (_, i) => this.get(first + i))
  }

  get(index: number): LogChunk {
    const chunk = this.chunks.get(index) ?? this.make(index)
    this.chunks.delete(index)
    this.chunks.set(index, chunk)
    for (const oldest of this.chunks.keys()) {
      if (this.chunks.size <= this.capacity) break
      this.chunks.delete(oldest)
    }
    return chunk
  }

  clear() {
    this.chunks.clear()
  }
}
