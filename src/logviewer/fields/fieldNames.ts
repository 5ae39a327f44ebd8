/*
 * Gives log fields their display names. Most come from one map, built once when the module loads
 * by expanding the numbered groups and adding the single fields. Debug fields take another path,
 * because their meaning depends on the log: its own description goes first, then the labels of its
 * debug mode for its API version. A name that nothing knows is returned as it is.
 */
import { getDebugFieldInfo, type DebugContext } from './debugFields'
import { getDebugFieldLabels } from './debugLabels'

/**
 * The position in each of these lists is the index in the log's field name, so their order
 * matters: "axisP[0]" becomes "PID P [roll]".
 */
const rollPitchYaw = ['roll', 'pitch', 'yaw']
const xyz = ['X', 'Y', 'Z']
/**
 * Counted from one while the log counts from zero, so "motor[3]" reads "Motor [4]". A ninth motor
 * would keep its raw name.
 */
const motors = ['1', '2', '3', '4', '5', '6', '7', '8']

/** Fields that are numbered in the log: the name of all together, of one, and of each number. */
const fieldGroups: [prefix: string, all: string, one: string, each: string[]][] = [
  ['axisP', 'PID P', 'PID P', rollPitchYaw],
  ['axisI', 'PID I', 'PID I', rollPitchYaw],
  ['axisD', 'PID D', 'PID D', rollPitchYaw],
  ['axisF', 'PID Feedforward', 'PID Feedforward', rollPitchYaw],
  ['axisS', 'PID S', 'PID S', rollPitchYaw],
  ['axisSum', 'PID Sum', 'PID Sum', rollPitchYaw],
  ['axisError', 'PID Error', 'PID Error', rollPitchYaw],
  ['rcCommands', 'Setpoints', 'Setpoint', [...rollPitchYaw, 'throttle']],
  // As the firmware wrote them; the ones above are computed for every log.
  ['setpoint', 'Logged Setpoints', 'Logged Setpoint', [...rollPitchYaw, 'throttle']],
  ['rcCommand', 'RC Commands', 'RC Command', [...rollPitchYaw, 'throttle']],
  ['gyroADC', 'Gyros', 'Gyro', rollPitchYaw],
  ['gyroUnfilt', 'Unfiltered Gyros', 'Unfiltered Gyro', rollPitchYaw],
  ['motor', 'Motors', 'Motor', motors],
  ['eRPM', 'RPM', 'RPM', motors],
  ['heading', 'Heading', 'Heading', rollPitchYaw],
  ['accSmooth', 'Accel.', 'Accel.', xyz],
  ['imuQuaternion', 'IMU Quaternion', 'IMU Quaternion', xyz],
  ['magADC', 'Compass', 'Compass', xyz],
  ['gpsCartesianCoords', 'GPS Coords', 'GPS Coords', xyz],
]

/** A map, because the names that are looked up come from the log. */
const fieldFriendlyNames = new Map([
  ...fieldGroups.flatMap(([prefix, all, one, each]): [string, string][] => [
    [`${prefix}[all]`, all],
    ...each.map((name, index): [string, string] => [`${prefix}[${index}]`, `${one} [${name}]`]),
  ]),
  ['loopIteration', 'Loop Iteration'],
  ['time', 'Time'],
  ['servo[all]', 'Servos'],
  ['servo[5]', 'Servo Tail'],
  ['GPS_velned[all]', 'GPS NED velocities'],
  ['GPS_velned[0]', 'North velocity'],
  ['GPS_velned[1]', 'East velocity'],
  ['GPS_velned[2]', 'Down velocity'],
  ['pitot[all]', 'Pitot data'],
  ['pitot[0]', 'Airspeed'],
  ['pitot[1]', 'Diff. pressure'],
  ['vbatLatest', 'Battery volt.'],
  ['amperageLatest', 'Amperage'],
  ['baroAlt', 'Barometer'],
  ['flightModeFlags', 'Flight Mode Flags'],
  ['stateFlags', 'State Flags'],
  ['failsafePhase', 'Failsafe Phase'],
  ['rxSignalReceived', 'RX Signal Received'],
  ['rxFlightChannelsValid', 'RX Flight Ch. Valid'],
  ['rssi', 'RSSI'],
  ['GPS_numSat', 'GPS Sat Count'],
  ['GPS_coord[0]', 'GPS Latitude'],
  ['GPS_coord[1]', 'GPS Longitude'],
  ['GPS_altitude', 'GPS Altitude ASL'],
  ['GPS_speed', 'GPS Speed'],
  ['GPS_ground_course', 'GPS Heading'],
  ['gpsDistance', 'GPS Home distance'],
  ['gpsHomeAzimuth', 'GPS Home azimuth'],
  ['gpsTrajectoryTiltAngle', 'GPS Traject. tilt angle'],
])

function debugFieldFriendlyName(fieldName: string, context: DebugContext): string {
  // What the log says of a field goes before the built-in labels, even for a mode that has them.
  const info = getDebugFieldInfo(fieldName, context)
  if (info) return info.label
  const modes = getDebugFieldLabels(context.apiVersion)
  const labels = modes[context.modeName ?? '']
  // The group of a mode without labels is called after the mode's name or, failing that, its
  // number, as in "Debug (250)".
  if (!labels && fieldName === 'debug[all]')
    return `Debug (${context.modeName ?? context.modeIndex})`
  // NONE stands in only for a mode that has no labels at all, which gives "Debug [1]". A mode with
  // labels that lacks this one keeps the raw name, like "debug[7]" under BATTERY.
  return (labels ?? modes.NONE)?.[fieldName] ?? fieldName
}

/** What the pilot calls a main field, or the group of fields whose name ends in "[all]". */
export function fieldNameToFriendly(fieldName: string, debugContext?: DebugContext | null): string {
  // Compared with undefined because 0 is a valid mode number. Without a mode the name goes on to
  // the map, which holds no debug fields, and so comes back unchanged.
  if (debugContext?.modeIndex !== undefined && fieldName.includes('debug'))
    return debugFieldFriendlyName(fieldName, debugContext)
  return fieldFriendlyNames.get(fieldName) ?? fieldName
}
