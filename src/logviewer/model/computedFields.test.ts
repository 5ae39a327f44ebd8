/*
 * Builds tiny logs in memory, opens them with FlightLog and checks the values that the computed
 * fields add to a frame. Cases that need just one frame go through a helper, which puts a single
 * main frame at time 0 and looks the results up by name. The estimated attitude and the position
 * around home depend on earlier frames, so those tests build their own logs.
 */
import { expect, test } from 'vitest'
import { FlightLog } from './flightLog'
import { frame, smallLog } from '../../../test/logs/smallLog'

const numbered = (name: string, count = 3) =>
  Array.from({ length: count }, (_, i) => `${name}[${i}]`)
const current = { 'Firmware revision': 'Dravolinex 4.5.0' }

/** The named fields of the only frame of a log that holds these values. */
function computed(
  values: Record<string, number>,
  names: string[],
  settings: Record<string, string> = current,
) {
  // Keys and values of one object come in the same order, so each value lands under its own name.
  const fields = ['loopIteration', 'time', ...Object.keys(values)]
  const log = new FlightLog(
    smallLog({ I: fields }, [frame('I', 0, 0, ...Object.values(values))], settings),
  )
  log.openLog(0)
  // A name that the log does not have becomes index -1, which reads as undefined and not as the
  // value of another field.
  return names.map((name) => log.getFrameAtTime(0)?.[log.getMainFieldIndexByName(name) ?? -1])
}

const triple = (name: string, ...values: number[]) =>
  Object.fromEntries(values.map((value, i) => [`${name}[${i}]`, value]))

test.each([
  [0, 0, 0, 0, 0, 0],
  [0, 0, 23170, 0, 0, 1.5 * Math.PI],
  [40000, 0, 0, Math.PI, 0, 0],
])('computes the attitude of quaternion (%d, %d, %d)', (x, y, z, ...angles) => {
  const found = computed(triple('imuQuaternion', x, y, z), numbered('heading'))
  angles.forEach((angle, i) => expect(found[i]).toBeCloseTo(angle, 3))
})

test('knows the pitch of a craft that points straight up, in spite of rounding', () => {
  const [pitch] = computed(triple('imuQuaternion', 23174, 0, -23174), ['heading[1]'])
  expect(pitch).toBeCloseTo(Math.PI / 2, 3)
})

test.each([
  ['whole degrees', 1, {}],
  ['tenths', 10, { blackbox_high_resolution: '1' }],
])('estimates the attitude from a gyro logged in %s', (_, unit, resolution) => {
  const fields = ['loopIteration', 'time', ...numbered('gyroADC'), ...numbered('accSmooth')]
  const settings = { ...current, gyro_scale: '0x3f800000', acc_1G: '2048', ...resolution }
  // Half a second at 90 degrees per second, while the accelerometer feels more than gravity.
  const frames = [
    frame('I', 0, 0, 0, 0, 0, 0, 0, 2048),
    frame('I', 1, 500_000, 90 * unit, 0, 0, 0, 0, 9000),
  ]
  const log = new FlightLog(smallLog({ I: fields }, frames, settings))
  log.openLog(0)
  const roll = log.getFrameAtTime(500_000)?.[log.getMainFieldIndexByName('heading[0]') ?? -1]
  // 90 degrees per second for half a second makes 45 degrees, a quarter of pi. The reading of 9000
  // is over four times acc_1G and must not disturb that.
  expect(roll).toBeCloseTo(Math.PI / 4, 3)
})

test('limits the sum of the PID terms', () => {
  const terms = { ...triple('axisP', 400, -400, 400), ...triple('axisI', 200, -200, 200) }
  const limits = { pidsum_limit: '500', pidsum_limit_yaw: '0' }
  // Roll and pitch add up to 600 and -600 and are cut to 500 and -500. A yaw limit of 0 means no
  // limit, so its 600 stays.
  expect(computed(terms, numbered('axisSum'), limits)).toEqual([500, -500, 600])
})

test('takes the setpoint from the log where it stands', () => {
  const setpoints = triple('setpoint', 100, -50, 7, 755)
  expect(computed(setpoints, numbered('rcCommands', 4))).toEqual([100, -50, 7, 75.5])
  // A mask of 4 sets bit 2, SETPOINT, so the whole group is left out and its name is not found.
  expect(computed(setpoints, ['rcCommands[0]'], { ...current, fields_disabled_mask: '4' })).toEqual(
    [undefined],
  )
})

test.each([
  [0, 0, -100, 90],
  [100, 0, 100, -45],
  // Hardly moving
  [3, 0, -3, 0],
])('computes the climb angle of velocity (%d, %d, %d)', (north, east, down, angle) => {
  const velocity = triple('GPS_velned', north, east, down)
  expect(computed(velocity, ['gpsTrajectoryTiltAngle'])[0]).toBeCloseTo(angle, 9)
})

test('places the craft around home once there are satellites enough', () => {
  const fields = {
    I: ['loopIteration', 'time'],
    G: ['time', 'GPS_numSat', 'GPS_coord[0]', 'GPS_coord[1]', 'GPS_altitude'],
    H: ['GPS_home[0]', 'GPS_home[1]', 'GPS_home[2]'],
  }
  const log = new FlightLog(
    smallLog(fields, [
      frame('G', 0, 4, 0, -1000, 600),
      frame('H', 0, 0, 500),
      frame('I', 0, 0),
      frame('G', 0, 5, 0, -1000, 600),
      frame('I', 1, 1),
    ]),
  )
  log.openLog(0)
  const names = [...numbered('gpsCartesianCoords'), 'gpsDistance', 'gpsHomeAzimuth']
  const place = (time: number) =>
    names.map((name) => log.getFrameAtTime(time)?.[log.getMainFieldIndexByName(name) ?? -1])
  // Four satellites are too few, so all five values are 0 although home is known.
  expect(place(0)).toEqual([0, 0, 0, 0, 0])
  // 0.0001 degrees of longitude to the west, so that home lies east.
  const expected = [0, 10, -11.13, 11.13, 90]
  // NaN is close to nothing, so a value without an expectation fails.
  place(1).forEach((value, i) => expect(value).toBeCloseTo(expected[i] ?? NaN, 2))
})
