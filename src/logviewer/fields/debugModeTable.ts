/*
 * Says, for each firmware version, how a debug mode's eight fields are labelled and in which
 * quantities their numbers are read. Rows of labels pass through `mode`, which splits them into a
 * label record and a list of quantities. Each version's table spreads the one before it and then
 * overrides what changed, so an edit to an entry also reaches every later table that does not
 * replace it. Everything is built once when the module loads, and versions share the same entry
 * objects, so entries must not be changed in place.
 */
import type { DebugListVersion } from './debugModes'
import {
  acceleration,
  dshotRpm,
  fftStep,
  gyroRate,
  hundreds,
  idleFrequency,
  jerk,
  motorFrequency,
  nothing,
  scaled,
  throttle,
  whole,
  type Quantity,
} from './debugQuantities'

/**
 * A mode's title under "debug[all]", and under "debug[0]" to "debug[7]" the labels of the fields that
 * have a meaning. "[dbg-axis]" stands for the axis chosen on the board, " * 100" tells that the
 * firmware multiplied the value.
 */
export type DebugLabels = Readonly<Record<string, string>>

/** What a debug mode records. */
interface DebugMode {
  /** None for a mode that the firmware no longer offers; its old logs still need the quantities. */
  labels?: DebugLabels
  /** By field number, for all eight. */
  quantities: Quantity[]
}

/**
 * The position in the list is the field number, so a field without a meaning needs an empty string
 * to hold its place when others follow. A plain string leaves the quantity to the mode's defaults,
 * while a pair sets it for that field alone, as in TIMING_ACCURACY, where two empty strings put
 * "Gyro Cycles Std Dev" at field 7.
 */
type Field = string | [label: string, quantity: Quantity]

/** Labels by field number; empty for a field without a meaning. */
export const makeDebugLabels = (title: string, labels: string[]): DebugLabels =>
  Object.fromEntries([
    ['debug[all]', title],
    ...labels.map((label, index) => [`debug[${index}]`, label]).filter(([, label]) => label),
  ])

/**
 * Every slot holds the same quantity object, but the array is new on each call. Callers that need
 * one field to differ use `with`, which returns a changed copy and throws when the index is
 * outside the eight.
 */
const all = (quantity: Quantity): Quantity[] => Array<Quantity>(8).fill(quantity)

/** Fields that name no quantity take theirs from `quantities`. */
function mode(title: string, fields: Field[], quantities = all(whole())) {
  // A plain string becomes a tuple of one element, so that reading its second element below gives
  // undefined and the default quantity steps in.
  const rows = fields.map((field) => (typeof field === 'string' ? ([field] as const) : field))
  // The quantities are counted by the defaults and not by the rows, which keeps all eight even
  // when fewer fields are labelled. For CYCLETIME, field 0 is a plain string and takes the default
  // in μS, field 1 brings its own percent, and fields 2 to 7 have no row and fall back to μS as
  // well. SDIO passes no rows at all and still gets its title and eight whole numbers. A ninth row
  // would get a label but no quantity.
  return {
    labels: makeDebugLabels(
      title,
      rows.map(([label]) => label),
    ),
    quantities: quantities.map((quantity, index) => rows[index]?.[1] ?? quantity),
  }
}

/**
 * Leaving out `labels` is what hides a mode: getDebugFieldLabels skips such entries. A later table
 * has to override the mode with this explicitly, because the spread of the earlier table would
 * otherwise carry the labels on. The array is stored as given, so several retired modes share
 * `gyroRates`.
 */
const retired = (quantities: Quantity[]): DebugMode => ({ quantities })

/**
 * Derives the older, shorter form of a mode from its full one. The extra 1 is for the title, which
 * makeDebugLabels puts first, so a count of 2 for BATTERY keeps "debug[all]", "debug[0]" and
 * "debug[1]". It counts the labels that exist, not field numbers: GPS_RESCUE_HEADING has no label
 * for field 4, so a count of 5 would keep field 5. The quantities stay complete, so a field whose
 * label was cut is still read in the unit of the full form. Retired modes do not fit the parameter
 * type, as they have no labels.
 */
const withFirstLabels = (count: number, { labels, quantities }: Required<DebugMode>) => ({
  labels: Object.fromEntries(Object.entries(labels).slice(0, 1 + count)),
  quantities,
})

/**
 * Motors are numbered from 1 in the label but from 0 as fields, so "Motor 1 - RPM" belongs to
 * "debug[0]". The modes that pass 4 leave fields 4 to 7 unlabelled.
 */
const motors = (count: number, label: string) =>
  Array.from({ length: count }, (_, index) => `Motor ${index + 1} - ${label}`)

/**
 * Fills fields 0, 1 and 2 in the order roll, pitch, yaw; "Gyro Scaled" becomes "Gyro Scaled
 * [roll]" for field 0. Modes that record X, Y and Z, or two gyros, spell out their labels instead.
 */
const axes = (label: string) => ['roll', 'pitch', 'yaw'].map((axis) => `${label} [${axis}]`)

/**
 * The quantities from here to `dBm` show the recorded number in its own unit. Each suffix brings
 * its own leading space, as it directly follows the number. These objects are shared by many
 * modes, so a change to one alters every field that names it.
 */
const percent = whole(' %')
const hertz = whole(' Hz')
const degrees = whole(' °')
const degreesPerSecond = whole(' °/s')
const microseconds = whole(' μS')
const dBm = whole(' dBm')
/**
 * The first argument is how many recorded units make one displayed unit, the second how many
 * decimals are shown: a recorded 125 stands for 12.5 μS. The divisor must match what the firmware
 * records, since nothing in the table would reveal a wrong one.
 */
const tenthsOfMicrosecond = scaled(10, 1, ' μS')
/**
 * The recorded number is in microseconds, so a receiver frame interval of 4000 stands for 4 ms.
 */
const milliseconds = scaled(1000, 2, ' ms')
const tenthsOfDegree = scaled(10, 1, ' °')
/**
 * Needed beside `tenthsOfDegree` because modes differ in precision: the same recorded 900 stands
 * for 90 ° in tenths but for 9 ° in hundredths. The two are easily confused within
 * GPS_RESCUE_HEADING, which uses both.
 */
const hundredthsOfDegree = scaled(100, 1, ' °')
const tenthsOfDegreePerSecond = scaled(10, 1, ' °/s')
const tenthsOfVolt = scaled(10, 1, ' V')
/**
 * The recorded number is in centimetres, so 1250 stands for 12.5 m. Fields labelled with "cm",
 * such as those of RANGEFINDER, do not use this and keep the plain recorded number.
 */
const metres = scaled(100, 2, ' m')
const metresPerSecond = scaled(100, 2, ' m/s')
const metresPerSecondSquared = scaled(100, 2, ' m/s/s')
/**
 * Has the divisor of `metres` but one decimal fewer. The GPS rescue modes use it, while the
 * altitude and autopilot modes use the finer one.
 */
const roughMetres = scaled(100, 1, ' m')
const roughSpeed = scaled(100, 1, ' m/s')
/**
 * Has no suffix, as it stands for a factor: a recorded 1000 is 1, and 850 is 0.85.
 */
const ratio = scaled(1000, 3)
// Graph ranges of this one are kept in the recorded number.
const landingPercent: Quantity = { format: scaled(100, 2, ' %').format }

/**
 * Field 4 is a percentage because GYRO_SAMPLE records the CPU load there, next to four gyro rates.
 * The other gyro modes that share this list put no label on field 4, so the exception does not
 * touch their labelled fields. Any new mode with a gyro rate in field 4 has to name `gyroRate` for
 * it.
 */
const gyroRates = all(gyroRate).with(4, percent)
/**
 * Follows the field order of BARO: state, pressure, temperature, altitude. A recorded 2350 in
 * field 2 therefore stands for 23.5 °C. NONE and the retired AIRMODE use the same list, so
 * changing it for BARO changes how their fields are read too. Fields 4 to 7 remain plain whole
 * numbers.
 */
const barometer = all(whole())
  .with(1, whole(' hPa'))
  .with(2, scaled(100, 2, ' °C'))
  .with(3, metres)

/** Modes that use more fields from 1.46.0 on; the first ones kept their meaning. */
const grownIn146 = {
  ATTITUDE: mode('Attitude', [
    'Roll Angle',
    'Pitch Angle',
    'Ground Speed Ratio',
    'Heading Error',
    'Velocity To Home',
    'Heading Gain',
    'GPS Ground Course',
    'Yaw Attitude',
  ]),
  GPS_RESCUE_THROTTLE_PID: mode('GPS Rescue throttle PIDs', [
    'Throttle P',
    'Throttle D',
    ['Altitude', roughMetres],
    ['Target altitude', roughMetres],
    'Throttle I',
    'Throttle Feedforward',
    'Hover Throttle',
    'Throttle Adjustment',
  ]),
  BATTERY: mode('Debug Battery', [
    'Battery Volt ADC',
    ['Battery Volt', tenthsOfVolt],
    ['Sag Comp Battery Goodness', percent],
    'Voltage Stable Bits / Sag Attenuation',
    'Voltage Is Stable',
    'Voltage From Battery',
    ['Battery Volt (Prev Filtered)', tenthsOfVolt],
    'Voltage State',
  ]),
  GPS_CONNECTION: mode('GPS Connection', [
    'Nav Model',
    'Nav Data Interval',
    'Task Interval',
    ['Baud Rate', hundreds],
    'Receiver State',
    'Command Being Sent',
    'Acknowledge State',
    'Receive Buffer Bytes',
  ]),
  GPS_RESCUE_VELOCITY: mode('GPS Rescue Velocity', [
    'Velocity P',
    'Velocity D',
    ['Velocity To Home', roughSpeed],
    ['Target Velocity To Home', roughSpeed],
    'Velocity I',
    ['Pitch Angle Adjustment', hundredthsOfDegree],
    ['Velocity Error', roughSpeed],
    'Rescue Phase',
  ]),
  GPS_RESCUE_HEADING: mode('GPS Rescue Heading', [
    ['Ground Speed', roughSpeed],
    ['GPS Ground Course', tenthsOfDegree],
    ['Yaw Attitude', tenthsOfDegree],
    ['Direction To Home', tenthsOfDegree],
    '',
    'Roll Mix Attenuator',
    ['Roll Angle Adjustment * 100', hundredthsOfDegree],
    ['Yaw Rate Correction', degreesPerSecond],
  ]),
  GPS_RESCUE_TRACKING: mode('GPS Rescue Tracking', [
    ['Velocity To Home', roughSpeed],
    ['Target Vertical Velocity', roughSpeed],
    ['Current Altitude', roughMetres],
    ['Target Altitude', roughMetres],
    ['Yaw Attitude', tenthsOfDegree],
    ['Direction To Home', tenthsOfDegree],
    '',
    ['Roll Angle Adjustment * 100', hundredthsOfDegree],
  ]),
}

/** The same from a later version on. */
const grownLater = {
  EZLANDING: mode(
    'EZ Landing',
    ['Landing Factor', 'Adjusted Throttle', 'Upper Limit', 'Stick Limit', 'Speed Limit'],
    all(landingPercent),
  ),
  GYRO_SAMPLE: mode(
    'Gyro Sample',
    [
      'Gyro before downsampling [dbg-axis]',
      'Gyro after downsampling [dbg-axis]',
      'Gyro after RPM [dbg-axis]',
      'Gyro after all filtering [dbg-axis]',
      'CPU Load at Sample',
    ],
    gyroRates,
  ),
}

/**
 * The base that all later tables spread, used as it stands for both 1.44.0 and 1.45.0. Modes that
 * gained fields later are cut from their full form with `withFirstLabels`, so wording and
 * quantities are kept in one place. The group at the end was already retired here and carries
 * quantities only. Later tables also pick entries from this object by name, such as ITERM_RELAX
 * and DUAL_GYRO_RAW. It has no type annotation, which lets the compiler know which entries have
 * labels; `withFirstLabels` depends on that.
 */
const api144 = {
  NONE: mode(
    'Debug [all]',
    Array.from({ length: 8 }, (_, index) => `Debug [${index}]`),
    barometer,
  ),
  CYCLETIME: mode('Debug Cycle Time', ['Cycle Time', ['CPU Load', percent]], all(whole('μS'))),
  BATTERY: withFirstLabels(2, grownIn146.BATTERY),
  GYRO_FILTERED: mode('Debug Gyro Filtered', axes('Gyro Filtered'), gyroRates),
  ACCELEROMETER: mode('Debug Accelerometer', [
    ['Accel. [X]', acceleration],
    ['Accel. [Y]', acceleration],
    ['Accel. Magnitude * 1000', scaled(1000, 2, ' g')],
    ['Jerk', jerk],
    ['Jerk Magnitude * 1000', scaled(1000, 2, ' g/s')],
  ]),
  PIDLOOP: mode(
    'Debug PID Loop',
    ['Wait Time', 'Sub Task Time', 'PID Time', 'Motor Update Time'],
    all(microseconds),
  ),
  GYRO_SCALED: mode('Debug Gyro Scaled', axes('Gyro Scaled'), gyroRates),
  RC_INTERPOLATION: mode('Debug RC Interpolation', [
    'Raw RC Command [roll]',
    ['RX Frame Interval', microseconds],
    'Interpolation Steps',
    ['Setpoint [roll]', degreesPerSecond],
  ]),
  ANGLERATE: mode('Debug Angle Rate', axes('Angle Rate'), all(degreesPerSecond)),
  ESC_SENSOR: mode('ESC Sensor', [
    'Motor Number',
    'Timeouts',
    'Checksum Errors',
    ['Data Age', whole(' ms')],
  ]),
  SCHEDULER: mode('Scheduler', ['', '', 'Schedule Time', 'Task Time'], all(microseconds)),
  STACK: mode('Stack', ['Stack Highest Address', 'Stack Lowest Address', 'Stack Address']),
  ESC_SENSOR_RPM: mode('ESC Sensor RPM', motors(4, 'RPM'), all(whole(' rpm'))),
  ESC_SENSOR_TMP: mode('ESC Sensor Temperature', motors(4, 'Temperature'), all(whole(' °C'))),
  ALTITUDE: mode('Altitude', [
    'GPS Trust * 100',
    ['Baro Altitude', metres],
    ['GPS Altitude', metres],
    ['Vario', metres],
  ]),
  FFT: mode('Debug FFT', [
    ['Gyro Pre Dyn Notch [dbg-axis]', gyroRate],
    ['Gyro Post Dyn Notch [dbg-axis]', gyroRate],
    ['Gyro Downsampled [dbg-axis]', gyroRate],
  ]),
  FFT_TIME: mode('Debug FFT Time', [
    ['Calculation Step', fftStep],
    ['Step Duration', whole(' μs')],
  ]),
  FFT_FREQ: mode(
    'Debug FFT FREQ',
    [
      'Notch 1 Center Freq [dbg-axis]',
      'Notch 2 Center Freq [dbg-axis]',
      'Notch 3 Center Freq [dbg-axis]',
      ['Gyro Pre Dyn Notch [dbg-axis]', gyroRate],
    ],
    all(hertz),
  ),
  RX_FRSKY_SPI: mode('RX FrSky SPI', ['Loop Time', 'Packets', 'Missing Packets', 'State']),
  RX_SFHSS_SPI: mode('RX SFHSS SPI', ['State', 'Missing Packets', 'Offset Max', 'Offset Min']),
  GYRO_RAW: mode('Debug Gyro Raw', ['Gyro Raw [X]', 'Gyro Raw [Y]', 'Gyro Raw [Z]']),
  DUAL_GYRO_RAW: mode(
    'Debug Dual Gyro Raw',
    ['Gyro 1 Raw [roll]', 'Gyro 1 Raw [pitch]', 'Gyro 2 Raw [roll]', 'Gyro 2 Raw [pitch]'],
    gyroRates,
  ),
  DUAL_GYRO_COMBINED: mode(
    'Debug Dual Combined',
    ['Not Used', 'Gyro Filtered [roll]', 'Gyro Filtered [pitch]'],
    gyroRates,
  ),
  DUAL_GYRO_DIFF: mode('Debug Dual Gyro Diff', axes('Gyro 1 - Gyro 2'), gyroRates),
  MAX7456_SIGNAL: mode('MAX7456 Signal', ['Video Mode', 'Signal Sense', 'Restarts', 'Rows']),
  MAX7456_SPICLOCK: mode('MAX7456 SPI Clock', ['Overclocked', 'Device Type', 'Clock Divisor']),
  SBUS: mode('SBus Receiver', ['Frame Flags', 'State Flags', ['Frame Time', microseconds]]),
  FPORT: mode('FPort', ['Frame Interval', 'Frame Errors', 'Last Error', 'Telemetry Interval']),
  RANGEFINDER: mode('Rangefinder', ['Raw Distance cm', 'Altitude cm', 'Signal Strength']),
  RANGEFINDER_QUALITY: mode('Rangefinder Quality', [
    'Raw Altitude cm',
    'Limits Reached',
    'Reading Is Reliable',
  ]),
  LIDAR_TF: mode('Lidar TF', ['Distance cm', 'Signal Strength', 'Status']),
  ADC_INTERNAL: mode('ADC Internal', [
    'Core Temperature',
    'Reference Sample',
    'Temperature Sample',
    'Reference Voltage mV',
  ]),
  RUNAWAY_TAKEOFF: mode('Runaway Takeoff', [
    'Enabled',
    'Activating Delay',
    'Deactivating Delay',
    'Deactivating Time',
  ]),
  SDIO: mode('Debug SDIO', []),
  CURRENT_SENSOR: mode('Current Sensor', ['Sensor Voltage mV', 'Current cA', 'Drawn mAh']),
  USB: mode('USB', ['Cable In', 'Port Connected']),
  SMARTAUDIO: mode('Smart Audio', ['Version And Mode', 'Channel', 'Frequency', 'Power']),
  RTH: mode('Return To Home', ['Throttle', 'Pitch Angle', 'Altitude Adjustment', 'Rescue Phase']),
  ITERM_RELAX: mode('I-term Relax', [
    ['Setpoint HPF [roll]', degreesPerSecond],
    ['I Relax Factor [roll]', percent],
    ['Relaxed I Error [roll]', degreesPerSecond],
    ['Axis Error [roll]', tenthsOfDegree],
  ]),
  ACRO_TRAINER: mode('Acro Trainer', [
    'Current Angle [dbg-axis] * 10',
    'Axis State',
    'Correction',
    'Projected Angle [dbg-axis] * 10',
  ]),
  RC_SMOOTHING: mode('Debug RC Smoothing', [
    'Raw RC Command [dbg-axis]',
    'Raw RC Derivative',
    'Smoothed RC Derivative',
    ['RX Frame Interval', milliseconds],
  ]),
  RX_SIGNAL_LOSS: mode('RX Signal Loss', ['Signal Received', 'Failsafe', '', 'Throttle Channel']),
  RC_SMOOTHING_RATE: mode('Debug RC Smoothing Rate', [
    ['Current RX Frame Interval', milliseconds],
    'Training Steps',
    ['Average RX Frame Interval', milliseconds],
    'Sampling State',
  ]),
  ANTI_GRAVITY: mode('I-term Relax', [
    'Base I gain * 1000',
    'Final I gain * 1000',
    'P gain [roll] * 1000',
    'P gain [pitch] * 1000',
  ]),
  DYN_LPF: mode(
    'Debug Dyn LPF',
    [
      ['Gyro Scaled [dbg-axis]', gyroRate],
      'Notch Center [dbg-axis]',
      'Lowpass Cutoff',
      ['Gyro Pre Dyn Notch [dbg-axis]', gyroRate],
    ],
    all(hertz),
  ),
  RX_SPEKTRUM_SPI: mode('RX Spektrum SPI', ['Loop Time', 'Packets', 'Missing Packets', 'State']),
  DSHOT_RPM_TELEMETRY: mode('DShot Telemetry RPM', motors(8, 'DShot'), all(dshotRpm)),
  RPM_FILTER: mode('RPM Filter', motors(4, 'Filter Frequency'), all(motorFrequency)),
  D_MAX: mode('D Max', [
    ['Gyro Factor [roll]', percent],
    ['Setpoint Factor [roll]', percent],
    ['Actual D [roll]', scaled(10, 1)],
    ['Actual D [pitch]', scaled(10, 1)],
  ]),
  AC_CORRECTION: mode(
    'Absolute Control Correction',
    axes('AC Correction'),
    all(tenthsOfDegreePerSecond),
  ),
  AC_ERROR: mode('Absolute Control Error', axes('AC Error'), all(tenthsOfDegree)),
  DUAL_GYRO_SCALED: mode(
    'Debug Dual Gyro Scaled',
    [
      'Gyro 1 Scaled [roll]',
      'Gyro 1 Scaled [pitch]',
      'Gyro 2 Scaled [roll]',
      'Gyro 2 Scaled [pitch]',
    ],
    gyroRates,
  ),
  DSHOT_RPM_ERRORS: mode('DShot RPM Errors', motors(4, 'Telemetry Errors * 100')),
  CRSF_LINK_STATISTICS_UPLINK: mode('CRSF Uplink', [
    'Uplink RSSI 1',
    'Uplink RSSI 2',
    'Uplink Link Quality',
    'RF Mode',
  ]),
  CRSF_LINK_STATISTICS_PWR: mode('CRSF Power', ['Active Antenna', 'Uplink SNR', 'TX Power']),
  CRSF_LINK_STATISTICS_DOWN: mode('CRSF Downlink', [
    'Downlink RSSI',
    'Downlink Link Quality',
    'Downlink SNR',
  ]),
  BARO: mode(
    'Debug Barometer',
    ['Baro State', 'Baro Pressure', 'Baro Temperature', 'Baro Altitude'],
    barometer,
  ),
  GPS_RESCUE_THROTTLE_PID: withFirstLabels(4, grownIn146.GPS_RESCUE_THROTTLE_PID),
  DYN_IDLE: mode('Dynamic Idle', [
    'Dyn Idle P',
    'Dyn Idle I',
    'Dyn Idle D',
    ['Slowest Motor', idleFrequency],
  ]),
  FEEDFORWARD_LIMIT: mode(
    'Feedforward Limit',
    ['Feedforward Input', 'Feedforward After Limit', 'Feedforward Limit'].map((label): Field => [
      `${label} [roll]`,
      tenthsOfDegreePerSecond,
    ]),
  ),
  FEEDFORWARD: mode('Feedforward', [
    ['Setpoint Unsmoothed [dbg-axis]', degreesPerSecond],
    ['Setpoint Delta', tenthsOfDegreePerSecond],
    ['Boost', tenthsOfDegreePerSecond],
    'RC Command Delta',
  ]),
  BLACKBOX_OUTPUT: mode('Blackbox Output', [
    'Bytes Per Second',
    'Most Bytes Per Second',
    'Dropouts',
    'Free Transmit Bytes',
  ]),
  GYRO_SAMPLE: withFirstLabels(3, grownLater.GYRO_SAMPLE),
  RX_TIMING: mode('RX Timing', [
    ['Frame Interval', milliseconds],
    ['Frame Age', milliseconds],
  ]),
  D_LPF: mode('D-term Lowpass', [
    'Unfiltered D [roll]',
    'Unfiltered D [pitch]',
    'Filtered D [roll]',
    'Filtered D [pitch]',
  ]),
  VTX_TRAMP: mode('Tramp VTX', ['Status', 'Reply Code', 'Pending Changes', 'Retries']),
  GHST: mode('Ghost Receiver', [
    'Checksum Errors',
    'Unknown Frames',
    ['RSSI', dBm],
    ['Link Quality', percent],
  ]),
  GHST_MSP: mode('Ghost MSP', ['Frames', 'Frames With MSP', 'Reply Bytes']),
  SCHEDULER_DETERMINISM: mode('Scheduler Determinism', [
    ['Gyro Cycle Start', tenthsOfMicrosecond],
    'Late Task Number',
    ['Late Task Delay', tenthsOfMicrosecond],
    ['Gyro Clock Skew', tenthsOfMicrosecond],
  ]),
  TIMING_ACCURACY: mode('Timing Accuracy', [
    ['CPU Busy', percent],
    'Late Tasks per second',
    ['Total delay in last second', tenthsOfMicrosecond],
    'Total Tasks per second',
    ['Late Task Percentage', scaled(100, 2, ' %')],
    '',
    '',
    ['Gyro Cycles Std Dev', scaled(100, 2, ' μS')],
  ]),
  RX_EXPRESSLRS_SPI: mode('RX ExpressLRS SPI', [
    'Lost Connections',
    ['RSSI', dBm],
    ['SNR', whole(' dB')],
    ['Uplink Link Quality', percent],
  ]),
  RX_EXPRESSLRS_PHASELOCK: mode('RX ExpressLRS Phase Lock', [
    ['Phase Offset', microseconds],
    ['Phase Offset Filtered', microseconds],
    'Frequency Offset',
    ['Phase Shift', microseconds],
  ]),
  RX_STATE_TIME: mode(
    'RX State Time',
    [0, 1, 2, 3].map((state) => `Longest Time In State ${state}`),
  ),
  GPS_RESCUE_VELOCITY: withFirstLabels(4, grownIn146.GPS_RESCUE_VELOCITY),
  GPS_RESCUE_HEADING: withFirstLabels(4, grownIn146.GPS_RESCUE_HEADING),
  GPS_RESCUE_TRACKING: withFirstLabels(4, grownIn146.GPS_RESCUE_TRACKING),
  GPS_CONNECTION: withFirstLabels(4, grownIn146.GPS_CONNECTION),
  ATTITUDE: withFirstLabels(2, grownIn146.ATTITUDE),
  VTX_MSP: mode('VTX MSP', ['Packets', 'Device Ready', 'Device Type', 'Settings Changed']),
  GPS_DOP: mode(
    'GPS Dilution Of Precision',
    [['Satellites', whole()], 'Position DOP', 'Horizontal DOP', 'Vertical DOP'],
    all(scaled(100, 2)),
  ),
  FAILSAFE: mode('Failsafe', [
    'Failsafe Phase',
    'Failsafe Condition',
    'Receiving Data',
    'Failsafe Active',
  ]),
  GYRO_CALIBRATION: mode('Gyro Calibration', [
    'Gyro Deviation [X]',
    'Gyro Deviation [Y]',
    'Gyro Deviation [Z]',
    'Cycles Left',
  ]),
  ANGLE_MODE: mode('Angle Mode', [
    ['Target Angle [dbg-axis]', tenthsOfDegree],
    ['Angle Error [dbg-axis]', tenthsOfDegree],
    ['Angle Feedforward [dbg-axis]', tenthsOfDegreePerSecond],
    ['Current Angle [dbg-axis]', tenthsOfDegree],
  ]),
  ANGLE_TARGET: mode('Angle Target', [
    'Target Angle [dbg-axis]',
    'Target Angle Sine * 1000',
    'Target Angle Limited [dbg-axis]',
  ]),
  CURRENT_ANGLE: mode('Current Angle', axes('Current Angle')),
  DSHOT_TELEMETRY_COUNTS: mode('DShot Telemetry Counts', motors(4, 'Telemetry Packets')),
  RPM_LIMIT: mode('RPM Limit', [
    'Average RPM',
    'Average RPM Smoothed',
    'Throttle Factor * 100',
    'Throttle * 100',
    'RPM Error',
    'RPM Limit P * 100',
    'RPM Limit I * 100',
    'RPM Limit D * 100',
  ]),
  RC_STATS: mode('RC Stats', [
    'Average Throttle',
    'Full Throttle Time s',
    'Longest Full Throttle Time s',
    'Throttle Above Idle',
  ]),
  MAG_CALIB: mode('Compass Calibration', [
    'Compass [X]',
    'Compass [Y]',
    'Compass [Z]',
    'Field Strength',
    'Estimated Bias [X]',
    'Estimated Bias [Y]',
    'Estimated Bias [Z]',
    'Forgetting Factor',
  ]),
  MAG_TASK_RATE: mode('Compass Task Rate', [
    'Task Rate',
    'Data Interval',
    'Execution Time',
    'Bus Busy',
    'Read State',
  ]),
  EZLANDING: withFirstLabels(4, grownLater.EZLANDING),
  TPA: mode('Throttle PID Attenuation', [['TPA Factor', ratio]]),
  S_TERM: mode('S-term', axes('S-term')),
  SPA: mode('Setpoint PID Attenuation', axes('SPA Factor')),
  TASK: mode('Task', [
    'Task Rate',
    'Longest Execution Time',
    'Execution Time',
    'Average Execution Time',
  ]),
  GIMBAL: mode('Gimbal', [
    'Head Tracker [roll]',
    'Head Tracker [pitch]',
    'Head Tracker [yaw]',
    'Gimbal [roll]',
    'Gimbal [pitch]',
    'Gimbal [yaw]',
  ]),
  WING_SETPOINT: mode('Wing Setpoint', [
    'Setpoint [roll] * 10',
    'Adjusted Setpoint [roll] * 10',
    'Setpoint [pitch] * 10',
    'Adjusted Setpoint [pitch] * 10',
    'Setpoint [yaw] * 10',
    'Adjusted Setpoint [yaw] * 10',
  ]),

  GYRO: retired(gyroRates),
  DUAL_GYRO: retired(gyroRates),
  NOTCH: retired(gyroRates),
  AIRMODE: retired(barometer),
  MIXER: retired(all(throttle)),
  VELOCITY: retired(all(nothing)),
  DFILTER: retired(all(nothing)),
}

/**
 * The order of the two spreads matters: the full forms come second and replace the shortened ones
 * of the base. BATTERY thus goes from two labelled fields to eight, while its quantities are the
 * same in both. EZLANDING and GYRO_SAMPLE stay shortened here, because they grow only in later
 * tables.
 */
const api146 = { ...api144, ...grownIn146 }

/**
 * The retired DUAL_GYRO modes live on under MULTI_GYRO names, whose entries are taken from
 * `api144` because the ones in this table have lost their labels. DUAL_GYRO_COMBINED has no such
 * successor and stays as it was. Some modes moved their fields: in FFT_FREQ the gyro signal goes
 * from field 3 to field 0 and seven notches follow in fields 1 to 7, so reading a log with the
 * wrong version's table would show a rate as a frequency. An entry that is overridden replaces the
 * earlier one whole, quantities included, so unchanged fields must be listed again.
 */
const api147 = {
  ...api146,
  GPS_RESCUE_THROTTLE_PID: retired(grownIn146.GPS_RESCUE_THROTTLE_PID.quantities),
  GYRO_SCALED: retired(gyroRates),
  DUAL_GYRO_RAW: retired(gyroRates),
  DUAL_GYRO_DIFF: retired(gyroRates),
  DUAL_GYRO_SCALED: retired(gyroRates),
  MULTI_GYRO_RAW: api144.DUAL_GYRO_RAW,
  MULTI_GYRO_DIFF: api144.DUAL_GYRO_DIFF,
  MULTI_GYRO_SCALED: api144.DUAL_GYRO_SCALED,
  FFT_FREQ: mode(
    'Debug FFT FREQ',
    [
      ['Gyro Pre Dyn Notch [dbg-axis]', gyroRate],
      ...[1, 2, 3, 4, 5, 6, 7].map((notch) => `Notch ${notch} Center Freq [dbg-axis]`),
    ],
    all(hertz),
  ),
  AUTOPILOT_ALTITUDE: mode('Autopilot Altitude', [
    'Throttle',
    'Tilt Multiplier * 100',
    ['Target Altitude', metres],
    ['Altitude', metres],
    'Throttle P',
    'Throttle I',
    'Throttle D',
    'Throttle Feedforward',
  ]),
  TPA: mode('Throttle PID Attenuation', [
    ['TPA Factor', ratio],
    ['Pitch Angle', tenthsOfDegree],
    ['TPA Argument', ratio],
  ]),
  OPTICALFLOW: mode('Optical Flow', [
    'Flow Rate [X] * 1000',
    'Flow Rate [Y] * 1000',
    'Body Rate [X] * 1000',
    'Body Rate [Y] * 1000',
    'Quality',
  ]),
  AUTOPILOT_POSITION: mode('Autopilot Position', [
    ['Distance [dbg-axis]', metres],
    ['Velocity [dbg-axis]', metresPerSecond],
    ['Pitch Angle', hundredthsOfDegree],
    ['Roll Angle', hundredthsOfDegree],
    ['Position P [dbg-axis]', hundredthsOfDegree],
    ['Position I [dbg-axis]', hundredthsOfDegree],
    ['Position D [dbg-axis]', hundredthsOfDegree],
    ['Position A [dbg-axis]', hundredthsOfDegree],
  ]),
  CHIRP: mode('Chirp', [
    'Chirp sinarg',
    'Chirp Axis',
    'Chirp Frequency (dHz)',
    'Chirp Excitation * 1000',
  ]),
  FLASH_TEST_PRBS: mode('Flash Test', ['State', 'Address', 'Bytes Tested', 'Bit Errors']),
  MAVLINK_TELEMETRY: mode('MAVLink Telemetry', [
    'Telemetry Allowed',
    'Modem Has Room',
    'Free Transmit Bytes',
    'Updates',
  ]),
  RC_SMOOTHING: mode('Debug RC Smoothing', [
    ['RX Frame Rate', hertz],
    ['Smoothed RX Frame Rate', hertz],
    ['Setpoint Cutoff', hertz],
    ['Throttle Cutoff', hertz],
    'Training Steps',
  ]),
  RC_SMOOTHING_RATE: mode('Debug RC Smoothing Rate', [
    ['Current RX Frame Interval', milliseconds],
    'Frame Is Valid',
    ['Average RX Frame Interval', milliseconds],
    'Outliers',
  ]),
  RX_TIMING: mode('RX Timing', [
    ['Frame Interval', milliseconds],
    ['Frame Age', milliseconds],
    ['Frame Interval Limited', milliseconds],
    'Frame Is Valid',
  ]),
  FEEDFORWARD: mode('Feedforward', [
    ['Setpoint Unsmoothed [dbg-axis]', degreesPerSecond],
    ['Setpoint Delta', tenthsOfDegreePerSecond],
    ['Boost', tenthsOfDegreePerSecond],
    ['Jitter Attenuator', percent],
    'RC Command Delta',
    'Duplicate Frames',
    ['Feedforward Before Limit', tenthsOfDegreePerSecond],
    ['Feedforward', tenthsOfDegreePerSecond],
  ]),
  FEEDFORWARD_LIMIT: mode(
    'Feedforward Limit',
    ['Feedforward Input', 'Feedforward After Limit', 'Stick Room', 'Feedforward Limit'].map(
      (label) => `${label} [dbg-axis]`,
    ),
    all(tenthsOfDegreePerSecond),
  ),
  EZLANDING: grownLater.EZLANDING,
}

/**
 * AUTOPILOT_POSITION is retired with plain whole numbers instead of the scaled quantities it had
 * in 1.47.0, unlike the modes retired there, which keep theirs. ITERM_RELAX loses the label of
 * field 3 but not its quantity. In OPTICALFLOW the default now divides by 1000, so "Quality" has
 * to name `whole()` to escape it, and the labels no longer say "* 1000". RANGEFINDER gains a field
 * in the middle, which moves the altitude from field 1 to 2 and the signal strength from 2 to 3.
 */
const api148 = {
  ...api147,
  AUTOPILOT_POSITION: retired(all(whole())),
  AUTOPILOT_PID: mode('Autopilot PID', [
    ['Distance [dbg-axis]', metres],
    ['Velocity [dbg-axis]', metresPerSecond],
    'PID P [dbg-axis]',
    'PID I [dbg-axis]',
    'PID D [dbg-axis]',
    'PID Sum [dbg-axis]',
  ]),
  AUTOPILOT_STOP: mode('Autopilot Stop', [
    ['Velocity [East]', metresPerSecond],
    ['Velocity [North]', metresPerSecond],
    ['Distance [East]', metres],
    ['Distance [North]', metres],
  ]),
  GYRO_SAMPLE: grownLater.GYRO_SAMPLE,
  OPTICALFLOW: mode(
    'Optical Flow',
    ['Flow Rate [X]', 'Flow Rate [Y]', 'Body Rate [X]', 'Body Rate [Y]', ['Quality', whole()]],
    all(scaled(1000, 1)),
  ),
  POSITION_NAV: mode('Autopilot Nav', [
    ['Distance To Target', metres],
    ['Target Velocity', metresPerSecond],
    ['Velocity', metresPerSecond],
    'Status',
  ]),
  PITOT: mode('Pitot', ['Airspeed cm/s', 'Diff Pressure Pa', 'Pressure Pa', 'Temperature']),
  RANGEFINDER: mode('Rangefinder', [
    'Raw Distance cm',
    'Distance cm',
    'Altitude cm',
    'Signal Strength',
  ]),
  ITERM_RELAX: withFirstLabels(3, api144.ITERM_RELAX),
}

/**
 * Many modes keep their name but change their layout, so field numbers cannot be carried over from
 * 1.48.0: in AUTOPILOT_ALTITUDE the target altitude moves from field 2 to 0 and the throttle from
 * 0 to 7. The headings of the GPS rescue modes are now read in whole degrees, so 90 ° is a
 * recorded 90 and no longer 900. Empty strings keep the fields after them in place, as in
 * GPS_RESCUE_TRACKING, where field 1 has no label. The "-" in PITOT is not empty and therefore
 * does become a label. Modes not named here are those of 1.48.0.
 */
const api149 = {
  ...api148,
  ALTITUDE: mode('Altitude', [
    ['Altitude', metres],
    ['Baro Altitude', metres],
    ['GPS Altitude', metres],
    ['Rangefinder Altitude', metres],
    ['Vertical Velocity', metresPerSecond],
    ['GPS Vertical Velocity', metresPerSecond],
    ['Vertical Acceleration', metresPerSecondSquared],
    ['Vertical Acceleration Bias', metresPerSecondSquared],
  ]),
  AUTOPILOT_ALTITUDE: mode('Autopilot Altitude', [
    ['Target Altitude', metres],
    ['Altitude', metres],
    ['Target Vertical Velocity', metresPerSecond],
    ['Vertical Velocity', metresPerSecond],
    'Throttle P',
    'Throttle I',
    'Throttle D',
    'Throttle',
  ]),
  AUTOPILOT_PID: mode('Autopilot PID', [
    ['Velocity Error [East]', metresPerSecond],
    ['Velocity Error [North]', metresPerSecond],
    'PID P',
    'PID I',
    'PID D',
    'PID Feedforward',
    'PID Sum',
    'Angle Limit',
  ]),
  POSITION_NAV: mode('Autopilot Nav', [
    ['Target Velocity', metresPerSecond],
    ['Velocity', metresPerSecond],
    ['Velocity Error', metresPerSecond],
    'Nav P',
    'Nav I',
    'Nav D',
    'Nav A',
    'Status',
  ]),
  AUTOPILOT_STOP: mode('Autopilot Stop', [
    ['Velocity [East]', metresPerSecond],
    ['Velocity [North]', metresPerSecond],
    'PID Sum [East]',
    'PID Sum [North]',
    'PID D [East]',
    'PID D [North]',
    'Angle Limit',
    ['Braking Factor', scaled(1000, 2)],
  ]),
  GPS_RESCUE_VELOCITY: mode('GPS Rescue Velocity', [
    ['Velocity To Home', roughSpeed],
    ['Target Velocity To Home', roughSpeed],
    ['Velocity Error', roughSpeed],
    ['Distance To Home', whole(' m')],
    'Rescue Phase',
  ]),
  GPS_RESCUE_HEADING: mode('GPS Rescue Heading', [
    ['Ground Speed', roughSpeed],
    ['GPS Ground Course', degrees],
    ['Yaw Attitude', degrees],
    ['Direction To Home', degrees],
    ['Target Heading', degrees],
    '',
    '',
    ['Yaw Rate', degreesPerSecond],
  ]),
  GPS_RESCUE_TRACKING: mode('GPS Rescue Tracking', [
    ['Velocity To Home', roughSpeed],
    '',
    ['Current Altitude', roughMetres],
    ['Target Altitude', roughMetres],
    ['Yaw Attitude', degrees],
    ['Direction To Home', degrees],
  ]),
  PITOT: mode('Pitot', [
    ['Airspeed', whole(' cm/s')],
    ['Diff Pressure', whole(' Pa')],
    'Pressure Pa',
    'Temperature',
    '-',
    '-',
    '-',
    '-',
  ]),
  POSITION_EST: mode('Position Estimate', [
    ['Position [East]', metres],
    ['Position [North]', metres],
    ['Velocity [East]', metresPerSecond],
    ['Velocity [North]', metresPerSecond],
    ['GPS Position [East]', metres],
    ['GPS Position [North]', metres],
    'Trust * 100',
    'Status',
  ]),
}

/** Every mode that a firmware offers or its forerunners offered, by mode name. */
export const debugModeTable: Readonly<Record<DebugListVersion, Record<string, DebugMode>>> = {
  '1.44.0': api144,
  '1.45.0': api144,
  '1.46.0': api146,
  '1.47.0': api147,
  '1.48.0': api148,
  '1.49.0': api149,
}
