/** How far back a live graph looks. */
export const shownSamples = 300

export type LiveSamples = ReturnType<typeof createLiveSamples>

/** Values that come in side by side, one for each line of a live graph; the newest 300 are kept. */
export function createLiveSamples(lines: number) {
  /** Sample n of a line is at n % 300. */
  const values = Array.from({ length: lines }, () => new Float64Array(shownSamples))
  const listeners = new Set<() => void>()
  let count = 0
  let extremes: readonly [low: number, high: number] = [-1, 1]
  const tell = () => listeners.forEach((listener) => listener())

  return {
    /** A line that has no value this time shows a gap. */
    add(sample: readonly number[]) {
      let [low, high] = extremes
      values.forEach((line, i) => {
        const value = sample[i] ?? NaN
        line[count % shownSamples] = value
        if (value < low) low = value
        if (value > high) high = value
      })
      extremes = [low, high]
      count++
      tell()
    },
    clear() {
      count = 0
      extremes = [-1, 1]
      tell()
    },
    /** What is kept of each line, oldest first. */
    lines(): number[][] {
      const kept = Math.min(count, shownSamples)
      return values.map((line) =>
        Array.from({ length: kept }, (_, i) => line[(count - kept + i) % shownSamples] ?? NaN),
      )
    },
    /** The newest value of each line. */
    latest: () => values.map((line) => (count > 0 ? (line[(count - 1) % shownSamples] ?? 0) : 0)),
    /** How many samples there have been. */
    get count() {
      return count
    },
    /** What all values since the start lie between; it does not shrink, so that the axis rests. */
    get extremes() {
      return extremes
    },
    /** Calls back after every change, until stopped. */
    onChange(listener: () => void): () => void {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
