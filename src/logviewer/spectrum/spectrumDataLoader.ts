/*
 * Computes one view of one field of an open log: a spectrum, a density, a heat map or a curve of
 * mean errors. A caller chooses the field, may mark a part of the log, and then calls load, which
 * hands the time window to the shared samples before it picks the computation. Heat maps read
 * throttle or motor speeds over that same window. In the results, fftLength counts bins, which is
 * half the length of the transform.
 */
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import type { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { numbered } from '@/logviewer/model/frame'
import { resolutionOf } from '@/logviewer/model/settings'
import { findDensity, findLevelRange, findNoisePeak, layOutSegments } from './density'
import { fillRows, findMeans, findRange, layOutStretches } from './heatMap'
import { LogSamples } from './logSamples'
import { findMeanErrors } from './pidError'
import {
  isDensityMap,
  isThrottleMap,
  spectrumTypes,
  type FrequencySpectrum,
  type HeatMap,
  type LogRateWarning,
  type PidErrorCurve,
  type PowerDensity,
  type Range,
  type SpectrumData,
  type SpectrumType,
} from './spectrumData'
import { getNearPower2Value, Transforms } from './transforms'
import { hannWindow } from './window'

const THROTTLE_FIELDS = ['rcCommands[3]']
const RPM_FIELDS = numbered('eRPM', 8)

/** Microseconds. */
const MAX_ANALYSER_WINDOW_US = 300_000_000
/**
 * Faster readings are cut to this, so that a few wild ones cannot squeeze the rest of a heat map
 * together.
 */
const MAX_MOTOR_HZ = 800
const RPM_HEADROOM_PERCENT = 2
/** A motor's turns per second are its logged speed times this, by its number of poles. */
const ERPM_TO_HZ = 3.333
/**
 * Shorter stretches are filled up with zeros to this length, so a spectrum has at least 1024 bins.
 */
const MIN_SPECTRUM_LENGTH = 2048

/** The level of a row of a density map that no stretch fell into. */
const noLevel = -200

export interface AnalysedField {
  index: number
  curve: ExpoLookupCurve
  name: string
}

/** Over which quantity a heat map is drawn. */
interface Versus {
  values: Float64Array[]
  initial: Range
  headroom?: number
  /** From the quantity as logged to what is shown. */
  factor: number
}

/** Computes what the analyser shows of one field, over the marked part of an open log. */
export class SpectrumDataLoader {
  readonly logRateWarning: LogRateWarning | undefined

  /** In hertz. */
  private readonly rate: number
  private readonly samples: LogSamples
  private readonly transforms = new Transforms()
  private field: AnalysedField | undefined
  private inTime: number | null = null
  private outTime: number | null = null
  private pointsPerSegment = 64

  /** `findShownFields` tells what the pilot may want to analyse next, by main field index. */
  constructor(
    private readonly log: FlightLog,
    private readonly usesWindow: () => boolean,
    findShownFields: () => number[] = () => [],
  ) {
    const configured = log.getBlackboxRate()
    // The configured rate is used only if the log bears it out; otherwise the measured one,
    // rounded to whole hertz. All frequencies in the results rest on this number.
    this.rate =
      log.isWrongLogRate() || configured === null ? Math.round(log.getActualLogRate()) : configured
    if (configured !== this.rate)
      this.logRateWarning = { actualRate: this.rate, dravolinexRate: configured }
    // Throttle and motor speeds are named along with the shown fields, so that one walk through
    // the log can serve the heat maps, too.
    this.samples = new LogSamples(log, () => [
      ...findShownFields(),
      ...this.findFields([...THROTTLE_FIELDS, ...RPM_FIELDS]),
    ])
  }

  setInTime(time: number | null): number | null {
    this.inTime = time
    return time
  }

  /** Gives where the analysis really ends, as it takes five minutes at most. */
  setOutTime(time: number | null): number | null {
    this.outTime = time
    // Null or 0 is given back as it is. Otherwise the end depends on the in time set so far, so a
    // new in time calls for asking again.
    return time && this.getWindow().end
  }

  setDataBuffer(index: number, curve: ExpoLookupCurve, name: string) {
    this.field = { index, curve, name }
  }

  setPointsPerSegmentPSD(points: number) {
    this.pointsPerSegment = points
  }

  load(type: SpectrumType): SpectrumData | undefined {
    const { field } = this
    // Nothing can be computed before setDataBuffer has named a field.
    if (!field) return undefined
    const { start, end } = this.getWindow()
    // Must come before the switch, as each computation below reads its samples from this stretch.
    this.samples.setStretch(start, end)
    switch (type) {
      case spectrumTypes.FREQUENCY:
        return this.dataLoadFrequency(field)
      case spectrumTypes.POWER_SPECTRAL_DENSITY:
        return this.dataLoadPSD(field)
      case spectrumTypes.PIDERROR_VS_SETPOINT:
        return this.dataLoadPidErrorVsSetpoint(field)
      default:
        // The four types left are the heat maps, by throttle or by motor speed.
        return this.dataLoadHeatMap(field, type)
    }
  }

  /** The marked part of the log, of which the first five minutes are analysed. */
  private getWindow() {
    // A mark that is null or 0 falls back to the log's own first or last time.
    const start = this.inTime || this.log.getMinTime()
    const end = this.outTime || this.log.getMaxTime()
    return { start, end: Math.min(end, start + MAX_ANALYSER_WINDOW_US) }
  }

  private findFields(names: readonly string[]): number[] {
    const indexes = names.map((name) => this.log.getMainFieldIndexByName(name))
    // Names that the log lacks are dropped, so the result may be shorter than the list and its
    // positions need not match the names.
    return indexes.filter((index) => index !== undefined)
  }

  private makeWeights(points: number): Float64Array {
    // The setting is asked at each computation, so a change takes effect with the next load.
    // Weights of 1 leave the samples as they are.
    return this.usesWindow() ? hannWindow(points) : new Float64Array(points).fill(1)
  }

  private readRaw({ index }: AnalysedField): Float64Array {
    return this.samples.read([index])[0] ?? new Float64Array()
  }

  /** As the pen draws them. */
  private readScaled(field: AnalysedField): Float64Array {
    return this.readRaw(field).map((value) => field.curve.lookupRaw(value))
  }

  private dataLoadFrequency(field: AnalysedField): FrequencySpectrum {
    const { rate } = this
    const samples = this.readScaled(field)
    // For 8000 samples this is 8192, which gives 4096 bins; for 500 samples it is 2048.
    const length = getNearPower2Value(Math.max(samples.length, MIN_SPECTRUM_LENGTH))
    // The window spans the real samples only, not the zeros that fill them up, so that it fades
    // out where the samples end.
    const weights = this.makeWeights(samples.length)
    const fftOutput = this.transforms.findMagnitudes(samples, 0, weights, length)
    return {
      type: spectrumTypes.FREQUENCY,
      fieldIndex: field.index,
      fieldName: field.name,
      fftLength: fftOutput.length,
      fftOutput,
      blackBoxRate: rate,
      maxNoiseFrequency: findNoisePeak(fftOutput, rate, { above: 100, floor: 0 }),
    }
  }

  private dataLoadPSD(field: AnalysedField): PowerDensity {
    const { rate } = this
    // Densities are taken of the values as logged, without the pen's curve that the plain spectrum
    // applies.
    const samples = this.readRaw(field)
    const common = {
      type: spectrumTypes.POWER_SPECTRAL_DENSITY,
      fieldIndex: field.index,
      fieldName: field.name,
      blackBoxRate: rate,
    }
    // With no samples there are no segments to lay out, so an empty density is given that still
    // names its field.
    if (samples.length === 0) {
      const nothing = { minimum: 0, maximum: 0, maxNoiseFrequency: 0, maximalSegmentsLength: 0 }
      return { ...common, ...nothing, fftLength: 0, fftOutput: new Float64Array() }
    }
    const { points, starts, length } = layOutSegments(samples.length, this.pointsPerSegment)
    const weights = this.makeWeights(points)
    const fftOutput = findDensity(this.transforms, samples, { starts, weights, length, rate })
    const levels = findLevelRange(fftOutput, rate)
    return {
      ...common,
      fftLength: fftOutput.length,
      fftOutput,
      minimum: levels.min,
      maximum: levels.max,
      maxNoiseFrequency: findNoisePeak(fftOutput, rate, { above: 50, floor: -100 }),
      maximalSegmentsLength: getNearPower2Value(samples.length),
    }
  }

  private findVersus(type: HeatMap['type']): Versus {
    const read = (names: readonly string[]) => this.samples.read(this.findFields(names))
    if (isThrottleMap({ type }))
      return { values: read(THROTTLE_FIELDS), initial: { min: 0, max: 100 }, factor: 1 }

    // With 14 poles the factor is 3.333 / 14, about 0.238, so the limit of 800 Hz is a logged
    // speed of about 3360. A pole count that is missing or 0 counts as 1, which avoids a division
    // by zero.
    const factor = ERPM_TO_HZ / (this.log.getSysConfig().motor_poles || 1)
    const fastest = MAX_MOTOR_HZ / factor
    return {
      values: read(RPM_FIELDS).map((speeds) =>
        speeds.map((speed) => Math.min(Math.max(speed, 0), fastest)),
      ),
      initial: { min: 0, max: -Infinity },
      headroom: RPM_HEADROOM_PERCENT / 100,
      factor,
    }
  }

  private dataLoadHeatMap(field: AnalysedField, type: HeatMap['type']): HeatMap {
    const { rate, transforms } = this
    const isDensity = isDensityMap({ type })
    const samples = isDensity ? this.readRaw(field) : this.readScaled(field)
    // The stretches are laid out once and used for the samples and for throttle or speeds alike,
    // so that each spectrum meets the mean of its own moment.
    const stretches = layOutStretches(samples.length, rate)
    const weights = this.makeWeights(stretches.points)
    const length = getNearPower2Value(stretches.points)

    const { values, initial, headroom, factor } = this.findVersus(type)
    const means = values.map((list) => findMeans(list, stretches))
    const range = findRange(means, initial, headroom)
    // Without a single stretch the rows get no bins at all.
    const fftLength = stretches.starts.length > 0 ? Math.floor(length / 2) : 0
    return {
      type,
      fieldIndex: field.index,
      fieldName: field.name,
      blackBoxRate: rate,
      fftLength,
      fftOutput: fillRows(stretches, means, range, {
        bins: fftLength,
        empty: isDensity ? noLevel : 0,
        // Each call analyses the one stretch that begins at the given sample. The transform's
        // length stays the same, so all rows have equally many bins.
        analyse: (start) =>
          isDensity
            ? findDensity(transforms, samples, { starts: [start], weights, length, rate })
            : transforms.findMagnitudes(samples, start, weights, length),
      }),
      vsRange: { min: range.min * factor, max: range.max * factor },
    }
  }

  /** Always of the whole axis, whichever of its fields was chosen. */
  private dataLoadPidErrorVsSetpoint({ index, name }: AnalysedField): PidErrorCurve {
    // Is -1 for a field of no axis. No log field has that index, so the curve then stays empty.
    const axis = ['[roll]', '[pitch]', '[yaw]'].findIndex((axis) => name.includes(axis))
    const unit = resolutionOf(this.log.getSysConfig())
    // Computed for logs without setpoints, too.
    const fields = this.findFields([`axisError[${axis}]`, `rcCommands[${axis}]`])
    const [errors = [], setpoints = []] = (
      fields.length === 2 ? this.samples.read(fields) : []
    ).map((values) => values.map((value) => value / unit))
    return {
      type: spectrumTypes.PIDERROR_VS_SETPOINT,
      fieldIndex: index,
      fieldName: name,
      axisName: axis < 0 ? name : fieldNameToFriendly(`axisError[${axis}]`),
      fftOutput: findMeanErrors(errors, setpoints),
    }
  }
}
