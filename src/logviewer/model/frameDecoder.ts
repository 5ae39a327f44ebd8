import type { LogByteStream } from './byteStream'
import type { FrameDefinition, LogHeader } from './header'
import { itemAt, signExtend14 } from './utilities'

/** The main frames that a frame may be predicted from; zeros stand for those that were not. */
export interface FrameHistory {
  readonly previous: Float64Array
  readonly secondPrevious: Float64Array
}

/** What is added to a field that was read, as the header numbers it. */
export const predictors = {
  nothing: 0,
  previous: 1,
  straightLine: 2,
  average: 3,
  minThrottle: 4,
  motor0: 5,
  increment: 6,
  homeCoordinate: 7,
  centre: 8,
  batteryReference: 9,
  mainTime: 10,
  minMotor: 11,
  /** Never written in a file; stands for the second of two home coordinates in a row. */
  secondHomeCoordinate: 256,
} as const

interface Encoding {
  /** How many fields one reading serves, whatever the later ones declare. */
  fields: (definition: FrameDefinition, first: number) => number
  read: (stream: LogByteStream, values: Float64Array, fields: number) => void
}

/** The number of neighbours that share a field's encoding, itself included. */
function countAlike({ encoding }: FrameDefinition, first: number): number {
  const end = encoding.findIndex((number, i) => i > first && number !== encoding[first])
  return (end === -1 ? encoding.length : end) - first
}

/** Encodings of single values, which are read for all neighbours that share it. */
const single = (read: Encoding['read']): Encoding => ({
  fields(definition, first) {
    const counter = definition.predictor.indexOf(predictors.increment, first + 1)
    const alike = countAlike(definition, first)
    return counter === -1 ? alike : Math.min(alike, counter - first)
  },
  read,
})

const group = (fields: number, read: Encoding['read']): Encoding => ({ fields: () => fields, read })

// The loops are spelled out because a shared one would keep the engine from inlining the reads.
const encodings: Readonly<Record<number, Encoding>> = {
  0: single((stream, values, fields) => {
    for (let i = 0; i < fields; i++) values[i] = stream.readSignedVB()
  }),
  1: single((stream, values, fields) => {
    for (let i = 0; i < fields; i++) values[i] = stream.readUnsignedVB()
  }),
  3: single((stream, values, fields) => {
    for (let i = 0; i < fields; i++) values[i] = 0 - signExtend14(stream.readUnsignedVB())
  }),
  6: {
    fields: (definition, first) => Math.min(countAlike(definition, first), 8),
    read: (stream, values, fields) => stream.readTag8_8SVB(values, fields),
  },
  7: group(3, (stream, values) => stream.readTag2_3S32(values)),
  8: group(4, (stream, values) => stream.readTag8_4S16_v2(values)),
  9: single((_, values, fields) => values.fill(0, 0, fields)),
  10: group(3, (stream, values) => stream.readTag2_3SVariable(values)),
}
const encodingsBeforeVersion2: typeof encodings = {
  ...encodings,
  8: group(4, (stream, values) => stream.readTag8_4S16_v1(values)),
}

/** Counters take no bytes, whatever encoding they declare; their prediction is their value. */
const counter = group(1, () => {})

function fail(message: string): never {
  throw new Error(message)
}

const unreadable = (message: string): Encoding => group(1, () => fail(message))

function encodingOf(definition: FrameDefinition, field: number, dataVersion: number): Encoding {
  const number = definition.encoding[field]
  if (definition.predictor[field] === predictors.increment) return counter
  if (number === undefined)
    return unreadable(
      `Missing field encoding header for field #${field} '${definition.name[field]}'`,
    )
  const known = dataVersion < 2 ? encodingsBeforeVersion2 : encodings
  return known[number] ?? unreadable(`Unsupported field encoding ${number}`)
}

interface FieldGroup {
  first: number
  fields: number
  read: Encoding['read']
}

function groupFields(definition: FrameDefinition, dataVersion: number): FieldGroup[] {
  const { count, predictor } = definition
  const groups: FieldGroup[] = []
  for (let first = 0, fields; first < count; first += fields) {
    const encoding = encodingOf(definition, first, dataVersion)
    fields = Math.min(encoding.fields(definition, first), count - first)
    const hasCounter = predictor.slice(first + 1, first + fields).includes(predictors.increment)
    const { read } = hasCounter
      ? unreadable(`Unsupported field predictor ${predictors.increment}`)
      : encoding
    groups.push({ first, fields, read })
  }
  return groups
}

interface Prediction {
  predictor: number | undefined
  first: number
  end: number
}

/** Neighbouring fields with the same predictor are predicted in one go. */
function groupPredictors({ count, predictor }: FrameDefinition): Prediction[] {
  const runs: Prediction[] = []
  for (let field = 0; field < count; field++) {
    const last = runs.at(-1)
    if (last && last.predictor === predictor[field]) last.end = field + 1
    else runs.push({ predictor: predictor[field], first: field, end: field + 1 })
  }
  return runs
}

const at = (values: Float64Array, field: number): number => values[field] ?? 0

/** Reads the frames of one type. What depends on the header alone is settled once. */
export class FrameDecoder {
  /** The latest frame; the next one overwrites it. */
  readonly frame: Float64Array
  /** Has room for the eight values that a group may hold beyond the frame's last field. */
  private readonly group: Float64Array
  private readonly groups: FieldGroup[]
  private readonly predictions: Prediction[]
  private readonly noHistory: FrameHistory

  constructor(
    definition: FrameDefinition,
    private readonly header: LogHeader,
    /** The latest home position, kept by the owner. */
    private readonly home: Float64Array,
  ) {
    this.frame = new Float64Array(definition.count)
    this.group = new Float64Array(definition.count + 8)
    this.groups = groupFields(definition, header.dataVersion)
    this.predictions = groupPredictors(definition)
    const nothing = new Float64Array(definition.count)
    this.noHistory = { previous: nothing, secondPrevious: nothing }
  }

  /**
   * Reads the frame at the stream's position. Only main frames have a history; `skipped` counts
   * the loop iterations since the last one that were not meant to be logged.
   */
  decode(stream: LogByteStream, mainTime: number, history = this.noHistory, skipped = 0) {
    const { frame, group } = this
    for (const { first, fields, read } of this.groups) {
      read(stream, group, fields)
      for (let i = 0; i < fields; i++) frame[first + i] = at(group, i)
    }
    for (const prediction of this.predictions) this.predict(prediction, mainTime, history, skipped)
  }

  /** Adds to the fields what was predicted. */
  private predict(
    { predictor, first, end }: Prediction,
    mainTime: number,
    { previous, secondPrevious }: FrameHistory,
    skipped: number,
  ) {
    const { frame } = this
    switch (predictor) {
      case predictors.nothing:
        return
      case predictors.previous:
        for (let i = first; i < end; i++) frame[i] = at(frame, i) + at(previous, i)
        return
      case predictors.straightLine:
        for (let i = first; i < end; i++)
          frame[i] = at(frame, i) + 2 * at(previous, i) - at(secondPrevious, i)
        return
      case predictors.average:
        for (let i = first; i < end; i++)
          frame[i] = at(frame, i) + (((at(previous, i) + at(secondPrevious, i)) / 2) | 0)
        return
      case predictors.increment:
        for (let i = first; i < end; i++) frame[i] = at(previous, i) + skipped + 1
        return
    }
    const base = this.baseOf(predictor, mainTime)
    // Throttles are written as unsigned numbers but may lie below their base.
    const signed = predictor === predictors.minThrottle || predictor === predictors.minMotor
    for (let i = first; i < end; i++) frame[i] = (signed ? at(frame, i) | 0 : at(frame, i)) + base
  }

  /** The predictions that are one number for every field. */
  private baseOf(predictor: number | undefined, mainTime: number): number {
    const { sysConfig, frameDefs } = this.header
    switch (predictor) {
      case predictors.minThrottle:
        return sysConfig.minthrottle
      case predictors.motor0: {
        const motor0 = frameDefs.I?.nameToIndex.get('motor[0]')
        if (motor0 === undefined)
          fail('Attempted to base I-field prediction on motor0 before it was read')
        return at(this.frame, motor0)
      }
      case predictors.homeCoordinate:
        return this.homeValue('GPS_home[0]')
      case predictors.secondHomeCoordinate:
        return this.homeValue('GPS_home[1]')
      case predictors.centre:
        return 1500
      case predictors.batteryReference:
        return sysConfig.vbatref
      case predictors.mainTime:
        return mainTime
      case predictors.minMotor:
        return Math.trunc(itemAt(sysConfig.motorOutput, 0))
      default:
        return fail(`Unsupported field predictor ${predictor}`)
    }
  }

  private homeValue(name: string): number {
    const field = this.header.frameDefs.H?.nameToIndex.get(name)
    if (field === undefined)
      fail('Attempted to base prediction on GPS home position without GPS home frame definition')
    return at(this.home, field)
  }
}
