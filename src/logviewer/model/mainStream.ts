import type { FrameHistory } from './frameDecoder'
import type { LogHeader } from './header'
import type { LogStatistics } from './statistics'

const maxIterationJump = 5000
const maxTimeJump = 10_000_000
/** The recorder's clock starts anew after so many microseconds, which is 72 minutes. */
const clockRange = 2 ** 32
/** By how much two measurements of the loop's pace may differ. */
const paceTolerance = 0.01

interface Place {
  iteration: number
  time: number
}

/**
 * The chain of main frames. Intra frames stand alone; inter frames build on those before them, so
 * after any damage they are worthless until the next intra frame.
 */
export class MainStream implements FrameHistory {
  valid = false
  previous: Float64Array
  secondPrevious: Float64Array

  /** Iteration and time of the last accepted frame or resumption; the iteration is -1 before any. */
  private iteration = -1
  private time = 0
  /** Time of the last accepted intra frame or resumption. Those after it are built on each other. */
  private intraTime = 0
  /** The last intra frame, if it did not follow. */
  private stray?: Place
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

  /** Forgets all but about when it is. */
  reset(time: number) {
    this.clear()
    this.resume(-1, time)
  }

  /** From here the next frames are judged. */
  resume(iteration: number, time: number) {
    this.iteration = iteration
    this.time = time
    this.intraTime = time
    this.stray = undefined
  }

  /** A time of the recorder's clock as one that goes on when the clock starts anew. */
  continueClock(time: number): number {
    return time + clockRange * Math.max(0, Math.round((this.time - time) / clockRange))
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
    const [iteration = 0, clock = 0] = frame
    const time = (frame[1] = this.continueClock(clock))
    const isFirst = this.iteration === -1
    const isNear =
      iteration >= this.iteration &&
      iteration < this.iteration + maxIterationJump &&
      time >= this.intraTime &&
      time < this.time + maxTimeJump
    this.valid = isFirst || isNear || this.isBehindDamage({ iteration, time })
    if (this.valid) {
      if (!isFirst) this.stats.intentionallyAbsentIterations += this.countAbsentUntil(iteration)
      this.resume(iteration, time)
    } else this.stray = { iteration, time }
    this.previous.set(frame)
    this.secondPrevious.set(frame)
    return this.valid
  }

  /**
   * Whether a frame far off belongs to this flight all the same: iterations and time went on at one
   * pace through the damaged stretch and from the intra frame behind it to this one.
   */
  private isBehindDamage({ iteration, time }: Place): boolean {
    const { stray } = this
    if (!stray || stray.iteration <= this.iteration || iteration <= stray.iteration) return false
    const through = (stray.time - this.time) / (stray.iteration - this.iteration)
    const behind = (time - stray.time) / (iteration - stray.iteration)
    return through > 0 && Math.abs(behind / through - 1) < paceTolerance
  }

  /** Whether an inter frame follows what came before. */
  acceptInter(frame: Float64Array): boolean {
    const [iteration = 0, time = 0] = frame
    const isNear =
      iteration <= this.iteration + maxIterationJump &&
      time >= this.time &&
      time <= this.time + maxTimeJump
    if (!isNear) this.valid = false
    if (this.valid) {
      this.stats.intentionallyAbsentIterations += this.countSkippedIterations()
      this.iteration = iteration
      this.time = time
      const oldest = this.secondPrevious
      this.secondPrevious = this.previous
      this.previous = oldest
      this.previous.set(frame)
    }
    return this.valid
  }

  private countAbsentUntil(end: number): number {
    return Math.max(0, this.countAbsentBefore(end) - this.countAbsentBefore(this.iteration + 1))
  }

  /** How many iterations before this one were not meant to be logged, since iteration 0. */
  private countAbsentBefore(end: number): number {
    const { interval, num, denom } = this
    const within = (phases: number) => {
      const shifted = phases + num - 1
      const absent = Math.floor(shifted / denom) * Math.max(0, denom - num)
      return absent + Math.max(0, (shifted % denom) - num)
    }
    return Math.floor(end / interval) * within(interval) + within(end % interval)
  }
}
