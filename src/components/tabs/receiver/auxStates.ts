import type { RangeEntry } from '../shared/modeRanges'

/** Whether a channel switches any mode, and whether it does so now. */
export type AuxState = 'unused' | 'used' | 'active'

/** Counted from 0 for AUX 1. */
export function auxState(aux: number, value: number, ranges: readonly RangeEntry[]): AuxState {
  const own = ranges.filter(({ auxChannelIndex }) => auxChannelIndex === aux)
  if (own.length === 0) return 'unused'
  // The board takes what lies beyond the scale for its end.
  const held = Math.min(Math.max(value, 900), 2099)
  return own.some(({ sliderRange: [start, end] }) => held >= start && held < end)
    ? 'active'
    : 'used'
}
