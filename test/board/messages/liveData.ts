/*
 * Answers for what a board senses and puts out: attitude, motion, compass, motors, radio, battery
 * and GPS. Attitude and motion are worked out on each request from the attitude option at the
 * board's present time, then seen through how the board is mounted and how it is set to be
 * aligned. Motor telemetry follows the outputs last set, while many other replies are fixed bytes.
 * Messages that set channels or motors write into the reply that shows them.
 */
import { magAlignmentMatrix } from '../../../src/components/tabs/sensors/magnetometer/alignment'
import {
  eulerToMatrix,
  transpose,
  type Angles,
  type Matrix,
  type Vector,
} from '../../../src/components/tabs/sensors/magnetometer/matrix'
import { isAtLeast } from '../../../src/shell/versions'
import { readU16, u16, u32 } from '../bytes'
import type { Board, Options } from '../core'
import { acceleration, type Attitude, magneticField, reported, rotation } from '../motion'
import type { Handler, Subject } from '../state'

/**
 * Swings between -1 and 1 once in the given seconds. At 1250 ms a wave of one second is at 1, so
 * motorSpeed gives 500 * 28 + 20 = 14020 for an output of 1500.
 */
const wave = (ms: number, seconds: number) => Math.sin((2 * Math.PI * ms) / 1000 / seconds)

/** The revolutions per minute of a motor with this output, from 1000 to 2000. */
export const motorSpeed = (output: number, ms: number) =>
  output > 1000 ? Math.round((output - 1000) * 28 + 20 * wave(ms, 1)) : 0

const radians = (degrees: number) => (degrees * Math.PI) / 180

/**
 * Works with half angles, and gives the scalar part first, then x, y and z. Heading is negated
 * because it counts the other way round from the yaw used here: level at heading 0 gives 1, 0, 0,
 * 0, and heading 90 gives about 0.707, 0, 0, -0.707.
 */
function quaternion({ roll, pitch, heading }: Attitude) {
  const half = [roll, pitch, -heading].map((degrees) => radians(degrees) / 2)
  const [cosX = 1, cosY = 1, cosZ = 1] = half.map(Math.cos)
  const [sinX = 0, sinY = 0, sinZ = 0] = half.map(Math.sin)
  return [
    cosX * cosY * cosZ + sinX * sinY * sinZ,
    sinX * cosY * cosZ - cosX * sinY * sinZ,
    cosX * sinY * cosZ + sinX * cosY * sinZ,
    cosX * cosY * sinZ - sinX * sinY * cosZ,
  ]
}

/**
 * Moves the sign bit to the top of 32 bits and back, so 65535 becomes -1.
 */
const readS16 = (bytes: Uint8Array, at: number) => (readU16(bytes, at) << 16) >> 16

/** How the board sits on the craft, and how it believes to. */
function mounted({ settings, options }: Board): [mounting: Angles, alignment: Angles] {
  // These angles are in whole degrees, unlike the custom compass angles in compassTurn, which are
  // in tenths.
  const [roll = 0, pitch = 0, yaw = 0] = [0, 2, 4].map((at) => readS16(settings.read(38), at))
  return [options.mounting, { roll, pitch, yaw }]
}
const attitudeOf = (board: Board) => reported(board.options.attitude(board.now), ...mounted(board))

/** How the board turns what its compass feels. */
export function compassTurn({ settings, options }: Board): Matrix {
  const alignment = settings.read(126)
  const [roll = 0, pitch = 0, yaw = 0] = [5, 7, 9].map((at) => readS16(alignment, at) / 10)
  const matrix = magAlignmentMatrix(alignment[2] ?? 0, { roll, pitch, yaw })
  // An alignment without a matrix counts as no turn at all.
  if (!matrix) return eulerToMatrix(0, 0, 0)
  // Older firmware turns by the inverse of custom angles.
  const isInverse = alignment[2] === 9 && !isAtLeast(options.firmware, '2026.6.0')
  // For a rotation, the transposed matrix is the inverse.
  return isInverse ? transpose(matrix) : matrix
}

/**
 * Without a compass the field is zero on all axes. Otherwise the stored calibration goes in with
 * the turn, so changing either shows in the next reading.
 */
function compassOf(board: Board): Vector {
  const { settings, options, now } = board
  if (!options.compass) return { x: 0, y: 0, z: 0 }
  const [x = 0, y = 0, z = 0] = [0, 2, 4].map((at) => readS16(settings.read('mag_calibration'), at))
  return magneticField(options.attitude(now), options.compass, compassTurn(board), { x, y, z })
}

const each = ({ x, y, z }: Vector, scale: number) =>
  [x, y, z].map((part) => u16(Math.round(part * scale)))

/** Outputs or channels that the application sets; the others stay. */
const drive =
  (code: number): Handler =>
  (request, { settings }) => {
    // Writes from the first byte on, so a short request changes only the first values: 8, 7 sets
    // one motor and leaves the next at 1000. A request longer than the stored reply throws.
    settings.read(code).set(request)
    return []
  }

// prettier-ignore
export const subject = (api: number, { gps }: Options): Subject => ({
  messages: {
    // MSP_ATTITUDE, MSP_ATTITUDE_QUATERNION, MSP_RAW_IMU
    108(_, board) {
      // Roll and pitch go out in tenths of a degree, heading in whole degrees: a pitch of 30
      // becomes 300, the bytes 44, 1.
      const { roll, pitch, heading } = attitudeOf(board)
      return [u16(Math.round(roll * 10)), u16(Math.round(pitch * 10)), u16(heading)]
    },
    167: (_, board) => quaternion(attitudeOf(board)).map((part) => u16(part * 32767)),
    102(_, board) {
      const { attitude } = board.options
      // Turning speed needs two attitudes, so a second one is taken 10 ms ahead; acceleration uses
      // only the first.
      const [now, next] = [attitude(board.now), attitude(board.now + 10)]
      return [
        each(acceleration(now, ...mounted(board)), 2048),
        each(rotation(now, next, ...mounted(board)), 4.1),
        each(compassOf(board), 1),
      ]
    },
    // MSP_ALTITUDE, MSP_SONAR_ALTITUDE, MSP_PITOT, MSP_DEBUG
    109: u32(42),
    58: u32(-1),
    170: [u32(3), u32(17)],
    254: [11, -22, 33, -44, 55, -66, 77, -88].map(u16),

    // MSP_ANALOG, MSP_BATTERY_STATE, MSP_VOLTAGE_METERS, MSP_CURRENT_METERS
    110: [154, u16(312), u16(937), u16(63), u16(1542)],
    130: [4, u16(1480), 154, u16(312), u16(63), 0, u16(1542)],
    128: [10, 154, 50, 153],
    129: [10, u16(312), u16(630), 80, u16(298), u16(590)],

    // MSP_RC, MSP_SET_RAW_RC
    105: [
      1502, 1497, 1501, 1000, 1800, 1300, 1000, 1700, 1000, 1100, 1200, 1400, 1500, 1600, 1900, 2000,
    ].map(u16),
    200: drive(105),
    // MSP_MOTOR, MSP_SET_MOTOR, MSP_SERVO, MSP_MOTOR_TELEMETRY
    104: [1000, 1000, 1000, 1000, 0, 0, 0, 0].map(u16),
    214(request, board) {
      // Holds just the outputs in this request, whereas message 104 keeps earlier values for
      // motors left out. motorSpeeds works from this list.
      board.outputs = Array.from({ length: request.length >> 1 }, (_, i) => readU16(request, i * 2))
      return drive(104)(request, board)
    },
    103: [1500, 1510, 1520, 1530, 1540, 1550, 1560, 1570].map(u16),
    139: (_, { now, settings }) => [
      4,
      [0, 1, 2, 3].map((motor) => {
        // Read from message 104 at each request, so a motor set by 214 turns in the next
        // telemetry; at 1000 or below its speed is 0.
        const speed = motorSpeed(readU16(settings.read(104), motor * 2), now)
        return [u32(speed), u16(motor * 7), 31 + motor, u16(1540), u16(speed / 99), u16(7 + motor)]
      }),
    ],

    // MSP_RAW_GPS, MSP_COMP_GPS, MSP_GPSSVINFO
    106: [
      gps ? [2, 14, u32(462044120), u32(61431580)] : [0, 0, u32(0), u32(0)],
      u16(gps ? 381 : 0), u16(gps ? 12 : 0), u16(gps ? 1337 : 0),
      api >= 46 && u16(gps ? 94 : 9999),
    ],
    107: gps ? [u16(23), u16(145), 1] : [u16(0), u16(0), 0],
    164: gps ? [3, 0, 5, 95, 41, 2, 11, 31, 37, 6, 23, 20, 28] : [0],
  },
})
