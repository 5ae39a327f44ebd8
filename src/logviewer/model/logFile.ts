import { extendDirectory, type IntraframeDirectory } from './chunkDirectory'
import { LogIndex } from './logIndex'

/** A worker reads a whole file, or the part of it that log `n` takes up from `begin` on. */
export interface ReadRequest {
  file: Blob
  log?: { n: number; begin: number }
}

export type ReadMessage =
  /** So many more bytes are done. */
  | { done: number }
  /** The next part of the directory of log `n`. */
  | { n: number; directory: IntraframeDirectory }
  | { bytes: Uint8Array; beginOffsets: readonly number[] }
  | { isRead: true }
  | { error: string }

/** A worker gives back its memory only when it ends; but small logs take less time than its start. */
const usableMemory = 2 ** 25

/**
 * Reads a file of flight logs while the page goes on, as many logs at a time as there are cores.
 * `onProgress` hears how much is done, from 0 to 1. Its workers live until `signal` ends them; what
 * is not read by then never is.
 */
export async function readLogFile(
  file: File,
  signal: AbortSignal,
  onProgress: (share: number) => void,
): Promise<{ bytes: Uint8Array; index: LogIndex }> {
  let bytes: Uint8Array = new Uint8Array()
  let beginOffsets: readonly number[] = []
  const directories: IntraframeDirectory[] = []
  let done = 0

  function startWorker() {
    const worker = new Worker(new URL('./log-file-worker.ts', import.meta.url), { type: 'module' })
    signal.addEventListener('abort', () => worker.terminate())
    return worker
  }
  const read = (worker: Worker, request: ReadRequest) =>
    new Promise<void>((resolve, reject) => {
      worker.onerror = ({ message }) =>
        reject(new Error(message || 'A part of the application is missing. Reload the page.'))
      worker.onmessageerror = () => reject(new Error('The log does not fit into memory'))
      worker.onmessage = ({ data }: MessageEvent<ReadMessage>) => {
        // Each byte is fetched, and then understood.
        if ('done' in data) onProgress((done += data.done) / (2 * file.size))
        else if ('directory' in data) {
          const known = directories[data.n]
          if (known) extendDirectory(known, data.directory)
          else directories[data.n] = data.directory
        } else if ('bytes' in data) ({ bytes, beginOffsets } = data)
        else if ('error' in data) reject(new Error(data.error))
        else resolve()
      }
      worker.postMessage(request)
    })

  const first = startWorker()
  await read(first, { file })
  first.terminate()
  // The only log of a file has been read with it, and those of a small one.
  let next = directories.length
  const count = beginOffsets.length - 1
  async function readLogs() {
    while (next < count) {
      const worker = startWorker()
      for (let used = 0; next < count && used < usableMemory;) {
        const n = next++
        const [begin = 0, end] = beginOffsets.slice(n)
        const part = file.slice(begin, end)
        used += part.size
        await read(worker, { file: part, log: { n, begin } })
      }
      worker.terminate()
    }
  }
  const length = Math.min(count - next, navigator.hardwareConcurrency)
  await Promise.all(Array.from({ length }, readLogs))
  return { bytes, index: new LogIndex(bytes, beginOffsets, directories) }
}
