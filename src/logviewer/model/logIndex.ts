import { LogByteStream } from './byteStream'
import { buildIntraframeDirectory, type IntraframeDirectory } from './chunkDirectory'
import { LogParser } from './logParser'

/** The first header line of every log. */
export const FLIGHT_LOG_START_MARKER = new TextEncoder().encode(
  'H Product:Blackbox flight data recorder by Evander Whitlocke\n',
)

/** The logs of a file. Nothing is read until it is asked for, and then only once. */
export class LogIndex {
  constructor(
    private readonly data: Uint8Array,
    private beginOffsets?: readonly number[],
    private directories?: readonly IntraframeDirectory[],
  ) {}

  getLogCount(): number {
    return this.getBeginOffsets().length - 1
  }

  /** Where log `n` begins; the end of the file for the number after the last. */
  getLogBeginOffset(n: number): number {
    return this.getBeginOffsets()[n] ?? this.data.length
  }

  getIntraframeDirectory(n: number): IntraframeDirectory | undefined {
    return this.getIntraframeDirectories()[n]
  }

  getIntraframeDirectories(): readonly IntraframeDirectory[] {
    this.directories ??= this.readLogs()
    return this.directories
  }

  private readLogs(): IntraframeDirectory[] {
    const parser = new LogParser(this.data)
    return Array.from({ length: this.getLogCount() }, (_, n) =>
      buildIntraframeDirectory(parser, n, this.getLogBeginOffset(n), this.getLogBeginOffset(n + 1)),
    )
  }

  /** Where each log begins, and the end of the file. */
  getBeginOffsets(): readonly number[] {
    this.beginOffsets ??= findLogs(this.data)
    return this.beginOffsets
  }
}

/** Every header has this line once. */
const fieldsLine = new TextEncoder().encode('\nH Field I name:')

function findAll(data: Uint8Array, pattern: Uint8Array): number[] {
  const stream = new LogByteStream(data)
  const offsets: number[] = []
  for (;;) {
    const offset = stream.nextOffsetOf(pattern)
    if (offset === -1) return offsets
    offsets.push(offset)
    stream.pos = offset + pattern.length
  }
}

const isText = (byte = 0) => (byte >= 0x20 && byte < 0x7f) || byte === 0x0a

/** Where each log begins, and the end of the file. */
function findLogs(data: Uint8Array): number[] {
  const begins = findAll(data, FLIGHT_LOG_START_MARKER)
  const known = new Set(begins)
  const lines = [...begins, ...findAll(data, fieldsLine)].sort((a, b) => a - b)
  // Without its first line a flight would pass for the end of the one before.
  lines.forEach((line, i) => {
    const before = lines[i - 1] ?? -1
    if (known.has(line) || known.has(before)) return
    let begin = line
    while (begin > 0 && begin !== before && isText(data[begin - 1])) begin--
    // With only text between, both lines are in one header.
    if (begin !== before) begins.push(begin)
  })
  return [...begins.sort((a, b) => a - b), data.length]
}
