import type { LogChunk } from '@/logviewer/model/chunkDecoder'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'

/** In milliseconds: how long the page waits for us at most, apart from one chunk. */
const turn = 30

/** Lets the page answer. Unlike a timer, a message is not held back while another window is in front. */
export const nextTurn = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/**
 * Reads a stretch of the open log, or all of it, while the page goes on. Each chunk may take the
 * frames of the one before. Throws an "AbortError" when the pilot opens another log meanwhile.
 */
export async function* readOpenLog(
  log: FlightLog,
  start?: number,
  end?: number,
): AsyncGenerator<LogChunk, void, undefined> {
  const store = useBlackboxLogStore()
  const index = log.getLogIndex()
  let since = performance.now()
  for (const chunk of log.walkChunks(start, end)) {
    yield chunk
    if (performance.now() - since > turn) {
      await nextTurn()
      if (store.flightLog !== log || log.getLogIndex() !== index)
        throw new DOMException('Another log was opened', 'AbortError')
      since = performance.now()
    }
  }
}
