import type { FlightController } from '@/msp/board/flightController'
import type { TextKeyWith } from '@/shell/i18n'
import type { NumberSetting } from '../shared/numberSetting'

/** The filters between gyro and motors, in the order in which a pilot finds them. */

export type FilterConfig = FlightController['filterConfig']
export type FilterField = {
  [Field in keyof FilterConfig]: FilterConfig[Field] extends number ? Field : never
}[keyof FilterConfig]

export interface FilterNumber extends NumberSetting<FilterField> {
  /** Shown in the place of a 0, by which the board means its own choice. */
  insteadOfZero?: number
}

/** A filter with one fixed cutoff, or with one that rises with the throttle from `min` to `max`. */
export interface Lowpass {
  fixed: FilterField
  min: FilterField
  max: FilterField
}

export interface Filter {
  label: TextKeyWith
  help: TextKeyWith
  /** All are 0 while it is off; the first tells whether it is on. */
  fields: readonly FilterField[]
  lowpass?: Lowpass
  numbers: readonly FilterNumber[]
  type?: FilterField
  /** Sets its cutoffs while it is on. */
  slider?: 'gyro' | 'dterm'
}

export interface FilterGroup {
  /** Absent where the one filter says it all. */
  heading?: TextKeyWith
  help?: TextKeyWith
  filters: readonly Filter[]
}

const cutoff = (
  field: FilterField,
  label: TextKeyWith = 'pidTuningStaticCutoffFrequency',
  max = 1000,
): FilterNumber => ({ field, label, unit: 'Hz', range: [1, max] })

const notch = (centre: FilterField, cutoff: FilterField): Pick<Filter, 'fields' | 'numbers'> => ({
  fields: [centre, cutoff],
  numbers: [
    { field: centre, label: 'pidTuningCenterFrequency', unit: 'Hz', range: [1, 16000] },
    { field: cutoff, label: 'pidTuningCutoffFrequency', unit: 'Hz', range: [0, 16000] },
  ],
})

const lowpass = (fixed: FilterField, min: FilterField, max: FilterField) => ({
  fields: [fixed, min, max],
  lowpass: { fixed, min, max },
  numbers: [],
})

/** The cutoffs of a lowpass that has two ways to set them. */
export const lowpassNumbers = ({ fixed, min, max }: Lowpass, isDynamic: boolean) =>
  isDynamic
    ? [cutoff(min, 'pidTuningMinCutoffFrequency'), cutoff(max, 'pidTuningMaxCutoffFrequency')]
    : [cutoff(fixed)]

/** How fast the D-term's lowpass follows the throttle. The sliders leave it alone. */
export const dynamicExpo: FilterNumber = {
  field: 'dyn_lpf_curve_expo',
  label: 'pidTuningDTermLowpassDynExpo',
  range: [0, 10],
}

export const rpmFilter: Filter = {
  label: 'pidTuningRpmFilterGroup',
  help: 'pidTuningRpmFilterHelp',
  fields: ['gyro_rpm_notch_harmonics'],
  numbers: [
    { field: 'gyro_rpm_notch_harmonics', label: 'pidTuningRpmHarmonics', range: [1, 3] },
    {
      field: 'gyro_rpm_notch_min_hz',
      label: 'pidTuningRpmMinHz',
      unit: 'Hz',
      range: [50, 200],
      insteadOfZero: 100,
    },
  ],
}
/** Firmware before API 1.48 has fixed ones. */
export const rpmQuality: FilterNumber = {
  field: 'gyro_rpm_notch_q',
  label: 'pidTuningRpmQ',
  help: 'pidTuningRpmQHelp',
  range: [250, 3000],
}
export const rpmFadeRange: FilterNumber = {
  field: 'gyro_rpm_notch_fade_range_hz',
  label: 'pidTuningRpmFadeRangeHz',
  unit: 'Hz',
  range: [0, 1000],
}

/** All PID profiles share these. */
export const sharedFilters: readonly FilterGroup[] = [
  {
    heading: 'pidTuningGyroLowpassFiltersGroup',
    help: 'pidTuningGyroLowpassFilterHelp',
    filters: [
      {
        label: 'pidTuningGyroLowpass',
        help: 'pidTuningGyroLowpassHelp',
        ...lowpass('gyro_lowpass_hz', 'gyro_lowpass_dyn_min_hz', 'gyro_lowpass_dyn_max_hz'),
        type: 'gyro_lowpass_type',
        slider: 'gyro',
      },
      {
        label: 'pidTuningGyroLowpass2',
        help: 'pidTuningGyroLowpass2Help',
        fields: ['gyro_lowpass2_hz'],
        numbers: [cutoff('gyro_lowpass2_hz')],
        type: 'gyro_lowpass2_type',
        slider: 'gyro',
      },
    ],
  },
  {
    heading: 'pidTuningGyroNotchFiltersGroup',
    help: 'pidTuningNotchFilterHelp',
    filters: [
      {
        label: 'pidTuningGyroNotchFilter',
        help: 'pidTuningGyroNotchFilterHelp',
        ...notch('gyro_notch_hz', 'gyro_notch_cutoff'),
      },
      {
        label: 'pidTuningGyroNotchFilter2',
        help: 'pidTuningGyroNotchFilter2Help',
        ...notch('gyro_notch2_hz', 'gyro_notch2_cutoff'),
      },
    ],
  },
  { filters: [rpmFilter] },
  {
    filters: [
      {
        label: 'pidTuningDynamicNotchFilterGroup',
        help: 'pidTuningDynamicNotchFilterHelp',
        fields: ['dyn_notch_count'],
        numbers: [
          { field: 'dyn_notch_count', label: 'pidTuningDynamicNotchCount', range: [1, 5] },
          {
            field: 'dyn_notch_q',
            label: 'pidTuningDynamicNotchQ',
            range: [1, 1000],
            insteadOfZero: 120,
          },
          {
            field: 'dyn_notch_min_hz',
            label: 'pidTuningDynamicNotchMinHz',
            unit: 'Hz',
            range: [60, 250],
            insteadOfZero: 150,
          },
          {
            field: 'dyn_notch_max_hz',
            label: 'pidTuningDynamicNotchMaxHz',
            unit: 'Hz',
            range: [200, 1000],
            insteadOfZero: 600,
          },
        ],
      },
    ],
  },
]

/** Each PID profile has its own. */
export const profileFilters: readonly FilterGroup[] = [
  {
    heading: 'pidTuningDTermLowpassFiltersGroup',
    help: 'pidTuningDTermLowpassFilterHelp',
    filters: [
      {
        label: 'pidTuningDTermLowpass',
        help: 'pidTuningDTermLowpassHelp',
        ...lowpass('dterm_lowpass_hz', 'dterm_lowpass_dyn_min_hz', 'dterm_lowpass_dyn_max_hz'),
        type: 'dterm_lowpass_type',
        slider: 'dterm',
      },
      {
        label: 'pidTuningDTermLowpass2',
        help: 'pidTuningDTermLowpass2Help',
        fields: ['dterm_lowpass2_hz'],
        numbers: [cutoff('dterm_lowpass2_hz')],
        type: 'dterm_lowpass2_type',
        slider: 'dterm',
      },
    ],
  },
  {
    filters: [
      {
        label: 'pidTuningDTermNotchFiltersGroup',
        help: 'pidTuningDTermNotchFiltersGroupHelp',
        ...notch('dterm_notch_hz', 'dterm_notch_cutoff'),
      },
    ],
  },
  {
    filters: [
      {
        label: 'pidTuningYawLowpassFiltersGroup',
        help: 'pidTuningYawLowpassFiltersGroupHelp',
        fields: ['yaw_lowpass_hz'],
        numbers: [cutoff('yaw_lowpass_hz', undefined, 500)],
      },
    ],
  },
]
