/*
 * Builds a made-up board for a given API version and writes it into the flight controller store,
 * so that code reading the store finds values without a link. The data goes through three steps:
 * the store is reset, the groups from demoBoard are laid over it, and then the parts that need
 * objects of their own or only a partial change are set one by one. That order matters, because
 * the later steps build on what the earlier ones have left in the store. The OSD values are
 * separate: they are returned to the caller as a plain object and do not touch the store.
 */
import { t } from '@/shell/i18n'
import { isAtLeast } from '@/shell/versions'
import { BeeperSet, dshotBeaconNames } from '../board/beeperSet'
import { debugModeLists } from '../board/debugModeLists'
import { FeatureSet } from '../board/featureSet'
import type { FeatureName } from '../board/featureSet'
import { useFlightControllerStore } from '../board/flightController'
import type { BoardState } from '../board/state'
import { API_VERSION_1_47, API_VERSION_1_48 } from '../board/versions'

/** The demo board: what the store would hold if one were connected. */

/** Lists as a whole, records with the fields that differ from those of an unknown board. */
type Demo = {
  /**
   * The split follows how setVirtualConfig writes a group. An array takes the place of the one in
   * the store, so it has to be complete; a record is merged field by field, so it may be partial.
   * Each group is optional, and one that is left out keeps its reset state.
   */
  [Group in keyof BoardState]?: BoardState[Group] extends unknown[]
    ? BoardState[Group]
    : Partial<BoardState[Group]>
}

/**
 * Calls make once per index, so each element is an object of its own. Filling an array with one
 * shared object would let an edit to one servo or LED show in all of them. The index also makes
 * number runs: repeat(15, (i) => 23 + i) gives 23 to 37.
 */
const repeat = <T>(count: number, make: (i: number) => T) =>
  Array.from({ length: count }, (_, i) => make(i))

/**
 * Switched on by name in setVirtualConfig, on a new FeatureSet at each call.
 */
const enabledFeatures: FeatureName[] = [
  'ESC_SENSOR',
  'GPS',
  'LED_STRIP',
  'OSD',
  'SONAR',
  'TELEMETRY',
  'TRANSPONDER',
  'RX_SERIAL',
]

// prettier-ignore
const modeNames = [
  'ARM', 'ANGLE', 'HORIZON', 'ALT_HOLD', 'ANTI GRAVITY', 'MAG', 'HEADFREE', 'HEADADJ', 'CAMSTAB',
  'POS_HOLD', 'PASSTHRU', 'BEEPERON', 'LEDLOW', 'CALIB', 'OSD DISABLE', 'TELEMETRY', 'SERVO1',
  'SERVO2', 'SERVO3', 'BLACKBOX', 'FAILSAFE', 'AIR MODE', '3D DISABLE', 'FPV ANGLE MIX',
  'BLACKBOX ERASE', 'CAMERA CONTROL 1', 'CAMERA CONTROL 2', 'CAMERA CONTROL 3',
  'FLIP OVER AFTER CRASH', 'BOXPREARM', 'BEEP GPS SATELLITE COUNT', 'VTX PIT MODE', 'USER1',
  'USER2', 'USER3', 'USER4', 'PID AUDIO', 'PARALYZE', 'GPS RESCUE', 'AUTOPILOT', 'ACRO TRAINER',
  'VTX CONTROL DISABLE', 'LAUNCH CONTROL', 'MSP OVERRIDE', 'STICK COMMANDS DISABLE', 'BEEPER MUTE',
  'READY', 'LAP TIMER RESET', 'CHIRP',
]
/**
 * Left out of the mode list below 1.47, which leaves 45 of the 49 names. The names behind a
 * dropped one move up: index 3 is ALT_HOLD from 1.47 on, and ANTI GRAVITY before.
 */
const modesFrom147 = ['ALT_HOLD', 'POS_HOLD', 'AUTOPILOT', 'CHIRP']

/** The first satellites, and what stands for one that is not there. */
const satellites = (there: number[], missing = 0) => repeat(32, (i) => there[i] ?? missing)

/**
 * Keyed by the full version string and looked up by exact match, unlike the isAtLeast checks. A
 * version without a list of its own gives undefined for debugModeCount, not the count of the
 * nearest one.
 */
const debugModes = new Map<string, readonly string[]>(Object.entries(debugModeLists))

// prettier-ignore
function demoBoard(apiVersion: string): Demo {
  // Decides three things below: the active sensors (127 or 63, one bit more from 1.47 on), the
  // gyro detection flags (3 or 1) and whether the mode names are filtered. The battery profiles
  // have their own check against 1.48, so 1.47.0 gets 127 sensors but 0 profiles.
  const from147 = isAtLeast(apiVersion, API_VERSION_1_47)
  return {
    config: {
      deviceIdentifier: '0',
      flightControllerVersion: '2025.12.0',
      flightControllerIdentifier: 'DRVL',
      cpuTemp: 48,
      buildInfo: 'now',
      buildOptions: [
        'USE_DASHBOARD', 'USE_GPS', 'USE_LED_STRIP', 'USE_MAG', 'USE_OSD_SD', 'USE_OSD_HD', 'USE_VTX',
        'USE_SOFTSERIAL', 'USE_RANGEFINDER', 'USE_SERVOS', 'USE_SERIALRX_CRSF', 'USE_SERIALRX_SBUS',
        'USE_TELEMETRY_SMARTPORT', 'USE_DSHOT',
      ],
      craftName: 'Dravolinex',
      pilotName: 'DV pilot',
      sampleRateHz: 12000,
      apiVersion,
      activeSensors: from147 ? 127 : 63,
      numberOfBatteryProfiles: isAtLeast(apiVersion, API_VERSION_1_48) ? 3 : 0,
    },

    mixerConfig: { mixer: 3 },
    pidAdvancedConfig: {
      pid_process_denom: 2, fast_pwm_protocol: 6, motorIdle: 5.5,
      debugModeCount: debugModes.get(apiVersion)?.length,
    },
    motorData: repeat(8, () => null),
    motor3dConfig: { deadband3d_low: 1406, deadband3d_high: 1514, neutral: 1460 },
    motorConfig: {
      minthrottle: 1070, maxthrottle: 2000, mincommand: 1000, motor_count: 4, motor_poles: 14,
      use_dshot_telemetry: true, use_esc_sensor: false,
    },
    servoConfig: repeat(8, () => ({
      middle: 1500, min: 1000, max: 2000, indexOfChannelToForward: 255, rate: 100,
      reversedInputSources: 0,
    })),
    adjustmentRanges: repeat(16, () => ({
      slotIndex: 0, auxChannelIndex: 0, range: { start: 900, end: 900 }, adjustmentFunction: 0,
      auxSwitchChannelIndex: 0, adjustmentCenter: 0, adjustmentScale: 0,
    })),
    serialConfig: {
      ports: [20, 0, 1, 2, 3, 4].map((identifier, i) => ({
        identifier, functions: i === 0 ? ['MSP' as const] : [], msp_baudrate: '115200',
        gps_baudrate: '57600', telemetry_baudrate: 'AUTO', blackbox_baudrate: '115200',
      })),
    },
    ledStrip: repeat(256, () => ({
      x: 0, y: 0, functions: ['c'], color: 0, directions: [], parameters: 0,
    })),

    analogData: { voltage: 12, mAhdrawn: 1200, rssi: 100, amperage: 3 },
    batteryConfig: {
      vbatmincellvoltage: 3.7, vbatmaxcellvoltage: 4.3, vbatwarningcellvoltage: 3.8, capacity: 5000,
      voltageMeterSource: 2, currentMeterSource: 3,
    },
    batteryState: { cellCount: 4, voltage: 16.1, mAhDrawn: 3000, amperage: 2 },
    blackbox: { supported: true, blackboxDevice: 1 },
    dataflash: { ready: true, supported: true, sectors: 1024, totalSize: 40000, usedSize: 10000 },
    sdcard: { supported: true, state: 1, freeSizeKB: 1024, totalSizeKB: 2048 },

    sensorData: { sonar: 231 },
    sensorConfigActive: {
      gyro_hardware: 2, acc_hardware: 3, baro_hardware: 4, mag_hardware: 5, sonar_hardware: 1,
      opticalflow_hardware: 1,
    },
    sensorAlignment: { gyro_enable_mask: 255, gyro_detection_flags: from147 ? 3 : 1 },
    gyroSensor: { gyro_hardware: [13, 22] },

    rxConfig: { serialrx_provider: 9 },
    rc: { active_channels: 16, channels: repeat(16, () => 1500) },
    rxFailConfig: repeat(16, () => ({ mode: 1, value: 1500 })),
    auxConfig: modeNames.filter((name) => from147 || !modesFrom147.includes(name)),
    auxConfigIds: [
      0, 1, 2, 3, 4, 5, 6, 7, 8, 11, 12, 13, 15, 17, 19, 20,
      ...repeat(15, (i) => 23 + i), ...repeat(18, (i) => 39 + i),
    ],

    rcTuning: {
      RC_RATE: 0.07, RC_EXPO: 0, roll_rate: 0.67, pitch_rate: 0.67, yaw_rate: 0.67, throttle_MID: 0.5,
      throttle_EXPO: 0, RC_YAW_EXPO: 0, rcYawRate: 0.07, rcPitchRate: 0.07, RC_PITCH_EXPO: 0,
      throttleLimitType: 0, throttleLimitPercent: 100, roll_rate_limit: 1998, pitch_rate_limit: 1998,
      yaw_rate_limit: 1998, rates_type: 3, throttle_HOVER: 0.5,
    },
    filterConfig: {
      gyro_hardware_lpf: 0, gyro_lowpass_hz: 250, gyro_lowpass_dyn_min_hz: 250,
      gyro_lowpass_dyn_max_hz: 500, gyro_lowpass_type: 0, gyro_lowpass2_hz: 500, gyro_lowpass2_type: 0,
      gyro_notch_hz: 0, gyro_notch_cutoff: 0, gyro_notch2_hz: 0, gyro_notch2_cutoff: 0,
      dterm_lowpass_hz: 75, dterm_lowpass_dyn_min_hz: 75, dterm_lowpass_dyn_max_hz: 150,
      dterm_lowpass_type: 0, dterm_lowpass2_hz: 150, dterm_lowpass2_type: 0, dyn_lpf_curve_expo: 5,
      dterm_notch_hz: 0, dterm_notch_cutoff: 0, yaw_lowpass_hz: 100, dyn_notch_q: 300,
      dyn_notch_min_hz: 100, dyn_notch_max_hz: 600, dyn_notch_count: 3, gyro_rpm_notch_harmonics: 3,
      gyro_rpm_notch_min_hz: 100, gyro_rpm_notch_fade_range_hz: 50, gyro_rpm_notch_q: 500,
      gyro_rpm_notch_weights: [100, 100, 100],
    },
    advancedTuning: {
      antiGravityGain: 80, itermRotation: 0, itermRelax: 1, itermRelaxType: 1, itermRelaxCutoff: 15,
      throttleBoost: 5, acroTrainerAngleLimit: 20, feedforwardRoll: 120, feedforwardPitch: 125,
      feedforwardYaw: 120, dMaxRoll: 40, dMaxPitch: 46, dMaxYaw: 0, dMaxGain: 37, dMaxAdvance: 20,
      useIntegratedYaw: 0, integratedYawRelax: 200, motorOutputLimit: 100, autoProfileCellCount: -1,
      idleMinRpm: 0, feedforward_averaging: 1, feedforward_smooth_factor: 65, feedforward_boost: 15,
      feedforward_max_rate_limit: 90, feedforward_jitter_factor: 7, vbat_sag_compensation: 0,
      thrustLinearization: 0, tpaMode: 1, tpaRate: 0.65, tpaBreakpoint: 1350,
    },

    gpsConfig: {
      provider: 1, ublox_sbas: 1, auto_config: 1, auto_baud: 0, home_point_once: 1,
      ublox_use_galileo: 1,
    },
    gpsData: {
      fix: 2, numSat: 10, latitude: 474919409, longitude: 190539766, ground_course: 1337,
      chn: satellites([0, 0, 0, 0, 0, 0, 0, 1, 1, 2, 2, 6, 6, 6, 6, 6, 6, 6], 255),
      svid: satellites([1, 2, 10, 15, 18, 23, 26, 123, 136, 1, 15, 2, 3, 4, 9, 10, 16, 18]),
      quality: satellites([3, 95, 95, 95, 95, 95, 95, 23, 23, 1, 31, 20, 31, 23, 20, 17, 31, 31]),
      cno: satellites([27, 37, 43, 37, 34, 47, 44, 42, 39, 0, 40, 24, 40, 35, 26, 0, 35, 41]),
    },
  }
}

/** Fills the store with the demo board, as firmware of that version would describe itself. */
export function setVirtualConfig(apiVersion: string): void {
  const board = useFlightControllerStore()
  // Must come first. The demo names only some fields of a record, and the merge leaves the others
  // alone, so without the reset they would keep values from the board or the edits before. A
  // motor_kv of 1900, for one, goes back to 0 here.
  board.resetState()
  // demoBoard runs anew for each call, so the arrays and nested objects that go into the store are
  // not shared with an earlier fill.
  for (const [name, values] of Object.entries(demoBoard(apiVersion))) {
    // An array replaces the whole group. A record is merged into the object that the store already
    // holds, one level deep: rc.channels is swapped as a whole, while fields of rc that the demo
    // does not name stay.
    if (Array.isArray(values)) Object.assign(board, { [name]: values })
    else Object.assign(board[name as keyof BoardState] ?? {}, values)
  }

  // Comes after the loop, because the set is given the config that the loop has just filled,
  // version and build options included.
  const features = new FeatureSet(board.config)
  for (const name of enabledFeatures) features.enable(name)
  board.features = { features }
  // Replaces the whole group, with new sets each time, so changes to the beepers do not carry over
  // to the next fill. The second set is built from the DShot beacon names instead of the default
  // ones.
  board.beepers = {
    beepers: new BeeperSet(),
    dshotBeaconTone: 1,
    dshotBeaconConditions: new BeeperSet(dshotBeaconNames),
  }
  // A shallow copy, so that the store does not hold the very object that getSliderDefaults
  // returns.
  board.tuningSliders = { ...board.getSliderDefaults() }
  // Overwrites the first five rows in place and keeps those behind them. Assigning a new array of
  // five would shorten the list, and row 5 would no longer be there as [null, null, null].
  board.pids.splice(0, 5, [45, 80, 30], [47, 84, 34], [45, 80, 0], [50, 75, 75], [40, 0, 0])
}

/** What the demo board tells of its OSD. */
export function setupVirtualOSD() {
  // The label is a function, so the text is looked up when somebody asks for it and not when this
  // object is built. A translation that is loaded or changed in between is then still picked up.
  const alarm = (label: () => string) => ({ label, value: 0 })
  return {
    videoSystem: 1, // PAL
    unitMode: 1, // metric
    state: {
      haveSomeOsd: true,
      haveOsdFeature: true,
      haveFbOsdConfigured: false,
      haveMax7456Configured: true,
      haveMax7456FontDeviceConfigured: true,
      haveAirbotTheiaOsdDevice: false,
      isMax7456FontDeviceDetected: true,
      isMspDevice: false,
    },
    parameters: { overlayRadioMode: 0, cameraFrameWidth: 30, cameraFrameHeight: 30 },
    osdProfiles: { number: 3, selected: 0 },
    alarms: {
      rssi: alarm(() => t('osdTimerAlarmOptionRssi')),
      cap: alarm(() => t('osdTimerAlarmOptionCapacity')),
      alt: alarm(() => t('osdTimerAlarmOptionAltitude')),
      time: alarm(() => 'Minutes'),
    },
  }
}
