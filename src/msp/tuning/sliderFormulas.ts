import type { FlightController } from '../board/flightController'

/**
 * What the firmware makes of the tuning sliders. The products are formed in the firmware's own order,
 * and only their end is cut to a whole number: 80 × 1.15 × 1.25 gives 115, 80 × 1.25 × 1.15 gives 114.
 */

export type TuningSliders = FlightController['tuningSliders']
export type FilterConfig = FlightController['filterConfig']

/** The sliders that scale gains, and where the board keeps each of them, in percent. */
export const gainSliders = {
  dGain: 'slider_d_gain',
  piGain: 'slider_pi_gain',
  feedforwardGain: 'slider_feedforward_gain',
  dMaxGain: 'slider_dmax_gain',
  iGain: 'slider_i_gain',
  rollPitchRatio: 'slider_roll_pitch_ratio',
  pitchPIGain: 'slider_pitch_pi_gain',
  masterMultiplier: 'slider_master_multiplier',
} as const satisfies Record<string, keyof TuningSliders>

export type GainSlider = keyof typeof gainSliders
export const gainSliderNames = Object.keys(gainSliders) as GainSlider[]

/** Where the PID sliders stand: 1 for 100 percent. */
export interface PidSliders extends Record<GainSlider, number> {
  /** The axes that they move: none, roll and pitch, or yaw as well. */
  pidsMode: number
}

export interface SliderGains extends PidSliders {
  gyroFilterEnabled: boolean
  /** In percent, like the other filter multiplier. */
  gyroFilterMultiplier: number
  dtermFilterEnabled: boolean
  dtermFilterMultiplier: number
}

export interface AxisGains {
  P: number
  I: number
  D: number
  F: number
  dMax: number
}

/** Roll, pitch and yaw, with all sliders at 100 percent. */
export const SIMPLIFIED_BASE_GAINS = [
  { P: 45, I: 80, D: 30, F: 120 },
  { P: 47, I: 84, D: 34, F: 125 },
  { P: 45, I: 80, D: 0, F: 120 },
] as const
export const SIMPLIFIED_BASE_DMAX = [40, 46, 0] as const
export const SIMPLIFIED_PID_MAX = 250
export const SIMPLIFIED_FEEDFORWARD_MAX = 1000

export const GYRO_LOWPASS_BASE_HZ = 250
export const GYRO_LOWPASS_DYN_MAX_BASE_HZ = 500
export const GYRO_LOWPASS2_BASE_HZ = 500
export const DTERM_LOWPASS_BASE_HZ = 75
export const DTERM_LOWPASS_DYN_MAX_BASE_HZ = 150
export const DTERM_LOWPASS2_BASE_HZ = 150
export const SIMPLIFIED_LOWPASS_MAX_HZ = 1000
export const SIMPLIFIED_LOWPASS2_MAX_HZ = 1000

export const truncateClamp = (value: number, lower: number, upper: number) =>
  Math.min(upper, Math.max(lower, Math.trunc(value)))

export function slidersAsFactors(sliders: TuningSliders): PidSliders {
  const factors = gainSliderNames.map((name) => [name, sliders[gainSliders[name]] / 100])
  return { pidsMode: sliders.slider_pids_mode, ...Object.fromEntries(factors) }
}

export const sliderSettingsToGains = (sliders: TuningSliders): SliderGains => ({
  ...slidersAsFactors(sliders),
  gyroFilterEnabled: sliders.slider_gyro_filter !== 0,
  gyroFilterMultiplier: sliders.slider_gyro_filter_multiplier,
  dtermFilterEnabled: sliders.slider_dterm_filter !== 0,
  dtermFilterMultiplier: sliders.slider_dterm_filter_multiplier,
})

/** Roll is 0, pitch 1, yaw 2. */
export function simplifiedAxisGains(gains: PidSliders, axis: 0 | 1 | 2): AxisGains {
  const base = SIMPLIFIED_BASE_GAINS[axis]
  const baseDMax = SIMPLIFIED_BASE_DMAX[axis]
  const { masterMultiplier: master, piGain, iGain, dGain, dMaxGain, feedforwardGain } = gains
  const ratio = axis === 1 ? gains.rollPitchRatio : 1
  const pitchPI = axis === 1 ? gains.pitchPIGain : 1

  const upToMax = (value: number) => truncateClamp(value, 0, SIMPLIFIED_PID_MAX)
  const spread = dMaxGain + (1 - dMaxGain) * (base.D / baseDMax)
  return {
    P: upToMax(base.P * master * piGain * pitchPI),
    I: upToMax(base.I * master * piGain * iGain * pitchPI),
    D: upToMax(base.D * master * dGain * ratio),
    F: truncateClamp(base.F * master * pitchPI * feedforwardGain, 0, SIMPLIFIED_FEEDFORWARD_MAX),
    dMax: baseDMax === 0 ? 0 : upToMax(baseDMax * master * dGain * ratio * spread),
  }
}

const axes = [0, 1, 2] as const

/** Those of the axes that the sliders move, roll first. */
export const simplifiedPidGains = (gains: PidSliders): AxisGains[] =>
  gains.pidsMode === 0
    ? []
    : axes.slice(0, gains.pidsMode + 1).map((axis) => simplifiedAxisGains(gains, axis))

const bases = {
  gyro: [GYRO_LOWPASS_BASE_HZ, GYRO_LOWPASS_DYN_MAX_BASE_HZ, GYRO_LOWPASS2_BASE_HZ],
  dterm: [DTERM_LOWPASS_BASE_HZ, DTERM_LOWPASS_DYN_MAX_BASE_HZ, DTERM_LOWPASS2_BASE_HZ],
} as const

/** The cutoffs at a slider's percentage. A filter that is off (0) stays off, and is left out. */
export function lowpassFrequencies(
  filter: 'gyro' | 'dterm',
  percent: number,
  config: FilterConfig,
): Partial<FilterConfig> {
  const [lowest, highest, second] = bases[filter]
  const scaled = (base: number, limit = SIMPLIFIED_LOWPASS_MAX_HZ) =>
    truncateClamp((base * percent) / 100, 0, limit)
  return {
    ...(config[`${filter}_lowpass_dyn_min_hz`] !== 0 && {
      [`${filter}_lowpass_dyn_min_hz`]: scaled(lowest),
      [`${filter}_lowpass_dyn_max_hz`]: scaled(highest),
    }),
    ...(config[`${filter}_lowpass_hz`] !== 0 && { [`${filter}_lowpass_hz`]: scaled(lowest) }),
    ...(config[`${filter}_lowpass2_hz`] !== 0 && {
      [`${filter}_lowpass2_hz`]: scaled(second, SIMPLIFIED_LOWPASS2_MAX_HZ),
    }),
  }
}
