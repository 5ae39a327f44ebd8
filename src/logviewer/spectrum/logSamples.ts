import type { FlightLog } from '@/logviewer/model/flightLog'

function withRoom(values: Float64Array, length: number) {
  const longer = new Float64Array(length)
  longer.set(values)
  return longer
}

/**
 * The samples of single fields in a stretch of the log. Reading the log takes most of an analysis, so
 * one walk gathers all fields that are likely to be asked for next.
 */
export class LogSamples {
  private samples = new Map<number, Float64Array>()
  private start = 0
  private end = 0

  constructor(
    private readonly log: FlightLog,
    private readonly findLikelyFields: () => Iterable<number>,
  ) {}

  /** Chooses the stretch; chunks at its ends are taken whole. */
  setStretch(start: number, end: number) {
    if (start === this.start && end === this.end) return
    Object.assign(this, { start, end })
    this.samples.clear()
  }

  /** By main field index. */
  read(fields: readonly number[]): Float64Array[] {
    if (!fields.every((field) => this.samples.has(field))) this.gather(fields)
    return fields.map((field) => this.samples.get(field) ?? new Float64Array())
  }

  /** Keeps what is still likely to be used, and reads the rest. */
  private gather(fields: readonly number[]) {
    const wanted = new Set([...fields, ...this.findLikelyFields()])
    for (const kept of this.samples.keys()) if (!wanted.delete(kept)) this.samples.delete(kept)

    // Hardly more than is needed, as new memory takes as long as reading the log.
    const room = Math.ceil((this.log.getActualLogRate() * (this.end - this.start)) / 1e6) + 1000
    const missing = [...wanted].map((index) => ({ index, values: new Float64Array(room) }))
    let count = 0
    // The frames of a chunk are gone when the next one comes.
    for (const { frames } of this.log.walkChunks(this.start, this.end)) {
      for (const column of missing) {
        const { index } = column
        if (count + frames.length > column.values.length)
          column.values = withRoom(column.values, 2 * (count + frames.length))
        const { values } = column
        for (let i = 0; i < frames.length; i++) {
          const value = frames[i]?.[index] ?? NaN
          // The log has not given one yet.
          values[count + i] = Number.isNaN(value) ? 0 : value
        }
      }
      count += frames.length
    }
    for (const { index, values } of missing) this.samples.set(index, values.subarray(0, count))
  }
}
