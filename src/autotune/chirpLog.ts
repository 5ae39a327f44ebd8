import { NEWEST_API_VERSION } from '@/msp/board/versions'
import { getDebugModeIndex } from '@/logviewer/fields/debugModes'
import { LogByteStream } from '@/logviewer/model/byteStream'
import { readLines } from '@/logviewer/model/header'
import { LogIndex } from '@/logviewer/model/logIndex'
import { LogParser } from '@/logviewer/model/logParser'
import { resolutionOf } from '@/logviewer/model/settings'

/** One log of a file: where it begins, and where the next one does. */
export interface LogSegment {
  start: number
  end: number
}

/** A stretch of samples during which one axis was shaken; both ends belong to it. */
export interface ChirpSegment {
  axis: number
  startIdx: number
  endIdx: number
}

export interface ChirpData {
  /** Degrees per second, by axis. */
  setpoint: Float32Array[]
  gyro: Float32Array[]
  segments: ChirpSegment[]
  sampleCount: number
}

/** The settings of the log's header that count here, each with what holds where it is missing. */
const wholeNumbers = {
  looptime: 125,
  pid_process_denom: 1,
  debug_mode: -1,
  blackbox_high_resolution: 0,
  chirp_frequency_start_deci_hz: 0,
  chirp_frequency_end_deci_hz: 0,
  simplified_master_multiplier: 100,
  simplified_pi_gain: 100,
  simplified_i_gain: 100,
  simplified_d_gain: 100,
  simplified_feedforward_gain: 100,
  simplified_dterm_filter_multiplier: 100,
}
const gains = { rollPID: [0, 0, 0], pitchPID: [0, 0, 0], yawPID: [0, 0, 0] }

export type ChirpSettings = typeof wholeNumbers &
  typeof gains & {
    frameIntervalI: number
    frameIntervalPDenom: number
    debug_mode_name?: string
    firmwareApiVersion?: string
    craftName?: string
    deviceUID?: string
  }

export const splitLogSegments = (bytes: Uint8Array): LogSegment[] => {
  const index = new LogIndex(bytes)
  return Array.from({ length: index.getLogCount() }, (_, n) => ({
    start: index.getLogBeginOffset(n),
    end: index.getLogBeginOffset(n + 1),
  }))
}

const isWholeNumber = (name: string): name is keyof typeof wholeNumbers =>
  Object.hasOwn(wholeNumbers, name)
const isGains = (name: string): name is keyof typeof gains => Object.hasOwn(gains, name)

export function readChirpLogHeader(bytes: Uint8Array, start: number, end: number): ChirpSettings {
  const settings: ChirpSettings = {
    ...wholeNumbers,
    ...structuredClone(gains),
    frameIntervalI: 32,
    frameIntervalPDenom: 1,
  }
  let hasInterval = false
  for (const { name, value } of readLines(new LogByteStream(bytes, start, end))) {
    if (isWholeNumber(name)) settings[name] = parseInt(value, 10)
    else if (isGains(name)) settings[name] = value.split(',').map(Number)
    else if (name === 'I interval') settings.frameIntervalI = parseInt(value, 10)
    else if (name === 'P interval') {
      settings.frameIntervalPDenom = parseInt(value.split('/').at(-1) ?? '', 10)
      hasInterval = true
    } else if (name === 'P ratio') {
      const ratio = parseInt(value, 10)
      if (!hasInterval && ratio > 0) settings.frameIntervalPDenom = ratio
    } else if (name === 'Firmware API version') settings.firmwareApiVersion = value.trim()
    else if (name === 'debug_mode_name') settings.debug_mode_name = value.trim()
    else if (name === 'Craft name') settings.craftName = value.trim()
    else if (name === 'DeviceUID') settings.deviceUID = value.trim()
  }
  return settings
}

/** Throws for a log that was not recorded with the debug mode that names the shaken axis. */
export function checkChirpDebugMode(settings: ChirpSettings) {
  const { debug_mode, debug_mode_name: name, firmwareApiVersion } = settings
  // The mode's number moves from one firmware to the next; its name, where there is one, does not.
  if (name === 'CHIRP') return
  const version =
    firmwareApiVersion && firmwareApiVersion !== '0.0.0' ? firmwareApiVersion : NEWEST_API_VERSION
  const expected = getDebugModeIndex('CHIRP', version)
  if (expected < 0) {
    throw new Error(
      `Firmware API ${version} does not define a CHIRP debug mode. Chirp autotune requires a firmware built for API 1.47 or later.`,
    )
  }
  if (name || debug_mode !== expected) {
    throw new Error(
      `Log debug_mode is ${name || debug_mode}, expected ${expected} (CHIRP). This log was not recorded with debug_mode = CHIRP.`,
    )
  }
}

/** Main frames per second. How many of an interval's loops are recorded does not enter. */
export function chirpSampleRate(settings: ChirpSettings): number {
  const { looptime, pid_process_denom, frameIntervalPDenom, frameIntervalI } = settings
  const interval = frameIntervalPDenom || frameIntervalI || 1
  return 1_000_000 / ((looptime || 125) * (pid_process_denom || 1) * interval)
}

/** Measures how often main frames came, apart from where some are missing. */
class RateMeter {
  private last?: number
  private passed = 0
  private steps = 0

  readonly interrupt = () => void (this.last = undefined)

  add(time: number) {
    if (this.last !== undefined) {
      this.passed += time - this.last
      this.steps++
    }
    this.last = time
  }

  /** The rate that the header promises, unless the frames came clearly slower or faster. */
  judge(promised: number): number {
    const measured = (this.steps / this.passed) * 1e6
    return Math.abs(promised - measured) / measured > 0.05 ? measured : promised
  }
}

/** The bit of the flight modes that is set while the firmware shakes the craft. */
const chirpMode = 1 << 6
const axes = [0, 1, 2]

/** Gathers the samples, and notes which of them belong to which axis. */
class SampleCollector {
  private readonly setpoint = axes.map((): number[] => [])
  private readonly gyro = axes.map((): number[] => [])
  private readonly segments: ChirpSegment[] = []
  private open?: ChirpSegment
  private count = 0

  add(axis: number, setpoint: number[], gyro: number[]) {
    for (const i of axes) {
      this.setpoint[i]?.push(setpoint[i] ?? 0)
      this.gyro[i]?.push(gyro[i] ?? 0)
    }
    if (axis !== (this.open?.axis ?? -1)) {
      this.close()
      if (axis >= 0) {
        this.open = { axis, startIdx: this.count, endIdx: this.count }
        this.segments.push(this.open)
      }
    }
    this.count++
  }

  /** Ends the open segment at the last sample. */
  close() {
    if (this.open) this.open.endIdx = this.count - 1
    this.open = undefined
  }

  finish(): ChirpData {
    this.close()
    return {
      setpoint: this.setpoint.map((values) => Float32Array.from(values)),
      gyro: this.gyro.map((values) => Float32Array.from(values)),
      segments: this.segments,
      sampleCount: this.count,
    }
  }
}

/** In seconds. A shorter gap does no harm, and behind a longer one the chirp is over. */
const gapsThatMatter = { from: 0.05, to: 10 }

/**
 * Gives every sample its own place in time where frames between them are missing: pushed together,
 * they would show a jump that the gyro follows at once, and ask for too much gain.
 */
export function bridgeGaps(
  { setpoint, gyro, segments }: ChirpData,
  times: number[],
  sampleRate: number,
): ChirpData {
  let sampleCount = 0
  const places = times.map((time, i) => {
    const seconds = (time - (times[i - 1] ?? time)) / 1e6
    const isGap = seconds > gapsThatMatter.from && seconds < gapsThatMatter.to
    sampleCount += isGap ? Math.round(seconds * sampleRate) : 1
    return sampleCount - 1
  })
  if (sampleCount === times.length) return { setpoint, gyro, segments, sampleCount }

  const spread = (values: Float32Array) => {
    const result = new Float32Array(sampleCount)
    places.forEach((place, i) => {
      const value = values[i] ?? 0
      const before = places[i - 1] ?? place - 1
      const from = values[i - 1] ?? value
      for (let at = before + 1; at <= place; at++) {
        result[at] = from + ((value - from) * (at - before)) / (place - before)
      }
    })
    return result
  }
  const placeOf = (index: number) => places[index] ?? 0
  return {
    setpoint: setpoint.map(spread),
    gyro: gyro.map(spread),
    segments: segments.map(({ axis, startIdx, endIdx }) => ({
      axis,
      startIdx: placeOf(startIdx),
      endIdx: placeOf(endIdx),
    })),
    sampleCount,
  }
}

/** What one log holds of its chirps, with the time of each sample; throws when it can hold none. */
export function readChirpLog(
  bytes: Uint8Array,
  start: number,
  end: number,
): { sysConfig: ChirpSettings; chirpData: ChirpData; times: number[]; sampleRate: number } {
  const sysConfig = readChirpLogHeader(bytes, start, end)
  checkChirpDebugMode(sysConfig)

  const parser = new LogParser(bytes)
  parser.parseHeader(start, end)
  const fieldIndex = (name: string) => {
    const index = parser.frameDefs.I?.nameToIndex.get(name)
    if (index === undefined) throw new Error(`Missing ${name} field in log header`)
    return index
  }
  const signals = axes.map((axis) => ({
    setpoint: fieldIndex(`setpoint[${axis}]`),
    gyro: fieldIndex(`gyroADC[${axis}]`),
  }))
  const [, shakenAxis = 0] = [0, 1, 2, 3].map((n) => fieldIndex(`debug[${n}]`))
  const flightModes = parser.frameDefs.S?.nameToIndex.get('flightModeFlags')
  const resolution = resolutionOf(sysConfig)

  const samples = new SampleCollector()
  const times: number[] = []
  const meter = new RateMeter()
  let running = false
  parser.onDamage = meter.interrupt
  // Only a pause matters, but one step more or less does not.
  parser.onEvent = meter.interrupt
  parser.onFrameReady = (valid, values, marker) => {
    if (!valid) return
    if (marker === 'I' || marker === 'P') meter.add(values[1] ?? 0)
    if (marker === 'S' && flightModes !== undefined) {
      running = ((values[flightModes] ?? 0) & chirpMode) !== 0
      if (!running) samples.close()
    } else if (running && (marker === 'I' || marker === 'P')) {
      const axis = values[shakenAxis] ?? NaN
      if (!(axis >= -1 && axis <= 2)) return
      times.push(values[1] ?? 0)
      const read = (index: number) => (values[index] ?? 0) / resolution
      samples.add(
        axis,
        signals.map(({ setpoint }) => read(setpoint)),
        signals.map(({ gyro }) => read(gyro)),
      )
    }
  }
  parser.parseLogData()
  const sampleRate = meter.judge(chirpSampleRate(sysConfig))
  return { sysConfig, chirpData: samples.finish(), times, sampleRate }
}
