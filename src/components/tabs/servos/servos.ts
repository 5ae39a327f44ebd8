import type { Servo } from '@/msp/board/state/configuration'

/** What the pilot changes of a servo output. The board may have more of them than are shown. */
export type ServoRow = Omit<Servo, 'reversedInputSources'>
const shownCount = 8

export const limits = { min: 500, max: 2500 }

export const readServos = (servos: readonly Servo[]): ServoRow[] =>
  servos.slice(0, shownCount).map(({ min, middle, max, rate, indexOfChannelToForward }) => ({
    min,
    middle,
    max,
    rate,
    indexOfChannelToForward,
  }))

/** Brings what the board held beyond the limits within them. */
export function keepWithinLimits(rows: ServoRow[]): void {
  for (const row of rows) {
    for (const end of ['min', 'middle', 'max'] as const) {
      row[end] = Math.min(Math.max(row[end], limits.min), limits.max)
    }
  }
}

/** The bar of an output; a servo that the board has not told of stands in the middle. */
export function outputBar(output: number | null = null) {
  const value = output ?? 1500
  const part = Math.min(Math.max((value - 1000) / 1000, 0), 1)
  return { value, height: `${part * 100}%`, opacity: part.toFixed(2) }
}
