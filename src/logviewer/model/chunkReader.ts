import { ChunkCache } from './chunkCache'
import type { ChunkDecoder, LogChunk } from './chunkDecoder'
import { smoothChunk, type FieldSmoothing } from './smoothing'
import { binarySearchNext, binarySearchPrevious } from './utilities'

/** Serves the chunks of a log by time, as logged or smoothed. */
export class ChunkReader {
  private readonly raw = new ChunkCache((index) => this.decoder.decode(index))
  private readonly smoothed = new ChunkCache((index) => this.smooth(index))
  private smoothing: FieldSmoothing = {}
  private widestWindow = 0

  constructor(
    private readonly decoder: ChunkDecoder,
    smoothing: FieldSmoothing,
  ) {
    this.setSmoothing(smoothing)
  }

  setSmoothing(smoothing: FieldSmoothing) {
    this.smoothing = smoothing
    this.widestWindow = Math.max(0, ...Object.values(smoothing))
    this.smoothed.clear()
  }

  /** The chunks that cover a stretch of time; the nearest one when it lies outside the log. */
  getChunksInTimeRange(start: number, end: number): LogChunk[] {
    const { times } = this.decoder.directory
    return this.raw.getRange(binarySearchPrevious(times, start), binarySearchPrevious(times, end))
  }

  /** The same, smoothed and with a margin of the widest averaging window. */
  getSmoothedChunksInTimeRange(start: number, end: number): LogChunk[] {
    const { times } = this.decoder.directory
    return this.smoothed.getRange(
      binarySearchPrevious(times, start - this.widestWindow),
      binarySearchNext(times, end + this.widestWindow),
    )
  }

  /** The chunks of a stretch of time, smoothed, one after another. */
  *walk(start: number, end: number): Generator<LogChunk> {
    const { times } = this.decoder.directory
    const last = Math.min(binarySearchPrevious(times, end), times.length - 1)
    const first = binarySearchPrevious(times, start)
    if (this.widestWindow === 0) yield* this.decoder.walk(first, last)
    else for (let i = first; i <= last; i++) yield this.smoothed.get(i)
  }

  private smooth(index: number): LogChunk {
    const { widestWindow, smoothing, decoder } = this
    const chunk = this.raw.get(index)
    if (widestWindow === 0) return chunk
    const start = chunk.frames[0]?.[1] ?? 0
    const end = chunk.frames.at(-1)?.[1] ?? 0
    const { times } = decoder.directory
    // Damaged times may be out of order and lead the search past the chunk itself.
    const around = this.raw.getRange(
      Math.min(binarySearchPrevious(times, start - widestWindow), index),
      Math.max(binarySearchPrevious(times, end + widestWindow), index),
    )
    return smoothChunk(chunk, around, smoothing, decoder.loggedFieldCount)
  }
}
