import type { LogByteStream } from './byteStream'
import { apiVersionForFirmware } from './firmware'
import { predictors } from './frameDecoder'
import { headerNameAliases } from './headerNameAliases'
import { settingLines } from './headerSettings'
import { createSysConfig, type SysConfig } from './settings'
import { isFirmwareAtLeast, wholeNumber } from './utilities'

/** The fields of one type of frame. */
export interface FrameDefinition {
  name: string[]
  nameToIndex: Map<string, number>
  count: number
  signed: number[]
  predictor: number[]
  encoding: number[]
}

export interface LogHeader {
  sysConfig: SysConfig
  /** By frame marker. */
  frameDefs: Record<string, FrameDefinition>
  dataVersion: number
}

export const createHeader = (): LogHeader => ({
  sysConfig: createSysConfig(),
  frameDefs: {},
  dataVersion: 2,
})

/** In radians per microsecond. */
const degreesPerSecond = (Math.PI / 180) * 0.000001

const lineFeed = 0x0a
const space = 0x20
const headerMarker = 0x48
const frameMarkers = Array.from('IPGSE', (marker) => marker.charCodeAt(0))
const maxLineLength = 1024

/** Where the next line begins if only text lies before it, as behind the damaged begin of a line. */
function findNextLine({ data, pos, end }: LogByteStream): number | undefined {
  let stop = pos
  while (stop < end && (data[stop] ?? 0) >= space) stop++
  const isFollowed = data[stop + 1] === headerMarker && data[stop + 2] === space
  return data[stop] === lineFeed && isFollowed ? stop + 1 : undefined
}

/** Gives the header's lines and leaves the stream at the first frame. */
export function* readLines(stream: LogByteStream): Generator<{ name: string; value: string }> {
  const { data, end } = stream
  while (stream.pos < end) {
    const byte = data[stream.pos] ?? 0
    if (frameMarkers.includes(byte)) {
      const next = findNextLine(stream)
      if (next === undefined) return
      stream.pos = next
      continue
    }
    if (byte !== headerMarker || data[stream.pos + 1] !== space) {
      stream.pos++
      continue
    }

    const start = stream.pos + 2
    const limit = Math.min(start + maxLineLength, end)
    let stop = start
    while (stop < limit && data[stop] !== lineFeed && data[stop] !== 0) stop++
    stream.pos = stop
    // A line without its line feed is damaged, and what stopped it may belong to a frame.
    if (stop === end || data[stop] !== lineFeed) continue
    const line = String.fromCharCode(...data.subarray(start, stop))
    const colon = line.indexOf(':')
    if (colon !== -1) yield { name: line.slice(0, colon), value: line.slice(colon + 1) }
  }
}

type FieldProperty = 'name' | 'signed' | 'predictor' | 'encoding'
const isFieldProperty = (text: string): text is FieldProperty =>
  ['name', 'signed', 'predictor', 'encoding'].includes(text)

const emptyDefinition = (): FrameDefinition => ({
  name: [],
  nameToIndex: new Map(),
  count: 0,
  signed: [],
  predictor: [],
  encoding: [],
})

function defineFields(definition: FrameDefinition, property: FieldProperty, entries: string[]) {
  if (property !== 'name') {
    definition[property] = entries.map(wholeNumber)
    return
  }
  definition.name = entries.map((name) => name.replace(/^gyroData/, 'gyroADC'))
  definition.nameToIndex = new Map(definition.name.map((name, index) => [name, index]))
  definition.count = entries.length
}

function readLine(header: LogHeader, lineName: string, value: string) {
  const { sysConfig, frameDefs } = header
  const name = headerNameAliases.get(lineName) ?? lineName
  const readSetting = settingLines.get(name)
  const [, marker = '', property = ''] = /^Field (.) (.*)$/s.exec(name) ?? []

  if (readSetting) readSetting(sysConfig, value)
  else if (name === 'Data version') header.dataVersion = wholeNumber(value)
  else if (isFieldProperty(property))
    defineFields((frameDefs[marker] ??= emptyDefinition()), property, value.split(','))
  else if (marker) console.log(`Saw unsupported field header "${name}"`)
  else {
    console.log(`Ignoring unsupported header ${name} ${value}`)
    sysConfig.unknownHeaders ??= []
    sysConfig.unknownHeaders.push({ name, value })
  }
}

function requireDefinition(marker: string, definition?: FrameDefinition): FrameDefinition {
  const { count = 0, predictor, encoding } = definition ?? {}
  if (!definition || !count || predictor?.length !== count || encoding?.length !== count)
    throw new Error(
      `Log is missing required definitions for ${marker} frames, header may be corrupt`,
    )
  return definition
}

/** Fills `header` from the log at the stream's position; throws when its frames cannot be read. */
export function readHeader(stream: LogByteStream, header: LogHeader) {
  for (const { name, value } of readLines(stream)) readLine(header, name, value)

  const { sysConfig, frameDefs } = header
  const { firmwareType, firmwareVersion } = sysConfig
  sysConfig.apiVersion = apiVersionForFirmware(firmwareType, firmwareVersion)
  // The scale of these gyros is always the same, also when its line was lost.
  if (!Object.hasOwn(sysConfig, 'gyroScale') && isFirmwareAtLeast(sysConfig, '4.0.0'))
    sysConfig.gyroScale = degreesPerSecond

  frameDefs.I = requireDefinition('I', frameDefs.I)
  // Inter frames carry the same fields; their own lines only say how those are written.
  const { predictor, encoding } = frameDefs.P ?? emptyDefinition()
  frameDefs.P = requireDefinition('P', { ...frameDefs.I, predictor, encoding })

  // Both coordinates of a position are written as "home coordinate"; the second means longitude.
  const { homeCoordinate, secondHomeCoordinate } = predictors
  frameDefs.G?.predictor.forEach((number, i, all) => {
    if (number === homeCoordinate && all[i - 1] === homeCoordinate) all[i] = secondHomeCoordinate
  })
}
