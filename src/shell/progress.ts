/** In milliseconds. */
const pace = 200

/**
 * For the progress of a long transfer, in percent, which is told with every message: shows it five times
 * a second, and its start and end always. Whatever the page draws holds up the next message.
 */
export function paced(show: (percent: number) => void): (percent: number) => void {
  let shown = -Infinity
  return (percent) => {
    const now = performance.now()
    if (percent > 0 && percent < 100 && now - shown < pace) return
    shown = now
    show(percent)
  }
}
