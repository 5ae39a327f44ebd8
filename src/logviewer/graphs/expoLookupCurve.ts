/**
 * Maps a field's value to a height. Unless `power` is 1 the way is bent, so that small values take
 * more room than large ones.
 */
export class ExpoLookupCurve {
  /** Heights at equal distances; none on a straight line. */
  private readonly table: Float64Array | undefined
  /** Never 0; below 0 the curve is mirrored. */
  private readonly halfWidth: number

  /**
   * `offset` brings the middle of the values to 0; a value `inputRange` away from it has the height
   * `outputRange`.
   */
  constructor(
    private readonly offset: number,
    private readonly power: number,
    private readonly inputRange: number,
    private readonly outputRange: number,
    private readonly steps = 12,
  ) {
    this.halfWidth = inputRange || 1
    // A stranger's file may ask for more than there is memory for.
    if (steps > 1000) this.steps = steps = 12
    if (steps > 2 && power !== 1)
      this.table = Float64Array.from(
        { length: steps },
        (_, step) => (step / (steps - 1)) ** power * outputRange,
      )
  }

  lookup(value: number): number {
    const { table } = this
    if (!table) return this.lookupRaw(value)
    const share = (value + this.offset) / this.halfWidth
    const place = Math.abs(share) * (this.steps - 1)
    // Beyond the last value the line goes on as it came.
    const step = Math.min(Math.floor(place), this.steps - 2)
    const start = table[step] ?? 0
    const height = start + ((table[step + 1] ?? 0) - start) * (place - step)
    return share < 0 ? -height : height
  }

  /** On a straight line, whatever the power. */
  lookupRaw(value: number): number {
    return ((value + this.offset) * this.outputRange) / this.halfWidth
  }

  getCurve() {
    const { offset, power, inputRange, outputRange, steps } = this
    return { offset, power, inputRange, outputRange, steps }
  }
}
