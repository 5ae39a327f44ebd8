/** What waits for its time, by number. */
const waiting = new Map<number, () => void>()
let count = 0
let worker: Worker | undefined

function goOn(number: number) {
  const then = waiting.get(number)
  waiting.delete(number)
  then?.()
}

function startWorker(): Worker | undefined {
  const code = 'onmessage = ({ data: [number, time] }) => setTimeout(postMessage, time, number)'
  try {
    const started = new Worker(URL.createObjectURL(new Blob([code])))
    started.onmessage = ({ data }) => goOn(data)
    return started
  } catch {
    // Whoever serves the page may forbid it.
    return undefined
  }
}

/**
 * A timeout that is on time in a page that nobody sees, too. There the browser runs those of the page
 * once a second, and after some minutes once a minute, but those of a worker as ever.
 */
export function steadyTimeout(then: () => void, milliseconds: number) {
  const number = ++count
  waiting.set(number, then)
  worker ??= startWorker()
  worker?.postMessage([number, milliseconds])
  // Late is better than never, should the worker not start.
  return setTimeout(goOn, milliseconds, number)
}

export const pause = (milliseconds: number) =>
  new Promise<void>((resolve) => {
    const wait = globalThis.document?.hidden ? steadyTimeout : setTimeout
    wait(resolve, milliseconds)
  })
