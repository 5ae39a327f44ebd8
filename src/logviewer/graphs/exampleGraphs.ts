/*
 * Offers a fixed catalogue of ready-made graphs, cut down to what one log holds. Each entry pairs
 * the fields to draw with the conditions for offering it; `getExampleGraphConfigs` filters by
 * label, by disabled groups and by a required field, then builds graph entries. Names such as
 * `motor[all]` are passed on as patterns, which `GraphConfig.extendFields` later expands against
 * the log.
 */
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'

type FieldGroups = ReturnType<FlightLog['isFieldDisabled']>

interface Example {
  label: string
  fields: string[]
  /** Groups of fields that the log must hold. */
  needs?: (keyof FieldGroups)[]
  /** A field that it must have. */
  field?: string
}

/**
 * The index goes into the names, so pitch asks for `axisP[1]` up to `gyroADC[1]`.
 */
const axes = ['roll', 'pitch', 'yaw'].map((axis, i): Example => ({
  label: `Gyro + PID ${axis}`,
  fields: ['axisP', 'axisI', 'axisD', 'axisF', 'gyroADC'].map((name) => `${name}[${i}]`),
  needs: ['GYRO', 'PID'],
}))

const examples: Example[] = [
  { label: 'Motors', fields: ['motor[all]', 'servo[5]'], needs: ['MOTORS'] },
  { label: 'RPM', fields: ['eRPM[all]'], needs: ['RPM'] },
  { label: 'Gyros', fields: ['gyroADC[all]'], needs: ['GYRO'] },
  { label: 'Unfiltered Gyros', fields: ['gyroUnfilt[all]'], needs: ['GYROUNFILT'] },
  { label: 'Setpoint', fields: ['rcCommands[all]'], needs: ['SETPOINT'] },
  { label: 'RC Command', fields: ['rcCommand[all]'], needs: ['RC_COMMANDS'] },
  { label: 'PIDs', fields: ['axisSum[all]'], needs: ['PID'] },
  { label: 'PID Error', fields: ['axisError[all]'], needs: ['GYRO', 'PID'] },
  ...axes,
  { label: 'Accelerometers', fields: ['accSmooth[all]'], needs: ['ACC'] },
  { label: 'Heading', fields: ['heading[all]'], field: 'heading[0]' },
  { label: 'Compass', fields: ['magADC[all]'], needs: ['MAGNETOMETER'] },
  { label: 'Debug', fields: ['debug[all]'], needs: ['DEBUG'] },
  {
    label: 'GPS',
    fields: [
      'GPS_numSat',
      'GPS_altitude',
      'GPS_speed',
      'GPS_ground_course',
      'gpsTrajectoryTiltAngle',
      'GPS_coord[all]',
    ],
    needs: ['GPS'],
  },
  {
    label: 'GPS Cartesian coords',
    fields: ['gpsCartesianCoords[all]', 'gpsDistance', 'gpsHomeAzimuth'],
    needs: ['GPS'],
  },
]

/** Ready-made graphs of what a log holds; those of the given labels, or all. */
export function getExampleGraphConfigs(log: FlightLog, labels?: readonly string[]): GraphEntry[] {
  // One disabled group is enough to drop an example that needs several.
  const disabled = log.isFieldDisabled()
  // The result keeps the catalogue's order, not that of `labels`; an empty list of labels gives no
  // graphs. The colour -1 is no string, so `GraphConfig.adaptGraphs` puts palette colours in its
  // place.
  return examples
    .filter(({ label }) => labels?.includes(label) ?? true)
    .filter(({ needs = [] }) => !needs.some((group) => disabled[group]))
    .filter(({ field }) => !field || log.getMainFieldIndexByName(field) !== undefined)
    .map(({ label, fields }) => ({
      label,
      height: 1,
      fields: fields.map((name) => ({ name, color: -1 })),
    }))
}
