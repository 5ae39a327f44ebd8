/**
 * Sends a value that changes faster than the board can answer: one request is on its way, and after it
 * goes only what is newest then.
 */
export function newestOnly(send: () => Promise<unknown>) {
  let isDue = false
  let sending: Promise<void> | undefined

  async function sendAll() {
    while (isDue) {
      isDue = false
      try {
        await send()
      } catch (error) {
        isDue = true
        throw error
      }
    }
  }

  /** Ends when the board has the newest value. What failed before is sent again. */
  const settle = (): Promise<void> => (sending ??= sendAll().finally(() => (sending = undefined)))

  return {
    settle,
    update(): Promise<void> {
      isDue = true
      return settle()
    },
  }
}
