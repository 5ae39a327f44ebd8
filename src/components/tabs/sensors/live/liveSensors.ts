/*
 * Describes in tables how each live kind is requested, read, scaled and written. A poll names the
 * message and the kinds it brings, pollPeriod gives its interval, and a sensor's `read` then takes
 * its values out of sensorData for `format`. Debug values stand outside the sensor table, with
 * their own scales and text function. Nothing here keeps state.
 */
import { formatDebugValue } from '@/logviewer/fields/debugValues'
import { hasSensor } from '@/msp/board/boardParts'
import type { FlightController } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import type { TextKeyWith } from '@/shell/i18n'
import { radToDeg } from '@/shell/utilities'
import type { LiveChoices, LiveKind } from './liveChoices'

/** What can be watched live, and how it is read and written. */

type Sensor = Exclude<LiveKind, 'debug'>

interface LiveSensor {
  kind: Sensor
  select: TextKeyWith
  title: TextKeyWith
  hint?: TextKeyWith
  unit: string
  lines: 1 | 3
  /** Where the axis ends: a choice, or one for good. */
  scale: readonly number[] | number
  /**
   * Null means that there is no reading, which differs from a reading of zero.
   */
  read: (data: FlightController['sensorData']) => readonly number[] | null
  /** By default with two digits behind the point. */
  format?: (sample: readonly number[]) => string[]
}

/**
 * The hypotenuse is never negative, so the angle stays between -90 and 90, and atan2 needs no
 * guard against a zero divisor. With 0.5 along and 0 and 0.866 across, it gives 30.
 */
const tilt = (along: number, a: number, b: number) =>
  Math.round(radToDeg(Math.atan2(along, Math.hypot(a, b))))

// prettier-ignore
export const liveSensors: readonly LiveSensor[] = [
  {
    kind: 'gyro', select: 'sensorsGyroSelect', title: 'sensorsGyroTitle', unit: '°/s', lines: 3,
    scale: [1, 2, 3, 4, 5, 10, 25, 50, 100, 200, 300, 400, 500, 1000, 2000],
    read: ({ gyroscope }) => gyroscope,
  },
  {
    kind: 'accel', select: 'sensorsAccelSelect', title: 'sensorsAccelTitle', unit: 'g', lines: 3,
    scale: [0.5, 1, 2],
    read: ({ accelerometer }) => accelerometer,
    // Two of them also tell the angle to the horizon.
    format: ([x = 0, y = 0, z = 0]) => [
      `${x.toFixed(2)} (${tilt(y, x, z)}°)`,
      `${y.toFixed(2)} (${tilt(x, y, z)}°)`,
      z.toFixed(2),
    ],
  },
  {
    kind: 'mag', select: 'sensorsMagSelect', title: 'sensorsMagTitle', unit: '', lines: 3,
    scale: [100, 200, 500, 1000, 2000, 5000, 10000],
    read: ({ magnetometer }) => magnetometer,
    format: (sample) => sample.map((value) => value.toFixed(0)),
  },
  {
    kind: 'altitude', select: 'sensorsAltitudeSelect', title: 'sensorsAltitudeTitle',
    hint: 'sensorsAltitudeHint', unit: 'm', lines: 1, scale: 5,
    read: ({ altitude }) => [altitude],
  },
  {
    kind: 'sonar', select: 'sensorsSonarSelect', title: 'sensorsSonarTitle', unit: 'cm', lines: 1,
    scale: 400,
    read: ({ sonar }) => [sonar],
  },
  {
    kind: 'pitot', select: 'sensorsPitotSelect', title: 'sensorsPitotTitle', unit: '', lines: 1,
    scale: [10, 100, 1000, 5000],
    // Tests the object and not the speed, so an airspeed of 0 still comes out as [0].
    read: ({ pitot }) => pitot && [pitot.airspeed],
    format: ([speed = 0]) => [String(speed)],
  },
]

/**
 * The 0 stands for an axis that follows the values, as in the stored debugScales.
 */
export const debugScales = [0, 50, 100, 250, 500, 1000, 2000, 5000, 10000]
export const rates = [10, 20, 30, 40, 50, 100, 250, 500, 1000]

interface LivePoll {
  name: string
  code: number
  kinds: readonly LiveKind[]
}

export const livePolls: readonly LivePoll[] = [
  { name: 'IMU_pull', code: MspCode.MSP_RAW_IMU, kinds: ['gyro', 'accel', 'mag'] },
  { name: 'altitude_pull', code: MspCode.MSP_ALTITUDE, kinds: ['altitude'] },
  { name: 'sonar_pull', code: MspCode.MSP_SONAR_ALTITUDE, kinds: ['sonar'] },
  { name: 'pitot_pull', code: MspCode.MSP_PITOT, kinds: ['pitot'] },
  { name: 'debug_pull', code: MspCode.MSP_DEBUG, kinds: ['debug'] },
]

/** Kinds that come in one message share the shortest of their rates. */
export const pollPeriod = (choices: LiveChoices, { kinds }: LivePoll) =>
  Math.min(...kinds.map((kind) => choices.rates[kind]))

export function availableKinds(board: FlightController): Record<LiveKind, boolean> {
  const { activeSensors, boardType } = board.config
  const hasGyro = boardType === 0 || boardType === 2
  // One of the named sensors is enough, so altitude is there with a barometer or a GPS. Without a
  // gyro the answer is false whatever the active sensors say.
  const has = (...sensors: string[]) =>
    hasGyro && sensors.some((sensor) => hasSensor(activeSensors, sensor))
  return {
    gyro: hasGyro,
    accel: has('acc'),
    mag: has('mag'),
    altitude: has('baro', 'gps'),
    sonar: has('sonar'),
    pitot: has('pitot'),
    debug: board.pidAdvancedConfig.debugMode !== 0,
  }
}

/** A debug value, as far as the board's mode says what it means. */
export function debugText(board: FlightController, modeName: string, i: number, value: number) {
  const { motor_poles, minthrottle, maxthrottle } = board.motorConfig
  // A limit of 0 counts as not set and falls back too, which keeps the throttle range from being 0
  // to 0.
  const [low, high] = [minthrottle || 1000, maxthrottle || 2000]
  return formatDebugValue(modeName, `debug[${i}]`, value, {
    apiVersion: board.config.apiVersion,
    motorPoles: motor_poles || 1,
    gyroRawToDegreesPerSecond: (raw) => (raw * 4) / 16.4,
    accRawToGs: (raw) => raw / 2048,
    // With limits of 1000 and 2000, a raw 1500 gives 50 percent, and 900 would give -10 but is
    // held at 0. The way back below does not clamp.
    rcCommandRawToThrottle: (raw) => Math.min(100, Math.max(0, ((raw - low) / (high - low)) * 100)),
    throttleToRcCommandRaw: (percent) => (percent / 100) * (high - low) + low,
  })
}
