/*
 * Turns the raw numbers of a log into physical units, percentages and named flags. The class holds
 * the settings of one log, and its methods choose a formula by firmware version, motor protocol or
 * scale found there. Stick commands have three formulas, one for each era of firmware, kept as
 * functions outside the class. Flags are decoded by position: the place of a name in its list is
 * its bit number, so the order of those lists must not change.
 */
import {
  axisIndex,
  digitalMotorRange,
  featureNames,
  motorProtocolNames,
  offOnAlwaysNames,
} from './enums'
import { createSysConfig, type SysConfig } from './settings'
import { clampValue, isFirmwareAtLeast, itemAt } from './utilities'

const digitalMotorMinimum = 48
const analogueProtocols = ['PWM', 'ONESHOT125', 'ONESHOT42', 'MULTISHOT', 'BRUSHED']

/**
 * Arm is bit 0 and SuperExpo bit 28. Inserting or removing a name shifts the meaning of those
 * after it.
 */
const flightModeBits = `
  Arm Angle Horizon Baro AntiGravity Headfree HeadAdj CamStab CamTrig GPSHome GPSHold Passthrough
  Beeper LEDMax LEDLow LLights Calib GOV OSD Telemetry GTune Sonar Servo1 Servo2 Servo3 Blackbox
  Failsafe Airmode SuperExpo _3DDisableSwitch CheckboxItemCount`
  .trim()
  .split(/\s+/)
const superExpoBit = 1 << flightModeBits.indexOf('SuperExpo')

/**
 * ANTI_GRAVITY takes the bit right after the last of featureNames.
 */
const featureBits = [...featureNames.map((name) => (name === '3D' ? '_3D' : name)), 'ANTI_GRAVITY']

/** The groups of fields that a pilot can leave out of a log, by bit. */
const fieldGroups = [
  'PID',
  'RC_COMMANDS',
  'SETPOINT',
  'BATTERY',
  'MAGNETOMETER',
  'ALTITUDE',
  'RSSI',
  'GYRO',
  'ATTITUDE',
  'ACC',
  'DEBUG',
  'MOTORS',
  'GPS',
  'RPM',
  'GYROUNFILT',
  'SERVO',
  'PITOT',
] as const
type FieldGroup = (typeof fieldGroups)[number]
/**
 * Taking out ATTITUDE moves the groups behind it down, so ACC is bit 8 here and bit 9 in the full
 * list.
 */
const fieldGroupsBefore2025 = fieldGroups.filter(
  (group) => !['ATTITUDE', 'SERVO', 'PITOT'].includes(group),
)

/**
 * Gives every name a true or false. Bits beyond the end of the list are ignored.
 */
const readFlags = <Name extends string>(names: readonly Name[], mask: number) =>
  Object.fromEntries(names.map((name, bit) => [name, (mask & (1 << bit)) !== 0])) as Partial<
    Record<Name, boolean>
  >

/** Stick to rotation rate since 3.0.0. */
function rcCommandToRateV3(config: SysConfig, axis: number, value: number): number {
  const stick = value / 500
  const deflection = Math.abs(stick)
  const expo = itemAt(config.rc_expo, axis) / 100
  // Expo blends a cubic curve with a straight line. At half stick and an expo of 0.5 this is
  // 0.03125 + 0.25 = 0.28125, while full stick stays 1.
  const curved = stick * deflection ** 3 * expo + stick * (1 - expo)
  let rcRate = itemAt(config.rc_rates, axis) / 100
  // Above 2 the rate climbs much faster: 2.5 becomes 9.77.
  if (rcRate > 2) rcRate += 14.54 * (rcRate - 2)
  // The divisor shrinks as the stick moves out: a rate of 70 leaves 0.3 at full stick. The lower
  // bound prevents a division by zero at a rate of 100.
  const superRate = clampValue(1 - (deflection * itemAt(config.rates, axis)) / 100, 0.01, 1)
  const rate = (200 * rcRate * curved) / superRate

  const limit = itemAt(config.rate_limits, axis, NaN)
  // Without a limit, or with controller 0, the result is a whole number: -1 becomes -4.1, is cut
  // to -4 and shifted to -1.
  if (config.pidController === 0 || Number.isNaN(limit))
    return clampValue(rate * 4.1, -8190, 8190) >> 2
  return clampValue(rate, -limit, limit)
}

/** Stick to rotation rate from 2.8.0 until 3.0.0. */
function legacyRcCommandToRate(config: SysConfig, axis: number, value: number): number {
  const superExpo = (config.features ?? 0) & (1 << 23)
  const setRate = itemAt(config.rates, axis, 100)
  // Pitch shares the rate of roll; only yaw has its own.
  const rcRate = itemAt(config.rc_rates, axis === axisIndex.YAW ? 2 : 0, 100)
  const superRate = 1 - ((Math.abs(value) / (5 * rcRate)) * setRate) / 100
  const rate = superExpo
    ? (27 * value) / 16 / clampValue(superRate, 0.01, 1)
    : ((setRate + 27) * value) / 16
  return clampValue(rate, -8190, 8190) >> 2
}

/** Stick to rotation rate before 2.8.0. */
function rcCommandToRateSuperExpo(
  config: SysConfig,
  axis: number,
  value: number,
  modeFlags: number | null,
): number {
  const isYaw = axis === axisIndex.YAW
  const yawMode = offOnAlwaysNames[config.superExpoYawMode ?? 0]
  // Yaw follows its own mode setting. Roll and pitch are boosted whenever flags are given at all,
  // whatever their bits; null means that the flags are unknown.
  const boosted = isYaw
    ? yawMode === 'ALWAYS' || (yawMode === 'ON' && ((modeFlags ?? 0) & superExpoBit) !== 0)
    : modeFlags !== null
  const factor = Number(isYaw ? config.superExpoFactorYaw : config.superExpoFactor)
  const boost = boosted ? 1 / (1 - ((factor / 100) * Math.abs(value)) / 500) : 1
  const rate = itemAt(config.rates, axis) + (isYaw ? 47 : 27)
  // The shift divides yaw by 128 and the others by 64, and drops the fraction.
  return (boost * (rate * value)) >> (isYaw ? 7 : 6)
}

/** What the raw numbers of a log mean, which depends on its settings and firmware. */
export class LogConversions {
  constructor(protected sysConfig: SysConfig = createSysConfig()) {}

  getSysConfig(): SysConfig {
    return this.sysConfig
  }

  accRawToGs(value: number): number {
    return value / this.sysConfig.acc_1G
  }

  gyroRawToDegreesPerSecond(value: number): number {
    // The scale is in radians per microsecond; the factors turn it into degrees per second.
    return ((this.sysConfig.gyroScale * 1000000) / (Math.PI / 180)) * value
  }

  /** Stick command of roll, pitch or yaw to the rotation rate that it asks for. */
  rcCommandRawToDegreesPerSecond(value: number, axis: number, modeFlags: number | null = null) {
    const config = this.sysConfig
    // Goes from the newest firmware to the oldest, since a new version would also pass the later
    // check.
    if (isFirmwareAtLeast(config, '3.0.0', '2.0.0')) return rcCommandToRateV3(config, axis, value)
    if (isFirmwareAtLeast(config, '2.8.0')) return legacyRcCommandToRate(config, axis, value)
    return rcCommandToRateSuperExpo(config, axis, value, modeFlags)
  }

  rcCommandRawToThrottle(value: number): number {
    const { minthrottle, maxthrottle } = this.sysConfig
    return clampValue(((value - minthrottle) / (maxthrottle - minthrottle)) * 100, 0, 100)
  }

  /**
   * The inverse of rcCommandRawToThrottle, but without clamping.
   */
  ThrottleTorcCommandRaw(percent: number): number {
    const { minthrottle, maxthrottle } = this.sysConfig
    return (percent / 100) * (maxthrottle - minthrottle) + minthrottle
  }

  /**
   * A protocol that is missing or has no known name counts as digital.
   */
  isDigitalProtocol(): boolean {
    return !analogueProtocols.includes(
      motorProtocolNames[this.sysConfig.fast_pwm_protocol ?? -1] ?? '',
    )
  }

  rcMotorRawToPctPhysical(value: number): number {
    if (!this.isDigitalProtocol()) return this.rcCommandRawToThrottle(value)
    // Values below 48, such as 0 for a stopped motor, come out as 0 percent.
    return clampValue(((value - digitalMotorMinimum) / digitalMotorRange) * 100, 0, 100)
  }

  PctPhysicalTorcMotorRaw(percent: number): number {
    if (!this.isDigitalProtocol()) return this.ThrottleTorcCommandRaw(percent)
    return (percent / 100) * digitalMotorRange + digitalMotorMinimum
  }

  /** The lowest and highest output of the motors. Early logs tell only that of the throttle. */
  getMotorOutputRange(): [low: number, high: number] {
    const { motorOutput, minthrottle, maxthrottle } = this.sysConfig
    return [itemAt(motorOutput, 0, minthrottle), itemAt(motorOutput, 1, maxthrottle)]
  }

  getPIDPercentage(value: number): number {
    return value / 10
  }

  getReferenceVoltageMillivolts(): number {
    const config = this.sysConfig
    // The unit changed with the firmware: 160 is 1600 millivolts here, 16000 under the next check,
    // and a raw converter count before that.
    if (isFirmwareAtLeast(config, '4.0.0')) return config.vbatref * 10
    if (isFirmwareAtLeast(config, '3.1.0', '2.0.0')) return config.vbatref * 100
    return this.vbatADCToMillivolts(config.vbatref)
  }

  vbatADCToMillivolts(count: number): number {
    // A full count of 4095 with a vbatscale of 110 gives 36300 millivolts.
    return (count * 33 * 10 * this.sysConfig.vbatscale) / 4095
  }

  amperageADCToMillivolts(count: number): number {
    const { currentMeterOffset, currentMeterScale } = this.sysConfig
    const millivolts = (count * 33 * 100) / 4095
    // The offset is in millivolts, so it has to come off before scaling.
    return ((millivolts - Number(currentMeterOffset)) * 10000) / Number(currentMeterScale)
  }

  getFlightMode(mask: number): Partial<Record<string, boolean>> {
    return readFlags(flightModeBits, mask)
  }

  getFeatures(mask: number): Partial<Record<string, boolean>> {
    return readFlags(featureBits, mask)
  }

  /** Which groups of fields the pilot left out; those that the firmware always logs are absent. */
  isFieldDisabled(): Partial<Record<FieldGroup, boolean>> {
    const config = this.sysConfig
    const groups = isFirmwareAtLeast(config, '2026.12.0')
      ? fieldGroups
      : isFirmwareAtLeast(config, '2025.12.0')
        ? fieldGroups.slice(0, 16)
        : fieldGroupsBefore2025
    return readFlags(groups, config.fields_disabled_mask ?? 0)
  }
}
