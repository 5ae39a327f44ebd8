/*
 * Checks the tuning messages in both directions against board states written out by hand. Most
 * rows of the table take a reply whose bytes count up from 0x80, compare the state it leaves, and
 * then compare the request made from that state with what came in, save for what `sent` says. As
 * byte n holds 0x80 + n, a wrong value shows which offset it was read from. The tests after the
 * table cover what a row cannot show: a reply whose effect depends on the slider mode, odd input,
 * rounding, and a request without a reply.
 */
import { expect, test } from 'vitest'
import { checkRows, connectedBoard, receive, requests } from '../../../test/payloads'

/**
 * Values of 16 bits come lowest byte first, so bytes 0 and 1, which are 0x80 and 0x81, make
 * 0x8180. 0x89 is absent because byte 9 is the capped copy of dtermSetpointWeight, which is not
 * read. 0x9d is absent because byte 29 is a field only before 1.48; the rows below add it. A
 * signed byte has 0x100 taken off, so 0xb0 is -80, and tpaRate is 0xba, or 186, in hundredths.
 */
const advancedTuning = {
  rollPitchItermIgnoreRate: 0x8180,
  yawItermIgnoreRate: 0x8382,
  yaw_p_limit: 0x8584,
  deltaMethod: 0x86,
  vbatPidCompensation: 0x87,
  feedforwardTransition: 0x88,
  toleranceBand: 0x8a,
  toleranceBandReduction: 0x8b,
  itermThrottleGain: 0x8c,
  pidMaxVelocity: 0x8e8d,
  pidMaxVelocityYaw: 0x908f,
  levelAngleLimit: 0x91,
  levelSensitivity: 0x92,
  itermThrottleThreshold: 0x9493,
  antiGravityGain: 0x9695,
  dtermSetpointWeight: 0x9897,
  itermRotation: 0x99,
  smartFeedforward: 0x9a,
  itermRelax: 0x9b,
  itermRelaxType: 0x9c,
  throttleBoost: 0x9e,
  acroTrainerAngleLimit: 0x9f,
  feedforwardRoll: 0xa1a0,
  feedforwardPitch: 0xa3a2,
  feedforwardYaw: 0xa5a4,
  antiGravityMode: 0xa6,
  dMaxRoll: 0xa7,
  dMaxPitch: 0xa8,
  dMaxYaw: 0xa9,
  dMaxGain: 0xaa,
  dMaxAdvance: 0xab,
  useIntegratedYaw: 0xac,
  integratedYawRelax: 0xad,
  itermRelaxCutoff: 0xae,
  motorOutputLimit: 0xaf,
  autoProfileCellCount: 0xb0 - 0x100,
  idleMinRpm: 0xb1,
  feedforward_averaging: 0xb2,
  feedforward_smooth_factor: 0xb3,
  feedforward_boost: 0xb4,
  feedforward_max_rate_limit: 0xb5,
  feedforward_jitter_factor: 0xb6,
  vbat_sag_compensation: 0xb7,
  thrustLinearization: 0xb8,
  tpaMode: 0xb9,
  tpaRate: 1.86,
  tpaBreakpoint: 0xbcbb,
}

/**
 * Rates travel as whole hundredths: byte 0 is 0x80, or 128, and reads as 1.28. Bytes 5, 8, 9 and
 * 23 are left out here, because whether they hold a field depends on the version; the rows below
 * add them.
 */
const rcTuning = {
  RC_RATE: 1.28,
  RC_EXPO: 1.29,
  roll_rate: 1.3,
  pitch_rate: 1.31,
  yaw_rate: 1.32,
  throttle_MID: 1.34,
  throttle_EXPO: 1.35,
  RC_YAW_EXPO: 1.38,
  rcYawRate: 1.39,
  rcPitchRate: 1.4,
  RC_PITCH_EXPO: 1.41,
  throttleLimitType: 0x8e,
  throttleLimitPercent: 0x8f,
  roll_rate_limit: 0x9190,
  pitch_rate_limit: 0x9392,
  yaw_rate_limit: 0x9594,
  rates_type: 0x96,
}

/**
 * Starts at 0x81 because byte 0 is just the low byte of gyro_lowpass_hz and is not read. 0x93 is
 * absent because byte 19 is reserved. The last field is byte 48, so all of this fits in a reply of
 * 49 bytes.
 */
const filterConfig = {
  dterm_lowpass_hz: 0x8281,
  yaw_lowpass_hz: 0x8483,
  gyro_notch_hz: 0x8685,
  gyro_notch_cutoff: 0x8887,
  dterm_notch_hz: 0x8a89,
  dterm_notch_cutoff: 0x8c8b,
  gyro_notch2_hz: 0x8e8d,
  gyro_notch2_cutoff: 0x908f,
  dterm_lowpass_type: 0x91,
  gyro_hardware_lpf: 0x92,
  gyro_lowpass_hz: 0x9594,
  gyro_lowpass2_hz: 0x9796,
  gyro_lowpass_type: 0x98,
  gyro_lowpass2_type: 0x99,
  dterm_lowpass2_hz: 0x9b9a,
  dterm_lowpass2_type: 0x9c,
  gyro_lowpass_dyn_min_hz: 0x9e9d,
  gyro_lowpass_dyn_max_hz: 0xa09f,
  dterm_lowpass_dyn_min_hz: 0xa2a1,
  dterm_lowpass_dyn_max_hz: 0xa4a3,
  dyn_notch_range: 0xa5,
  dyn_notch_width_percent: 0xa6,
  dyn_notch_q: 0xa8a7,
  dyn_notch_min_hz: 0xaaa9,
  gyro_rpm_notch_harmonics: 0xab,
  gyro_rpm_notch_min_hz: 0xac,
  dyn_notch_max_hz: 0xaead,
  dyn_lpf_curve_expo: 0xaf,
  dyn_notch_count: 0xb0,
}
/**
 * Bytes 49 to 55, which count only when the reply has all 56 bytes.
 */
const rpmFilter = {
  gyro_rpm_notch_fade_range_hz: 0xb2b1,
  gyro_rpm_notch_q: 0xb4b3,
  gyro_rpm_notch_weights: [0xb5, 0xb6, 0xb7],
}
/**
 * What the state holds after a reply that was too short, and what a 1.48 board is then sent.
 */
const noRpmFilter = {
  gyro_rpm_notch_fade_range_hz: 0,
  gyro_rpm_notch_q: 0,
  gyro_rpm_notch_weights: [0, 0, 0],
}

/**
 * Covers bytes 0 to 44; the rows below add the speed curve from byte 45 and the pitot speed at
 * byte 51. Signed fields show the wrap: byte 24 is 0x98, or 152, and reads as 152 - 256 = -104.
 */
const wingConfig = {
  s_term: [0x80, 0x81, 0x82],
  spa_center: [0x8483, 0x8685, 0x8887],
  spa_width: [0x8a89, 0x8c8b, 0x8e8d],
  spa_mode: [0x8f, 0x90, 0x91],
  tpa_curve_type: 0x92,
  tpa_curve_stall_throttle: 0x93,
  tpa_curve_pid_thr0: 0x9594,
  tpa_curve_pid_thr100: 0x9796,
  tpa_curve_expo: 0x98 - 0x100,
  tpa_speed_type: 0x99,
  tpa_speed_basic_delay: 0x9b9a,
  tpa_speed_basic_gravity: 0x9d9c,
  tpa_speed_adv_prop_pitch: 0x9f9e,
  tpa_speed_adv_mass: 0xa1a0,
  tpa_speed_adv_drag_k: 0xa3a2,
  tpa_speed_adv_thrust: 0xa5a4,
  tpa_speed_max_voltage: 0xa7a6,
  tpa_speed_pitch_offset: 0xa9a8 - 0x10000,
  yaw_type: 0xaa,
  angle_pitch_offset: 0xacab - 0x10000,
}

// A number under `bytes` is the length of a payload that counts up from 0x80; a text is the
// payload in hex. `sent` as an object names by offset the bytes that differ from the reply, with
// null for a byte that is not sent; as a text it is the whole request. So `{ 9: 254 }` says that
// byte 9 came in as 0x89 and goes out as 254, because dtermSetpointWeight is 0x9897 and does not
// fit. Reserved bytes come in filled and go out as 0, which is why they are listed too.
checkRows([
  {
    reply: 'MSP_PID',
    bytes: '2d501e 2f5422 2d5000 323264 010203',
    state: {
      pids: [
        [45, 80, 30],
        [47, 84, 34],
        [45, 80, 0],
        [50, 50, 100],
        [1, 2, 3],
        ...Array<null[]>(5).fill([null, null, null]),
      ],
    },
    request: 'MSP_SET_PID',
    sent: `2d501e 2f5422 2d5000 323264 010203 ${'000000'.repeat(5)}`,
  },
  { reply: 'MSP_PIDNAMES', bytes: '524f4c4c3b 59', state: { pidNames: ['ROLL'] } },
  { reply: 'MSP_PID_CONTROLLER', bytes: 1, state: { pidController: { controller: 0x80 } } },
  {
    reply: 'MSP_PID_ADVANCED',
    api: ['1.44.0', '1.47.0'],
    bytes: 61,
    state: { advancedTuning: { ...advancedTuning, absoluteControlGain: 0x9d } },
    request: 'MSP_SET_PID_ADVANCED',
    sent: { 9: 254 },
  },
  {
    reply: 'MSP_PID_ADVANCED',
    api: ['1.48.0', '1.49.0'],
    bytes: 61,
    state: { advancedTuning: { ...advancedTuning, absoluteControlGain: 0 } },
    request: 'MSP_SET_PID_ADVANCED',
    sent: { 9: 254, 29: 0 },
  },
  {
    reply: 'MSP_RC_TUNING',
    api: ['1.44.0'],
    bytes: 23,
    state: {
      rcTuning: {
        ...rcTuning,
        dynamic_THR_PID: 1.33,
        dynamic_THR_breakpoint: 0x8988,
        throttle_HOVER: 0.5,
      },
    },
    request: 'MSP_SET_RC_TUNING',
  },
  {
    reply: 'MSP_RC_TUNING',
    api: ['1.45.0', '1.46.0'],
    bytes: 23,
    state: {
      rcTuning: {
        ...rcTuning,
        dynamic_THR_PID: 0,
        dynamic_THR_breakpoint: 0,
        throttle_HOVER: 0.5,
      },
    },
    request: 'MSP_SET_RC_TUNING',
    sent: { 5: 0, 8: 0, 9: 0 },
  },
  {
    reply: 'MSP_RC_TUNING',
    api: ['1.47.0', '1.49.0'],
    bytes: 24,
    state: { rcTuning: { ...rcTuning, throttle_HOVER: 1.51 } },
    request: 'MSP_SET_RC_TUNING',
    sent: { 5: 0, 8: 0, 9: 0 },
  },
  {
    reply: 'MSP_FILTER_CONFIG',
    api: ['1.44.0', '1.47.0'],
    bytes: 49,
    state: { filterConfig: { ...filterConfig, ...noRpmFilter } },
    request: 'MSP_SET_FILTER_CONFIG',
    sent: { 0: 0x94, 19: 0 },
  },
  {
    reply: 'MSP_FILTER_CONFIG',
    api: ['1.47.0'],
    bytes: 56,
    state: { filterConfig: { ...filterConfig, ...rpmFilter } },
    request: 'MSP_SET_FILTER_CONFIG',
    sent: { 0: 0x94, 19: 0, 49: null, 50: null, 51: null, 52: null, 53: null, 54: null, 55: null },
  },
  {
    reply: 'MSP_FILTER_CONFIG',
    api: ['1.48.0', '1.49.0'],
    bytes: 56,
    state: { filterConfig: { ...filterConfig, ...rpmFilter } },
    request: 'MSP_SET_FILTER_CONFIG',
    sent: { 0: 0x94, 19: 0 },
  },
  // Too short for the last three fields, though not for each of them.
  {
    reply: 'MSP_FILTER_CONFIG',
    api: ['1.48.0'],
    bytes: 'ff'.repeat(55),
    state: { filterConfig: noRpmFilter },
    request: 'MSP_SET_FILTER_CONFIG',
    sent: `${'ff'.repeat(19)} 00 ${'ff'.repeat(29)} ${'00'.repeat(7)}`,
  },

  {
    reply: 'MSP_SIMPLIFIED_TUNING',
    bytes: 53,
    state: {
      tuningSliders: {
        slider_pids_mode: 0x80,
        slider_master_multiplier: 0x81,
        slider_roll_pitch_ratio: 0x82,
        slider_i_gain: 0x83,
        slider_d_gain: 0x84,
        slider_pi_gain: 0x85,
        slider_dmax_gain: 0x86,
        slider_feedforward_gain: 0x87,
        slider_pitch_pi_gain: 0x88,
        slider_dterm_filter: 0x91,
        slider_dterm_filter_multiplier: 0x92,
        slider_gyro_filter: 0xa3,
        slider_gyro_filter_multiplier: 0xa4,
      },
      filterConfig: {
        dterm_lowpass_hz: 0x9493,
        dterm_lowpass2_hz: 0x9695,
        dterm_lowpass_dyn_min_hz: 0x9897,
        dterm_lowpass_dyn_max_hz: 0x9a99,
        gyro_lowpass_hz: 0xa6a5,
        gyro_lowpass2_hz: 0xa8a7,
        gyro_lowpass_dyn_min_hz: 0xaaa9,
        gyro_lowpass_dyn_max_hz: 0xacab,
      },
    },
    request: 'MSP_SET_SIMPLIFIED_TUNING',
    sent: `
      808182838485868788 0000000000000000
      9192 9394 9596 9798 999a 0000000000000000
      a3a4 a5a6 a7a8 a9aa abac 0000000000000000`,
  },
  {
    reply: 'MSP_CALCULATE_SIMPLIFIED_GYRO',
    bytes: 18,
    state: {
      tuningSliders: { slider_gyro_filter: 0x80, slider_gyro_filter_multiplier: 0x81 },
      filterConfig: { gyro_lowpass_hz: 0x8382, gyro_lowpass_dyn_max_hz: 0x8988 },
    },
    request: 'MSP_CALCULATE_SIMPLIFIED_GYRO',
    sent: '8081 8283 8485 8687 8889 0000000000000000',
  },
  {
    reply: 'MSP_CALCULATE_SIMPLIFIED_DTERM',
    bytes: 18,
    state: {
      tuningSliders: { slider_dterm_filter: 0x80, slider_dterm_filter_multiplier: 0x81 },
      filterConfig: { dterm_lowpass_hz: 0x8382, dterm_lowpass_dyn_max_hz: 0x8988 },
    },
    request: 'MSP_CALCULATE_SIMPLIFIED_DTERM',
    sent: '8081 8283 8485 8687 8889 0000000000000000',
  },
  {
    reply: 'MSP_VALIDATE_SIMPLIFIED_TUNING',
    bytes: '01 00 01',
    state: {
      tuningSliders: { slider_pids_valid: 1, slider_gyro_valid: 0, slider_dterm_valid: 1 },
    },
  },

  {
    reply: 'MSP_WING',
    bytes: 52,
    state: {
      wingConfig: {
        ...wingConfig,
        speed_curve_vref: 0xad,
        speed_curve_power: 0xae,
        speed_curve_min: 0xb0af,
        speed_curve_max: 0xb2b1,
        tpa_max_pitot_speed: 0xb3,
      },
    },
    request: 'MSP_SET_WING',
  },
  {
    reply: 'MSP_WING',
    bytes: 51,
    state: { wingConfig: { ...wingConfig, speed_curve_max: 0xb2b1, tpa_max_pitot_speed: 40 } },
  },
  // What the board does not know goes out as the defaults.
  {
    reply: 'MSP_WING',
    bytes: '00'.repeat(50),
    state: { wingConfig: { speed_curve_vref: 20, speed_curve_max: 200, tpa_max_pitot_speed: 40 } },
    request: 'MSP_SET_WING',
    sent: `${'00'.repeat(45)} 14 14 1900 c800 28`,
  },
])

// One reply with all three axes serves every mode, so the axes that a mode leaves out must stay
// untouched although their bytes are there.
test.each([
  { mode: 0, rows: 0 },
  { mode: 1, rows: 2 },
  { mode: 2, rows: 3 },
])('sliders in mode $mode move $rows axes', ({ mode, rows }) => {
  const board = connectedBoard('1.48.0')
  // Must be set before the reply arrives: the mode is looked up when the reply is read.
  board.tuningSliders.slider_pids_mode = mode
  // The request is the mode, the eight other sliders, still 0 on a fresh board, and 8 reserved
  // bytes: 17 in all.
  expect(requests('MSP_CALCULATE_SIMPLIFIED_PID')).toEqual([`0${mode}${'00'.repeat(16)}`])

  // Six bytes for each axis: three gains, one for dMax and two for feedforward, lowest byte first,
  // so that 05 06 is 0x605.
  receive('MSP_CALCULATE_SIMPLIFIED_PID', '010203 04 0506  111213 14 1516  212223 24 2526')
  const { dMaxRoll, feedforwardRoll, dMaxPitch, feedforwardPitch, dMaxYaw, feedforwardYaw } =
    board.advancedTuning
  // The results land in two parts of the state, so they are gathered by axis before they are
  // compared.
  const axes = [
    [board.pids[0], dMaxRoll, feedforwardRoll],
    [board.pids[1], dMaxPitch, feedforwardPitch],
    [board.pids[2], dMaxYaw, feedforwardYaw],
  ]
  const calculated = [
    [[1, 2, 3], 4, 0x605],
    [[0x11, 0x12, 0x13], 0x14, 0x1615],
    [[0x21, 0x22, 0x23], 0x24, 0x2625],
  ]
  expect(axes.slice(0, rows)).toEqual(calculated.slice(0, rows))
  // A fresh board has null gains and zeros for the rest, so anything else here means that an axis
  // was moved against the mode.
  expect(axes.slice(rows)).toEqual(Array(3 - rows).fill([[null, null, null], 0, 0]))
})

test('yaw keeps its gains when the answer comes after the sliders were made to move it', () => {
  const board = connectedBoard('1.48.0')
  board.pids[2] = [1, 2, 3]
  board.tuningSliders.slider_pids_mode = 2
  // Twelve bytes hold two axes, while mode 2 asks for three. The reader has to stop where the
  // bytes end instead of filling the yaw row from nothing.
  receive('MSP_CALCULATE_SIMPLIFIED_PID', '010203 04 0506  111213 14 1516')
  expect(board.pids.slice(1, 3)).toEqual([
    [0x11, 0x12, 0x13],
    [1, 2, 3],
  ])
})

test('gains may be texts, broken numbers or nothing; rows after the tenth are not ours', () => {
  const board = connectedBoard('1.48.0')
  // 33 bytes are eleven rows of three, one more than the state has room for.
  receive('MSP_PID', '01'.repeat(33))
  expect(board.pids).toHaveLength(10)
  // Both '45' and 45.8 go out as 45, which is 0x2d; an empty text goes out as 0.
  Object.assign(board.pids[0] ?? [], ['45', 45.8, ''])
  Object.assign(board.pids[1] ?? [], [null, undefined, 'x'])
  // The first row gives 2d 2d 00 and the second 00 00 00. The other eight go back as they came, 24
  // bytes of 01, which also shows that the eleventh row is not sent.
  expect(requests('MSP_SET_PID')).toEqual([`2d2d00000000${'01'.repeat(24)}`])
})

test('rates go back rounded, not cut', () => {
  const board = connectedBoard('1.44.0')
  // In floating point 0.29 * 100 is 28.999999999999996 and 0.57 * 100 is 56.99999999999999. Cut
  // off, they would go out as 28 and 56, and a rate nobody touched would drop by a hundredth.
  Object.assign(board.rcTuning, { RC_RATE: 1.55, RC_EXPO: 0.29, throttle_MID: 0.57 })
  // 0x9b is 155, 0x1d is 29 and 0x39 is 57. The four zeros between them are the roll, pitch and
  // yaw rates and dynamic_THR_PID, which 1.44 still carries.
  expect(requests('MSP_SET_RC_TUNING')[0]).toMatch(/^9b1d0000000039/)
})

test('a profile is copied', () => {
  const board = connectedBoard('1.48.0')
  // Three different values, so that swapping the two profiles would show: the target goes out
  // before the source.
  board.copyProfile = { type: 1, dstProfile: 2, srcProfile: 3 }
  expect(requests('MSP_COPY_PROFILE')).toEqual(['010203'])
})
