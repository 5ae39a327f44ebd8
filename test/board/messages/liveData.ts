import { readU16, u16, u32 } from '../bytes'
import type { Options } from '../core'
import type { Handler, Subject } from '../state'

const wave = (ms: number, seconds: number) => Math.sin((2 * Math.PI * ms) / 1000 / seconds)

/** How the board lies after so many milliseconds, in degrees: it rocks, and turns once a minute. */
export const attitude = (ms: number) => ({
  roll: 20 * wave(ms, 5),
  pitch: 10 * wave(ms, 7),
  heading: (ms * 0.006) % 360,
})

/** The revolutions per minute of a motor with this output, from 1000 to 2000. */
export const motorSpeed = (output: number, ms: number) =>
  output > 1000 ? Math.round((output - 1000) * 28 + 20 * wave(ms, 1)) : 0

const radians = (degrees: number) => (degrees * Math.PI) / 180

function quaternion(ms: number) {
  const { roll, pitch, heading } = attitude(ms)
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

function gravity(ms: number) {
  const { roll, pitch } = attitude(ms)
  const [x, y] = [radians(roll), radians(pitch)]
  return [-Math.sin(y), Math.sin(x) * Math.cos(y), Math.cos(x) * Math.cos(y)]
}

function turning(ms: number) {
  const [before, now] = [attitude(ms), attitude(ms + 10)]
  return [now.roll - before.roll, now.pitch - before.pitch, 0.06].map((degrees) => degrees * 100)
}

/** Outputs or channels that the application sets; the others stay. */
const drive =
  (code: number): Handler =>
  (request, { settings }) => {
    settings.read(code).set(request)
    return []
  }

// prettier-ignore
export const subject = (api: number, { gps }: Options): Subject => ({
  messages: {
    // MSP_ATTITUDE, MSP_ATTITUDE_QUATERNION, MSP_RAW_IMU
    108(_, { now }) {
      const { roll, pitch, heading } = attitude(now)
      return [u16(roll * 10), u16(pitch * 10), u16(heading)]
    },
    167: (_, { now }) => quaternion(now).map((part) => u16(part * 32767)),
    102: (_, { now }) => [
      gravity(now).map((g) => u16(g * 2048)),
      turning(now).map((degrees) => u16(degrees * 4.1)),
      u16(0), u16(0), u16(0), // no compass
    ],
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
    214: drive(104),
    103: [1500, 1510, 1520, 1530, 1540, 1550, 1560, 1570].map(u16),
    139: (_, { now, settings }) => [
      4,
      [0, 1, 2, 3].map((motor) => {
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
