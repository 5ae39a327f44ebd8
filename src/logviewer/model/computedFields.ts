/*
 * Extends the frames of a log with values worked out from the logged ones, from attitude and PID
 * sums to the position around home. Each group looks up its inputs once per log and either returns
 * a function that writes its values or drops out. The values go behind the existing fields, and a
 * later group can read those of an earlier one, so the order of the groups decides both the field
 * indexes and what can be calculated. The attitude estimate and home reach beyond a single frame
 * and are passed in with each call.
 */
import {
  attitudeOfQuaternion,
  loggedGyroScale,
  type Attitude,
  type AttitudeEstimator,
} from './attitude'
import type { LogConversions } from './conversions'
import { findFields, findTriple, getFrameValue, numbered, readTriple, type Frame } from './frame'
import type { GpsLocalFrame } from './gpsLocalFrame'
import { clampValue, isFirmwareAtLeast } from './utilities'

/** What the frames of a chunk are computed from, besides their own values. */
interface ChunkStart {
  /**
   * Carries its state from one frame to the next, so frames must be computed in order of time.
   */
  attitude: AttitudeEstimator
  /**
   * Without it the position fields are 0.
   */
  home?: GpsLocalFrame
}

/** Writes computed values into a frame. */
export type ComputeFields = (frame: Frame, start: ChunkStart) => void

/** The open log as the makers of computed fields see it. */
interface Source {
  log: LogConversions
  /** Main field indexes, those of earlier groups included. */
  fields: ReadonlyMap<string, number>
  /** Where the group's first value goes. */
  first: number
}

const toDegrees = (radians: number): number => (radians * 180) / Math.PI

/** Values that the log lacks, or has not given yet, count as 0. */
const read = (frame: Frame, index: number | undefined): number =>
  (index === undefined ? 0 : frame[index]) || 0

/**
 * A logged quaternion is preferred, as it gives the attitude of a frame by itself. Otherwise the
 * gyro and accelerometer readings of each frame advance the shared estimator; if either sensor is
 * missing, the group is left out.
 */
function attitude({ log, fields, first }: Source): ComputeFields | undefined {
  const write = (frame: Frame, { roll, pitch, heading }: Attitude) => {
    frame[first] = roll
    frame[first + 1] = pitch
    frame[first + 2] = heading
  }
  const quaternion = findTriple(fields, 'imuQuaternion')
  if (quaternion)
    return (frame) => write(frame, attitudeOfQuaternion(readTriple(frame, quaternion)))

  const gyro = findTriple(fields, 'gyroADC')
  const acc = findTriple(fields, 'accSmooth')
  if (!gyro || !acc) return undefined
  const { acc_1G } = log.getSysConfig()
  const gyroScale = loggedGyroScale(log.getSysConfig())
  return (frame, { attitude }) => {
    const rates = readTriple(frame, gyro)
    const forces = readTriple(frame, acc)
    // Index 1 is the time of the frame.
    attitude.updateEstimatedAttitude(rates, forces, read(frame, 1), acc_1G, gyroScale)
    write(frame, attitude.attitude)
  }
}

/**
 * Terms that the log lacks are skipped, so an axis with none of them gets 0. A limit that is
 * missing or 0 becomes Infinity, which leaves the sum as it is.
 */
function pidSum({ log, fields, first }: Source): ComputeFields | undefined {
  if (log.isFieldDisabled().PID) return undefined
  const { pidSumLimit, pidSumLimitYaw } = log.getSysConfig()
  const axes = [pidSumLimit, pidSumLimit, pidSumLimitYaw].map((limit, axis) => ({
    terms: ['P', 'I', 'D', 'F', 'S']
      .map((term) => fields.get(`axis${term}[${axis}]`))
      .filter((index) => index !== undefined),
    limit: limit && limit > 0 ? limit : Infinity,
  }))
  return (frame) => {
    axes.forEach(({ terms, limit }, axis) => {
      let sum = 0
      for (const term of terms) sum += read(frame, term)
      frame[first + axis] = clampValue(sum, -limit, limit)
    })
  }
}

function setpoint({ log, fields, first }: Source): ComputeFields | undefined {
  if (log.isFieldDisabled().SETPOINT) return undefined
  const axes = [0, 1, 2]
  // Firmware since 4.0.0 logs the very values.
  if (isFirmwareAtLeast(log.getSysConfig(), '4.0.0')) {
    const logged = numbered('setpoint', 4).map((name) => fields.get(name))
    return (frame) => {
      for (const axis of axes) frame[first + axis] = read(frame, logged[axis])
      // The throttle is logged in tenths: 755 becomes 75.5.
      frame[first + 3] = read(frame, logged[3]) / 10
    }
  }
  const commands = numbered('rcCommand', 4).map((name) => fields.get(name))
  const modes = fields.get('flightModeFlags')
  return (frame) => {
    commands.forEach((command, axis) => {
      if (command === undefined) frame[first + axis] = 0
      else if (axis === 3) frame[first + 3] = log.rcCommandRawToThrottle(read(frame, command))
      else {
        // Missing flags must stay null and not turn into 0, because the conversion for firmware
        // before 2.8.0 boosts roll and pitch whenever the flags are not null.
        const flags = getFrameValue(frame, modes) ?? null
        frame[first + axis] = log.rcCommandRawToDegreesPerSecond(read(frame, command), axis, flags)
      }
    })
  }
}

/**
 * Reads the computed rcCommands, so this group must come after the setpoint group and drops out
 * when they are absent.
 */
function pidError({ log, fields, first }: Source): ComputeFields | undefined {
  const setpoints = findTriple(fields, 'rcCommands')
  if (!setpoints || log.isFieldDisabled().GYRO) return undefined
  const gyro = numbered('gyroADC', 3).map((name) => fields.get(name))
  // The conversion is a plain factor, so its value for 1 serves for every frame.
  const scale = log.gyroRawToDegreesPerSecond(1)
  return (frame) => {
    setpoints.forEach((index, axis) => {
      frame[first + axis] = read(frame, index) - scale * read(frame, gyro[axis])
    })
  }
}

function position({ log, fields, first }: Source): ComputeFields | undefined {
  const [latitude, longitude] = findFields(fields, 'GPS_coord', 2)
  if (latitude === undefined || log.isFieldDisabled().GPS) return undefined
  const altitude = fields.get('GPS_altitude')
  const satellites = fields.get('GPS_numSat')
  return (frame, { home }) => {
    if (!home || read(frame, satellites) <= 4) {
      // Filling does not lengthen an array, so the frame must already have room for the computed
      // values.
      frame.fill(0, first, first + 5)
      return
    }
    const { x, y, z } = home.WGS_BS(
      read(frame, latitude) / 1e7,
      read(frame, longitude) / 1e7,
      read(frame, altitude) / 10,
    )
    // Home is the origin, so the negated coordinates point from the craft to home. With x at 0 and
    // z at -11.13 the result is 90, due east.
    const azimuth = toDegrees(Math.atan2(-z, -x))
    frame[first] = x
    frame[first + 1] = y
    frame[first + 2] = z
    frame[first + 3] = Math.sqrt(x ** 2 + z ** 2)
    // The arctangent runs from -180 to 180; -90 becomes 270.
    frame[first + 4] = azimuth < 0 ? azimuth + 360 : azimuth
  }
}

function climbAngle({ log, fields, first }: Source): ComputeFields | undefined {
  const velocity = findTriple(fields, 'GPS_velned')
  if (!velocity || log.isFieldDisabled().GPS) return undefined
  return (frame) => {
    const [north, east, down] = readTriple(frame, velocity)
    // Down is positive in a descent, hence the minus below: (100, 0, 100) gives -45. The clamp
    // keeps a rounding error from pushing the ratio outside the range of the arcsine, which would
    // give NaN.
    const speed = Math.sqrt(north ** 2 + east ** 2 + down ** 2)
    // In centimetres per second; slower than this the direction is noise.
    frame[first] = speed > 5 ? toDegrees(Math.asin(clampValue(-down / speed, -1, 1))) : 0
  }
}

/** The computed fields in their order; a group is left out when the log lacks what it needs. */
const groups: readonly { names: string[]; make: (source: Source) => ComputeFields | undefined }[] =
  [
    { names: numbered('heading', 3), make: attitude },
    { names: numbered('axisSum', 3), make: pidSum },
    { names: numbered('rcCommands', 4), make: setpoint },
    { names: numbered('axisError', 3), make: pidError },
    {
      names: [...numbered('gpsCartesianCoords', 3), 'gpsDistance', 'gpsHomeAzimuth'],
      make: position,
    },
    { names: ['gpsTrajectoryTiltAngle'], make: climbAngle },
  ]

/** Adds the computed fields to a log's field names; the result fills them in a frame. */
export function addComputedFields(log: LogConversions, names: string[]): ComputeFields {
  const computes: ComputeFields[] = []
  for (const group of groups) {
    // Built anew for each group, so that names added by the groups before it can be found.
    const fields = new Map(names.map((name, index) => [name, index]))
    const compute = group.make({ log, fields, first: names.length })
    if (!compute) continue
    computes.push(compute)
    // Changes the caller's array. This must follow the call of make, which takes the old length as
    // the place of the group's first value.
    names.push(...group.names)
  }
  return (frame, start) => {
    for (const compute of computes) compute(frame, start)
  }
}
