import { rangeOf } from '@/logviewer/model/statistics'
import { binarySearchPrevious } from '@/logviewer/model/utilities'
import type { Series } from './readings'

/** What counts as standing still: so long, and within so many metres. */
export const restTime = 500_000
export const restSpread = 2

/** The upper of the two middle values when their count is even. */
export const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

/** How far the values lie apart. */
export function spread(values: readonly number[]): number {
  const { min, max } = rangeOf(values)
  return max - min
}

/** Linear between the values; the first and the last hold outside. */
export function interpolate({ times, values }: Series, tUs: number): number {
  const i = binarySearchPrevious(times, tUs)
  const [from = 0, to = from] = [values[i], values[i + 1]]
  const [start = 0, end = start] = [times[i], times[i + 1]]
  if (tUs <= start || end <= start) return from
  return from + ((to - from) * (tUs - start)) / (end - start)
}
