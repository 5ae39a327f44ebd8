/**
 * The firmware's debug modes by API version, oldest version first; a name's position is the number
 * by which the board and the log header know the mode.
 *
 * Unconfirmed are the positions from 6 on in 1.45.0 and 1.46.0, and from 7 on in later versions. Logs
 * that carry `debug_mode_name` do not depend on these numbers.
 */

// prettier-ignore
const api144 = [
  'NONE', 'CYCLETIME', 'BATTERY', 'GYRO_FILTERED', 'ACCELEROMETER', 'PIDLOOP', 'GYRO_SCALED',
  'RC_INTERPOLATION', 'ANGLERATE', 'ESC_SENSOR', 'SCHEDULER', 'STACK', 'ESC_SENSOR_RPM',
  'ESC_SENSOR_TMP', 'ALTITUDE', 'FFT', 'FFT_TIME', 'FFT_FREQ', 'RX_FRSKY_SPI', 'RX_SFHSS_SPI',
  'GYRO_RAW', 'DUAL_GYRO_RAW', 'DUAL_GYRO_DIFF', 'MAX7456_SIGNAL', 'MAX7456_SPICLOCK', 'SBUS',
  'FPORT', 'RANGEFINDER', 'RANGEFINDER_QUALITY', 'LIDAR_TF', 'ADC_INTERNAL', 'RUNAWAY_TAKEOFF',
  'SDIO', 'CURRENT_SENSOR', 'USB', 'SMARTAUDIO', 'RTH', 'ITERM_RELAX', 'ACRO_TRAINER',
  'RC_SMOOTHING', 'RX_SIGNAL_LOSS', 'RC_SMOOTHING_RATE', 'ANTI_GRAVITY', 'DYN_LPF',
  'RX_SPEKTRUM_SPI', 'DSHOT_RPM_TELEMETRY', 'RPM_FILTER', 'D_MIN', 'AC_CORRECTION', 'AC_ERROR',
  'DUAL_GYRO_SCALED', 'DSHOT_RPM_ERRORS', 'CRSF_LINK_STATISTICS_UPLINK',
  'CRSF_LINK_STATISTICS_PWR', 'CRSF_LINK_STATISTICS_DOWN', 'BARO', 'GPS_RESCUE_THROTTLE_PID',
  'DYN_IDLE', 'FEEDFORWARD_LIMIT', 'FEEDFORWARD', 'BLACKBOX_OUTPUT', 'GYRO_SAMPLE', 'RX_TIMING',
  'D_LPF', 'VTX_TRAMP', 'GHST', 'SCHEDULER_DETERMINISM', 'TIMING_ACCURACY', 'RX_EXPRESSLRS_SPI',
  'RX_EXPRESSLRS_PHASELOCK', 'RX_STATE_TIME',
]

// prettier-ignore
const api145 = [
  ...api144.toSpliced(api144.indexOf('SCHEDULER_DETERMINISM'), 0, 'GHST_MSP'),
  'GPS_RESCUE_VELOCITY', 'GPS_RESCUE_HEADING', 'GPS_RESCUE_TRACKING', 'GPS_CONNECTION', 'ATTITUDE',
]

// prettier-ignore
const api146 = [
  ...api145,
  'VTX_MSP', 'GPS_DOP', 'FAILSAFE', 'GYRO_CALIBRATION', 'ANGLE_MODE', 'ANGLE_TARGET',
  'CURRENT_ANGLE', 'DSHOT_TELEMETRY_COUNTS', 'RPM_LIMIT', 'RC_STATS', 'MAG_CALIB',
  'MAG_TASK_RATE', 'EZLANDING', 'TPA', 'S_TERM', 'SPA', 'TASK', 'GIMBAL', 'WING_SETPOINT',
]

const renamedIn147 = new Map([
  ['DUAL_GYRO_RAW', 'MULTI_GYRO_RAW'],
  ['DUAL_GYRO_DIFF', 'MULTI_GYRO_DIFF'],
  ['DUAL_GYRO_SCALED', 'MULTI_GYRO_SCALED'],
  ['D_MIN', 'D_MAX'],
  ['GPS_RESCUE_THROTTLE_PID', 'AUTOPILOT_ALTITUDE'],
])

const api147 = [
  ...api146.filter((name) => name !== 'GYRO_SCALED').map((name) => renamedIn147.get(name) ?? name),
  'OPTICALFLOW',
  'AUTOPILOT_POSITION',
  'CHIRP',
  'FLASH_TEST_PRBS',
  'MAVLINK_TELEMETRY',
]

const api148 = [
  ...api147.map((name) => (name === 'AUTOPILOT_POSITION' ? 'AUTOPILOT_PID' : name)),
  'AUTOPILOT_STOP',
  'POSITION_NAV',
  'PITOT',
]

const api149 = [...api148, 'POSITION_EST']

export const debugModeLists = {
  '1.44.0': api144,
  '1.45.0': api145,
  '1.46.0': api146,
  '1.47.0': api147,
  '1.48.0': api148,
  '1.49.0': api149,
} as const satisfies Record<string, readonly string[]>
