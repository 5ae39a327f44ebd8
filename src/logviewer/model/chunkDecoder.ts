import { AttitudeEstimator } from './attitude'
import type { IntraframeDirectory } from './chunkDirectory'
import { addComputedFields, type ComputeFields } from './computedFields'
import { LogConversions } from './conversions'
import { logEventCodes } from './enums'
import type { LogEvent } from './events'
import type { Frame } from './frame'
import { GpsLocalFrame } from './gpsLocalFrame'
import type { LogParser } from './logParser'
import { rcCommandScales, type RcCommandScale } from './rcCommandScale'

/** A stretch of the log; read-only for whoever gets it. */
export interface LogChunk {
  /** Its place in the log's directory. */
  index: number
  frames: Frame[]
  /** Positions of the frames behind which frames are missing. */
  gapStartsHere: Record<number, boolean>
  events: LogEvent[]
}

/** Frames that stand back to back in `values`. */
export const splitFrames = (values: Float64Array, width: number): Frame[] =>
  Array.from({ length: values.length / width }, (_, i) =>
    values.subarray(i * width, (i + 1) * width),
  )

/** The numbers of a chunk's frames back to back, for whoever reads very many. */
export function joinFrames(frames: readonly Frame[]) {
  const [first = new Float64Array()] = frames
  const width = first.length
  return { width, values: new Float64Array(first.buffer, first.byteOffset, frames.length * width) }
}

function homeFrame([latitude, longitude, altitude = 0]: Float64Array): GpsLocalFrame | undefined {
  if (latitude === undefined || longitude === undefined) return undefined
  return new GpsLocalFrame(latitude / 1e7, longitude / 1e7, altitude / 10)
}

/** Room for the frames of a chunk, whose number is not known before. */
class FrameRoom {
  private values = new Float64Array()
  private frames: Frame[] = []

  constructor(private readonly width: number) {}

  set(position: number, frame: Frame) {
    if (position >= this.frames.length) {
      const { values, width } = this
      this.values = new Float64Array(2 * (position + 1) * width)
      this.values.set(values)
      this.frames = splitFrames(this.values, width)
    }
    this.frames[position]?.set(frame)
  }

  /** The frames as they stand here, until others take their place. */
  first = (count: number): Frame[] => this.frames.slice(0, count)

  copyOfFirst = (count: number): Frame[] =>
    splitFrames(this.values.slice(0, count * this.width), this.width)
}

/** Decodes the chunks of the log whose header the parser has read, each on its own. */
export class ChunkDecoder {
  /** The logged main, slow and GPS fields, then the computed ones. */
  readonly fieldNames: readonly string[]
  readonly fieldIndexes: ReadonlyMap<string, number>
  readonly loggedFieldCount: number
  readonly rcCommandScales: readonly RcCommandScale[]
  private readonly firstSlow: number
  readonly firstGps: number
  private readonly compute: ComputeFields
  private readonly room: FrameRoom

  constructor(
    private readonly parser: LogParser,
    readonly directory: IntraframeDirectory,
    private readonly logEnd: number,
  ) {
    const { I, S, G } = parser.frameDefs
    const names = [...(I?.name ?? [])]
    this.firstSlow = names.length
    names.push(...(S?.name ?? []))
    this.firstGps = names.length
    // A GPS frame begins with its time, which main frames have already.
    names.push(...(G?.name.slice(1) ?? []))
    this.loggedFieldCount = names.length
    this.compute = addComputedFields(new LogConversions(parser.sysConfig), names)
    this.fieldNames = names
    this.room = new FrameRoom(names.length)
    this.fieldIndexes = new Map(names.map((name, index) => [name, index]))
    this.rcCommandScales = rcCommandScales(parser.sysConfig, this.fieldIndexes)
  }

  decode(index: number): LogChunk {
    const chunk = this.decodeInto(this.room, index)
    return { ...chunk, frames: this.room.copyOfFirst(chunk.frames.length) }
  }

  /** Decodes chunks one after another, each over the frames of the one before. */
  *walk(first: number, last: number): Generator<LogChunk> {
    const room = new FrameRoom(this.fieldNames.length)
    for (let index = first; index <= last; index++) yield this.decodeInto(room, index)
  }

  private decodeInto(room: FrameRoom, index: number): LogChunk {
    const { parser, directory, firstSlow, firstGps, rcCommandScales } = this
    const home = directory.initialGPSHome[index] ?? new Float64Array()
    const start = {
      attitude: new AttitudeEstimator(directory.initialIMU[index]),
      home: homeFrame(home),
    }
    const chunk: LogChunk = { index, frames: [], gapStartsHere: {}, events: [] }
    const untimed: LogEvent[] = []

    // The current frame. Slow and GPS values stay in it until the next frame of their type.
    const frame = new Float64Array(this.fieldNames.length).fill(NaN)
    frame.set(directory.initialSlow[index] ?? [], firstSlow)
    frame.set(directory.initialGPS[index] ?? [], firstGps)
    let count = 0
    const markGap = () => {
      if (count > 0) chunk.gapStartsHere[count - 1] = true
    }

    parser.onFrameReady = (valid, values, marker) => {
      if (marker === 'G') frame.set(values.subarray(1), firstGps)
      else if (!valid) return
      else if (marker === 'S') frame.set(values, firstSlow)
      else if (marker !== 'H') {
        frame.set(values)
        for (const { index, gain, offset } of rcCommandScales)
          frame[index] = (frame[index] ?? 0) * gain + offset
        this.compute(frame, start)
        room.set(count++, frame)
        giveTimes(untimed, frame[1])
      }
    }
    parser.onDamage = markGap
    parser.onEvent = (event) => {
      if (event.event === logEventCodes.LOGGING_RESUME) markGap()
      if (!event.time) untimed.push(event)
      chunk.events.push(event)
    }
    parser.resetDataState(directory.times[index])
    parser.setGPSHomeHistory(home)
    parser.parseLogData(directory.offsets[index], directory.offsets[index + 1] ?? this.logEnd)

    giveTimes(untimed, directory.times[index + 1] ?? frame[1])
    chunk.frames = room.first(count)
    return chunk
  }
}

/** Events take the time of the next main frame; the last ones of a log that of its last frame. */
function giveTimes(untimed: LogEvent[], time: number | undefined) {
  for (const event of untimed) event.time = time
  untimed.length = 0
}
