/** What the analyser shows. */
export const spectrumTypes = {
  FREQUENCY: 0,
  FREQ_VS_THROTTLE: 1,
  FREQ_VS_RPM: 2,
  POWER_SPECTRAL_DENSITY: 3,
  PSD_VS_THROTTLE: 4,
  PSD_VS_RPM: 5,
  PIDERROR_VS_SETPOINT: 6,
} as const
export type SpectrumType = (typeof spectrumTypes)[keyof typeof spectrumTypes]

/** Which filters are marked in it. */
export const filterOverdrawTypes = {
  ALL_FILTERS: 0,
  GYRO_FILTERS: 1,
  DTERM_FILTERS: 2,
  YAW_FILTERS: 3,
  HIDE_FILTERS: 4,
  AUTO: 5,
} as const
export type FilterOverdrawType = (typeof filterOverdrawTypes)[keyof typeof filterOverdrawTypes]

/** A stored choice, or the first one in place of what is none. */
const findChoice = <T extends number>(choices: Record<string, T>, stored: number, first: T): T =>
  Object.values(choices).find((choice) => choice === stored) ?? first

export const toSpectrumType = (stored: number): SpectrumType =>
  findChoice<SpectrumType>(spectrumTypes, stored, spectrumTypes.FREQUENCY)

export const toFilterOverdrawType = (stored: number): FilterOverdrawType =>
  findChoice<FilterOverdrawType>(filterOverdrawTypes, stored, filterOverdrawTypes.ALL_FILTERS)

export interface Range {
  min: number
  max: number
}

interface Analysed {
  /** The main field index. */
  fieldIndex: number
  /** As the pilot reads it. */
  fieldName: string
}

/** Bin k of `fftLength` stands for the frequency k / `fftLength` × `blackBoxRate` / 2. */
interface Bins extends Analysed {
  fftLength: number
  /** In hertz. */
  blackBoxRate: number
}

export interface FrequencySpectrum extends Bins {
  type: typeof spectrumTypes.FREQUENCY
  /** A magnitude for each bin. */
  fftOutput: Float64Array
  maxNoiseFrequency: number
}

export interface PowerDensity extends Bins {
  type: typeof spectrumTypes.POWER_SPECTRAL_DENSITY
  /** A level in dB for each bin. */
  fftOutput: Float64Array
  minimum: number
  maximum: number
  maxNoiseFrequency: number
  /** The longest segments that the samples allow. */
  maximalSegmentsLength: number
}

export interface HeatMap extends Bins {
  type:
    | typeof spectrumTypes.FREQ_VS_THROTTLE
    | typeof spectrumTypes.FREQ_VS_RPM
    | typeof spectrumTypes.PSD_VS_THROTTLE
    | typeof spectrumTypes.PSD_VS_RPM
  /** A row of bins for each of 100 steps of throttle or motor speed, the lowest first. */
  fftOutput: Float64Array[]
  /** Percent of throttle, or the motors' turns in hertz. */
  vsRange: Range
}

export interface PidErrorCurve extends Analysed {
  type: typeof spectrumTypes.PIDERROR_VS_SETPOINT
  axisName: string
  /** The mean error at each whole setpoint, both in degrees per second; null where none was flown. */
  fftOutput: (number | null)[]
}

export type SpectrumData = FrequencySpectrum | PowerDensity | HeatMap | PidErrorCurve

export const isDensityMap = ({ type }: Pick<HeatMap, 'type'>): boolean =>
  type === spectrumTypes.PSD_VS_THROTTLE || type === spectrumTypes.PSD_VS_RPM

export const isThrottleMap = ({ type }: Pick<HeatMap, 'type'>): boolean =>
  type === spectrumTypes.FREQ_VS_THROTTLE || type === spectrumTypes.PSD_VS_THROTTLE

/** The log holds more or fewer samples per second than its header promises, if that promises any. */
export interface LogRateWarning {
  actualRate: number
  dravolinexRate: number | null
}
