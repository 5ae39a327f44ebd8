import { clamp } from '@/shell/utilities'

/** Where a channel stands, and the ranges that a pilot marks on it, in microseconds. */

export type ChannelRange = [start: number, end: number]

/** The board counts in steps from the lowest value. */
export const channelScale = { min: 900, max: 2100, step: 25, minRangeGap: 25 }

/** The place of a channel's value on its scale. One that the board has not told stands in the middle. */
export function channelPercent(value?: number | null): number {
  const { min, max } = channelScale
  return ((clamp(value ?? 1500, min, max) - min) / (max - min)) * 100
}

/** The nearest range that the board can hold, from low to high and never empty. */
export function normalizeRange(range: ChannelRange, scale = channelScale): ChannelRange {
  const { min, max, step, minRangeGap } = scale
  const [start = min, end = max] = range
    .map((value) => clamp(Math.round(value / step) * step, min, max))
    .sort((a, b) => a - b)
  if (end - start >= minRangeGap) return [start, end]
  return start <= min
    ? [start, Math.min(max, start + minRangeGap)]
    : [Math.max(min, end - minRangeGap), end]
}
