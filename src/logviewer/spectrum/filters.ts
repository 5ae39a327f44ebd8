/*
 * Turns the filter settings of a log into the filters to mark on a spectrum. `findFilters` decides
 * for each of three groups whether it is shown, and only then runs that group's finder. The
 * finders join the results of small helpers, which return lists so that a filter that is off
 * simply adds nothing. A dynamic low-pass takes the place of the static one of the same name.
 */
import { filterTypeNames } from '@/logviewer/model/enums'
import type { SysConfig } from '@/logviewer/model/settings'
import { itemAt, type ListSetting } from '@/logviewer/model/utilities'
import { filterOverdrawTypes, type FilterOverdrawType } from './spectrumData'

/** A filter as the log's header tells of it. Frequencies are in hertz. */
export type LoggedFilter = { label: string; colour?: string } & (
  | { kind: 'lowpass'; cutoff: number }
  /** Its cutoff rises with the throttle. */
  | { kind: 'dynamic'; from: number; to: number; expo: number }
  | { kind: 'notch'; center: number; cutoff: number }
)

/**
 * A missing type is looked up as -1. Where no name is found the label goes without brackets; type
 * 0 gives 'GYRO LPF (PT1)'.
 */
function labelOf(name: string, type: number | null | undefined): string {
  const typeName = filterTypeNames[type ?? -1]
  return typeName ? `${name} (${typeName})` : name
}

function lowpass(
  name: string,
  cutoff: number | null | undefined,
  type?: number | null,
  colour?: string,
): LoggedFilter[] {
  // Zero, null and undefined all mean that there is no filter to mark.
  if (!cutoff || cutoff < 0) return []
  return [{ kind: 'lowpass', label: `${labelOf(name, type)} cutoff`, cutoff, colour }]
}

/** Nothing when the filter is static. */
function dynamicLowpass(
  name: string,
  cutoffs: ListSetting,
  expo: ListSetting,
  type: number | null | undefined,
  colour: string,
): LoggedFilter[] {
  const [from, to] = [itemAt(cutoffs, 0), itemAt(cutoffs, 1)]
  // Written as a negation so that NaN is turned away as well. [250, 500] passes; [0, 0] and [250,
  // 250] do not, which lets the static filter step in.
  if (!(from > 0 && to > from)) return []
  const label = `${labelOf(name, type)} Dyn cutoff`
  return [{ kind: 'dynamic', label, from, to, expo: itemAt(expo, 0), colour }]
}

/** One notch, or a list of them with a list of cutoffs. */
function notches(
  label: string,
  centers: ListSetting,
  cutoffs: ListSetting,
  colour: string,
): LoggedFilter[] {
  // A list and a single number cannot be paired by index, so such a mix yields nothing.
  if (Array.isArray(centers) !== Array.isArray(cutoffs)) return []
  // Wrapping and flattening lets a single number and a list take the same path. Centers [400, 300,
  // 200] with cutoffs [300, 0, 100] give two notches, 400 with 300 and 200 with 100.
  return [centers].flat().flatMap((_, i) => {
    const [center, cutoff] = [itemAt(centers, i), itemAt(cutoffs, i)]
    return center > 0 && cutoff > 0 ? [{ kind: 'notch', label, center, cutoff, colour }] : []
  })
}

/**
 * The order of the arguments is their precedence: later lists count only when all before them are
 * empty.
 */
const firstOf = (...choices: LoggedFilter[][]) => choices.find(({ length }) => length > 0) ?? []

const gyroFilters = (sys: SysConfig) => [
  ...firstOf(
    dynamicLowpass(
      'GYRO LPF',
      sys.gyro_lowpass_dyn_hz,
      sys.gyro_lowpass_dyn_expo,
      sys.gyro_soft_type,
      'rgba(94, 194, 98, 0.50)',
    ),
    lowpass('GYRO LPF', sys.gyro_lowpass_hz, sys.gyro_soft_type, 'rgba(94, 194, 98, 0.50)'),
  ),
  ...lowpass('GYRO LPF2', sys.gyro_lowpass2_hz, sys.gyro_soft2_type, 'rgba(0, 172, 122, 0.50)'),
  ...notches('GYRO Notch', sys.gyro_notch_hz, sys.gyro_notch_cutoff, 'rgba(0, 148, 134, 0.50)'),
]

/**
 * Without type or colour: the label is just 'YAW LPF cutoff' and `colour` stays undefined.
 */
const yawFilters = (sys: SysConfig) => lowpass('YAW LPF', sys.yaw_lpf_hz)

const dTermFilters = (sys: SysConfig) => [
  ...firstOf(
    dynamicLowpass(
      'D-TERM LPF',
      sys.dterm_lpf_dyn_hz,
      sys.dterm_lpf_dyn_expo,
      sys.dterm_filter_type,
      'rgba(0, 123, 132, 0.50)',
    ),
    lowpass('D-TERM LPF', sys.dterm_lpf_hz, sys.dterm_filter_type, 'rgba(0, 123, 132, 0.50)'),
  ),
  ...lowpass('D-TERM LPF2', sys.dterm_lpf2_hz, sys.dterm_filter2_type, 'rgba(16, 97, 116, 0.50)'),
  ...notches('D-TERM Notch', sys.dterm_notch_hz, sys.dterm_notch_cutoff, 'rgba(47, 72, 88, 0.50)'),
]

const { GYRO_FILTERS, YAW_FILTERS, DTERM_FILTERS, ALL_FILTERS, AUTO } = filterOverdrawTypes

/**
 * The order here is the order of the groups returned. Each `field` must be in lower case, as it is
 * sought in a lowered name.
 */
const groups = [
  { choice: GYRO_FILTERS, field: 'gyro', find: gyroFilters },
  { choice: YAW_FILTERS, field: 'yaw', find: yawFilters },
  { choice: DTERM_FILTERS, field: 'pid d', find: dTermFilters },
]

/** The filters to mark by group: gyro, yaw, D-term. A group that is not shown is empty. */
export const findFilters = (
  sys: SysConfig,
  shown: FilterOverdrawType,
  fieldName: string,
): LoggedFilter[][] =>
  groups.map(({ choice, field, find }) => {
    // A name can fit several groups: 'Gyro [yaw]' brings up both gyro and yaw filters.
    const fits = shown === AUTO && fieldName.toLowerCase().includes(field)
    // A hidden group still yields an empty list, so the others keep their positions.
    return shown === ALL_FILTERS || shown === choice || fits ? find(sys) : []
  })
