/*
 * Builds the starting values of a board's settings, in groups that are then filled from what the
 * board tells. Each call makes new groups and lists, so changing one result leaves another alone.
 * Most numbers start at 0, which does not tell a setting not yet read from a real 0; the null of
 * the feature and beeper sets and of `osdCanvas` does make that difference. The two blackbox rates
 * start at 1 instead. Some values are places or ids that refer to another list, so reordering such
 * a list changes what they mean.
 */
import type { BeeperSet } from '../beeperSet'
import type { LedRecord } from '../../messages/ledStripWord'
import type { FeatureSet } from '../featureSet'
import type { PortClaims } from '../../cli/portClaims'
import type { SerialPortFunction } from '../serialPorts'
import { zeros } from './zeros'

/**
 * An entry of `voltageMeterConfigs`. It carries its own `id`, so a meter can be found without
 * relying on its place in the list.
 */
export interface VoltageMeterConfig {
  id: number
  sensorType: number
  vbatscale: number
  vbatresdivval: number
  vbatresdivmultiplier: number
}

export interface CurrentMeterConfig {
  id: number
  sensorType: number
  scale: number
  offset: number
}

/**
 * It has no number of its own: a servo is told from the others by its place in `servoConfig`, so
 * that order has to be kept.
 */
export interface Servo {
  min: number
  max: number
  middle: number
  rate: number
  indexOfChannelToForward: number
  reversedInputSources: number
}

/**
 * Holds the functions as names, not as the board's mask; `serialPortFunctionMaskToFunctions` and
 * `serialPortFunctionsToMask` convert between them. An empty list is a port without any named
 * function.
 */
export interface SerialPort {
  identifier: number
  functions: SerialPortFunction[]
  /** Texts of `BAUD_RATES`; nothing for a rate that the board knows and the application does not. */
  msp_baudrate: string | null
  /**
   * The rates are there whatever `functions` holds, so a rate alone does not mean that the port
   * serves that purpose.
   */
  gps_baudrate: string | null
  telemetry_baudrate: string | null
  blackbox_baudrate: string | null
}

/** In microseconds. */
interface ChannelRange {
  /**
   * The channel value itself, so a range that arrives in another unit has to be converted before
   * it is kept here.
   */
  start: number
  end: number
}

/**
 * Switches the mode with this `id` by the position of one channel. The `id` is the mode's own
 * number, as in `auxConfigIds`, and not its place in `auxConfig`.
 */
export interface ModeRange {
  id: number
  auxChannelIndex: number
  range: ChannelRange
}

/**
 * The rest of a mode range, kept in a separate list, `modeRangesExtra`. Both types carry the `id`
 * of the mode, so a change of mode has to reach both.
 */
export interface ModeRangeExtra {
  id: number
  modeLogic: number
  linkedTo: number
}

/**
 * Two channels take part: `auxChannelIndex` with `range` decides when the adjustment is active,
 * and `auxSwitchChannelIndex` is the channel that then works it. They may be the same channel.
 */
export interface AdjustmentRange {
  slotIndex: number
  auxChannelIndex: number
  range: ChannelRange
  adjustmentFunction: number
  auxSwitchChannelIndex: number
  adjustmentCenter: number
  adjustmentScale: number
}

/**
 * A function and not a constant, because `sensorConfig` and `sensorConfigActive` need the same
 * fields in separate objects. With one shared object, what the board found would overwrite what
 * the pilot asked for.
 */
const sensorHardware = () =>
  zeros(
    'acc_hardware',
    'baro_hardware',
    'mag_hardware',
    'sonar_hardware',
    'opticalflow_hardware',
    'pitot_hardware',
  )

/**
 * Gives each sensor a list of its own, already typed as texts. One shared array would show the
 * names of one sensor under all of them.
 */
const names = (): string[] => []

/** What the board has stored of everything but its tuning. */
export const configuration = () => ({
  // The sets are made when a board has said what it was built with.
  features: { features: null as FeatureSet | null },
  beepers: {
    beepers: null as BeeperSet | null,
    dshotBeaconTone: 0,
    dshotBeaconConditions: null as BeeperSet | null,
  },

  /** `mixer` counts from 1, `MIXER_TYPES` from 0. */
  mixerConfig: zeros('mixer', 'reverseMotorDir'),
  motorConfig: {
    ...zeros('minthrottle', 'maxthrottle', 'mincommand', 'motor_count', 'motor_poles', 'motor_kv'),
    use_dshot_telemetry: false,
    use_esc_sensor: false,
  },
  motor3dConfig: zeros('deadband3d_low', 'deadband3d_high', 'neutral'),
  motorOutputOrder: [] as number[],
  servoConfig: [] as Servo[],
  armingConfig: zeros('auto_disarm_delay', 'small_angle', 'gyro_cal_on_first_arm'),
  pidAdvancedConfig: zeros(
    'gyro_sync_denom',
    'pid_process_denom',
    'use_unsyncedPwm',
    'fast_pwm_protocol',
    'motor_pwm_rate',
    'motorIdle',
    'motorPwmInversion',
    'gyroHighFsr',
    'gyroMovementCalibThreshold',
    'gyroCalibDuration',
    'gyroOffsetYaw',
    'gyroCheckOverflow',
    'debugMode',
    'debugModeCount',
  ),

  boardAlignment: zeros('roll', 'pitch', 'yaw'),
  sensorAlignment: zeros(
    'align_gyro',
    'align_acc',
    'align_mag',
    'gyro_detection_flags',
    'gyro_to_use',
    'gyro_1_align',
    'gyro_2_align',
    'gyro_enable_mask',
    'mag_align_roll',
    'mag_align_pitch',
    'mag_align_yaw',
  ),
  /** What the pilot asks for; `sensorConfigActive` is what the board found. */
  sensorConfig: sensorHardware(),
  sensorConfigActive: { gyro_hardware: 0, ...sensorHardware() },
  gyroSensor: { gyro_count: 0, gyro_hardware: [] as number[] },
  /** The names behind the numbers of `sensorConfig`. */
  sensorNames: {
    acc: names(),
    gyro: names(),
    baro: names(),
    mag: names(),
    sonar: names(),
    opticalflow: names(),
    pitot: names(),
  },
  compassConfig: { mag_declination: 0 },

  batteryConfig: zeros(
    'vbatmincellvoltage',
    'vbatmaxcellvoltage',
    'vbatwarningcellvoltage',
    'capacity',
    'voltageMeterSource',
    'currentMeterSource',
  ),
  voltageMeterConfigs: [] as VoltageMeterConfig[],
  currentMeterConfigs: [] as CurrentMeterConfig[],

  serialConfig: { ports: [] } as {
    /**
     * The cast lets the type have `claims` while the object starts without it. Its absence means
     * that nobody has asked yet, and `null` that the board was asked in vain; a plain test for a
     * falsy value would confuse the two.
     */
    ports: SerialPort[]
    /** Read when first needed; `null` when the board does not know. */
    claims?: PortClaims | null
  },
  rxConfig: {
    ...zeros(
      'serialrx_provider',
      'stick_max',
      'stick_center',
      'stick_min',
      'spektrum_sat_bind',
      'rx_min_usec',
      'rx_max_usec',
      'rcInterpolation',
      'rcInterpolationInterval',
      'rcInterpolationChannels',
      'airModeActivateThreshold',
      'rxSpiProtocol',
      'rxSpiId',
      'rxSpiRfChannelCount',
      'fpvCamAngleDegrees',
      'rcSmoothingType',
      'rcSmoothingSetpointCutoff',
      'rcSmoothingThrottleCutoff',
      'rcSmoothingFeedforwardCutoff',
      'rcSmoothingInputType',
      'rcSmoothingDerivativeType',
      'rcSmoothingAutoFactor',
      'rcSmoothingAutoFactorThrottle',
      'usbCdcHidType',
      'rcSmoothing',
      'elrsModelId',
    ),
    elrsUid: [0, 0, 0, 0, 0, 0],
  },
  rcMap: [] as number[],
  rssiConfig: { channel: 0 },
  rcDeadbandConfig: zeros('deadband', 'yaw_deadband', 'alt_hold_deadband', 'deadband3d_throttle'),
  failsafeConfig: zeros(
    'failsafe_delay',
    'failsafe_off_delay',
    'failsafe_throttle',
    'failsafe_switch_mode',
    'failsafe_throttle_low_delay',
    'failsafe_procedure',
  ),
  /** One entry per channel. */
  rxFailConfig: [] as { mode: number; value: number }[],

  gpsConfig: zeros(
    'provider',
    'ublox_sbas',
    'auto_config',
    'auto_baud',
    'home_point_once',
    'ublox_use_galileo',
  ),
  gpsRescue: zeros(
    'angle',
    'returnAltitudeM',
    'descentDistanceM',
    'groundSpeed',
    'throttleMin',
    'throttleMax',
    'throttleHover',
    'sanityChecks',
    'minSats',
    'ascendRate',
    'descendRate',
    'allowArmingWithoutFix',
    'altitudeMode',
    'minStartDistM',
    'initialClimbM',
  ),

  /** Mode names. Bit i of `config.mode` stands for entry i. */
  auxConfig: [] as string[],
  auxConfigIds: [] as number[],
  modeRanges: [] as ModeRange[],
  modeRangesExtra: [] as ModeRangeExtra[],
  adjustmentRanges: [] as AdjustmentRange[],

  ledStrip: [] as LedRecord[],
  ledColors: [] as { h: number; s: number; v: number }[],
  ledModeColors: [] as { mode: number; direction: number; color: number }[],
  ledConfigValues: {} as { brightness?: number; rainbow_delta?: number; rainbow_freq?: number },

  /** Characters of the OSD's screen, when the board tells. */
  osdCanvas: null as { cols: number; rows: number } | null,

  vtxConfig: {
    ...zeros(
      'vtx_type',
      'vtx_band',
      'vtx_channel',
      'vtx_power',
      'vtx_frequency',
      'vtx_low_power_disarm',
      'vtx_pit_mode_frequency',
      'vtx_table_bands',
      'vtx_table_channels',
      'vtx_table_powerlevels',
    ),
    vtx_pit_mode: false,
    vtx_device_ready: false,
    vtx_table_available: false,
    vtx_table_clear: false,
  },
  // The VTX table travels row by row; these hold the row under way.
  vtxTableBand: {
    vtxtable_band_number: 0,
    vtxtable_band_name: '',
    vtxtable_band_letter: '',
    vtxtable_band_is_factory_band: false,
    vtxtable_band_frequencies: [] as number[],
  },
  vtxTablePowerLevel: {
    vtxtable_powerlevel_number: 0,
    vtxtable_powerlevel_value: 0,
    vtxtable_powerlevel_label: '',
  },

  blackbox: {
    supported: false,
    blackboxDevice: 0,
    blackboxRateNum: 1,
    blackboxRateDenom: 1,
    blackboxPDenom: 0,
    blackboxSampleRate: 0,
    blackboxDisabledMask: 0,
  },
  dataflash: { ready: false, supported: false, sectors: 0, totalSize: 0, usedSize: 0 },
  sdcard: { supported: false, state: 0, filesystemLastError: 0, freeSizeKB: 0, totalSizeKB: 0 },
})
