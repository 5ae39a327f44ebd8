import { clampValue } from '@/logviewer/model/utilities'
import type { Range } from './spectrumData'

export const VS_SEGMENT_MS = 300
const VS_STEP_DIVISOR = 6
export const VS_BIN_COUNT = 100

/** Stretches of 300 ms, in which throttle and motor speeds hardly change. */
export function layOutStretches(samples: number, rate: number) {
  const points = Math.round((rate * VS_SEGMENT_MS) / 1000)
  const step = Math.round(points / VS_STEP_DIVISOR)
  // Below about 8 Hz no stretch could move on.
  const count = step > 0 ? Math.max(0, Math.ceil((samples - points) / step)) : 0
  return { points, starts: Array.from({ length: count }, (_, i) => i * step) }
}
type Stretches = ReturnType<typeof layOutStretches>

export function findMeans(values: Float64Array, { points, starts }: Stretches): Float64Array {
  const means = new Float64Array(starts.length)
  starts.forEach((start, stretch) => {
    let sum = 0
    for (let i = start; i < start + points; i++) sum += values[i] ?? 0
    means[stretch] = sum / points
  })
  return means
}

/** From the lowest to the highest mean, widened to the range that is shown at least. */
export function findRange(means: readonly Float64Array[], initial: Range, headroom = 0): Range {
  let { min, max } = initial
  for (const values of means) {
    for (const value of values) {
      min = Math.min(min, value)
      max = Math.max(max, value)
    }
  }
  max += (max - min) * headroom
  if (Number.isFinite(min) && Number.isFinite(max) && min < max) return { min, max }
  console.warn('Invalid value range for spectrum binning (min %s, max %s)', min, max)
  return { min: 0, max: 100 }
}

/**
 * Sorts the stretches by throttle or motor speed into rows, and averages each row. A stretch counts
 * once for every motor.
 */
export function fillRows(
  { starts }: Stretches,
  means: readonly Float64Array[],
  { min, max }: Range,
  {
    bins,
    empty,
    analyse,
  }: { bins: number; empty: number; analyse: (start: number) => Float64Array },
): Float64Array[] {
  const rows = Array.from({ length: VS_BIN_COUNT }, () => new Float64Array(bins))
  const counts = rows.map(() => 0)
  starts.forEach((start, stretch) => {
    const levels = analyse(start)
    for (const values of means) {
      const share = ((values[stretch] ?? 0) - min) / (max - min)
      const place = clampValue(Math.round((VS_BIN_COUNT - 1) * share), 0, VS_BIN_COUNT - 1)
      const row = rows[place]
      if (!row) continue
      for (let bin = 0; bin < bins; bin++) row[bin] = (row[bin] ?? 0) + (levels[bin] ?? 0)
      counts[place] = (counts[place] ?? 0) + 1
    }
  })
  return rows.map((row, place) => {
    const count = counts[place]
    return count ? row.map((sum) => sum / count) : row.fill(empty)
  })
}
