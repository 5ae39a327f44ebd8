/*
 * Turns the numbers found in a log into names. The lists are indexed by the number, so an entry
 * put in, dropped or moved shifts the meaning of those behind it. Where the numbering depends on
 * the firmware, a function takes the log's firmware and derives the fitting list from a base list.
 * It builds a new array when something differs and leaves the frozen base list alone, since later
 * calls start from it again.
 */
import { isFirmwareAtLeast, type LogFirmware } from './utilities'

/** A list of names as the firmware numbers them: a name's position is its number. */
const names = (text: string): readonly string[] => Object.freeze(text.trim().split(/\s+/))

/**
 * The codes have wide gaps, so they are an object rather than a list. `as const` keeps them as
 * literal types, which lets the event readers be keyed and typed by them.
 */
export const logEventCodes = {
  SYNC_BEEP: 0,
  AUTOTUNE_CYCLE_START: 10,
  AUTOTUNE_CYCLE_RESULT: 11,
  AUTOTUNE_TARGETS: 12,
  INFLIGHT_ADJUSTMENT: 13,
  LOGGING_RESUME: 14,
  DISARM: 15,
  GTUNE_CYCLE_RESULT: 20,
  FLIGHT_MODE: 30,
  TWITCH_TEST: 40,
  CUSTOM: 250,
  CUSTOM_BLANK: 251,
  LOG_END: 255,
} as const

export const axisIndex = { ROLL: 0, PITCH: 1, YAW: 2 } as const

/** Span of digital motor values above their minimum of 48. */
export const digitalMotorRange = 1999

export const firmwareClassByType: Readonly<Record<number, string>> = {
  1: 'isOstw',
  2: 'isTM',
  3: 'isDV',
  4: 'isINAV',
}

export const featureNames = names(`
  RX_PPM VBAT INFLIGHT_ACC_CAL RX_SERIAL MOTOR_STOP SERVO_TILT SOFTSERIAL GPS FAILSAFE SONAR
  TELEMETRY CURRENT_METER 3D RX_PARALLEL_PWM RX_MSP RSSI_ADC LED_STRIP DISPLAY ONESHOT125 BLACKBOX
  CHANNEL_FORWARDING TRANSPONDER AIRMODE SUPEREXPO_RATES`)
export const offOnNames = names('OFF ON')
export const offOnAlwaysNames = names('OFF ON ALWAYS')
export const motorProtocolNames = names(`
  PWM ONESHOT125 ONESHOT42 MULTISHOT BRUSHED DSHOT150 DSHOT300 DSHOT600 DSHOT1200 PROSHOT1000`)
export const pwmSyncNames = names('SYNCED UNSYNCED')
export const serialRxProviderNames = names(`
  SPEK1024 SPEK2048 SBUS SUMD SUMH XB-B XB-B-RJ01 IBUS JETIEXBUS CRSF SRXL CUSTOM FPORT SRXL2 GHST`)
export const antiGravityModeNames = names('SMOOTH STEP')
export const rcSmoothingTypeNames = names('INTERPOLATION FILTER')
export const rcSmoothingModeNames = names('OFF ON')
export const rcSmoothingDebugAxisNames = names('ROLL PITCH YAW THROTTLE')
export const filterTypeNames = names('PT1 BIQUAD PT2 PT3')
export const gyroHardwareLpfNames = names('OFF 188HZ 98HZ 42HZ 20HZ 10HZ 5HZ EXPERIMENTAL')
/** `gyro_lpf` of firmware type 3 from 3.4.0. */
export const gyroHardwareLpfNames34 = names('NORMAL EXPERIMENTAL 1KHZ_SAMPLING')
export const baroHardwareNames = names(
  'AUTO NONE BMP085 MS5611 BMP280 LPS QMP6988 BMP388 DPS310 2SMPB_02B',
)
export const stateFlagNames = names('GPS_FIX_HOME GPS_FIX CALIBRATE_MAG SMALL_ANGLE FIXED_WING')
export const failsafePhaseNames = names('IDLE RX_LOSS_DETECTED LANDING LANDED')
export const fftCalcStepNames = names(`
  ARM_CFFT_F32 BITREVERSAL STAGE_RFFT_F32 ARM_CMPLX_MAG_F32 CALC_FREQUENCIES UPDATE_FILTERS
  HANNING`)
export const itermRelaxNames = names('OFF RP RPY RP_INC RPY_INC')
export const itermRelaxTypeNames = names('GYRO SETPOINT')
export const disarmReasonNames = names(`
  ARMING_DISABLED FAILSAFE THROTTLE_TIMEOUT STICKS SWITCH CRASH_PROTECTION RUNAWAY_TAKEOFF
  GPS_RESCUE SERIAL_IO LANDING CRASHFLIP LAUNCH_ABORT`)
export const ratesTypeNames = names('DRAVOLINEX RACEFLIGHT KISS ACTUAL QUICK')
export const gyroToUseNames = names('FIRST SECOND BOTH')
export const ffAveragingNames = names('OFF 2_POINT 3_POINT 4_POINT')
/**
 * Written out because `names` splits at blanks and would turn `ON - RP` into three entries.
 */
export const simplifiedPidsModeNames: readonly string[] = ['OFF', 'ON - RP', 'ON - RPY']
export const throttleLimitTypeNames = names('OFF SCALE CLIP')

const accHardwareBaseNames = names(`
  AUTO NONE ADXL345 MPU6050 MMA8452 BMA280 LSM303DLHC MPU6000 MPU6500 MPU9250 ICM20601 ICM20602
  ICM20608G ICM20649 ICM20689 ICM42605 ICM42688P BMI160 BMI270 LSM6DSO LSM6DSV16X VIRTUAL`)
const magHardwareBaseNames = names(
  'AUTO NONE HMC5883 AK8975 AK8963 QMC5883 LIS3MDL MAG_MPU925X_AK8963',
)
/**
 * MAG is 5 here and 3 in the list from 3.3.0, so the order itself changed and neither list can be
 * made from the other by dropping names.
 */
const flightModeNamesBefore33 = names(`
  ARM ANGLE HORIZON BARO ANTIGRAVITY MAG HEADFREE HEADADJ CAMSTAB CAMTRIG GPSHOME GPSHOLD PASSTHRU
  BEEPER LEDMAX LEDLOW LLIGHTS CALIB GOV OSD TELEMETRY GTUNE SONAR SERVO1 SERVO2 SERVO3 BLACKBOX
  FAILSAFE AIRMODE 3DDISABLE FPVANGLEMIX BLACKBOXERASE CAMERA1 CAMERA2 CAMERA3 FLIPOVERAFTERCRASH
  PREARM`)
const flightModeNamesFrom33 = names(`
  ARM ANGLE HORIZON MAG BARO GPSHOME GPSHOLD HEADFREE PASSTHRU RANGEFINDER FAILSAFE GPSRESCUE
  ANTIGRAVITY HEADADJ CAMSTAB CAMTRIG BEEPER LEDMAX LEDLOW LLIGHTS CALIB GOV OSD TELEMETRY GTUNE
  SERVO1 SERVO2 SERVO3 BLACKBOX AIRMODE 3D FPVANGLEMIX BLACKBOXERASE CAMERA1 CAMERA2 CAMERA3
  FLIPOVERAFTERCRASH PREARM BEEPGPSCOUNT VTXPITMODE PARALYZE USER1 USER2 USER3 USER4 PIDAUDIO
  ACROTRAINER VTXCONTROLDISABLE LAUNCHCONTROL`)
const flightModeNamesFrom2025 = names(`
  ARM ANGLE HORIZON MAG ALTHOLD HEADFREE CHIRP PASSTHRU FAILSAFE POSHOLD GPSRESCUE ANTIGRAVITY
  HEADADJ CAMSTAB BEEPER LEDLOW CALIB OSD TELEMETRY SERVO1 SERVO2 SERVO3 BLACKBOX AIRMODE 3D
  FPVANGLEMIX BLACKBOXERASE CAMERA1 CAMERA2 CAMERA3 FLIPOVERAFTERCRASH PREARM BEEPGPSCOUNT
  VTXPITMODE PARALYZE USER1 USER2 USER3 USER4 PIDAUDIO ACROTRAINER VTXCONTROLDISABLE
  LAUNCHCONTROL`)

/**
 * Matches whole names and closes the holes, so later names move down to lower numbers.
 */
const without = (list: readonly string[], ...dropped: string[]) =>
  list.filter((name) => !dropped.includes(name))

/** These three depend on the firmware that wrote the log. */
export function accHardwareNames(firmware: LogFirmware): readonly string[] {
  if (!isFirmwareAtLeast(firmware, '2025.12.0')) return accHardwareBaseNames
  // MPU6000 goes from 7 to 3 once the four sensors ahead of it are gone.
  const names = without(accHardwareBaseNames, 'ADXL345', 'MMA8452', 'BMA280', 'LSM303DLHC')
  // The place is looked up in the shortened list: LSM6DSV16X is now at 16, so IIM42653 becomes 17
  // and VIRTUAL 18. Its old place, 20, would put the new name behind VIRTUAL.
  return names.toSpliced(names.indexOf('LSM6DSV16X') + 1, 0, 'IIM42653')
}

export function magHardwareNames(firmware: LogFirmware): readonly string[] {
  if (!isFirmwareAtLeast(firmware, '4.5.0')) return magHardwareBaseNames
  // LIS2MDL takes number 6 and pushes LIS3MDL to 7 and MAG_MPU925X_AK8963 to 8, which leaves 9 for
  // IST8310.
  const place = magHardwareBaseNames.indexOf('LIS3MDL')
  return [...magHardwareBaseNames.toSpliced(place, 0, 'LIS2MDL'), 'IST8310']
}

export function flightModeNames(firmware: LogFirmware): readonly string[] {
  const isFrom = (version: string) => isFirmwareAtLeast(firmware, version)
  if (!isFrom('3.3.0')) {
    // Type 3 below 3.1.7 has no ANTIGRAVITY at 4, so MAG and the modes behind it move down by one.
    const hasAntiGravity = firmware.firmwareType !== 3 || isFrom('3.1.7')
    return hasAntiGravity
      ? flightModeNamesBefore33
      : without(flightModeNamesBefore33, 'ANTIGRAVITY')
  }
  // Asked before 2025.12.0, which a 2026.6.0 log passes too. AUTOPILOT takes 11 and moves
  // ANTIGRAVITY to 12.
  if (isFrom('2026.6.0')) {
    const place = flightModeNamesFrom2025.indexOf('GPSRESCUE') + 1
    return flightModeNamesFrom2025.toSpliced(place, 0, 'AUTOPILOT')
  }
  if (isFrom('2025.12.0')) return flightModeNamesFrom2025

  // The removals add up, as a version passes the checks for the older ones too. FAILSAFE is 10 in
  // 3.3.0, 9 from 3.5.0 and 6 from 4.0.0.
  let modes = flightModeNamesFrom33
  if (!isFrom('3.4.0')) modes = without(modes, 'GPSRESCUE')
  if (isFrom('3.5.0'))
    modes = without(modes, 'RANGEFINDER', 'CAMTRIG', 'LEDMAX', 'LLIGHTS', 'GOV', 'GTUNE')
  if (isFrom('4.0.0')) modes = without(modes, 'BARO', 'GPSHOME', 'GPSHOLD')
  return modes
}
