import { AttitudeEstimator, loggedGyroScale } from './attitude'
import { logEventCodes } from './enums'
import type { LogEvent } from './events'
import { findFields, findTriple, readTriple, type Triple } from './frame'
import type { FrameListener, LogParser } from './logParser'
import { widenRange } from './lookup'
import { rcCommandScales, type RcCommandScale } from './rcCommandScale'
import { mergeRanges, type LogStatistics, type ValueRange } from './statistics'

/** A chunk begins at every fourth intra frame. */
const intraFramesPerChunk = 4

export interface WholeLogStatistics extends LogStatistics {
  /** Ranges of the logged fields that have a value, by main field index. */
  field: ValueRange[]
}

export interface Pause {
  start: number
  end: number
}

/**
 * Where the chunks of a log begin, and what decoding one needs to know of the frames before it.
 * Lists are indexed by chunk.
 */
export interface IntraframeDirectory {
  /** Time of the first frame, in microseconds. */
  times: number[]
  /** Where that frame's marker stands in the file. */
  offsets: number[]
  /** How busy the first frame was, for the seek bar; empty when the log lacks the fields. */
  avgThrottle: number[]
  maxMotorDiff: number[]
  maxRC: number[]
  /** The attitude just before the first frame. */
  initialIMU: AttitudeEstimator[]
  /** The latest values of the other frame types; empty before any. */
  initialSlow: Float64Array[]
  initialGPSHome: Float64Array[]
  /** Without the GPS frame's own time. */
  initialGPS: Float64Array[]
  hasEvent: Record<number, boolean>
  minTime?: number
  maxTime?: number
  /** Microseconds during which logging was paused, or of which damage left nothing. */
  unLoggedTime: number
  /** When that was. */
  pauses: Pause[]
  stats?: WholeLogStatistics
  /** Why the log cannot be opened. */
  error?: string
}

export const emptyDirectory = (): IntraframeDirectory => ({
  times: [],
  offsets: [],
  avgThrottle: [],
  maxMotorDiff: [],
  maxRC: [],
  initialIMU: [],
  initialSlow: [],
  initialGPSHome: [],
  initialGPS: [],
  hasEvent: {},
  unLoggedTime: 0,
  pauses: [],
})

const listsOf = (directory: IntraframeDirectory): unknown[][] =>
  Object.values(directory).filter((value) => Array.isArray(value))

/** Cuts a directory into parts whose lists are no longer than this. The first part has all else. */
export function* splitDirectory(directory: IntraframeDirectory, length: number) {
  const lists = listsOf(directory).map((list) => list.splice(0))
  let part = directory
  for (let start = 0; start === 0 || lists.some((list) => list.length > start); start += length) {
    listsOf(part).forEach((list, i) => list.push(...(lists[i]?.slice(start, start + length) ?? [])))
    yield part
    part = emptyDirectory()
  }
}

/** Adds the next part of a directory to those before. */
export function extendDirectory(directory: IntraframeDirectory, part: IntraframeDirectory) {
  const more = listsOf(part)
  listsOf(directory).forEach((list, i) => list.push(...(more[i] ?? [])))
}

/** Fills the directory of the log whose header the parser has read. */
class ChunkDirectoryBuilder {
  readonly directory = emptyDirectory()
  private readonly estimator = new AttitudeEstimator()
  private readonly gyro: Triple | undefined
  private readonly gyroScale: number
  private readonly acc: Triple | undefined
  private readonly motors: number[]
  private readonly rcCommands: number[]
  private readonly rcCommandScales: RcCommandScale[]
  private readonly gpsNames: readonly string[]

  private intraFrames = 0
  private lastTime?: number
  /** From one main frame to the next. */
  private step = 0
  private isDamaged = false
  private slow = new Float64Array()
  private home = new Float64Array()
  private gps = new Float64Array()
  private gpsIsNew = false
  private gpsRanges: (ValueRange | undefined)[] = []
  private sawEnd = false

  constructor(
    private readonly parser: LogParser,
    private readonly onChunk?: (offset: number) => void,
  ) {
    const fields = parser.frameDefs.I?.nameToIndex ?? new Map<string, number>()
    this.gyro = findTriple(fields, 'gyroADC')
    this.gyroScale = loggedGyroScale(parser.sysConfig)
    this.acc = findTriple(fields, 'accSmooth')
    this.motors = findFields(fields, 'motor', 8)
    this.rcCommands = findFields(fields, 'rcCommand', 3)
    this.rcCommandScales = rcCommandScales(parser.sysConfig, fields)
    this.gpsNames = parser.frameDefs.G?.name.slice(1) ?? []
  }

  readonly onFrameReady: FrameListener = (valid, frame, marker, offset) => {
    if (marker === 'G') {
      // Frames before the first home position are worth nothing to the statistics, but the speed
      // and the satellites in them are true.
      this.gps = frame.slice(1)
      this.gpsIsNew = true
    } else if (!valid) return
    else if (marker === 'S') this.slow = frame.slice()
    else if (marker === 'H') this.home = frame.slice()
    else this.addMainFrame(frame, marker, offset)
  }

  private addMainFrame(frame: Float64Array, marker: 'I' | 'P', offset: number) {
    const { directory, estimator, gyro, gyroScale, acc } = this
    const time = frame[1] ?? 0
    this.measure(time)
    if (this.gpsIsNew) this.noteGpsRanges()
    directory.minTime ??= time
    // Not the largest: damage may have led a few frames into the future.
    directory.maxTime = time
    if (marker === 'I' && this.intraFrames++ % intraFramesPerChunk === 0) {
      directory.times.push(time)
      directory.offsets.push(offset)
      directory.initialIMU.push(new AttitudeEstimator(estimator))
      directory.initialSlow.push(this.slow)
      directory.initialGPSHome.push(this.home)
      directory.initialGPS.push(this.gps)
      this.addActivity(frame)
      this.onChunk?.(offset)
    }
    if (gyro && acc) {
      const { acc_1G } = this.parser.sysConfig
      const rates = readTriple(frame, gyro)
      estimator.updateEstimatedAttitude(rates, readTriple(frame, acc), time, acc_1G, gyroScale)
    }
  }

  /** Ranges are of what main frames carry, so a GPS frame counts with the next of them. */
  private noteGpsRanges() {
    const { gps, gpsNames, gpsRanges } = this
    this.gpsRanges = gpsNames.map((_, i) => widenRange(gpsRanges[i], [gps], i, gpsNames))
    this.gpsIsNew = false
  }

  /** Leaves damaged stretches out of the logged time, by which the logging rate is measured. */
  private measure(time: number) {
    const last = this.lastTime ?? time
    if (this.isDamaged) this.leaveOut(last + this.step, time)
    else this.step = time - last
    this.isDamaged = false
    this.lastTime = time
  }

  private leaveOut(start: number, end: number) {
    if (end <= start) return
    this.directory.unLoggedTime += end - start
    this.directory.pauses.push({ start, end })
  }

  readonly onDamage = () => {
    this.isDamaged = true
  }

  private addActivity(frame: Float64Array) {
    const { directory } = this
    if (this.motors.length) {
      const values = this.motors.map((index) => frame[index] ?? 0)
      const sum = values.reduce((total, value) => total + value, 0)
      directory.avgThrottle.push(Math.round(sum / values.length))
      directory.maxMotorDiff.push(Math.max(0, ...values) - Math.min(2000, ...values))
    }
    if (this.rcCommands.length) {
      const strengths = this.rcCommands.map((index) => Math.abs(frame[index] ?? 0))
      directory.maxRC.push(Math.max(...strengths) * (this.rcCommandScales[0]?.gain ?? 1))
    }
  }

  readonly onEvent = ({ event, data }: LogEvent) => {
    const { directory } = this
    const chunk = directory.times.length - 1
    if (chunk >= 0) directory.hasEvent[chunk] = true
    if (event === logEventCodes.LOG_END) this.sawEnd = true
    if (event === logEventCodes.LOGGING_RESUME && this.lastTime) {
      this.leaveOut(this.lastTime, data.currentTime)
      this.lastTime = data.currentTime
    }
  }

  /** Completes the directory when the log has been read, as far as that was possible. */
  finish(error?: string): IntraframeDirectory {
    const { directory, parser, rcCommandScales, sawEnd } = this
    const { stats, frameDefs } = parser
    const field = mergeRanges(stats, rcCommandScales)
    const firstGps = (frameDefs.I?.count ?? 0) + (frameDefs.S?.count ?? 0)
    this.gpsRanges.forEach((range, i) => {
      if (range) field[firstGps + i] = range
    })
    directory.stats = { ...stats, field }
    directory.error = error
    if (directory.minTime === undefined)
      directory.error ??= sawEnd ? 'Logging paused, no data' : 'Log truncated, no data'
    return directory
  }
}

const messageOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : String(failure)

/**
 * Reads log number `n` of the file, which spans `start` to `end`, once from start to end. `onChunk`
 * hears where each chunk begins.
 */
export function buildIntraframeDirectory(
  parser: LogParser,
  n: number,
  start: number,
  end: number,
  onChunk?: (offset: number) => void,
): IntraframeDirectory {
  try {
    parser.parseHeader(start, end)
  } catch (failure) {
    console.error(`Error parsing header of log #${n + 1}: ${messageOf(failure)}`)
    return { ...emptyDirectory(), error: messageOf(failure) }
  }
  const builder = new ChunkDirectoryBuilder(parser, onChunk)
  parser.onFrameReady = builder.onFrameReady
  parser.onEvent = builder.onEvent
  parser.onDamage = builder.onDamage
  try {
    parser.parseLogData()
    return builder.finish()
  } catch (failure) {
    return builder.finish(messageOf(failure))
  }
}
