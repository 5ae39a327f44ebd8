import { MspCode } from '../protocol/codes'
import type { MspDataView } from '../protocol/dataView'
import {
  counted,
  flag,
  hundredths,
  int16,
  int8,
  readOnly,
  rest,
  tenths,
  times,
  uint16,
  uint32,
  uint8,
} from './kinds'
import type { Kind } from './kinds'
import { group, inOrder, oneByOne, record, reserved, slots, whole } from './layout'
import type { Message } from './layout'
import type { CurrentMeterConfig, Servo, VoltageMeterConfig } from '../board/state/configuration'
import { API_VERSION_1_46, API_VERSION_1_47, API_VERSION_1_49 } from '../board/versions'

/** Settings of the board itself: power, motors, servos, features, sensors. */

/** Meters in frames that tell their length. One of another length is for newer applications. */
const framed = <Meter>(length: number, meter: Kind<Meter>) =>
  readOnly((view, apiVersion) => {
    const meters: Meter[] = []
    for (let count = uint8.read(view); count > 0; count--) {
      const frameLength = uint8.read(view)
      const end = view.offset + frameLength
      if (frameLength === length) meters.push(meter.read(view, apiVersion))
      view.offset = end
    }
    return meters
  })

const voltageMeter = record<VoltageMeterConfig>([
  [uint8, 'id'],
  [uint8, 'sensorType', { replyOnly: true }],
  [uint8, 'vbatscale'],
  [uint8, 'vbatresdivval'],
  [uint8, 'vbatresdivmultiplier'],
])

const currentMeter = record<CurrentMeterConfig>([
  [uint8, 'id'],
  [uint8, 'sensorType', { replyOnly: true }],
  [int16, 'scale'],
  [int16, 'offset'],
])

/** A servo that forwards no channel may have no number there. */
const forwardedChannel: Kind<number> = {
  ...uint8,
  write: (buffer, channel) => buffer.push8(channel ?? 255),
}

const servo = record<Servo>([
  [uint16, 'min'],
  [uint16, 'max'],
  [uint16, 'middle'],
  [int8, 'rate'],
  [forwardedChannel, 'indexOfChannelToForward'],
  [uint32, 'reversedInputSources'],
])

/** A mask that did not arrive whole would read as "everything off", and be saved as that. */
function readMask(view: MspDataView, use: (mask: number) => void) {
  const mask = view.readU32()
  if (mask !== null) use(mask)
}

export const boardMessages: Message[] = [
  {
    reply: MspCode.MSP_BATTERY_CONFIG,
    request: MspCode.MSP_SET_BATTERY_CONFIG,
    ...group('batteryConfig', [
      // Old firmware knows the cell voltages in tenths only; the others follow at the end.
      [tenths(uint8), 'vbatmincellvoltage', { unread: true }],
      [tenths(uint8), 'vbatmaxcellvoltage', { unread: true }],
      [tenths(uint8), 'vbatwarningcellvoltage', { unread: true }],
      [uint16, 'capacity'],
      [uint8, 'voltageMeterSource'],
      [uint8, 'currentMeterSource'],
      [hundredths(uint16), 'vbatmincellvoltage'],
      [hundredths(uint16), 'vbatmaxcellvoltage'],
      [hundredths(uint16), 'vbatwarningcellvoltage'],
    ]),
  },
  {
    reply: MspCode.MSP_VOLTAGE_METER_CONFIG,
    requestEach: MspCode.MSP_SET_VOLTAGE_METER_CONFIG,
    ...whole('voltageMeterConfigs', framed(5, voltageMeter)),
    payloads: oneByOne(({ voltageMeterConfigs }) => voltageMeterConfigs, voltageMeter, {
      numbered: false,
    }),
  },
  {
    reply: MspCode.MSP_CURRENT_METER_CONFIG,
    requestEach: MspCode.MSP_SET_CURRENT_METER_CONFIG,
    ...whole('currentMeterConfigs', framed(6, currentMeter)),
    payloads: oneByOne(({ currentMeterConfigs }) => currentMeterConfigs, currentMeter, {
      numbered: false,
    }),
  },

  {
    reply: MspCode.MSP_MOTOR_CONFIG,
    request: MspCode.MSP_SET_MOTOR_CONFIG,
    ...group('motorConfig', [
      [uint16, 'minthrottle'],
      [uint16, 'maxthrottle'],
      [uint16, 'mincommand'],
      [uint8, 'motor_count', { replyOnly: true }],
      [uint8, 'motor_poles'],
      [flag, 'use_dshot_telemetry'],
      [flag, 'use_esc_sensor', { replyOnly: true }],
      [uint16, 'motor_kv', { from: API_VERSION_1_49 }],
    ]),
  },
  {
    reply: MspCode.MSP_MOTOR_3D_CONFIG,
    request: MspCode.MSP_SET_MOTOR_3D_CONFIG,
    ...group('motor3dConfig', [
      [uint16, 'deadband3d_low'],
      [uint16, 'deadband3d_high'],
      [uint16, 'neutral'],
    ]),
  },
  {
    reply: MspCode.MSP_MIXER_CONFIG,
    request: MspCode.MSP_SET_MIXER_CONFIG,
    ...group('mixerConfig', [
      [uint8, 'mixer'],
      [uint8, 'reverseMotorDir'],
    ]),
  },
  {
    reply: MspCode.MSP2_MOTOR_OUTPUT_REORDERING,
    request: MspCode.MSP2_SET_MOTOR_OUTPUT_REORDERING,
    ...whole('motorOutputOrder', counted(uint8, int8)),
  },
  {
    reply: MspCode.MSP_SERVO_CONFIGURATIONS,
    requestEach: MspCode.MSP_SET_SERVO_CONFIGURATION,
    ...slots('servoConfig', rest(servo)),
    payloads: oneByOne(({ servoConfig }) => servoConfig, servo),
  },
  {
    reply: MspCode.MSP_ADVANCED_CONFIG,
    request: MspCode.MSP_SET_ADVANCED_CONFIG,
    ...inOrder(
      group('pidAdvancedConfig', [
        [uint8, 'gyro_sync_denom'],
        [uint8, 'pid_process_denom'],
        [uint8, 'use_unsyncedPwm'],
        [uint8, 'fast_pwm_protocol'],
        [uint16, 'motor_pwm_rate'],
        [hundredths(uint16), 'motorIdle'],
        reserved(1),
        [uint8, 'motorPwmInversion'],
      ]),
      group('sensorAlignment', [[uint8, 'gyro_to_use']]),
      group('pidAdvancedConfig', [
        [uint8, 'gyroHighFsr'],
        [uint8, 'gyroMovementCalibThreshold'],
        [uint16, 'gyroCalibDuration'],
        [uint16, 'gyroOffsetYaw'],
        [uint8, 'gyroCheckOverflow'],
        [uint8, 'debugMode'],
        [uint8, 'debugModeCount', { replyOnly: true }],
      ]),
    ),
  },

  {
    reply: MspCode.MSP_FEATURE_CONFIG,
    request: MspCode.MSP_SET_FEATURE_CONFIG,
    read: (view, { features: { features } }) => readMask(view, (mask) => features?.setMask(mask)),
    write: (buffer, { features: { features } }) => buffer.push32(features?.getMask() ?? 0),
  },
  {
    reply: MspCode.MSP_BEEPER_CONFIG,
    request: MspCode.MSP_SET_BEEPER_CONFIG,
    read(view, { beepers }) {
      readMask(view, (mask) => beepers.beepers?.setDisabledMask(mask))
      beepers.dshotBeaconTone = uint8.read(view)
      readMask(view, (mask) => beepers.dshotBeaconConditions?.setDisabledMask(mask))
    },
    write: (buffer, { beepers: { beepers, dshotBeaconTone, dshotBeaconConditions } }) =>
      buffer
        .push32(beepers?.getDisabledMask() ?? 0)
        .push8(dshotBeaconTone)
        .push32(dshotBeaconConditions?.getDisabledMask() ?? 0),
  },
  {
    reply: MspCode.MSP_ARMING_CONFIG,
    request: MspCode.MSP_SET_ARMING_CONFIG,
    ...group('armingConfig', [
      [uint8, 'auto_disarm_delay'],
      reserved(1),
      [uint8, 'small_angle'],
      [uint8, 'gyro_cal_on_first_arm', { from: API_VERSION_1_47 }],
    ]),
  },

  {
    reply: MspCode.MSP_BOARD_ALIGNMENT_CONFIG,
    request: MspCode.MSP_SET_BOARD_ALIGNMENT_CONFIG,
    ...group('boardAlignment', [
      [int16, 'roll'],
      [int16, 'pitch'],
      [int16, 'yaw'],
    ]),
  },
  {
    reply: MspCode.MSP_SENSOR_ALIGNMENT,
    request: MspCode.MSP_SET_SENSOR_ALIGNMENT,
    ...group('sensorAlignment', [
      [uint8, 'align_gyro'],
      [uint8, 'align_acc'],
      [uint8, 'align_mag'],
      [uint8, 'gyro_detection_flags', { replyOnly: true }],
      [uint8, 'gyro_enable_mask', { from: API_VERSION_1_47 }],
      [tenths(int16, Math.trunc), 'mag_align_roll', { from: API_VERSION_1_47 }],
      [tenths(int16, Math.trunc), 'mag_align_pitch', { from: API_VERSION_1_47 }],
      [tenths(int16, Math.trunc), 'mag_align_yaw', { from: API_VERSION_1_47 }],
      [uint8, 'gyro_to_use', { before: API_VERSION_1_47 }],
      [uint8, 'gyro_1_align', { before: API_VERSION_1_47 }],
      [uint8, 'gyro_2_align', { before: API_VERSION_1_47 }],
    ]),
  },
  {
    reply: MspCode.MSP_ACC_TRIM,
    request: MspCode.MSP_SET_ACC_TRIM,
    ...group('config', [[times(2, int16), 'accelerometerTrims']]),
  },
  {
    reply: MspCode.MSP_SENSOR_CONFIG,
    request: MspCode.MSP_SET_SENSOR_CONFIG,
    ...group('sensorConfig', [
      [uint8, 'acc_hardware'],
      [uint8, 'baro_hardware'],
      [uint8, 'mag_hardware'],
      [uint8, 'sonar_hardware', { from: API_VERSION_1_46, sentFrom: API_VERSION_1_47 }],
      [uint8, 'opticalflow_hardware', { from: API_VERSION_1_47 }],
      [uint8, 'pitot_hardware', { from: API_VERSION_1_49 }],
    ]),
  },
  {
    reply: MspCode.MSP2_SENSOR_CONFIG_ACTIVE,
    ...group('sensorConfigActive', [
      [uint8, 'gyro_hardware'],
      [uint8, 'acc_hardware'],
      [uint8, 'baro_hardware'],
      [uint8, 'mag_hardware'],
      [uint8, 'sonar_hardware', { from: API_VERSION_1_46 }],
      [uint8, 'opticalflow_hardware', { from: API_VERSION_1_47 }],
      [uint8, 'pitot_hardware', { from: API_VERSION_1_49 }],
    ]),
  },
  {
    reply: MspCode.MSP2_GYRO_SENSOR_ACTIVE,
    read(view, { gyroSensor, isApiVersionSupported }) {
      if (!isApiVersionSupported(API_VERSION_1_47)) return
      gyroSensor.gyro_count = uint8.read(view)
      for (let gyro = 0; gyro < gyroSensor.gyro_count; gyro++) {
        gyroSensor.gyro_hardware[gyro] = uint8.read(view)
      }
    },
  },
  {
    reply: MspCode.MSP_COMPASS_CONFIG,
    request: MspCode.MSP_SET_COMPASS_CONFIG,
    ...group('compassConfig', [[tenths(int16), 'mag_declination', { from: API_VERSION_1_46 }]]),
  },
]
