/*
 * Sorts a log's raw header settings into the same groups as the header panes, and filters and
 * orders those groups for a searchable list. groupHeaders gives each setting a group by its key,
 * turns its value into text, and adds the text that headerPanes makes of it, so that a search
 * finds both the stored number and its meaning. listGroups then narrows and sorts the result
 * without changing it. Group names have to match headerPaneNames exactly, since groupHeaders walks
 * that list and a group outside it would be lost.
 */
import { headerPaneNames, headerPanes } from './panes'
import type { Settings } from './rows'

export interface HeaderField {
  name: string
  value: string
  /** What the panes make of it, such as a name for a number. */
  shown: string
}
export interface HeaderGroup {
  name: string
  fields: HeaderField[]
}

/** Keys that belong together although their names do not begin alike. */
const keys: Record<string, string> = {
  'PID Settings': 'rollPID pitchPID yawPID levelPID altPID velPID magPID posPID posrPID navrPID',
  Rates: 'rates_type rates rc_rates rc_expo rcYawRate rcYawExpo',
  'Rate Limits': 'rate_limits',
  'PID Controller':
    'd_max d_max_gain d_max_advance tpa_mode tpa_rate tpa_breakpoint thrust_linear pidSumLimit pidSumLimitYaw vbat_sag_compensation vbat_pid_compensation iterm_relax iterm_relax_type iterm_relax_cutoff abs_control_gain use_integrated_yaw pidAtMinThrottle',
  Features: 'features',
  'Disabled Fields': 'fields_disabled_mask',
  Parameters:
    'looptime gyro_sync_denom pid_process_denom debug_mode deadband yaw_deadband vbatscale vbatref vbatmincellvoltage vbatmaxcellvoltage vbatwarningcellvoltage minthrottle maxthrottle thrMid thrExpo yawRateAccelLimit rateAccelLimit setpointRelaxRatio pidController yaw_p_limit rollPitchItermResetRate yawItermResetRate itermThrottleGain ptermSetpointWeight dtermSetpointWeight H_sensitivity iterm_reset_offset airmode_activate_throttle acc_hardware baro_hardware mag_hardware currentMeter currentMeterOffset currentMeterScale gyro_to_use gyro_enabled_bitmask',
  'RC Smoothing': 'serialrx_provider',
  'Gyro Filters': 'yaw_lpf_hz',
  'Motor / ESC': 'digitalIdleOffset',
  'Wing TPA': 'yaw_type',
}
/**
 * Turns the lists inside out, from key to group, so that `yaw_lpf_hz` finds "Gyro Filters" in one
 * look-up.
 */
const groupByKey = new Map(
  Object.entries(keys).flatMap(([group, list]) => list.split(' ').map((key) => [key, group])),
)

/** The first that fits decides. */
const prefixes: [prefix: string, group: string][] = [
  ['simplified_', 'PID Sliders'],
  ['ff_', 'Feedforward'],
  ['anti_gravity_', 'PID Controller'],
  ['tpa_low_', 'PID Controller'],
  ['gyro_rpm_', 'RPM Filter'],
  ['rpm_', 'RPM Filter'],
  ['dterm_rpm_', 'RPM Filter'],
  ['dyn_notch_', 'Dynamic Notch'],
  ['gyro_', 'Gyro Filters'],
  ['dterm_', 'D-Term Filters'],
  ['rc_smoothing_', 'RC Smoothing'],
  ['rc_interpolation', 'RC Smoothing'],
  ['motor', 'Motor / ESC'],
  ['throttle', 'Motor / ESC'],
  ['dshot', 'Motor / ESC'],
  ['dyn_idle_', 'Motor / ESC'],
  ['dynamic_idle', 'Motor / ESC'],
  ['unsynced_', 'Motor / ESC'],
  ['fast_pwm_', 'Motor / ESC'],
  ['s_', 'Wing'],
  ['tpa_speed_', 'Wing TPA'],
  ['tpa_curve_', 'Wing curve'],
  ['spa_', 'Wing SPA'],
]

/**
 * Exact keys go before prefixes: `gyro_sync_denom` belongs to "Parameters" although `gyro_` would
 * claim it. Among the prefixes `gyro_rpm_` has to stand before `gyro_`, or the RPM settings would
 * land in the gyro filters.
 */
export const headerGroupOf = (key: string): string =>
  groupByKey.get(key) ?? prefixes.find(([prefix]) => key.startsWith(prefix))?.[1] ?? 'Parameters'

/** Shown above all others, or twice in the header. */
const excludedHeaderKeys = [
  'unknownHeaders',
  'firmwareType',
  'Craft_name',
  'firmware',
  'firmwareVersion',
  'boardIdentifier',
  'flightControllerIdentifier',
  'flightControllerVersion',
]

/**
 * Undefined means that there is nothing to list, and the field is dropped. An array with gaps
 * keeps its places, so `[null, 3, 4]` becomes "-, 3, 4"; an empty one, or one of nothing but gaps,
 * counts as unset.
 */
function headerValueText(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined
  if (Array.isArray(value)) {
    if (value.every((item) => item === null || item === undefined)) return undefined
    return value.map((item) => headerValueText(item) ?? '-').join(', ')
  }
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/**
 * Nothing is hidden here, so a setting that the pilot took out of the panes can still be found by
 * its shown text.
 */
const shownTexts = (settings: Settings) =>
  headerPanes(settings, []).flatMap((pane) => {
    if (pane.kind === 'params') return pane.rows
    // A list of bits comes from a single setting, so the pane's entry in `keys` is that setting's
    // name.
    return pane.kind === 'axes'
      ? pane.rows.map(({ key, values }) => ({ key, value: values.join(' ') }))
      : pane.rows.map((bit) => ({ key: keys[pane.name], value: Object.values(bit).join(' ') }))
  })

/** Everything that the header itself has set, and the lines that nobody knows. */
export function groupHeaders(settings: Settings): HeaderGroup[] {
  const unknown = Array.isArray(settings.unknownHeaders)
    ? (settings.unknownHeaders as { name: string; value: unknown }[])
    : []
  // Object.keys sees own keys alone, which leaves out defaults inherited through the prototype.
  const fields = [
    ...Object.keys(settings)
      .filter((key) => !excludedHeaderKeys.includes(key))
      .map((key) => ({ group: headerGroupOf(key), name: key, value: settings[key] })),
    ...unknown.map(({ name, value }) => ({ group: 'Parameters', name, value })),
  ]
  const texts = shownTexts(settings)
  // One setting may fill several rows, such as `rates` with one for each axis, so their texts are
  // joined.
  const shownOf = (name: string) =>
    texts.flatMap(({ key, value }) => (key === name ? value : [])).join(' ')
  return headerPaneNames.flatMap((name) => {
    const own = fields.flatMap((field) => {
      const value = field.group === name ? headerValueText(field.value) : undefined
      return value === undefined ? [] : [{ name: field.name, value, shown: shownOf(field.name) }]
    })
    return own.length > 0 ? [{ name, fields: own }] : []
  })
}

export interface Listing {
  filter: string
  sortFields: boolean
  sortGroups: boolean
}

export function listGroups(groups: readonly HeaderGroup[], { filter, ...sorting }: Listing) {
  // A blank filter becomes an empty text, which every field contains, so the whole list stays.
  const wanted = filter.trim().toLowerCase()
  // toSorted copies, so the caller's groups keep their order.
  const byName = <T extends { name: string }>(list: T[], isSorted: boolean) =>
    isSorted ? list.toSorted((a, b) => a.name.localeCompare(b.name)) : list
  const listed = groups.flatMap(({ name, fields }) => {
    const fitting = fields.filter((field) =>
      [field.name, field.value, field.shown].some((text) => text.toLowerCase().includes(wanted)),
    )
    return fitting.length > 0 ? [{ name, fields: byName(fitting, sorting.sortFields) }] : []
  })
  return byName(listed, sorting.sortGroups)
}
