import { errorText } from '@/shell/errorText'
import { buildIntraframeDirectory, splitDirectory } from './chunkDirectory'
import type { ReadMessage, ReadRequest } from './logFile'
import { LogIndex } from './logIndex'
import { LogParser } from './logParser'

/** A long log has hundreds of thousands of chunks. In one message they would hold the page. */
const chunksPerMessage = 5000
/** Of a file, fetched at once. */
const partSize = 2 ** 24
/** Small files are read sooner than more workers would start. */
const smallFile = 2 ** 25

const send = (message: ReadMessage, transfer: Transferable[] = []) =>
  postMessage(message, { transfer })

/** Reads the log between two offsets. In the file, the bytes begin at `shift`. */
function readLog(bytes: Uint8Array, n: number, begin: number, end: number, shift = 0) {
  let told = begin
  const directory = buildIntraframeDirectory(new LogParser(bytes), n, begin, end, (offset) => {
    if (offset < told + 2 ** 22) return
    send({ done: offset - told })
    told = offset
  })
  directory.offsets = directory.offsets.map((offset) => offset + shift)
  for (const part of splitDirectory(directory, chunksPerMessage)) send({ n, directory: part })
}

async function read({ file, log }: ReadRequest) {
  if (log) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    return readLog(bytes, log.n, 0, bytes.length, log.begin)
  }
  const bytes = new Uint8Array(file.size)
  for (let at = 0; at < bytes.length; at += partSize) {
    const part = await file.slice(at, at + partSize).arrayBuffer()
    bytes.set(new Uint8Array(part), at)
    send({ done: part.byteLength })
  }
  const beginOffsets = new LogIndex(bytes).getBeginOffsets()
  if (beginOffsets.length === 2 || bytes.length < smallFile)
    beginOffsets.slice(1).forEach((end, n) => readLog(bytes, n, beginOffsets[n] ?? 0, end))
  send({ bytes, beginOffsets }, [bytes.buffer])
}

onmessage = async ({ data }: MessageEvent<ReadRequest>) => {
  // The page hears of no error that follows an `await`.
  try {
    await read(data)
    send({ isRead: true })
  } catch (error) {
    // Browsers speak of permissions then.
    const isChanged = error instanceof DOMException && error.name === 'NotReadableError'
    send({ error: isChanged ? 'It has changed meanwhile. Choose it again.' : errorText(error) })
  }
}
