import type { ModeRange, ModeRangeExtra } from '@/msp/board/state/configuration'
import { normalizeRange } from './channelRange'
import type { ChannelRange } from './channelRange'

/** The channel of a range that waits for the pilot to flip a switch: here, and as the board keeps it. */
export const automaticChannel = -1
export const automaticChannelByte = 255

/** The mode is on while a channel is in a range. */
export interface RangeEntry {
  kind: 'range'
  /** Counted from 0 for AUX 1. */
  auxChannelIndex: number
  /** 0: this or another entry of the mode will do. 1: this one must hold. */
  modeLogic: number
  sliderRange: ChannelRange
}

/** The mode is on while another one is. */
export interface LinkEntry {
  kind: 'link'
  modeLogic: number
  /** The other mode's id; 0 is none. */
  linkedTo: number
}

export type ModeEntry = RangeEntry | LinkEntry

/** What the board's slots say, each with the id of its mode. Empty slots say nothing. */
export function modeRangesToEntries(
  modeRanges: readonly ModeRange[],
  modeRangesExtra: readonly ModeRangeExtra[],
): { id: number; entry: ModeEntry }[] {
  return modeRanges.flatMap(({ id, auxChannelIndex, range: { start, end } }, slot) => {
    const { modeLogic = 0, linkedTo = 0 } = modeRangesExtra[slot] ?? {}
    // No link switches the motors on.
    if (id !== 0 && linkedTo !== 0) return { id, entry: { kind: 'link', modeLogic, linkedTo } }
    if (start >= end) return []
    const entry: RangeEntry = {
      kind: 'range',
      auxChannelIndex:
        auxChannelIndex === automaticChannelByte ? automaticChannel : auxChannelIndex,
      modeLogic,
      sliderRange: normalizeRange([start, end]),
    }
    return { id, entry }
  })
}
