import type { LogChunk } from './chunkDecoder'
import type { FlightLog } from './flightLog'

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

/** Reads all of a log while the page goes on. Each chunk may take the frames of the one before. */
export async function* readWholeLog(log: FlightLog): AsyncGenerator<LogChunk, void, undefined> {
  let since = performance.now()
  for (const chunk of log.walkChunks()) {
    yield chunk
    if (performance.now() - since > turn) {
      await nextTurn()
      since = performance.now()
    }
  }
}
