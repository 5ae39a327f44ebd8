import { EOF, LogByteStream } from './byteStream'
import { logEventCodes } from './enums'
import { readEvent, type LogEvent } from './events'
import { FrameDecoder } from './frameDecoder'
import { createHeader, readHeader, type FrameDefinition } from './header'
import { MainStream } from './mainStream'
import type { SysConfig } from './settings'
import { createStatistics, FrameStatistics, type LogStatistics } from './statistics'

const valueMarkers = ['I', 'P', 'G', 'H', 'S'] as const
type ValueMarker = (typeof valueMarkers)[number]
type Marker = ValueMarker | 'E'

/** By the byte that stands in the file. */
const markers = new Map<number, Marker>(
  [...valueMarkers, 'E' as const].map((marker) => [marker.charCodeAt(0), marker]),
)

const maxFrameSize = 256

/**
 * Hears of every complete frame but events: whether it can be used, its values, and where it
 * stands in the file. The next frame of the type overwrites the values.
 */
export type FrameListener = (
  valid: boolean,
  values: Float64Array,
  marker: ValueMarker,
  offset: number,
) => void

/** Reads the logs of a file, one at a time: first a header, then any stretch of its frames. */
export class LogParser {
  onFrameReady?: FrameListener
  onEvent?: (event: LogEvent) => void
  /** Hears where damage begins: main frames are missing from there to the next valid one. */
  onDamage?: () => void
  stats: LogStatistics = createStatistics()
  private readonly stream: LogByteStream
  private header = createHeader()
  private decoders: Partial<Record<Marker, FrameDecoder>> = {}
  private main = new MainStream(this.header, this.stats)
  private home = new Float64Array()
  private homeIsValid = false
  private event?: LogEvent

  constructor(data: Uint8Array) {
    this.stream = new LogByteStream(data)
  }

  get sysConfig(): SysConfig {
    return this.header.sysConfig
  }

  get frameDefs(): Record<string, FrameDefinition> {
    return this.header.frameDefs
  }

  /** Reads the header of the log at `start`; throws when the frames behind it cannot be read. */
  parseHeader(start: number, end: number) {
    this.header = createHeader()
    this.stats = createStatistics()
    this.stream.setWindow(start, end)
    readHeader(this.stream, this.header)

    this.main = new MainStream(this.header, this.stats)
    this.home = new Float64Array(this.frameDefs.H?.count ?? 0)
    this.homeIsValid = false
    this.decoders = {}
    for (const marker of valueMarkers) {
      const definition = this.frameDefs[marker]
      if (definition) this.decoders[marker] = new FrameDecoder(definition, this.header, this.home)
    }
  }

  /** Forgets the frames read so far, to go on anywhere else in the log, at about this time. */
  resetDataState(time = 0) {
    this.main.reset(time)
    this.setGPSHomeHistory([])
  }

  /** Tells the home position that was known where reading goes on. */
  setGPSHomeHistory(home: ArrayLike<number>) {
    this.homeIsValid = home.length > 0 && home.length === this.home.length
    if (this.homeIsValid) this.home.set(home)
    else this.home.fill(0)
  }

  /**
   * Reads the frames between two offsets, by default all that follow the header; throws when they
   * are written in an unknown way.
   */
  parseLogData(start = this.stream.pos, end = this.stream.end) {
    const { stream, main, stats } = this
    main.clear()
    stream.setWindow(start, end)

    // Frames carry no length and no checksum. That one was read right shows only in the next
    // marker right behind it, so a frame is pending until that byte is known.
    let pending: Marker | undefined
    let offset = start
    let ranOut = false
    for (;;) {
      const byte = stream.readByte()
      const marker = markers.get(byte)
      if (pending) {
        const size = stream.pos - offset
        const ofType = (stats.frame[pending] ??= new FrameStatistics())
        const complete = marker !== undefined || (byte === EOF && !ranOut)
        if (!complete || size > maxFrameSize) {
          ofType.corruptCount++
          stats.totalCorruptFrames++
          this.breakChain()
          pending = undefined
          stream.pos = offset + 1
          stream.eof = false
          continue
        }
        this.finishFrame(pending, ofType, offset, size)
      }
      if (byte === EOF) break

      offset = stream.pos - 1
      pending = marker && this.readFrame(marker) ? marker : undefined
      ranOut = stream.eof
      if (!pending) this.breakChain()
    }
    stats.totalBytes += end - start
  }

  private breakChain() {
    this.main.valid = false
    this.onDamage?.()
  }

  /** Reads the frame behind a marker; false when the log has no frames of this type. */
  private readFrame(marker: Marker): boolean {
    const { stream, main } = this
    if (marker === 'E') {
      this.event = readEvent(stream)
      return true
    }
    const decoder = this.decoders[marker]
    const time = main.previous[1] ?? 0
    if (marker === 'I') decoder?.decode(stream, time, main)
    else if (marker === 'P') decoder?.decode(stream, time, main, main.countSkippedIterations())
    else decoder?.decode(stream, time)
    return decoder !== undefined
  }

  /** Judges a complete frame and hands it on. */
  private finishFrame(marker: Marker, stats: FrameStatistics, offset: number, size: number) {
    if (marker === 'E') {
      const { event } = this
      stats.count(event !== undefined, size)
      if (!event) return
      if (event.time) event.time = this.main.continueClock(event.time)
      if (event.event === logEventCodes.LOGGING_RESUME) {
        const { data } = event
        data.currentTime = this.main.continueClock(data.currentTime)
        this.main.resume(data.logIteration, data.currentTime)
      }
      this.onEvent?.(event)
      return
    }
    const frame = this.decoders[marker]?.frame
    if (!frame) return
    const valid = this.accept(marker, frame)
    if (!valid && marker !== 'G') this.onDamage?.()
    stats.count(valid, size, frame)
    this.onFrameReady?.(valid, frame, marker, offset)
  }

  private accept(marker: ValueMarker, frame: Float64Array): boolean {
    switch (marker) {
      case 'I':
        return this.main.acceptIntra(frame)
      case 'P':
        return this.main.acceptInter(frame)
      case 'G':
        return this.homeIsValid
      case 'H':
        this.setGPSHomeHistory(frame)
        return true
      case 'S':
        return true
    }
  }
}
