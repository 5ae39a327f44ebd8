import type { FrameHistory } from './frameDecoder'
import type { LogHeader } from './header'
import type { LogStatistics } from './statistics'

const maxIterationJump = 5000
const maxTimeJump = 10_000_000

/**
 * The chain of main frames. Intra frames stand alone; inter frames build on those before them, so
 * after any damage they are worthless until the next intra frame.
 */
export class MainStream implements FrameHistory {
  valid = false
  previous: Float64Array
  secondPrevious: Float64Array

  /** Iteration and time of the last accepted frame or resumption; -1 before any. */
  private iteration = -1
  private time = -1
  private readonly interval: number
  private readonly num: number
  private readonly denom: number

  constructor(
    { sysConfig, frameDefs }: LogHeader,
    private readonly stats: LogStatistics,
  ) {
    this.previous = new Float64Array(frameDefs.I?.count ?? 0)
    this.secondPrevious = this.previous.slice()
    this.interval = sysConfig.frameIntervalI
    this.num = sysConfig.frameIntervalPNum
    this.denom = sysConfig.frameIntervalPDenom
  }

  clear() {
    this.valid = false
    this.previous.fill(0)
    this.secondPrevious.fill(0)
  }

  reset() {
    this.clear()
    this.resume(-1, -1)
  }

  /** From here the next frames are judged. */
  resume(iteration: number, time: number) {
    this.iteration = iteration
    this.time = time
  }

  /** How many iterations after the last frame were not meant to be logged, up to one that was. */
  countSkippedIterations(): number {
    if (this.iteration === -1) return 0
    const sinceIntra = (this.iteration + 1) % this.interval
    const phase = (sinceIntra + this.num - 1) % this.denom
    if (sinceIntra === 0 || phase < this.num) return 0
    return Math.min(this.denom - phase, this.interval - sinceIntra)
  }

  /** Whether an intra frame follows what came before; if so, the stream is valid again. */
  acceptIntra(frame: Float64Array): boolean {
    const [iteration = 0, time = 0] = frame
    const isFirst = this.iteration === -1
    this.valid =
      isFirst ||
      (iteration >= this.iteration &&
        iteration < this.iteration + maxIterationJump &&
        time >= this.time &&
        time < this.time + maxTimeJump)
    if (this.valid) {
      if (!isFirst) this.stats.intentionallyAbsentIterations += this.countAbsentUntil(iteration)
      this.resume(iteration, time)
    }
    this.previous.set(frame)
    this.secondPrevious.set(frame)
    return this.valid
  }

  /** Whether an inter frame follows what came before. */
  acceptInter(frame: Float64Array): boolean {
    const [iteration = 0, time = 0] = frame
    if (iteration > this.iteration + maxIterationJump || time > this.time + maxTimeJump)
      this.valid = false
    if (this.valid) {
      this.stats.intentionallyAbsentIterations += this.countSkippedIterations()
      this.resume(iteration, time)
      const oldest = this.secondPrevious
      this.secondPrevious = this.previous
      this.previous = oldest
      this.previous.set(frame)
    }
    return this.valid
  }

  private countAbsentUntil(end: number): number {
    let count = 0
    for (let iteration = this.iteration + 1; iteration < end; iteration++)
      if (((iteration % this.interval) + this.num - 1) % this.denom >= this.num) count++
    return count
  }
}
