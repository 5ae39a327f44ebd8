/*
 * Turns replies with measured values into the board's state. Most entries are rows for `group` or
 * `whole`: the order of the rows is the order of the bytes, and the kind of a row scales its
 * number. `fill` and `fillColumns` write into the existing lists instead, as a new list would lose
 * the places that a reply does not reach. Both ways end in `put`, which leaves numbers that repeat
 * alone.
 */
import { MspCode } from '../protocol/codes'
import type { MspDataView } from '../protocol/dataView'
import {
  hundredths,
  int16,
  int32,
  inSteps,
  rest,
  sequence,
  tenths,
  times,
  uint16,
  uint32,
  uint8,
} from './kinds'
import { afterwards, group, inOrder, put, record, reserved, whole } from './layout'
import type { Message } from './layout'
import type { AirSpeed, CurrentMeter, Quaternion, VoltageMeter } from '../board/state/liveData'
import { API_VERSION_1_46 } from '../board/versions'

/** What the board measures while it runs. Some of it comes twenty times a second. */

const g = inSteps(2048)(int16)
/**
 * Divides by 4.1: a raw 164 becomes 40.
 */
const degreesPerSecond = inSteps(16.4 / 4)(int16)
/**
 * The divisor is the largest int16, so 32767 becomes 1 and -32767 becomes -1.
 */
const quaternionPart = inSteps(32767)(int16)

const quaternion = record<Quaternion>([
  [quaternionPart, 'w'],
  [quaternionPart, 'x'],
  [quaternionPart, 'y'],
  [quaternionPart, 'z'],
])
const airSpeed = record<AirSpeed>([
  [int32, 'airspeed'],
  [int32, 'diffPressure'],
])
const voltageMeter = record<VoltageMeter>([
  [uint8, 'id'],
  [tenths(uint8), 'voltage'],
])
/**
 * Five bytes for each meter, with `amperage` in thousandths: 1500 becomes 1.5. `rest` repeats the
 * record to the end of the payload, so seven bytes give one meter, and the two left over give
 * none.
 */
const currentMeter = record<CurrentMeter>([
  [uint8, 'id'],
  [uint16, 'mAhDrawn'],
  [inSteps(1000)(uint16), 'amperage'],
])

/**
 * Lists that a reply fills from their start: what it does not reach keeps its value, as the screens
 * that show a fixed number of motors or channels expect.
 */
const fill = <Value>(list: Value[], values: Value[]) =>
  values.forEach((value, place) => put(list, place, value))

/** A count, then for each motor or satellite a value for each of the lists. */
function fillColumns(view: MspDataView, columns: [kind: typeof uint8, list: number[]][]) {
  // A count of 0 changes nothing, and places from the count on keep their values.
  const count = uint8.read(view)
  for (let place = 0; place < count; place++) {
    // The values of one motor or satellite lie together, so the lists take turns: after the count,
    // `01020304 05060708` puts 1 and 5 into the first of four lists, 2 and 6 into the second. Each
    // read moves the view on, so the columns must stand in wire order.
    for (const [kind, list] of columns) put(list, place, kind.read(view))
  }
}

/**
 * `reserved` steps over bytes that no field takes; without it the rows behind it would read too
 * early. MSP_ANALOG also notes when it came, even if its values repeat, by `performance.now()`,
 * which is not the time of day.
 */
export const liveDataMessages: Message[] = [
  {
    reply: MspCode.MSP_RAW_IMU,
    ...group('sensorData', [
      [times(3, g), 'accelerometer'],
      [times(3, degreesPerSecond), 'gyroscope'],
      [times(3, int16), 'magnetometer'],
    ]),
  },
  {
    reply: MspCode.MSP_ATTITUDE,
    ...group('sensorData', [[sequence(tenths(int16), tenths(int16), int16), 'kinematics']]),
  },
  { reply: MspCode.MSP_ATTITUDE_QUATERNION, ...group('sensorData', [[quaternion, 'quaternion']]) },
  { reply: MspCode.MSP_ALTITUDE, ...group('sensorData', [[hundredths(int32), 'altitude']]) },
  { reply: MspCode.MSP_SONAR_ALTITUDE, ...group('sensorData', [[int32, 'sonar']]) },
  { reply: MspCode.MSP_PITOT, ...group('sensorData', [[airSpeed, 'pitot']]) },
  { reply: MspCode.MSP_DEBUG, ...group('sensorData', [[times(8, int16), 'debug']]) },

  {
    reply: MspCode.MSP_ANALOG,
    ...inOrder(
      group('analogData', [
        reserved(1),
        [uint16, 'mAhdrawn'],
        [uint16, 'rssi'],
        [hundredths(int16), 'amperage'],
        [hundredths(uint16), 'voltage'],
      ]),
      afterwards(({ analogData }) => (analogData.last_received_timestamp = performance.now())),
    ),
  },
  {
    reply: MspCode.MSP_BATTERY_STATE,
    ...group('batteryState', [
      [uint8, 'cellCount'],
      [uint16, 'capacity'],
      reserved(1),
      [uint16, 'mAhDrawn'],
      [hundredths(uint16), 'amperage'],
      [uint8, 'batteryState'],
      [hundredths(uint16), 'voltage'],
    ]),
  },
  { reply: MspCode.MSP_VOLTAGE_METERS, ...whole('voltageMeters', rest(voltageMeter)) },
  { reply: MspCode.MSP_CURRENT_METERS, ...whole('currentMeters', rest(currentMeter)) },

  {
    reply: MspCode.MSP_RC,
    // Two bytes make a channel, so eight bytes mean 4. Channels from `active_channels` on are left
    // over from earlier replies.
    read(view, { rc, apiVersion }) {
      rc.active_channels = view.byteLength / 2
      fill(rc.channels, rest(uint16).read(view, apiVersion))
    },
  },
  {
    reply: MspCode.MSP_MOTOR,
    read: (view, { motorData, apiVersion }) => fill(motorData, rest(uint16).read(view, apiVersion)),
  },
  {
    reply: MspCode.MSP_SERVO,
    read: (view, { servoData, apiVersion }) => fill(servoData, rest(uint16).read(view, apiVersion)),
  },
  {
    reply: MspCode.MSP_MOTOR_TELEMETRY,
    // Thirteen bytes for each motor, in the order of these columns.
    read: (view, { motorTelemetryData: motors }) =>
      fillColumns(view, [
        [uint32, motors.rpm],
        [uint16, motors.invalidPercent],
        [uint8, motors.temperature],
        [uint16, motors.voltage],
        [uint16, motors.current],
        [uint16, motors.consumption],
      ]),
  },

  {
    reply: MspCode.MSP_RAW_GPS,
    ...group('gpsData', [
      [uint8, 'fix'],
      [uint8, 'numSat'],
      [int32, 'latitude'],
      [int32, 'longitude'],
      [uint16, 'alt'],
      [uint16, 'speed'],
      [uint16, 'ground_course'],
      [uint16, 'positionalDop', { from: API_VERSION_1_46 }],
    ]),
  },
  {
    reply: MspCode.MSP_COMP_GPS,
    ...group('gpsData', [
      [uint16, 'distanceToHome'],
      [uint16, 'directionToHome'],
      [uint8, 'update'],
    ]),
  },
  {
    reply: MspCode.MSP_GPSSVINFO,
    // The lists do not get shorter: after a reply with one satellite, the second of an earlier
    // reply is still there.
    read: (view, { gpsData: satellites }) =>
      fillColumns(view, [
        [uint8, satellites.chn],
        [uint8, satellites.svid],
        [uint8, satellites.quality],
        [uint8, satellites.cno],
      ]),
  },
]
