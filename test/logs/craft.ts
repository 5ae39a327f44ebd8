import type { MainField, Moment, SideFrames } from './generator'
import type { Coding } from './recorder'

/**
 * A simulated quadcopter that sways about all axes while it flies a circle around its home. Its
 * sensors agree with each other as those of a real one do.
 */

/** Vibrations of the frame in every gyro axis: frequency in Hz and height in degrees per second. */
export const vibrations = [
  { hertz: 87, height: 40 },
  { hertz: 213, height: 25 },
]

export const circle = { radius: 60, seconds: 40, altitude: 25 }
export const homeDegrees = { latitude: -33.8567844, longitude: 151.2152967 }

/** An angle that swings, in radians, and its speed. */
const swing = (degrees: number, seconds: number, phase: number) => (at: number) => {
  const height = (degrees * Math.PI) / 180
  const speed = (2 * Math.PI) / seconds
  return {
    angle: height * Math.sin(speed * at + phase),
    rate: height * speed * Math.cos(speed * at + phase),
  }
}
const rollSwing = swing(40, 4.3, 0)
const pitchSwing = swing(30, 3.1, 1)
const headingSwing = swing(110, 21, 2)

/** The true attitude in radians; the heading grows clockwise from north. */
export function attitude(seconds: number) {
  const heading = headingSwing(seconds).angle
  return {
    roll: rollSwing(seconds).angle,
    pitch: pitchSwing(seconds).angle,
    heading: heading < 0 ? heading + 2 * Math.PI : heading,
  }
}

/** Turning rates about the craft's own axes, in degrees per second, as its gyro feels them. */
function gyro(seconds: number): number[] {
  const roll = rollSwing(seconds)
  const pitch = pitchSwing(seconds)
  const yawRate = -headingSwing(seconds).rate
  const [sinRoll, cosRoll] = [Math.sin(roll.angle), Math.cos(roll.angle)]
  const rates = [
    roll.rate - yawRate * Math.sin(pitch.angle),
    pitch.rate * cosRoll + yawRate * sinRoll * Math.cos(pitch.angle),
    -pitch.rate * sinRoll + yawRate * cosRoll * Math.cos(pitch.angle),
  ]
  const shaking = vibrations.reduce(
    (sum, { hertz, height }) => sum + height * Math.sin(2 * Math.PI * hertz * seconds),
    0,
  )
  return rates.map((rate) => (rate * 180) / Math.PI + shaking)
}

/** Where up is for the craft: what its accelerometer shows, in g. */
function up(seconds: number): number[] {
  const { roll, pitch } = attitude(seconds)
  return [-Math.sin(pitch), Math.sin(roll) * Math.cos(pitch), Math.cos(roll) * Math.cos(pitch)]
}

/** The three components of the attitude quaternion that the recorder keeps. */
function quaternion(seconds: number): number[] {
  const { roll, pitch, heading } = attitude(seconds)
  const [sr, cr] = [Math.sin(roll / 2), Math.cos(roll / 2)]
  const [sp, cp] = [Math.sin(pitch / 2), Math.cos(pitch / 2)]
  const [sy, cy] = [Math.sin(-heading / 2), Math.cos(-heading / 2)]
  const sign = Math.sign(cr * cp * cy + sr * sp * sy)
  return [
    sign * (sr * cp * cy - cr * sp * sy),
    sign * (cr * sp * cy + sr * cp * sy),
    sign * (cr * cp * sy - sr * sp * cy),
  ]
}

/** Metres north and east of home. */
export function position(seconds: number) {
  const angle = (2 * Math.PI * seconds) / circle.seconds
  return { north: circle.radius * Math.cos(angle), east: circle.radius * Math.sin(angle) }
}

/** A place in metres north and east of home, in ten-millionths of a degree. */
export function coordinates({ north, east }: ReturnType<typeof position>): number[] {
  const latitude = (homeDegrees.latitude * Math.PI) / 180
  const curvature = 1 - 0.00669438 * Math.sin(latitude) ** 2
  const metresNorth = (6378137 * (1 - 0.00669438)) / curvature ** 1.5
  const metresEast = (6378137 / Math.sqrt(curvature)) * Math.cos(latitude)
  return [
    homeDegrees.latitude + ((north / metresNorth) * 180) / Math.PI,
    homeDegrees.longitude + ((east / metresEast) * 180) / Math.PI,
  ].map((degrees) => degrees * 1e7)
}

/** Several fields of one kind, whose values come from one list. */
function fields(
  name: string,
  count: number,
  intra: Coding,
  inter: Coding,
  values: (moment: Moment) => number[],
): MainField[] {
  return Array.from({ length: count }, (_, i) => ({
    name: count === 1 ? name : `${name}[${i}]`,
    intra,
    inter,
    value: (moment) => Math.round(values(moment)[i] ?? 0),
  }))
}

/** Numbers that wander about a middle and tremble a little. */
const wandering =
  (count: number, middle: number, height: number, noise = 2) =>
  ({ seconds, random }: Moment) =>
    Array.from(
      { length: count },
      (_, i) => middle + height * Math.sin(seconds * (1 + i / 3)) + noise * (random() - 0.5),
    )

const rates = fields('gyroADC', 3, [0, 0], [3, 0], ({ seconds }) => gyro(seconds))
const acceleration = fields('accSmooth', 3, [0, 0], [3, 0], ({ seconds }) =>
  up(seconds).map((part) => 2048 * part),
)

/** What a log without the attitude quaternion needs so that the attitude can be estimated. */
export const motionFields = [...rates, ...acceleration]

export const quaternionFields = fields('imuQuaternion', 3, [0, 0], [1, 0], ({ seconds }) =>
  quaternion(seconds).map((part) => 32767 * part),
)

/** Fifty fields with iteration and time, coded as a recorder does it. */
export const quadFields = [
  ...fields('axisP', 3, [0, 0], [1, 0], wandering(3, 0, 120)),
  ...fields('axisI', 3, [0, 0], [1, 7], wandering(3, 10, 40)),
  ...fields('axisD', 3, [0, 0], [1, 0], wandering(3, 0, 60)),
  ...fields('axisF', 3, [0, 0], [1, 0], wandering(3, 0, 80)),
  ...fields('rcCommand', 3, [0, 0], [1, 8], wandering(3, 0, 300)),
  ...fields('rcCommand[3]', 1, [4, 1], [1, 8], wandering(1, 1500, 200)),
  ...fields('setpoint', 4, [0, 0], [1, 8], wandering(4, 0, 400)),
  ...fields('vbatLatest', 1, [9, 3], [1, 6], wandering(1, 1600, 20, 1)),
  ...fields('amperageLatest', 1, [0, 0], [1, 6], wandering(1, 1500, 400)),
  ...fields('baroAlt', 1, [0, 0], [1, 6], wandering(1, 2500, 100)),
  ...fields('rssi', 1, [0, 1], [1, 6], wandering(1, 900, 50)),
  ...rates,
  ...fields('gyroUnfilt', 3, [0, 0], [3, 0], ({ seconds }) => gyro(seconds)),
  ...acceleration,
  ...quaternionFields,
  ...fields('debug', 8, [0, 0], [3, 0], wandering(8, 0, 1000)),
  ...fields('motor[0]', 1, [11, 1], [3, 0], wandering(1, 1000, 300)),
  ...fields('motor', 4, [5, 0], [3, 0], wandering(4, 1000, 300)).slice(1),
]

export const flightState: SideFrames = {
  every: 1.7,
  from: 0.2,
  fields: [
    { name: 'flightModeFlags', coding: [0, 1], value: ({ seconds }) => (seconds < 3 ? 1 : 3) },
    { name: 'stateFlags', coding: [0, 1], value: () => 3 },
    { name: 'failsafePhase', coding: [0, 7], value: () => 0 },
    { name: 'rxSignalReceived', coding: [0, 7], value: () => 1 },
    { name: 'rxFlightChannelsValid', coding: [0, 7], value: () => 1 },
  ],
}

const speed = (2 * Math.PI * circle.radius) / circle.seconds

export const gpsFix: SideFrames = {
  every: 0.1,
  from: 0.05,
  fields: [
    { name: 'time', coding: [10, 1], value: ({ time }) => time },
    { name: 'GPS_numSat', coding: [0, 1], value: () => 14 },
    ...[0, 1].map((i) => ({
      name: `GPS_coord[${i}]`,
      coding: [7, 0] as const,
      value: ({ seconds }: Moment) => Math.round(coordinates(position(seconds))[i] ?? 0),
    })),
    { name: 'GPS_altitude', coding: [0, 1], value: () => 10 * circle.altitude },
    {
      name: 'GPS_speed',
      coding: [0, 1],
      value: ({ random }) => Math.round(100 * speed + 9 * random()),
    },
    {
      name: 'GPS_ground_course',
      coding: [0, 1],
      value: ({ seconds }) => Math.round(((seconds / circle.seconds) * 3600 + 900) % 3600),
    },
  ],
}

export const gpsHome: SideFrames = {
  every: 10,
  from: 1,
  fields: [homeDegrees.latitude, homeDegrees.longitude].map((degrees, i) => ({
    name: `GPS_home[${i}]`,
    coding: [0, 0],
    value: () => Math.round(degrees * 1e7),
  })),
}
