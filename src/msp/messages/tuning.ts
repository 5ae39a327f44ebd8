/*
 * Describes how the tuning messages map onto the board's state, as a table that pairs the code of
 * a reply with that of the request sending the same fields back. Most entries come from `group`,
 * which makes both directions out of one list, so the order of the list is the order of the bytes
 * and a row moved or dropped shifts what follows it. Options on a row tie it to a version or to a
 * length of the reply. The PID rows and the calculated PID sliders have a `read` of their own,
 * because how many rows they fill is known only when the reply arrives.
 */
import { MspCode } from '../protocol/codes'
import { hundredths, int16, int8, times, uint16, uint8 } from './kinds'
import type { Kind } from './kinds'
import { group, inOrder, reserved, whole } from './layout'
import type { Message } from './layout'
import { dtermFilterSliders, gyroFilterSliders, pidSliders } from './sliderBlocks'
import { API_VERSION_1_45, API_VERSION_1_47, API_VERSION_1_48 } from '../board/versions'
import { names } from './receiver'

/** How the craft flies: PIDs, rates, filters, sliders, wings. */

const gains: Kind<(number | null)[]> = times(3, uint8)

/** The byte is too small for the whole range; the full value follows. */
const upTo254: Kind<number> = {
  ...uint8,
  // `push8` keeps just the low 8 bits, so 300 would go out as 44. Capped, it goes out as 254, and
  // the 16-bit field later in the same message carries the 300.
  write: (buffer, value) => buffer.push8(Math.min(value, 254)),
}

/** Only boards that know these filters send this much. */
const withRpmFilter = { minLength: 56, sentFrom: API_VERSION_1_48 }
/**
 * The 45 bytes before the speed curve and its own 6 make 51, so its four fields are taken together
 * or not at all. The length matters for reading only: after a reply of 50 bytes the curve is still
 * sent, with the values the state held.
 */
const withSpeedCurve = { minLength: 51 }

/** What the board works out from the sliders for one axis. */
const axes = (['Roll', 'Pitch', 'Yaw'] as const).map((axis) =>
  group('advancedTuning', [
    [uint8, `dMax${axis}`],
    [uint16, `feedforward${axis}`],
  ]),
)

/**
 * Where a field was given up, a row with `before` stands next to a `reserved` of the same size
 * with `from`, and exactly one of them applies to a board. dynamic_THR_breakpoint takes 2 bytes
 * before 1.45 and 2 reserved bytes take its place from then on; without that pairing all later
 * fields would be read 2 bytes too early. Reserved bytes go out as 0, whatever came in. A row
 * marked `unread` is written but passed over when reading, because the same field comes again
 * later in full width.
 */
export const tuningMessages: Message[] = [
  {
    reply: MspCode.MSP_PID,
    request: MspCode.MSP_SET_PID,
    // Fills the rows in place and stops at whichever ends first, the payload or the rows. A reply
    // of 15 bytes sets rows 0 to 4 and leaves the others as they were; with ten rows in the state,
    // the bytes of an eleventh are ignored.
    read(view, { pids, apiVersion }) {
      for (let row = 0; row < pids.length && view.remaining() > 0; row++) {
        pids[row] = gains.read(view, apiVersion)
      }
    },
    // Every row is sent, also those the reply did not fill, whose null gains go out as 0. With ten
    // rows that makes 30 bytes, even after a reply of 15.
    write: (buffer, { pids, apiVersion }) =>
      pids.forEach((row) => gains.write(buffer, row, apiVersion)),
  },
  { reply: MspCode.MSP_PIDNAMES, ...whole('pidNames', names) },
  { reply: MspCode.MSP_PID_CONTROLLER, ...group('pidController', [[uint8, 'controller']]) },
  {
    reply: MspCode.MSP_PID_ADVANCED,
    request: MspCode.MSP_SET_PID_ADVANCED,
    ...group('advancedTuning', [
      [uint16, 'rollPitchItermIgnoreRate'],
      [uint16, 'yawItermIgnoreRate'],
      [uint16, 'yaw_p_limit'],
      [uint8, 'deltaMethod'],
      [uint8, 'vbatPidCompensation'],
      [uint8, 'feedforwardTransition'],
      [upTo254, 'dtermSetpointWeight', { unread: true }],
      [uint8, 'toleranceBand'],
      [uint8, 'toleranceBandReduction'],
      [uint8, 'itermThrottleGain'],
      [uint16, 'pidMaxVelocity'],
      [uint16, 'pidMaxVelocityYaw'],
      [uint8, 'levelAngleLimit'],
      [uint8, 'levelSensitivity'],
      [uint16, 'itermThrottleThreshold'],
      [uint16, 'antiGravityGain'],
      [uint16, 'dtermSetpointWeight'],
      [uint8, 'itermRotation'],
      [uint8, 'smartFeedforward'],
      [uint8, 'itermRelax'],
      [uint8, 'itermRelaxType'],
      [uint8, 'absoluteControlGain', { before: API_VERSION_1_48 }],
      reserved(1, { from: API_VERSION_1_48 }),
      [uint8, 'throttleBoost'],
      [uint8, 'acroTrainerAngleLimit'],
      [uint16, 'feedforwardRoll'],
      [uint16, 'feedforwardPitch'],
      [uint16, 'feedforwardYaw'],
      [uint8, 'antiGravityMode'],
      [uint8, 'dMaxRoll'],
      [uint8, 'dMaxPitch'],
      [uint8, 'dMaxYaw'],
      [uint8, 'dMaxGain'],
      [uint8, 'dMaxAdvance'],
      [uint8, 'useIntegratedYaw'],
      [uint8, 'integratedYawRelax'],
      [uint8, 'itermRelaxCutoff'],
      [uint8, 'motorOutputLimit'],
      [int8, 'autoProfileCellCount'],
      [uint8, 'idleMinRpm'],
      [uint8, 'feedforward_averaging'],
      [uint8, 'feedforward_smooth_factor'],
      [uint8, 'feedforward_boost'],
      [uint8, 'feedforward_max_rate_limit'],
      [uint8, 'feedforward_jitter_factor'],
      [uint8, 'vbat_sag_compensation'],
      [uint8, 'thrustLinearization'],
      [uint8, 'tpaMode'],
      [hundredths(uint8), 'tpaRate'],
      [uint16, 'tpaBreakpoint'],
    ]),
  },
  {
    reply: MspCode.MSP_RC_TUNING,
    request: MspCode.MSP_SET_RC_TUNING,
    ...group('rcTuning', [
      [hundredths(uint8), 'RC_RATE'],
      [hundredths(uint8), 'RC_EXPO'],
      [hundredths(uint8), 'roll_rate'],
      [hundredths(uint8), 'pitch_rate'],
      [hundredths(uint8), 'yaw_rate'],
      [hundredths(uint8), 'dynamic_THR_PID', { before: API_VERSION_1_45 }],
      reserved(1, { from: API_VERSION_1_45 }),
      [hundredths(uint8), 'throttle_MID'],
      [hundredths(uint8), 'throttle_EXPO'],
      [uint16, 'dynamic_THR_breakpoint', { before: API_VERSION_1_45 }],
      reserved(2, { from: API_VERSION_1_45 }),
      [hundredths(uint8), 'RC_YAW_EXPO'],
      [hundredths(uint8), 'rcYawRate'],
      [hundredths(uint8), 'rcPitchRate'],
      [hundredths(uint8), 'RC_PITCH_EXPO'],
      [uint8, 'throttleLimitType'],
      [uint8, 'throttleLimitPercent'],
      [uint16, 'roll_rate_limit'],
      [uint16, 'pitch_rate_limit'],
      [uint16, 'yaw_rate_limit'],
      [uint8, 'rates_type'],
      [hundredths(uint8), 'throttle_HOVER', { from: API_VERSION_1_47 }],
    ]),
  },
  {
    reply: MspCode.MSP_FILTER_CONFIG,
    request: MspCode.MSP_SET_FILTER_CONFIG,
    ...group('filterConfig', [
      // Its low byte; the whole follows.
      [uint8, 'gyro_lowpass_hz', { unread: true }],
      [uint16, 'dterm_lowpass_hz'],
      [uint16, 'yaw_lowpass_hz'],
      [uint16, 'gyro_notch_hz'],
      [uint16, 'gyro_notch_cutoff'],
      [uint16, 'dterm_notch_hz'],
      [uint16, 'dterm_notch_cutoff'],
      [uint16, 'gyro_notch2_hz'],
      [uint16, 'gyro_notch2_cutoff'],
      [uint8, 'dterm_lowpass_type'],
      [uint8, 'gyro_hardware_lpf'],
      reserved(1),
      [uint16, 'gyro_lowpass_hz'],
      [uint16, 'gyro_lowpass2_hz'],
      [uint8, 'gyro_lowpass_type'],
      [uint8, 'gyro_lowpass2_type'],
      [uint16, 'dterm_lowpass2_hz'],
      [uint8, 'dterm_lowpass2_type'],
      [uint16, 'gyro_lowpass_dyn_min_hz'],
      [uint16, 'gyro_lowpass_dyn_max_hz'],
      [uint16, 'dterm_lowpass_dyn_min_hz'],
      [uint16, 'dterm_lowpass_dyn_max_hz'],
      [uint8, 'dyn_notch_range'],
      [uint8, 'dyn_notch_width_percent'],
      [uint16, 'dyn_notch_q'],
      [uint16, 'dyn_notch_min_hz'],
      [uint8, 'gyro_rpm_notch_harmonics'],
      [uint8, 'gyro_rpm_notch_min_hz'],
      [uint16, 'dyn_notch_max_hz'],
      [uint8, 'dyn_lpf_curve_expo'],
      [uint8, 'dyn_notch_count'],
      [uint16, 'gyro_rpm_notch_fade_range_hz', withRpmFilter],
      [uint16, 'gyro_rpm_notch_q', withRpmFilter],
      [times(3, uint8), 'gyro_rpm_notch_weights', withRpmFilter],
    ]),
  },

  {
    reply: MspCode.MSP_SIMPLIFIED_TUNING,
    request: MspCode.MSP_SET_SIMPLIFIED_TUNING,
    ...inOrder(pidSliders, dtermFilterSliders, gyroFilterSliders),
  },
  {
    reply: MspCode.MSP_CALCULATE_SIMPLIFIED_GYRO,
    request: MspCode.MSP_CALCULATE_SIMPLIFIED_GYRO,
    ...gyroFilterSliders,
  },
  {
    reply: MspCode.MSP_CALCULATE_SIMPLIFIED_DTERM,
    request: MspCode.MSP_CALCULATE_SIMPLIFIED_DTERM,
    ...dtermFilterSliders,
  },
  {
    reply: MspCode.MSP_CALCULATE_SIMPLIFIED_PID,
    request: MspCode.MSP_CALCULATE_SIMPLIFIED_PID,
    ...pidSliders,
    /** The mode says what the sliders move: nothing, roll and pitch, or yaw as well. */
    read(view, board) {
      // This `read` stands after `...pidSliders` and so replaces the one from that block, while
      // the block's `write` stays: the sliders go out, and the gains worked out from them come
      // back. Placed before the spread it would be lost, and the reply would be read as sliders.
      // The mode is the one held now, which need not be the one that was sent.
      const mode = board.tuningSliders.slider_pids_mode
      // Mode 1 gives slice(0, 2), roll and pitch; mode 2 gives slice(0, 3). Mode 0 needs its own
      // case, since `mode + 1` would let it move roll. A higher mode still ends at the three axes
      // there are.
      axes.slice(0, mode > 0 ? mode + 1 : 0).forEach((axis, row) => {
        // The answer to a request from before the mode was changed has no yaw.
        if (view.remaining() === 0) return
        // Both reads move the same view forward, so the gains have to come first. From 01 02 03 04
        // 05 06 this takes 1, 2 and 3, and the axis then takes 4 for dMax and 0x605 for
        // feedforward. The rows of `pids` and the entries of `axes` share the order roll, pitch,
        // yaw.
        board.pids[row] = gains.read(view, board.apiVersion)
        axis.read(view, board)
      })
    },
  },
  {
    reply: MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING,
    ...group('tuningSliders', [
      [uint8, 'slider_pids_valid'],
      [uint8, 'slider_gyro_valid'],
      [uint8, 'slider_dterm_valid'],
    ]),
  },

  {
    reply: MspCode.MSP_WING,
    request: MspCode.MSP_SET_WING,
    ...group('wingConfig', [
      [times(3, uint8), 's_term'],
      [times(3, uint16), 'spa_center'],
      [times(3, uint16), 'spa_width'],
      [times(3, uint8), 'spa_mode'],
      [uint8, 'tpa_curve_type'],
      [uint8, 'tpa_curve_stall_throttle'],
      [uint16, 'tpa_curve_pid_thr0'],
      [uint16, 'tpa_curve_pid_thr100'],
      [int8, 'tpa_curve_expo'],
      [uint8, 'tpa_speed_type'],
      [uint16, 'tpa_speed_basic_delay'],
      [uint16, 'tpa_speed_basic_gravity'],
      [uint16, 'tpa_speed_adv_prop_pitch'],
      [uint16, 'tpa_speed_adv_mass'],
      [uint16, 'tpa_speed_adv_drag_k'],
      [uint16, 'tpa_speed_adv_thrust'],
      [uint16, 'tpa_speed_max_voltage'],
      [int16, 'tpa_speed_pitch_offset'],
      [uint8, 'yaw_type'],
      [int16, 'angle_pitch_offset'],
      [uint8, 'speed_curve_vref', withSpeedCurve],
      [uint8, 'speed_curve_power', withSpeedCurve],
      [uint16, 'speed_curve_min', withSpeedCurve],
      [uint16, 'speed_curve_max', withSpeedCurve],
      [uint8, 'tpa_max_pitot_speed', { minLength: 52 }],
    ]),
  },
  {
    request: MspCode.MSP_COPY_PROFILE,
    ...group('copyProfile', [
      [uint8, 'type'],
      [uint8, 'dstProfile'],
      [uint8, 'srcProfile'],
    ]),
  },
]
