import { unsigned } from './encodings'
import { type Coding, type Definitions, Recorder, textBytes } from './recorder'

/**
 * Writes flight logs of known content. The tests compare what the reader finds with the true values
 * kept here, so nothing that this file uses may come from the reader.
 */

export interface Moment {
  iteration: number
  /** Microseconds of the recorder's clock. */
  time: number
  /** Seconds since the log began. */
  seconds: number
  /** The next number of the log's own random series, from 0 up to 1. */
  random: () => number
}

/** A field of the main frames, written whole in I-frames and as a difference in P-frames. */
export interface MainField {
  name: string
  intra: Coding
  inter: Coding
  value: (moment: Moment) => number
}

/** Frames that come beside the main ones, again after so many seconds. */
export interface SideFrames {
  fields: { name: string; coding: Coding; value: (moment: Moment) => number }[]
  every: number
  from?: number
}

export interface LogPlan {
  seconds: number
  /** What the recorder's clock shows when the log begins; it starts anew after 2 ** 32. */
  start?: number
  /** The fields after the iteration and the time, which every log begins with. */
  fields: MainField[]
  slow?: SideFrames
  gps?: SideFrames
  home?: SideFrames
  /** Microseconds from one iteration to the next. */
  looptime?: number
  intraInterval?: number
  /** How many of how many iterations carry a frame, as in the header. */
  interInterval?: string
  /** More header lines, or other values for those that are there anyway. */
  headers?: Record<string, string | number>
  pauses?: { at: number; seconds: number }[]
  events?: { at: number; code: number; payload: number[] }[]
  /** Whether the recorder could still write that the log ends. */
  ended?: boolean
  seed?: number
}

export interface WrittenLog {
  bytes: Uint8Array
  /** Where each frame begins. */
  frames: { type: string; offset: number }[]
  /** The names of the values in a row. */
  names: string[]
  /** One row for each main frame: its values, then the latest slow and GPS ones; NaN before any. */
  rows: number[][]
  /** The rows after which the recorder paused. */
  pausedAfter: number[]
  /** The row whose time each planned event takes. */
  eventRows: number[]
}

/** When a log begins, unless its plan says otherwise. */
export const startTime = 3_000_000

/** A repeatable random source. */
export function randomSeries(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const place: MainField[] = [
  { name: 'loopIteration', intra: [0, 1], inter: [6, 9], value: ({ iteration }) => iteration },
  { name: 'time', intra: [0, 1], inter: [2, 0], value: ({ time }) => time },
]

export function writeLog(plan: LogPlan): WrittenLog {
  const { looptime = 500, intraInterval = 32, interInterval = '1/1', start = startTime } = plan
  const main = [...place, ...plan.fields]
  const sides = { S: plan.slow, G: plan.gps, H: plan.home }
  const definitions: Definitions = {
    I: main.map(({ name, intra }) => ({ name, coding: intra })),
    P: main.map(({ name, inter }) => ({ name, coding: inter })),
    S: sides.S?.fields ?? [],
    G: sides.G?.fields ?? [],
    H: sides.H?.fields ?? [],
  }
  const settings = {
    'I interval': intraInterval,
    'P interval': interInterval,
    'Firmware revision': 'Dravolinex 4.5.1 (0123abc) STM32F7X2',
    minthrottle: 1070,
    maxthrottle: 2000,
    motorOutput: '158,2047',
    vbatref: 1653,
    gyro_scale: '0x3f800000',
    acc_1G: 2048,
    looptime,
    pid_process_denom: 1,
    ...plan.headers,
  }
  const recorder = new Recorder(settings, definitions)
  const rows: number[][] = []
  const pausedAfter: number[] = []
  const eventRows: number[] = []

  const [numerator = 1, denominator = 1] = interInterval.split('/').map(Number)
  const carriesFrame = (iteration: number) => {
    const phase = iteration % intraInterval
    return phase === 0 || (phase + numerator - 1) % denominator < numerator
  }
  const random = randomSeries(plan.seed ?? 1)
  const pauses = [...(plan.pauses ?? [])]
  const events = [...(plan.events ?? [])]
  const writeEvents = (until: number, row: number) => {
    for (; events[0] && events[0].at <= until; events.shift()) {
      recorder.writeEvent(events[0].code, events[0].payload)
      eventRows.push(row)
    }
  }
  const due = { S: sides.S?.from ?? 0, G: sides.G?.from ?? 0, H: sides.H?.from ?? 0 }
  const latest = {
    S: definitions.S.map(() => NaN),
    G: definitions.G.map(() => NaN),
    H: definitions.H.map(() => NaN),
  }

  for (let iteration = 0; iteration * looptime < plan.seconds * 1e6; iteration++) {
    if (pauses[0] && iteration * looptime >= pauses[0].at * 1e6) {
      // The recorder goes on with the next I-frame.
      const end = iteration + (pauses[0].seconds * 1e6) / looptime
      iteration = Math.ceil(end / intraInterval) * intraInterval
      const time = start + iteration * looptime
      recorder.writeEvent(14, [...unsigned(iteration), ...unsigned(time)])
      pausedAfter.push(rows.length - 1)
      pauses.shift()
    }
    if (!carriesFrame(iteration)) continue

    // The loop is never quite punctual.
    const time = start + iteration * looptime + Math.floor(3 * random())
    const moment: Moment = { iteration, time, seconds: (time - start) / 1e6, random }
    writeEvents(moment.seconds, rows.length)
    for (const type of ['S', 'G', 'H'] as const) {
      const side = sides[type]
      if (!side || moment.seconds < due[type]) continue
      due[type] = moment.seconds + side.every
      latest[type] = side.fields.map(({ value }) => value(moment))
      recorder.write(type, latest[type])
    }
    const values = main.map(({ value }) => value(moment))
    recorder.write(iteration % intraInterval === 0 ? 'I' : 'P', values)
    rows.push([...values, ...latest.S, ...latest.G.slice(1)])
  }
  writeEvents(Infinity, rows.length - 1)
  if (plan.ended ?? true) recorder.writeEvent(255, textBytes('End of log\0'))

  return {
    bytes: Uint8Array.from(recorder.bytes),
    frames: recorder.frames,
    names: [...main, ...definitions.S, ...definitions.G.slice(1)].map(({ name }) => name),
    rows,
    pausedAfter,
    eventRows,
  }
}

/** One file of several logs. */
export const joined = (parts: Uint8Array[]) => new Uint8Array(Buffer.concat(parts))
