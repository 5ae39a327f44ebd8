/*
 * Declares the settings that a log's header can carry, how the text of each is read and what holds
 * when its line is absent. Small factories such as integer, list and filterHz pair a fallback with
 * a reader, while filled gives a fallback alone. The type SysConfig and the shared defaults are
 * both derived from the settings table, so a new entry reaches both. A config starts empty with
 * the defaults as its prototype, so that code such as resolutionOf can read a setting without
 * asking whether the header gave it.
 */
import type { DebugFieldAnnotation } from '@/logviewer/fields/debugAnnotations'
import {
  isFirmwareAtLeast,
  parseCommaList,
  type ListSetting,
  type LogFirmware,
  type SettingItem,
  wholeNumber,
} from './utilities'

/**
 * SysConfig takes the type of a setting from its fallback, so one that may be missing needs null
 * in T. The reader is handed the firmware because the unit of some lines depends on the version
 * that wrote them.
 */
interface Setting<T> {
  /** What the setting is when the header is silent. */
  fallback: T
  /** Reads the header line of the setting's own name; absent when it has none or a special one. */
  read?: (value: string, firmware: LogFirmware) => T
}

/**
 * The overloads let the type follow the fallback: integer() may be null and its users must handle
 * that, while integer(2048) is typed as a number throughout.
 */
function integer(): Setting<number | null>
function integer(fallback: number): Setting<number>
function integer(fallback: number | null = null): Setting<number | null> {
  // Reading stops where the whole number ends, so '12.7' gives 12. Text that begins with no number
  // gives NaN, not the fallback.
  return { fallback, read: wholeNumber }
}

/**
 * The length follows the text, not the fallback: '45' becomes the plain number 45 and '45,60'
 * becomes [45, 60], even where the fallback is a triple. itemAt and listItems take both forms.
 */
const list = (fallback: ListSetting = null): Setting<ListSetting> => ({
  fallback,
  // The wrapper keeps the firmware away from parseCommaList, whose second parameter is a count of
  // entries.
  read: (value) => parseCommaList(value),
})

/**
 * The line is kept as it stands: commas do not split it and digits do not turn into a number.
 */
const text = (): Setting<string | null> => ({ fallback: null, read: (value) => value })

/**
 * Scaled the same way whichever firmware wrote the log: '550' gives 5.5.
 */
const hundredths = (): Setting<number | null> => ({
  fallback: null,
  read: (value) => wholeNumber(value) / 100,
})

/** Filters were logged in hundredths of a hertz once. */
const logsWholeHertz = (firmware: LogFirmware) => isFirmwareAtLeast(firmware, '3.0.1', '2.0.0')

const filterHz = (): Setting<number | null> => ({
  fallback: null,
  // '9000' gives 90 from type 3 firmware before 3.0.1 or type 2 before 2.0.0, and 9000 from later
  // ones. Types other than 2 and 3 are divided too, since isFirmwareAtLeast is false for them.
  read: (value, firmware) => wholeNumber(value) / (logsWholeHertz(firmware) ? 1 : 100),
})

const notchHz = (): Setting<ListSetting> => ({
  fallback: null,
  // '400,200' gives [400, 200] from a newer log, and '400' the number 400. An older log yields a
  // single number: '40000' gives 400, and whatever follows a comma is not read.
  read: (value, firmware) =>
    logsWholeHertz(firmware) ? parseCommaList(value) : wholeNumber(value) / 100,
})

/**
 * The scaling runs the other way round from filterHz: here the newer logs are divided and the
 * older ones taken as they are.
 */
const accelerationLimit = (): Setting<number | null> => ({
  fallback: null,
  // '5000' gives 5 from type 3 firmware at 3.1.0 or type 2 at 2.0.0, and 5000 from versions before
  // those.
  read: (value, firmware) =>
    wholeNumber(value) / (isFirmwareAtLeast(firmware, '3.1.0', '2.0.0') ? 1000 : 1),
})

/** Filled from lines of other names, or by a rule of its own (see headerSettings.ts). */
const filled = <T>(fallback: T): Setting<T> => ({ fallback })

/**
 * One array serves many settings and all logs, so it must not be changed in place; the readonly
 * lists of ListSetting keep typed code from doing so. Its null entries make itemAt return the
 * fallback of its caller.
 */
const noPair: ListSetting = [null, null]
const noTriple: ListSetting = [null, null, null]

/**
 * Where an entry has a reader, its key is the name of the header line, spaces and capitals
 * included, so it cannot be renamed freely. A Record annotation here would lose the single names
 * and types that SysConfig is built from.
 */
export const settings = {
  // The log itself
  firmwareType: filled(0),
  firmware: filled<string | 0>(0),
  firmwarePatch: filled(0),
  firmwareVersion: filled('0.0.0'),
  apiVersion: filled('1.44.0'),
  Product: text(),
  'Blackbox version': text(),
  'Firmware revision': text(),
  'Firmware date': text(),
  'Board information': text(),
  'Craft name': text(),
  'Log start datetime': text(),
  deviceUID: filled<string | null>(null),
  frameIntervalI: filled(32),
  frameIntervalPNum: filled(1),
  frameIntervalPDenom: filled(1),
  looptime: integer(),
  gyro_sync_denom: integer(),
  pid_process_denom: integer(),
  blackbox_high_resolution: integer(),
  rc_command_scale: integer(),
  fields_disabled_mask: integer(),
  features: integer(),
  debug_mode: integer(),
  debug_mode_name: filled<string | null>(null),
  /** By the field's digit. */
  debugFields: filled<Record<string, DebugFieldAnnotation> | null>(null),
  debugFieldsRaw: filled<Record<string, string> | null>(null),
  debugFieldProblems: filled<{ index: number; raw: string; error: string }[] | null>(null),
  unknownHeaders: filled<{ name: string; value: string }[] | null>(null),

  // Sensors
  gyroScale: filled(0.0001),
  acc_1G: integer(2048),
  acc_hardware: integer(),
  baro_hardware: integer(),
  mag_hardware: integer(),
  gyro_to_use: integer(),
  gyro_enabled_bitmask: integer(),
  gyro_cal_on_first_arm: integer(),
  dual_gyro: integer(),
  dual_gyro_raw: integer(),
  dual_gyro_combined: integer(),
  dual_gyro_diff: integer(),
  dual_gyro_scaled: integer(),

  // Battery
  vbatscale: integer(110),
  vbatref: integer(4095),
  vbatmincellvoltage: filled<SettingItem>(33),
  vbatwarningcellvoltage: filled<SettingItem>(35),
  vbatmaxcellvoltage: filled<SettingItem>(43),
  vbat_pid_compensation: integer(),
  vbat_sag_compensation: integer(),
  currentMeterOffset: filled<SettingItem>(0),
  currentMeterScale: filled<SettingItem>(400),

  // Sticks and rates
  rates_type: integer(),
  rates: list(noTriple),
  rate_limits: list([1998, 1998, 1998]),
  rc_rates: filled<ListSetting>(noTriple),
  rc_expo: filled<ListSetting>(noTriple),
  superExpoFactor: filled<SettingItem>(null),
  superExpoFactorYaw: filled<SettingItem>(null),
  superExpoYawMode: integer(),
  deadband: integer(),
  yaw_deadband: integer(),
  yawRateAccelLimit: accelerationLimit(),
  rateAccelLimit: accelerationLimit(),
  serialrx_provider: integer(),
  rc_interpolation: integer(),
  rc_interpolation_channels: integer(),
  rc_interpolation_interval: integer(),
  rc_smoothing_mode: integer(),
  rc_smoothing_filter_type: list(noPair),
  rc_smoothing_cutoffs: list(noPair),
  rc_smoothing_active_cutoffs: list(noPair),
  rc_smoothing_active_cutoffs_ff_sp_thr: list(noTriple),
  rc_smoothing_feedforward_hz: integer(),
  rc_smoothing_setpoint_hz: integer(),
  rc_smoothing_auto_factor_setpoint: integer(),
  rc_smoothing_throttle_hz: integer(),
  rc_smoothing_auto_factor_throttle: integer(),
  rc_smoothing_rx_average: integer(),
  rc_smoothing_rx_smoothed: integer(),
  rc_smoothing_debug_axis: integer(),

  // Throttle and motors
  minthrottle: filled(1150),
  maxthrottle: filled(1850),
  motorOutput: list(noPair),
  motor_poles: integer(1),
  motor_pwm_rate: integer(),
  motor_idle: hundredths(),
  motor_output_limit: integer(),
  fast_pwm_protocol: integer(),
  unsynced_fast_pwm: integer(),
  dshot_bidir: integer(),
  digitalIdleOffset: hundredths(),
  dynamic_idle_min_rpm: integer(),
  dyn_idle_p_gain: integer(),
  dyn_idle_i_gain: integer(),
  dyn_idle_d_gain: integer(),
  dyn_idle_start_increase: integer(),
  dyn_idle_max_increase: integer(),
  thrMid: integer(),
  thrExpo: integer(),
  thrust_linear: list(),
  throttle_limit_type: integer(),
  throttle_limit_percent: integer(),
  throttle_boost: integer(),
  throttle_boost_cutoff: integer(),
  airmode_activate_throttle: integer(),
  mixer_type: list(),

  // PID controller
  pidController: integer(),
  rollPID: list(noTriple),
  pitchPID: list(noTriple),
  yawPID: list(noTriple),
  altPID: list(noTriple),
  posPID: list(noTriple),
  posrPID: list(noTriple),
  navrPID: list(noTriple),
  levelPID: list(noTriple),
  velPID: list(noTriple),
  magPID: filled<ListSetting>(null),
  d_max: filled<ListSetting>(noTriple),
  d_max_gain: integer(),
  d_max_advance: integer(),
  pidSumLimit: integer(),
  pidSumLimitYaw: integer(),
  pidAtMinThrottle: integer(),
  use_integrated_yaw: integer(),
  yaw_p_limit: integer(),
  H_sensitivity: integer(),
  abs_control_gain: integer(),
  anti_gravity_mode: integer(),
  anti_gravity_gain: integer(),
  anti_gravity_p_gain: integer(),
  anti_gravity_threshold: integer(),
  anti_gravity_cutoff_hz: integer(),
  iterm_relax: integer(),
  iterm_relax_type: integer(),
  iterm_relax_cutoff: integer(),
  iterm_reset_offset: integer(),
  itermThrottleGain: integer(),
  itermWindupPointPercent: integer(),
  rollPitchItermResetRate: integer(),
  yawItermResetRate: integer(),
  ptermSetpointWeight: integer(),
  dtermSetpointWeight: integer(),
  setpointRelaxRatio: integer(),
  ff_transition: integer(),
  ff_averaging: integer(),
  ff_smooth_factor: integer(),
  ff_jitter_factor: integer(),
  ff_boost: integer(),
  ff_max_rate_limit: integer(),
  simplified_pids_mode: integer(),
  simplified_pi_gain: integer(),
  simplified_i_gain: integer(),
  simplified_d_gain: integer(),
  simplified_d_max_gain: integer(),
  simplified_feedforward_gain: integer(),
  simplified_pitch_d_gain: integer(),
  simplified_pitch_pi_gain: integer(),
  simplified_master_multiplier: integer(),

  // Filters
  gyro_lpf: integer(),
  gyro_32khz_hardware_lpf: integer(),
  gyro_soft_type: integer(),
  gyro_lowpass_hz: filterHz(),
  gyro_lowpass_dyn_hz: list(noPair),
  gyro_lowpass_dyn_expo: list(),
  gyro_soft2_type: integer(),
  gyro_lowpass2_hz: filterHz(),
  gyro_notch_hz: notchHz(),
  gyro_notch_cutoff: notchHz(),
  gyro_rpm_notch_harmonics: integer(),
  gyro_rpm_notch_q: integer(),
  gyro_rpm_notch_min: integer(),
  rpm_notch_lpf: integer(),
  rpm_filter_fade_range_hz: integer(),
  rpm_filter_weights: list(),
  dyn_notch_range: integer(),
  dyn_notch_width_percent: integer(),
  dyn_notch_count: integer(),
  dyn_notch_q: integer(),
  dyn_notch_min_hz: integer(),
  dyn_notch_max_hz: integer(),
  dterm_differentiator: integer(),
  dterm_average_count: integer(),
  dterm_filter_type: integer(),
  dterm_lpf_hz: filterHz(),
  dterm_lpf_dyn_hz: list(noPair),
  dterm_lpf_dyn_expo: list(),
  dterm_filter2_type: integer(),
  dterm_lpf2_hz: filterHz(),
  dterm_notch_hz: filterHz(),
  dterm_notch_cutoff: filterHz(),
  dterm_cut_hz: integer(),
  dterm_rpm_notch_harmonics: integer(),
  dterm_rpm_notch_q: integer(),
  dterm_rpm_notch_min: integer(),
  yaw_lpf_hz: filterHz(),
  acc_lpf_hz: integer(),
  acc_cut_hz: integer(),
  simplified_gyro_filter: integer(),
  simplified_gyro_filter_multiplier: integer(),
  simplified_dterm_filter: integer(),
  simplified_dterm_filter_multiplier: integer(),

  // Throttle attenuation
  tpa_mode: integer(),
  tpa_rate: integer(),
  tpa_breakpoint: integer(),
  tpa_low_rate: list(),
  tpa_low_breakpoint: list(),
  tpa_low_always: list(),
  tpa_speed_type: integer(),
  tpa_speed_basic_delay: integer(),
  tpa_speed_basic_gravity: integer(),
  tpa_speed_adv_prop_pitch: integer(),
  tpa_speed_adv_mass: integer(),
  tpa_speed_adv_drag_k: integer(),
  tpa_speed_adv_thrust: integer(),
  tpa_speed_max_voltage: integer(),
  tpa_speed_pitch_offset: integer(),
  tpa_curve_type: integer(),
  tpa_curve_stall_throttle: integer(),
  tpa_curve_pid_thr0: integer(),
  tpa_curve_pid_thr100: integer(),
  tpa_curve_expo: integer(),

  // Wings
  s_roll: integer(),
  s_pitch: integer(),
  s_yaw: integer(),
  spa_roll_center: integer(),
  spa_roll_width: integer(),
  spa_roll_mode: integer(),
  spa_pitch_center: integer(),
  spa_pitch_width: integer(),
  spa_pitch_mode: integer(),
  spa_yaw_center: integer(),
  spa_yaw_width: integer(),
  spa_yaw_mode: integer(),
  yaw_type: integer(),

  // Chirp excitation
  chirp_lag_freq_hz: list(),
  chirp_lead_freq_hz: list(),
  chirp_amplitude_roll: list(),
  chirp_amplitude_pitch: list(),
  chirp_amplitude_yaw: list(),
  chirp_frequency_start_deci_hz: list(),
  chirp_frequency_end_deci_hz: list(),
  chirp_time_seconds: list(),
}

type Settings = typeof settings

/**
 * The settings of a log's header. Those that the header set are its own properties, in the
 * header's order; the others are inherited defaults.
 */
export type SysConfig = { [Name in keyof Settings]: Settings[Name]['fallback'] }

/**
 * The readers are left out, so that a name looked up on a config gives a value and not a Setting.
 * This object is built once and shared by the configs of all logs.
 */
const defaults = Object.fromEntries(
  Object.entries(settings).map(([name, { fallback }]) => [name, fallback]),
)

/**
 * Setting a property on the new object hides the default without touching it, so one log's values
 * do not reach another's. Object.keys and spreading see only what was set: a copy made by
 * spreading loses the defaults. With nothing set, vbatref still reads 4095, though it is no own
 * property.
 */
export const createSysConfig = (): SysConfig => Object.create(defaults)

/** The steps in which a log holds gyro, setpoint and sticks, per unit: high-resolution logs hold tenths. */
export const resolutionOf = (config: Pick<SysConfig, 'blackbox_high_resolution'>): 1 | 10 =>
  (config.blackbox_high_resolution ?? 0) > 0 ? 10 : 1
