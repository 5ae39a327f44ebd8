/*
 * Lays down, pane by pane, which settings make a row, under what label and in what number format.
 * headerPanes calls the entry for a pane's name with the firmware and the settings, and hands the
 * resulting list to paramRows, which makes the rows to show. A row here is a label, a key and,
 * where a plain number will not do, a format; a key such as `rates.0` means one item of an array.
 * Firmware versions differ in names, units and array layouts, so many entries choose rows or
 * formats by version, and some by the value of another setting.
 */
import { getDebugContext } from '@/logviewer/fields/debugFields'
import * as names from '@/logviewer/model/enums'
import { t } from '@/shell/i18n'
import {
  bits,
  fixed,
  hundredths,
  int,
  named,
  numberOf,
  tenths,
  thousandths,
  when,
  type Firmware,
  type Format,
  type Row,
  type Settings,
} from './rows'

/** What a pane of name and value shows, in its order. */
type Pane = (firmware: Firmware, settings: Settings) => Row[]

const offOn = named(names.offOnNames)
const filterType = named(names.filterTypeNames)
/**
 * The order is that of the arrays in the header: `rates.0` is roll, `rates.1` pitch and `rates.2`
 * yaw.
 */
const axes = ['Roll', 'Pitch', 'Yaw']

/**
 * For values stored in tens: 67 reads as 670.
 */
const tens: Format = (value) => int(value * 10)

/** As the pilot set them: what a rate, a stick rate and an expo stand for depends on their type. */
const rateFormats: Record<string, Record<'rcRate' | 'rcExpo' | 'rate', Format> | undefined> = {
  RACEFLIGHT: { rcRate: tens, rcExpo: int, rate: int },
  ACTUAL: { rcRate: tens, rcExpo: hundredths, rate: tens },
  QUICK: { rcRate: hundredths, rcExpo: hundredths, rate: tens },
}

/** The two ends of a filter that moves with the throttle, if it does. */
function isDynamic(settings: Settings, key: string): boolean {
  // A missing end counts as 0, so an unset or half set pair is not dynamic.
  const [min = 0, max = 0] = [numberOf(settings, `${key}.0`), numberOf(settings, `${key}.1`)]
  // `[200, 500]` is dynamic. `[0, 500]` and `[200, 200]` are not, and get no rows for their ends.
  return min > 0 && max > min
}

/**
 * The names have to be those of headerPaneNames, or headerPanes never asks for the entry. Rows are
 * shown in the order written here. A setting that changed its unit keeps one row with a format
 * chosen by version, as "AG Gain" does, while one that came or went with a version stands inside a
 * `when`: "Abs Control Gain" ends before 2026.6.0 and "Use Integrated Yaw" before 2026.12.0. "PID
 * Settings", "Wing SPA", "Features" and "Disabled Fields" have no entry, because headerPanes
 * builds them itself.
 */
export const paramPanes: Readonly<Record<string, Pane>> = {
  'PID Sliders': ({ isOurs }) =>
    when(isOurs('4.3.0'), [
      ['Status', 'simplified_pids_mode', named(names.simplifiedPidsModeNames)],
      ['PI gain', 'simplified_pi_gain'],
      ['I gain', 'simplified_i_gain'],
      ['D gain', 'simplified_d_gain'],
      ['D Max', 'simplified_d_max_gain'],
      ['FF gain', 'simplified_feedforward_gain'],
      ['Pitch:Roll', 'simplified_pitch_d_gain'],
      ['Pitch Gain', 'simplified_pitch_pi_gain'],
      ['Master Gain', 'simplified_master_multiplier'],
    ]),

  'PID Controller': ({ type, from, isOurs }) => [
    ...when<Row>(isOurs('4.0.0'), [
      ...axes.map((axis, i): Row => [`D Max ${axis}`, `d_max.${i}`]),
      ['D Max Gain', 'd_max_gain'],
      ['D Max Advance', 'd_max_advance'],
    ]),
    ['AG Mode', 'anti_gravity_mode', named(names.antiGravityModeNames)],
    ['AG Gain', 'anti_gravity_gain', isOurs('3.1.0') && !from('4.3.10') ? thousandths : int],
    ['AG Threshold', 'anti_gravity_threshold'],
    ['AG P Gain', 'anti_gravity_p_gain'],
    ['AG Cutoff Hz', 'anti_gravity_cutoff_hz'],
    ['TPA Rate', 'tpa_rate', hundredths],
    ['TPA Breakpoint', 'tpa_breakpoint'],
    ['Thrust Linear', 'thrust_linear'],
    ['PID Sum Limit', 'pidSumLimit'],
    ['PID Sum Limit Yaw', 'pidSumLimitYaw'],
    ['Vbat Sag Comp', 'vbat_sag_compensation'],
    ['I-Term Relax', 'iterm_relax', named(names.itermRelaxNames)],
    ['I-Term Relax Type', 'iterm_relax_type', named(names.itermRelaxTypeNames)],
    ['I-Term Relax Cutoff', 'iterm_relax_cutoff'],
    ...when<Row>(type === 3 && !from('2026.6.0'), [['Abs Control Gain', 'abs_control_gain']]),
    ['PID At Min Throttle', 'pidAtMinThrottle', offOn],
    ...when<Row>(type === 3 && !from('2026.12.0'), [
      ['Use Integrated Yaw', 'use_integrated_yaw', offOn],
    ]),
  ],

  // Transition and boost are listed for any firmware; the four rows between them need 4.3.0.
  Feedforward: ({ isOurs }) => [
    ['Transition', 'ff_transition', hundredths],
    ...when<Row>(isOurs('4.3.0'), [
      ['Average', 'ff_averaging', named(names.ffAveragingNames)],
      ['Smoothing', 'ff_smooth_factor'],
      ['Jitter', 'ff_jitter_factor'],
      ['MaxRate', 'ff_max_rate_limit'],
    ]),
    ['Boost', 'ff_boost'],
  ],

  Rates({ type }, settings) {
    // For logs without a rates type, and for types that rateFormats does not list. Firmware type 4
    // stores its rates in tens, so 70 is 700 there and 0.70 elsewhere.
    const usual = { rcRate: hundredths, rcExpo: hundredths, rate: type === 4 ? tens : hundredths }
    // -1 is no place in the list, so a missing type finds no name and ends with the usual formats.
    const ratesType = names.ratesTypeNames[numberOf(settings, 'rates_type') ?? -1] ?? ''
    // All three formats come from one entry and are never mixed: with ACTUAL a stored 7 is a stick
    // rate of 70, while QUICK reads 120 as 1.20.
    const { rcRate, rcExpo, rate } = rateFormats[ratesType] ?? usual
    // The three rows of an axis stay together, so roll is complete before pitch begins.
    return [
      ['Rates Type', 'rates_type', named(names.ratesTypeNames)],
      ...axes.flatMap((axis, i): Row[] => [
        [`RC ${axis} Rate`, `rc_rates.${i}`, rcRate],
        [`RC ${axis} Expo`, `rc_expo.${i}`, rcExpo],
        [`${axis} Rate`, `rates.${i}`, rate],
      ]),
    ]
  },

  'Rate Limits': ({ isOurs }) =>
    when(
      isOurs('4.0.0'),
      axes.map((axis, i): Row => [axis, `rate_limits.${i}`]),
    ),

  Parameters({ type, version, isOurs }, settings) {
    // The lists of sensor names depend on the firmware too, and are asked for with an object in
    // the shape of the header's own fields.
    const firmware = { firmwareType: type, firmwareVersion: version }
    // Cell voltages gained a digit with 4.0.0: 3.3 volts is stored as 330 from then on, and as 33
    // before.
    const cell = isOurs('4.0.0') ? hundredths : tenths
    // From 3.1.0 on the number is shown as it is, with two decimals; older firmware stored tenths.
    const acceleration = isOurs('3.1.0') ? fixed(2) : tenths
    // A mode name that the log itself brings wins over the known list, so mode 3 with the name
    // CHIRP reads as CHIRP. Where there is no name at all, the row falls back to the bare number.
    const { modeName } = getDebugContext(settings)
    // The last row depends on the version: from 2025.12.0 on the gyros in use are a bitmask, and
    // before that a single choice.
    return [
      ['Loop Time', 'looptime'],
      ['Gyro Sync', 'gyro_sync_denom'],
      ['PID Denom', 'pid_process_denom'],
      ['Debug Mode', 'debug_mode', (mode) => modeName ?? String(mode)],
      ['Deadband', 'deadband'],
      ['Yaw Deadband', 'yaw_deadband'],
      ['Vbat Scale', 'vbatscale'],
      ['Vbat Ref', 'vbatref'],
      ['Vbat Min Cell', 'vbatmincellvoltage', cell],
      ['Vbat Max Cell', 'vbatmaxcellvoltage', cell],
      ['Vbat Warning', 'vbatwarningcellvoltage', cell],
      ['Min Throttle', 'minthrottle'],
      ['Max Throttle', 'maxthrottle'],
      ['THR Mid', 'thrMid', hundredths],
      ['THR Expo', 'thrExpo', hundredths],
      ['Yaw Rate Accel Limit', 'yawRateAccelLimit', acceleration],
      ['Rate Accel Limit', 'rateAccelLimit', acceleration],
      ['Setpoint Relax Ratio', 'setpointRelaxRatio', hundredths],
      ['Acc Hardware', 'acc_hardware', named(names.accHardwareNames(firmware))],
      ['Baro Hardware', 'baro_hardware', named(names.baroHardwareNames)],
      ['Mag Hardware', 'mag_hardware', named(names.magHardwareNames(firmware))],
      ['Current Offset', 'currentMeterOffset'],
      ['Current Scale', 'currentMeterScale'],
      isOurs('2025.12.0')
        ? ['Gyro Bitmask', 'gyro_enabled_bitmask', bits]
        : ['Gyro To Use', isOurs('4.3.0') ? 'gyro_to_use' : '', named(names.gyroToUseNames)],
    ]
  },

  'Motor / ESC': () => [
    ['Unsynced Fast PWM', 'unsynced_fast_pwm', named(names.pwmSyncNames)],
    ['Fast PWM Protocol', 'fast_pwm_protocol', named(names.motorProtocolNames)],
    ['Motor PWM Rate', 'motor_pwm_rate'],
    ['DShot BiDir', 'dshot_bidir', offOn],
    ['Motor Output Low', 'motorOutput.0'],
    ['Motor Output High', 'motorOutput.1'],
    // Already in percent: the log's reader divides them.
    ['Motor Idle', 'motor_idle', fixed(2)],
    ['Digital Idle Offset', 'digitalIdleOffset', fixed(2)],
    ['Motor Output Limit', 'motor_output_limit'],
    ['Motor Poles', 'motor_poles'],
    ['Throttle Limit Type', 'throttle_limit_type', named(names.throttleLimitTypeNames)],
    ['Throttle Limit %', 'throttle_limit_percent'],
    ['Throttle Boost', 'throttle_boost'],
    ['Throttle Boost Cutoff', 'throttle_boost_cutoff'],
    ['Dynamic Idle Min RPM', 'dynamic_idle_min_rpm'],
    ['Dyn Idle P', 'dyn_idle_p_gain'],
    ['Dyn Idle I', 'dyn_idle_i_gain'],
    ['Dyn Idle D', 'dyn_idle_d_gain'],
  ],

  'Gyro Filters'({ isOurs }, settings) {
    // The same `gyro_lpf` number has other names from 3.4.0 on, so the list has to follow the
    // version.
    const hardware = isOurs('3.4.0') ? names.gyroHardwareLpfNames34 : names.gyroHardwareLpfNames
    // The notch settings are an array in some logs, with two notches, and a single number in
    // others; the labels count from 1 and the keys from 0. The dynamic rows show `gyro_soft_type`
    // a second time, since the moving filter has the same type as the fixed one, and they appear
    // only when isDynamic accepts the pair. The D-term filters below follow the same pattern.
    return [
      ['Hardware LPF', 'gyro_lpf', named(hardware)],
      ['LPF Type', 'gyro_soft_type', filterType],
      ['LPF Hz', 'gyro_lowpass_hz'],
      ['LPF2 Type', 'gyro_soft2_type', filterType],
      ['LPF2 Hz', 'gyro_lowpass2_hz'],
      ...when<Row>(isOurs('4.0.0') && isDynamic(settings, 'gyro_lowpass_dyn_hz'), [
        ['Dyn LPF Type', 'gyro_soft_type', filterType],
        ['Dyn LPF Min', 'gyro_lowpass_dyn_hz.0'],
        ['Dyn LPF Max', 'gyro_lowpass_dyn_hz.1'],
      ]),
      ...(Array.isArray(settings.gyro_notch_hz)
        ? [1, 2].flatMap((n): Row[] => [
            [`Notch ${n} Hz`, `gyro_notch_hz.${n - 1}`],
            [`Notch ${n} Cutoff`, `gyro_notch_cutoff.${n - 1}`],
          ])
        : ([
            ['Notch Hz', 'gyro_notch_hz'],
            ['Notch Cutoff', 'gyro_notch_cutoff'],
          ] satisfies Row[])),
      ...when<Row>(isOurs('4.3.0'), [
        ['Simplified Filter', 'simplified_gyro_filter', offOn],
        ['Simplified Multiplier', 'simplified_gyro_filter_multiplier'],
      ]),
      ['Yaw LPF Hz', 'yaw_lpf_hz'],
      ['Acc LPF Hz', 'acc_lpf_hz', hundredths],
      ['Acc Cut Hz', 'acc_cut_hz', hundredths],
    ]
  },

  'Dynamic Notch': ({ from, isOurs }) =>
    when(isOurs('4.1.0'), [
      from('4.3.0') ? ['Count', 'dyn_notch_count'] : ['Width %', 'dyn_notch_width_percent'],
      ['Q', 'dyn_notch_q'],
      ['Min Hz', 'dyn_notch_min_hz'],
      ['Max Hz', 'dyn_notch_max_hz'],
    ]),

  'RPM Filter': (_, settings) =>
    when(settings.gyro_rpm_notch_harmonics != null, [
      ['Harmonics', 'gyro_rpm_notch_harmonics'],
      ...when<Row>(settings.rpm_filter_weights, [['Weights', 'rpm_filter_weights']]),
      ['Q', 'gyro_rpm_notch_q'],
      ['Min Hz', 'gyro_rpm_notch_min'],
      ['Fade Range Hz', 'rpm_filter_fade_range_hz'],
      ['Notch LPF', 'rpm_notch_lpf'],
      ['D-Term Harmonics', 'dterm_rpm_notch_harmonics'],
      ['D-Term Q', 'dterm_rpm_notch_q'],
      ['D-Term Min Hz', 'dterm_rpm_notch_min'],
    ]),

  'D-Term Filters': ({ isOurs }, settings) => [
    ['Filter Type', 'dterm_filter_type', filterType],
    ['LPF Hz', 'dterm_lpf_hz'],
    ['Filter2 Type', 'dterm_filter2_type', filterType],
    ['LPF2 Hz', 'dterm_lpf2_hz'],
    ['Notch Hz', 'dterm_notch_hz'],
    ['Notch Cutoff', 'dterm_notch_cutoff'],
    ['Cut Hz', 'dterm_cut_hz', hundredths],
    ...when<Row>(isOurs('4.0.0') && isDynamic(settings, 'dterm_lpf_dyn_hz'), [
      ['Dyn Type', 'dterm_filter_type', filterType],
      ['Dyn Min Hz', 'dterm_lpf_dyn_hz.0'],
      ['Dyn Max Hz', 'dterm_lpf_dyn_hz.1'],
    ]),
    ...when<Row>(isOurs('4.3.0'), [
      ['Simplified Filter', 'simplified_dterm_filter', offOn],
      ['Simplified Multiplier', 'simplified_dterm_filter_multiplier'],
    ]),
  ],

  'RC Smoothing'({ type, from }) {
    // No other firmware type gets this pane, so the checks below can go by version alone.
    if (type !== 3) return []
    const isNew = from('2025.12.0')
    const active = 'rc_smoothing_active_cutoffs_ff_sp_thr'
    // The names follow the places in the array of active cutoffs. Up to 2025.12.0 feedforward
    // comes first and the setpoint has place 1; after that feedforward is gone and the setpoint
    // moves to place 0. A wrong list would put each number under its neighbour's name.
    const cutoffs = isNew ? ['SP', 'THR'] : ['FF', 'SP', 'THR']
    // Three generations: from 4.3.0 on setpoint and throttle have settings of their own, from
    // 3.4.0 on two cutoffs share an array with feedforward first, and older logs get just the rows
    // at the end. The receiver row changes separately, at 4.5.0, from an average in thousandths to
    // a plain value.
    return [
      ...(from('4.3.0')
        ? ([
            ['Mode', 'rc_smoothing_mode', named(names.rcSmoothingModeNames)],
            ['Setpoint Hz', 'rc_smoothing_setpoint_hz'],
            ['Auto Factor Setpoint', 'rc_smoothing_auto_factor_setpoint'],
            ['Throttle Hz', 'rc_smoothing_throttle_hz'],
            ['Auto Factor Throttle', 'rc_smoothing_auto_factor_throttle'],
            ...when<Row>(!isNew, [['Feedforward Hz', 'rc_smoothing_feedforward_hz']]),
            ...cutoffs.map((name, i): Row => [`Active Cutoff ${name}`, `${active}.${i}`]),
          ] satisfies Row[])
        : when<Row>(from('3.4.0'), [
            ['Mode', 'rc_smoothing_mode', named(names.rcSmoothingTypeNames)],
            ['Feedforward Hz', 'rc_smoothing_cutoffs.0'],
            ['Setpoint Hz', 'rc_smoothing_cutoffs.1'],
            ['Auto Factor Setpoint', 'rc_smoothing_auto_factor_setpoint'],
            ['Active Cutoff FF', 'rc_smoothing_active_cutoffs.0'],
            ['Active Cutoff SP', 'rc_smoothing_active_cutoffs.1'],
          ])),
      from('4.5.0')
        ? ['Rx Smoothed', 'rc_smoothing_rx_smoothed']
        : ['Rx Average', 'rc_smoothing_rx_average', thousandths],
      ['Debug Axis', 'rc_smoothing_debug_axis', named(names.rcSmoothingDebugAxisNames)],
      ['Serial Rx', 'serialrx_provider', named(names.serialRxProviderNames)],
    ]
  },

  'Wing TPA'(_, settings) {
    const curve = numberOf(settings, 'tpa_curve_type')
    const speed = numberOf(settings, 'tpa_speed_type')
    // Both types are needed to tell which rows apply, so without either the pane stays empty, yaw
    // type included. headerPanes never hides these two, or hiding one would empty the pane.
    if (curve === undefined || speed === undefined) return []
    // Made inside the method, so the texts are looked up each time the pane is built and not once
    // when the module loads.
    const yaw = [t('pidTuningWingYawTypeRudder'), t('pidTuningWingYawTypeDiffThrust')]
    const speeds = [t('pidTuningWingTpaSpeedBasic'), t('pidTuningWingTpaSpeedAdvanced')]
    // With curve type 0 only the yaw type is left. Otherwise speed type 0 adds the two basic rows
    // and 1 the six advanced ones; any other number shows the type without further rows.
    return [
      ...when<Row>(curve !== 0, [
        [t('pidTuningWingTpaSpeedType'), 'tpa_speed_type', named(speeds)],
        ...when<Row>(speed === 0, [
          [t('pidTuningWingTpaBasicSpeedDelay'), 'tpa_speed_basic_delay'],
          [t('pidTuningWingTpaBasicSpeedGravity'), 'tpa_speed_basic_gravity'],
        ]),
        ...when<Row>(speed === 1, [
          [t('pidTuningWingTpaAdvSpeedPropPitch'), 'tpa_speed_adv_prop_pitch'],
          [t('pidTuningWingTpaAdvSpeedMass'), 'tpa_speed_adv_mass'],
          [t('pidTuningWingTpaAdvSpeedDragK'), 'tpa_speed_adv_drag_k'],
          [t('pidTuningWingTpaAdvSpeedThrust'), 'tpa_speed_adv_thrust'],
          [t('pidTuningWingTpaAdvSpeedMaxVoltage'), 'tpa_speed_max_voltage'],
          [t('pidTuningWingTpaAdvSpeedPitchOffset'), 'tpa_speed_pitch_offset'],
        ]),
      ]),
      [t('pidTuningWingMiscYawType'), 'yaw_type', named(yaw)],
    ]
  },

  'Wing curve'(_, settings) {
    const curve = numberOf(settings, 'tpa_curve_type')
    // The speed type plays no part here, so this pane can appear where "Wing TPA" is empty.
    if (curve === undefined) return []
    const curves = [t('pidTuningWingTpaCurveClassic'), t('pidTuningWingTpaCurveHyperbolic')]
    // The four curve settings belong to type 1, the hyperbolic curve; for another type the row
    // with the type stands alone.
    return [
      [t('pidTuningWingTpaCurveType'), 'tpa_curve_type', named(curves)],
      ...when<Row>(curve === 1, [
        [t('pidTuningWingTpaAdvSpeedCurveStallSpeed'), 'tpa_curve_stall_throttle'],
        [t('pidTuningWingTpaAdvSpeedCurvePidThr0'), 'tpa_curve_pid_thr0'],
        [t('pidTuningWingTpaAdvSpeedCurvePidThr100'), 'tpa_curve_pid_thr100'],
        [t('pidTuningWingTpaAdvSpeedCurveExpo'), 'tpa_curve_expo'],
      ]),
    ]
  },
}
