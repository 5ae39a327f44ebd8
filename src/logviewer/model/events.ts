/*
 * Decodes the events of a log. `readEvent` takes the code byte, picks the reader for it in
 * `payloads` and joins the result with the code. The readers share one stream and must take just
 * the bytes of their payload, in logged order, or whatever is read next starts at the wrong place.
 * The `LogEvent` type is derived from the same table, so a new reader extends both.
 */
import type { LogByteStream } from './byteStream'
import { logEventCodes } from './enums'
import { uint32ToFloat } from './utilities'

interface Adjustment {
  name: string
  scale?: number
  /** For values logged as floats; `scale` where it is missing. */
  floatScale?: number
}

const rate = { scale: 0.01 }
const pGain = { scale: 0.1, floatScale: 1 }
const iGain = { scale: 0.001, floatScale: 0.1 }
/**
 * With no `scale`, integers stay as they are, while floats are multiplied by 1000: 0.03 becomes
 * 30.
 */
const dGain = { floatScale: 1000 }

/** What a pilot can adjust in flight, by function number. */
const adjustments: readonly Adjustment[] = [
  { name: 'None' },
  { name: 'RC Rate', ...rate },
  { name: 'RC Expo', ...rate },
  { name: 'Throttle Expo', ...rate },
  { name: 'Pitch & Roll Rate', ...rate },
  { name: 'Yaw rate', ...rate },
  { name: 'Pitch & Roll P', ...pGain },
  { name: 'Pitch & Roll I', ...iGain },
  { name: 'Pitch & Roll D', ...dGain },
  { name: 'Yaw P', ...pGain },
  { name: 'Yaw I', ...iGain },
  { name: 'Yaw D', ...dGain },
  { name: 'Rate Profile' },
  { name: 'Pitch Rate', ...rate },
  { name: 'Roll Rate', ...rate },
  { name: 'Pitch P', ...pGain },
  { name: 'Pitch I', ...iGain },
  { name: 'Pitch D', ...dGain },
  { name: 'Roll P', ...pGain },
  { name: 'Roll I', ...iGain },
  { name: 'Roll D', ...dGain },
]

/**
 * Steps count from 1, so place 0 is empty. A number beyond the list gives an undefined name.
 */
const twitchTestSteps = [
  undefined,
  'Response Time->',
  'Half Setpoint Time->',
  'Setpoint Time->',
  'Negative Setpoint->',
  'Initial Setpoint->',
]

const readFloat = (stream: LogByteStream) => uint32ToFloat(stream.readU32())

function readAdjustment(stream: LogByteStream) {
  const code = stream.readByte()
  // The top bit tells how the value is stored and the lower seven which function it is: 134 is
  // function 6 with a float.
  const func = code & 0x7f
  const isFloat = code >= 0x80
  // Read before the lookup, so that an unknown function still uses up its value.
  const value = isFloat ? readFloat(stream) : stream.readSignedVB()
  const adjustment = adjustments[func]
  if (!adjustment) return { func, name: 'Unknown', value }
  // `floatScale` falls back on `scale` after its own default, so an entry with neither gets 1 for
  // both.
  const { name, scale = 1, floatScale = scale } = adjustment
  const scaled = value * (isFloat ? floatScale : scale)
  // Rounds to four decimals, which removes noise such as 0.30000000000000004 for 3 × 0.1.
  return { func, name, value: Math.round(scaled * 10000) / 10000 }
}

const endOfLog = 'End of log\0'

/** What follows the code of each kind of event. */
const payloads = {
  [logEventCodes.SYNC_BEEP]: (stream: LogByteStream) => ({ time: stream.readUnsignedVB() }),
  [logEventCodes.AUTOTUNE_CYCLE_START]: (stream: LogByteStream) => {
    const phase = stream.readByte()
    // Holds two values: 0x85 is cycle 5 with the rising bit set.
    const cycle = stream.readByte()
    return {
      phase,
      cycle: cycle & 0x7f,
      rising: cycle >> 7,
      p: stream.readByte(),
      i: stream.readByte(),
      d: stream.readByte(),
    }
  },
  [logEventCodes.AUTOTUNE_CYCLE_RESULT]: (stream: LogByteStream) => ({
    overshot: stream.readByte(),
    p: stream.readByte(),
    i: stream.readByte(),
    d: stream.readByte(),
  }),
  [logEventCodes.AUTOTUNE_TARGETS]: (stream: LogByteStream) => ({
    currentAngle: stream.readS16() / 10,
    targetAngle: stream.readS8(),
    targetAngleAtPeak: stream.readS8(),
    firstPeakAngle: stream.readS16() / 10,
    secondPeakAngle: stream.readS16() / 10,
  }),
  [logEventCodes.INFLIGHT_ADJUSTMENT]: readAdjustment,
  [logEventCodes.LOGGING_RESUME]: (stream: LogByteStream) => ({
    logIteration: stream.readUnsignedVB(),
    currentTime: stream.readUnsignedVB(),
  }),
  [logEventCodes.DISARM]: (stream: LogByteStream) => ({ reason: stream.readUnsignedVB() }),
  [logEventCodes.GTUNE_CYCLE_RESULT]: (stream: LogByteStream) => ({
    axis: stream.readByte(),
    gyroAVG: stream.readSignedVB(),
    newP: stream.readS16(),
  }),
  [logEventCodes.FLIGHT_MODE]: (stream: LogByteStream) => ({
    newFlags: stream.readUnsignedVB(),
    lastFlags: stream.readUnsignedVB(),
  }),
  [logEventCodes.TWITCH_TEST]: (stream: LogByteStream) => ({
    name: twitchTestSteps[stream.readByte()],
    value: readFloat(stream),
  }),
  [logEventCodes.LOG_END]: (stream: LogByteStream) => {
    // Code 255 alone is not enough: the text has to follow, with its closing zero byte. Then the
    // stream is cut off here, and the empty object, being truthy, still counts as an event in
    // `readEvent`.
    if (stream.readString(endOfLog.length) !== endOfLog) return undefined
    stream.end = stream.pos
    return {}
  },
}

type Payloads = typeof payloads
type EventCode = keyof Payloads

/** An event of the log, with the payload that belongs to its code. */
export type LogEvent = {
  [Code in EventCode]: {
    event: Code
    data: NonNullable<ReturnType<Payloads[Code]>>
    /** Microseconds; events other than sync beeps get the time of the next main frame. */
    time?: number
  }
}[EventCode]

const isEventCode = (code: number): code is EventCode => Object.hasOwn(payloads, code)

/** Reads the event behind its marker; undefined when it is of no known kind. */
export function readEvent(stream: LogByteStream): LogEvent | undefined {
  const event = stream.readByte()
  const data = isEventCode(event) ? payloads[event](stream) : undefined
  if (!data) return undefined
  // The cast is needed because the compiler cannot tie the code to its payload type. A sync beep
  // alone carries `time`.
  return { event, data, time: 'time' in data ? data.time : undefined } as LogEvent
}
