import type { StreamTargetChunk } from 'mediabunny'
import { fileAccess, type ChunkWriter } from '@/shell/files'

/** Takes a film's bytes into an open file, which can only grow at its end. */
export class FileSink {
  /** In bytes. */
  written = 0
  private closing: Promise<void> | undefined

  constructor(private readonly writer: ChunkWriter) {}

  readonly stream = new WritableStream<StreamTargetChunk>({
    write: async ({ data, position }) => {
      if (position !== this.written)
        throw new Error(
          `Non-sequential write at offset ${position} (expected ${this.written}); the export sink is append-only`,
        )
      await fileAccess.writeChunck(this.writer, data)
      this.written += data.byteLength
    },
    close: () => this.close(),
    abort: () => this.close(),
  })

  /** Whoever comes first closes the file; the others wait for the same end. */
  close(): Promise<void> {
    return (this.closing ??= fileAccess.closeFile(this.writer))
  }
}
