/*
 * Lays out the byte runs that several messages share: 17 bytes for the PID sliders and 18 for each
 * filter, whose layout is built from the filter's name. The order of the rows is the order of the
 * bytes, so moving one changes every message that uses the block.
 */
import { uint16, uint8 } from './kinds'
import { group, inOrder, reserved } from './layout'

/** The blocks in which the simplified-tuning messages carry the sliders and what follows from them. */

export const pidSliders = group('tuningSliders', [
  [uint8, 'slider_pids_mode'],
  [uint8, 'slider_master_multiplier'],
  [uint8, 'slider_roll_pitch_ratio'],
  [uint8, 'slider_i_gain'],
  [uint8, 'slider_d_gain'],
  [uint8, 'slider_pi_gain'],
  [uint8, 'slider_dmax_gain'],
  [uint8, 'slider_feedforward_gain'],
  [uint8, 'slider_pitch_pi_gain'],
  reserved(8),
])

/**
 * Two slider bytes, four 16-bit values and 8 reserved bytes, kept in two parts of the board's
 * state.
 */
const filterSliders = (filter: 'dterm' | 'gyro') =>
  inOrder(
    group('tuningSliders', [
      [uint8, `slider_${filter}_filter`],
      [uint8, `slider_${filter}_filter_multiplier`],
    ]),
    group('filterConfig', [
      [uint16, `${filter}_lowpass_hz`],
      [uint16, `${filter}_lowpass2_hz`],
      [uint16, `${filter}_lowpass_dyn_min_hz`],
      [uint16, `${filter}_lowpass_dyn_max_hz`],
      reserved(8),
    ]),
  )

export const dtermFilterSliders = filterSliders('dterm')
export const gyroFilterSliders = filterSliders('gyro')
