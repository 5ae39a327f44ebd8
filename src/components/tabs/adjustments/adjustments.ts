import type { AdjustmentRange } from '@/msp/board/state/configuration'
import { channelScale } from '../shared/channelRange'
import type { ChannelRange } from '../shared/channelRange'

/** A slot of the board. Its place in the list is its number. */
export interface Adjustment extends AdjustmentRange {
  enabled: boolean
}

export const readAdjustments = (slots: readonly AdjustmentRange[]): Adjustment[] =>
  slots.map(({ range, ...slot }) => ({
    ...slot,
    range: { ...range },
    enabled: range.start !== range.end,
  }))

const emptyRange = () => ({ start: channelScale.min, end: channelScale.min })

/** The slots as the board is to hold them. */
export const writeAdjustments = (adjustments: readonly Adjustment[]): AdjustmentRange[] =>
  adjustments.map(({ enabled, range, ...slot }) =>
    enabled
      ? { ...slot, range: { ...range } }
      : {
          slotIndex: 0,
          auxChannelIndex: 0,
          range: emptyRange(),
          adjustmentFunction: 0,
          auxSwitchChannelIndex: 0,
          adjustmentCenter: 0,
          adjustmentScale: 0,
        },
  )

/** These choose one of several, such as a profile, where the others change a number. */
const selections = [12, 24, 25, 29, 30, 31, 32, 33]

export type AdjustmentMode = 'selection' | 'absolute' | 'step'

export function adjustmentMode(adjustment: Adjustment): AdjustmentMode {
  if (selections.includes(adjustment.adjustmentFunction)) return 'selection'
  return adjustment.adjustmentCenter > 0 ? 'absolute' : 'step'
}

export function enable(adjustment: Adjustment, enabled: boolean): void {
  const { range } = adjustment
  adjustment.enabled = enabled
  if (!enabled) adjustment.range = emptyRange()
  else if (range.start === range.end) adjustment.range = { start: 1300, end: 1700 }
}

/** It is the centre that makes the mode. */
export function chooseMode(adjustment: Adjustment, mode: AdjustmentMode): void {
  if (mode === 'absolute') adjustment.adjustmentCenter ||= 50
  else adjustment.adjustmentCenter = adjustment.adjustmentScale = 0
}

export function chooseFunction(adjustment: Adjustment, chosen: number): void {
  adjustment.adjustmentFunction = chosen
  if (selections.includes(chosen)) chooseMode(adjustment, 'selection')
}

export function chooseRange(adjustment: Adjustment, [start, end]: ChannelRange): void {
  adjustment.range = { start, end }
}

/** Those in use, and one more to fill in. */
export function usedAdjustments(adjustments: readonly Adjustment[]): Adjustment[] {
  const free = adjustments.find(({ enabled }) => !enabled)
  return adjustments.filter((adjustment) => adjustment.enabled || adjustment === free)
}
