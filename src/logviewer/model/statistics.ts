import type { RcCommandScale } from './rcCommandScale'

/** The lowest and the highest value of a field. */
export interface ValueRange {
  min: number
  max: number
}

// Not spread into arguments: a long flight has more values than a call may have.
export const rangeOf = (values: readonly number[]): ValueRange => ({
  min: values.reduce((low, value) => Math.min(low, value), Infinity),
  max: values.reduce((high, value) => Math.max(high, value), -Infinity),
})

/** What a log holds of one type of frame. */
export class FrameStatistics {
  /** Sizes of the accepted frames together. */
  bytes = 0
  /** Number of accepted frames by size. */
  readonly sizeCount = new Uint32Array(257)
  validCount = 0
  corruptCount = 0
  /** Complete frames that could not be accepted. */
  desyncCount = 0
  /** The range of each field over the accepted frames. */
  readonly field: ValueRange[] = []

  count(accepted: boolean, size: number, values?: Float64Array) {
    if (!accepted) {
      this.desyncCount++
      return
    }
    this.validCount++
    this.bytes += size
    this.sizeCount[size] = (this.sizeCount[size] ?? 0) + 1
    if (values) this.widenRanges(values)
  }

  private widenRanges(values: Float64Array) {
    const { field } = this
    for (let i = 0; i < values.length; i++) {
      const value = values[i] ?? 0
      const range = (field[i] ??= { min: Infinity, max: -Infinity })
      if (value < range.min) range.min = value
      if (value > range.max) range.max = value
    }
  }
}

/** What a log holds. */
export interface LogStatistics {
  totalBytes: number
  totalCorruptFrames: number
  /** Loop iterations that were not meant to be logged. */
  intentionallyAbsentIterations: number
  /** By frame marker. */
  frame: Record<string, FrameStatistics>
}

export const createStatistics = (): LogStatistics => ({
  totalBytes: 0,
  totalCorruptFrames: 0,
  intentionallyAbsentIterations: 0,
  frame: {},
})

/** Ranges of the logged main and slow fields over the whole log, by main field index. */
export function mergeRanges(
  { frame: { I, P, S } }: LogStatistics,
  rcCommandScales: readonly RcCommandScale[],
): ValueRange[] {
  const inter = P?.field ?? []
  const main = (I?.field ?? []).map(({ min, max }, index) => ({
    min: Math.min(min, inter[index]?.min ?? min),
    max: Math.max(max, inter[index]?.max ?? max),
  }))
  for (const { index, gain, offset } of rcCommandScales) {
    const range = main[index]
    if (range) main[index] = { min: range.min * gain + offset, max: range.max * gain + offset }
  }
  return [...main, ...(S?.field ?? [])]
}
