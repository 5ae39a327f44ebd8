import { emptyDirectory, type IntraframeDirectory, type WholeLogStatistics } from './chunkDirectory'
import { ChunkDecoder, type LogChunk } from './chunkDecoder'
import { ChunkReader } from './chunkReader'
import { LogConversions } from './conversions'
import { findFields, type Frame } from './frame'
import { LogIndex } from './logIndex'
import { LogParser } from './logParser'
import { framesAround, framesBetween, widenRange, type FramesAround } from './lookup'
import type { FieldSmoothing } from './smoothing'
import type { ValueRange } from './statistics'
import { isFirmwareAtLeast } from './utilities'

/** The largest difference between the configured and the actual logging rate that is normal. */
const logRateTolerance = 0.05

type ActivitySummary = Pick<
  IntraframeDirectory,
  'times' | 'avgThrottle' | 'maxMotorDiff' | 'maxRC' | 'hasEvent' | 'pauses'
>

/**
 * A file of flight logs, of which one at a time is open. Times are microseconds of the log's own
 * clock. Chunks and frames are shared between requests and must not be changed.
 */
export class FlightLog extends LogConversions {
  private openIndex = 0
  private decoder?: ChunkDecoder
  private reader?: ChunkReader
  private smoothing: FieldSmoothing = {}
  /** Ranges for which the whole log was read, by half the smoothing window and main field index. */
  private readonly foundRanges = new Map<number, (ValueRange | undefined)[]>()

  /** Without a finished index, the first question about a log reads them all once. */
  constructor(
    readonly data: Uint8Array,
    readonly index = new LogIndex(data),
  ) {
    super()
  }

  getLogCount(): number {
    return this.index.getLogCount()
  }

  /** Why a log cannot be opened. */
  getLogError(index: number): string | false {
    return this.index.getIntraframeDirectory(index)?.error ?? false
  }

  /** Opens another log of the file; false, with the open one untouched, when it has an error. */
  openLog(index: number): boolean {
    const directory = this.index.getIntraframeDirectory(index)
    if (!directory || directory.error !== undefined) return false
    const end = this.index.getLogBeginOffset(index + 1)
    const parser = new LogParser(this.data)
    parser.parseHeader(this.index.getLogBeginOffset(index), end)
    this.sysConfig = parser.sysConfig
    this.openIndex = index
    this.decoder = new ChunkDecoder(parser, directory, end)
    this.reader = new ChunkReader(this.decoder, this.smoothing)
    this.foundRanges.clear()
    return true
  }

  getLogIndex(): number {
    return this.openIndex
  }

  getMainFieldNames(): readonly string[] {
    return this.decoder?.fieldNames ?? []
  }

  getMainFieldIndexes(): ReadonlyMap<string, number> {
    return this.decoder?.fieldIndexes ?? new Map<string, number>()
  }

  getMainFieldIndexByName(name: string): number | undefined {
    return this.getMainFieldIndexes().get(name)
  }

  getMinTime(index?: number): number {
    return this.getDirectory(index).minTime ?? 0
  }

  getMaxTime(index?: number): number {
    return this.getDirectory(index).maxTime ?? 0
  }

  /** How long the log is without the pauses of the recorder. */
  getActualLoggedTime(index?: number): number {
    return this.getMaxTime(index) - this.getMinTime(index) - this.getDirectory(index).unLoggedTime
  }

  getStats(index?: number): WholeLogStatistics | undefined {
    return this.getDirectory(index).stats
  }

  /** How busy pilot and motors were at the start of each chunk. */
  getActivitySummary(): ActivitySummary {
    return this.getDirectory()
  }

  hasGpsData(): boolean {
    return this.getStats()?.frame.G !== undefined
  }

  getNumMotors(): number {
    return findFields(this.getMainFieldIndexes(), 'motor', 8).length
  }

  /** Battery cells, judged by the voltage at the start; false when the log has no voltage. */
  getNumCellsEstimate(): number | false {
    if (this.getMainFieldIndexByName('vbatLatest') === undefined) return false
    const { vbatref, vbatmaxcellvoltage } = this.sysConfig
    const reference = isFirmwareAtLeast(this.sysConfig, '3.1.0', '2.0.0')
      ? vbatref
      : this.vbatADCToMillivolts(vbatref) / 100
    const counts = [1, 2, 3, 4, 5, 6, 7]
    return counts.find((cells) => reference < cells * Number(vbatmaxcellvoltage)) ?? 8
  }

  /** The logging rate in hertz that the pilot chose; null when the header does not tell. */
  getBlackboxRate(): number | null {
    const { looptime, frameIntervalPNum, frameIntervalPDenom, pid_process_denom } = this.sysConfig
    const rate =
      ((1e6 / (looptime ?? 0)) * frameIntervalPNum) / frameIntervalPDenom / (pid_process_denom ?? 1)
    return Number.isFinite(rate) && rate > 0 ? rate : null
  }

  getActualLogRate(): number {
    const time = this.getActualLoggedTime()
    return time > 0 ? (this.getCurrentLogRowsCount() / time) * 1e6 : 0
  }

  isWrongLogRate(): boolean {
    const actual = this.getActualLogRate()
    const configured = this.getBlackboxRate() ?? 0
    return !(Math.abs(configured - actual) / actual <= logRateTolerance)
  }

  getCurrentLogRowsCount(): number {
    const { I, P } = this.getStats()?.frame ?? {}
    return (I?.validCount ?? 0) + (P?.validCount ?? 0)
  }

  /** Chunks that cover a stretch of time; the nearest one when the log has none there. */
  getChunksInTimeRange(start: number, end: number): LogChunk[] {
    return this.reader?.getChunksInTimeRange(start, end) ?? []
  }

  getSmoothedChunksInTimeRange(start: number, end: number): LogChunk[] {
    return this.reader?.getSmoothedChunksInTimeRange(start, end) ?? []
  }

  /** Chooses what the smoothed chunks average, in this log and those opened later. */
  setFieldSmoothing(smoothing: FieldSmoothing) {
    this.smoothing = smoothing
    this.reader?.setSmoothing(smoothing)
  }

  /**
   * The chunks of `getChunksInTimeRange` one after another, as logged unless smoothing is asked for.
   * That one would hold a long stretch in memory. Here each chunk may take the frames of the one
   * before, so copy the numbers that are to be kept.
   */
  *walkChunks(
    start = -Infinity,
    end = Infinity,
    smoothing: FieldSmoothing = {},
  ): Generator<LogChunk> {
    if (this.decoder) yield* new ChunkReader(this.decoder, smoothing).walk(start, end)
  }

  /**
   * A GPS field's latest value at the start of each chunk, which is nearly as often as a receiver
   * gives one; NaN before the first. Nothing has to be decoded for them.
   */
  getGpsValues(name: string): number[] {
    const field = (this.getMainFieldIndexByName(name) ?? NaN) - (this.decoder?.firstGps ?? 0)
    return this.getDirectory().initialGPS.map((values) => values[field] ?? NaN)
  }

  getFrameAtTime(time: number): Frame | undefined {
    return framesAround(this.getChunksInTimeRange(time, time), time)?.current
  }

  getSmoothedFrameAtTime(time: number): Frame | undefined {
    return this.getCurrentFrameAtTime(time)?.current
  }

  getCurrentFrameAtTime(time: number): FramesAround | undefined {
    return framesAround(this.getSmoothedChunksInTimeRange(time, time), time)
  }

  getMinMaxForFieldDuringAllTime(name: string): ValueRange | undefined {
    const field = this.getMainFieldIndexByName(name)
    if (field === undefined || !this.decoder) return undefined
    const { directory, loggedFieldCount } = this.decoder
    if (field < loggedFieldCount) return directory.stats?.field[field]

    const halfWindow = this.smoothing[field] ?? 0
    const found = this.foundRanges.get(halfWindow) ?? []
    // A field may have no value in the whole log.
    if (!(field in found)) {
      // Reading the log is what takes the time, so all fields that are not smoothed go together.
      const names = this.getMainFieldNames()
      const fields = halfWindow ? [field] : [...names.keys()].slice(loggedFieldCount)
      const smoothing = halfWindow ? { [field]: halfWindow } : {}
      for (const { frames } of this.walkChunks(undefined, undefined, smoothing))
        for (const index of fields) found[index] = widenRange(found[index], frames, index, names)
      this.foundRanges.set(halfWindow, found)
    }
    return found[field]
  }

  /** The range of a field's smoothed values between two times. */
  getMinMaxForFieldDuringTimeInterval(
    name: string,
    start: number,
    end: number,
  ): ValueRange | undefined {
    const field = this.getMainFieldIndexByName(name)
    if (field === undefined) return undefined
    const frames = framesBetween(this.getSmoothedChunksInTimeRange(start, end), start, end)
    return widenRange(undefined, frames, field, this.getMainFieldNames())
  }

  private getDirectory(index?: number): IntraframeDirectory {
    const directory =
      index === undefined ? this.decoder?.directory : this.index.getIntraframeDirectory(index)
    return directory ?? emptyDirectory()
  }
}
