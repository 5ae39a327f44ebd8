/**
 * Carries bytes as fast as a UART does, which needs ten bits for each. What it gives takes more of them,
 * and tells how many are still on their way.
 */
export function createWire(baudRate: number, arrive: (bytes: Uint8Array) => void) {
  const perMs = baudRate / 10_000
  let waiting = Buffer.alloc(0)
  let since = 0

  function pass() {
    const count = Math.floor((performance.now() - since) * perMs)
    since += count / perMs
    const passed = waiting.subarray(0, count)
    waiting = waiting.subarray(count)
    if (waiting.length > 0) setTimeout(pass, 4)
    if (passed.length > 0) arrive(passed)
  }

  return (bytes: Uint8Array) => {
    if (waiting.length === 0) {
      since = performance.now()
      setTimeout(pass, 4)
    }
    waiting = Buffer.concat([waiting, bytes])
    return waiting.length
  }
}
