import { expect, test } from 'vitest'
import { checkRows, connectedBoard, receive, requests } from '../../../test/payloads'

checkRows([
  {
    reply: 'MSP_BATTERY_CONFIG',
    bytes: '22 2b 23 dc05 01 02 4a01 ae01 5e01',
    state: {
      batteryConfig: {
        vbatmincellvoltage: 3.3,
        vbatmaxcellvoltage: 4.3,
        vbatwarningcellvoltage: 3.5,
        capacity: 1500,
        voltageMeterSource: 1,
        currentMeterSource: 2,
      },
    },
    request: 'MSP_SET_BATTERY_CONFIG',
    sent: { 0: 0x21 },
  },
  {
    reply: 'MSP_BATTERY_CONFIG',
    bytes: '00 00 00 0000 00 00 4f01 b301 6301',
    state: { batteryConfig: { vbatmincellvoltage: 3.35, vbatmaxcellvoltage: 4.35 } },
    request: 'MSP_SET_BATTERY_CONFIG',
    sent: { 0: 34, 1: 44, 2: 36 },
  },
  {
    reply: 'MSP_VOLTAGE_METER_CONFIG',
    bytes: '03 05 0a016e0a01 07 ffffffffffffff 05 14026f0b02',
    state: {
      voltageMeterConfigs: [
        { id: 10, sensorType: 1, vbatscale: 110, vbatresdivval: 10, vbatresdivmultiplier: 1 },
        { id: 20, sensorType: 2, vbatscale: 111, vbatresdivval: 11, vbatresdivmultiplier: 2 },
      ],
    },
    request: 'MSP_SET_VOLTAGE_METER_CONFIG',
    sent: ['0a 6e0a01', '14 6f0b02'],
  },
  {
    reply: 'MSP_CURRENT_METER_CONFIG',
    bytes: '02 04 ffffffff 06 0a 01 9001 feff',
    state: { currentMeterConfigs: [{ id: 10, sensorType: 1, scale: 400, offset: -2 }] },
    request: 'MSP_SET_CURRENT_METER_CONFIG',
    sent: ['0a 9001 feff'],
  },

  {
    reply: 'MSP_MOTOR_CONFIG',
    api: ['1.44.0', '1.48.0'],
    bytes: '2e04 d007 e803 04 0e 02 00 6009',
    state: {
      motorConfig: {
        minthrottle: 1070,
        maxthrottle: 2000,
        mincommand: 1000,
        motor_count: 4,
        motor_poles: 14,
        use_dshot_telemetry: true,
        use_esc_sensor: false,
        motor_kv: 0,
      },
    },
    request: 'MSP_SET_MOTOR_CONFIG',
    sent: '2e04 d007 e803 0e 01',
  },
  {
    reply: 'MSP_MOTOR_CONFIG',
    api: ['1.49.0'],
    bytes: '2e04 d007 e803 04 0e 00 00 6009',
    state: { motorConfig: { use_dshot_telemetry: false, use_esc_sensor: false, motor_kv: 2400 } },
    request: 'MSP_SET_MOTOR_CONFIG',
    sent: '2e04 d007 e803 0e 00 6009',
  },
  {
    reply: 'MSP_MOTOR_3D_CONFIG',
    bytes: 6,
    state: { motor3dConfig: { deadband3d_low: 0x8180, deadband3d_high: 0x8382, neutral: 0x8584 } },
    request: 'MSP_SET_MOTOR_3D_CONFIG',
  },
  {
    reply: 'MSP_MIXER_CONFIG',
    bytes: 2,
    state: { mixerConfig: { mixer: 0x80, reverseMotorDir: 0x81 } },
    request: 'MSP_SET_MIXER_CONFIG',
  },
  {
    reply: 'MSP2_MOTOR_OUTPUT_REORDERING',
    bytes: '04 03020100',
    state: { motorOutputOrder: [3, 2, 1, 0] },
    request: 'MSP2_SET_MOTOR_OUTPUT_REORDERING',
  },
  {
    reply: 'MSP2_MOTOR_OUTPUT_REORDERING',
    bytes: 'c8 03020100',
    state: { motorOutputOrder: [] },
    request: 'MSP2_SET_MOTOR_OUTPUT_REORDERING',
    sent: '00',
  },
  {
    reply: 'MSP_SERVO_CONFIGURATIONS',
    bytes: 'e803 d007 dc05 9c 05 04030201  e903 d107 dd05 64 ff 00000080',
    state: {
      servoConfig: [
        {
          min: 1000,
          max: 2000,
          middle: 1500,
          rate: -100,
          indexOfChannelToForward: 5,
          reversedInputSources: 0x01020304,
        },
        {
          min: 1001,
          max: 2001,
          middle: 1501,
          rate: 100,
          indexOfChannelToForward: 255,
          reversedInputSources: 0x80000000,
        },
      ],
    },
    request: 'MSP_SET_SERVO_CONFIGURATION',
    sent: ['00 e803 d007 dc05 9c 05 04030201', '01 e903 d107 dd05 64 ff 00000080'],
  },
  { reply: 'MSP_SERVO_CONFIGURATIONS', bytes: 25, state: { servoConfig: [] } },
  {
    reply: 'MSP_ADVANCED_CONFIG',
    bytes: 20,
    state: {
      pidAdvancedConfig: {
        gyro_sync_denom: 0x80,
        pid_process_denom: 0x81,
        use_unsyncedPwm: 0x82,
        fast_pwm_protocol: 0x83,
        motor_pwm_rate: 0x8584,
        motorIdle: 346.94,
        motorPwmInversion: 0x89,
        gyroHighFsr: 0x8b,
        gyroMovementCalibThreshold: 0x8c,
        gyroCalibDuration: 0x8e8d,
        gyroOffsetYaw: 0x908f,
        gyroCheckOverflow: 0x91,
        debugMode: 0x92,
        debugModeCount: 0x93,
      },
      sensorAlignment: { gyro_to_use: 0x8a },
    },
    request: 'MSP_SET_ADVANCED_CONFIG',
    sent: { 8: 0, 19: null },
  },

  {
    reply: 'MSP_FEATURE_CONFIG',
    bytes: '80020080',
    state: { features: { features: { mask: 0x80000280 } } },
    request: 'MSP_SET_FEATURE_CONFIG',
  },
  {
    reply: 'MSP_BEEPER_CONFIG',
    bytes: '01000080 03 02020000',
    state: {
      beepers: {
        beepers: { disabledMask: 0x80000001 },
        dshotBeaconTone: 3,
        dshotBeaconConditions: { disabledMask: 0x202 },
      },
    },
    request: 'MSP_SET_BEEPER_CONFIG',
  },
  {
    reply: 'MSP_ARMING_CONFIG',
    api: ['1.44.0', '1.46.0'],
    bytes: '05 09 19',
    state: { armingConfig: { auto_disarm_delay: 5, small_angle: 25, gyro_cal_on_first_arm: 0 } },
    request: 'MSP_SET_ARMING_CONFIG',
    sent: { 1: 0 },
  },
  {
    reply: 'MSP_ARMING_CONFIG',
    api: ['1.47.0', '1.49.0'],
    bytes: '05 09 19 01',
    state: { armingConfig: { auto_disarm_delay: 5, small_angle: 25, gyro_cal_on_first_arm: 1 } },
    request: 'MSP_SET_ARMING_CONFIG',
    sent: { 1: 0 },
  },

  {
    reply: 'MSP_BOARD_ALIGNMENT_CONFIG',
    bytes: 'feff b400 4cff',
    state: { boardAlignment: { roll: -2, pitch: 180, yaw: -180 } },
    request: 'MSP_SET_BOARD_ALIGNMENT_CONFIG',
  },
  {
    reply: 'MSP_SENSOR_ALIGNMENT',
    api: ['1.44.0', '1.46.0'],
    bytes: 7,
    state: {
      sensorAlignment: {
        align_gyro: 0x80,
        align_acc: 0x81,
        align_mag: 0x82,
        gyro_detection_flags: 0x83,
        gyro_to_use: 0x84,
        gyro_1_align: 0x85,
        gyro_2_align: 0x86,
        gyro_enable_mask: 0,
      },
    },
    request: 'MSP_SET_SENSOR_ALIGNMENT',
    sent: { 3: null },
  },
  {
    reply: 'MSP_SENSOR_ALIGNMENT',
    api: ['1.47.0', '1.49.0'],
    bytes: '01 02 03 04 05 83ff 3100 77fc',
    state: {
      sensorAlignment: {
        align_gyro: 1,
        align_acc: 2,
        align_mag: 3,
        gyro_detection_flags: 4,
        gyro_enable_mask: 5,
        mag_align_roll: -12.5,
        mag_align_pitch: 4.9,
        mag_align_yaw: -90.5,
        gyro_to_use: 0,
      },
    },
    request: 'MSP_SET_SENSOR_ALIGNMENT',
    sent: { 3: null },
  },
  {
    reply: 'MSP_ACC_TRIM',
    bytes: 'feff 0300',
    state: { config: { accelerometerTrims: [-2, 3] } },
    request: 'MSP_SET_ACC_TRIM',
  },
  {
    reply: 'MSP_SENSOR_CONFIG',
    api: ['1.44.0', '1.45.0'],
    bytes: '01 02 03',
    state: {
      sensorConfig: { acc_hardware: 1, baro_hardware: 2, mag_hardware: 3, sonar_hardware: 0 },
    },
    request: 'MSP_SET_SENSOR_CONFIG',
  },
  {
    reply: 'MSP_SENSOR_CONFIG',
    api: ['1.46.0'],
    bytes: '01 02 03 04',
    state: { sensorConfig: { mag_hardware: 3, sonar_hardware: 4 } },
    request: 'MSP_SET_SENSOR_CONFIG',
    sent: { 3: null },
  },
  {
    reply: 'MSP_SENSOR_CONFIG',
    api: ['1.47.0', '1.48.0'],
    bytes: '01 02 03 04 05',
    state: { sensorConfig: { sonar_hardware: 4, opticalflow_hardware: 5, pitot_hardware: 0 } },
    request: 'MSP_SET_SENSOR_CONFIG',
  },
  {
    reply: 'MSP_SENSOR_CONFIG',
    api: ['1.49.0'],
    bytes: '01 02 03 04 05 06',
    state: { sensorConfig: { sonar_hardware: 4, opticalflow_hardware: 5, pitot_hardware: 6 } },
    request: 'MSP_SET_SENSOR_CONFIG',
  },
  {
    reply: 'MSP2_SENSOR_CONFIG_ACTIVE',
    api: ['1.44.0', '1.45.0'],
    bytes: '01 02 03 04 05 06 07',
    state: {
      sensorConfigActive: {
        gyro_hardware: 1,
        acc_hardware: 2,
        baro_hardware: 3,
        mag_hardware: 4,
        sonar_hardware: 0,
      },
    },
  },
  {
    reply: 'MSP2_SENSOR_CONFIG_ACTIVE',
    api: ['1.46.0'],
    bytes: '01 02 03 04 05 06 07',
    state: { sensorConfigActive: { sonar_hardware: 5, opticalflow_hardware: 0 } },
  },
  {
    reply: 'MSP2_SENSOR_CONFIG_ACTIVE',
    api: ['1.47.0', '1.48.0'],
    bytes: '01 02 03 04 05 06 07',
    state: {
      sensorConfigActive: { sonar_hardware: 5, opticalflow_hardware: 6, pitot_hardware: 0 },
    },
  },
  {
    reply: 'MSP2_SENSOR_CONFIG_ACTIVE',
    api: ['1.49.0'],
    bytes: '01 02 03 04 05 06 07',
    state: {
      sensorConfigActive: { sonar_hardware: 5, opticalflow_hardware: 6, pitot_hardware: 7 },
    },
  },
  {
    reply: 'MSP2_GYRO_SENSOR_ACTIVE',
    api: ['1.44.0', '1.46.0'],
    bytes: '02 0304',
    state: { gyroSensor: { gyro_count: 0, gyro_hardware: [] } },
  },
  {
    reply: 'MSP2_GYRO_SENSOR_ACTIVE',
    api: ['1.47.0', '1.49.0'],
    bytes: '02 0304',
    state: { gyroSensor: { gyro_count: 2, gyro_hardware: [3, 4] } },
  },
  {
    reply: 'MSP_COMPASS_CONFIG',
    api: ['1.44.0', '1.45.0'],
    bytes: '83ff',
    state: { compassConfig: { mag_declination: 0 } },
    request: 'MSP_SET_COMPASS_CONFIG',
    sent: '',
  },
  {
    reply: 'MSP_COMPASS_CONFIG',
    api: ['1.46.0', '1.49.0'],
    bytes: '83ff',
    state: { compassConfig: { mag_declination: -12.5 } },
    request: 'MSP_SET_COMPASS_CONFIG',
  },
])

test('masks that did not arrive whole leave the old ones', () => {
  const board = connectedBoard('1.48.0')
  receive('MSP_FEATURE_CONFIG', '80020080')
  receive('MSP_FEATURE_CONFIG', 'ffffff')
  expect(board.features.features?.peekMask()).toBe(0x80000280)

  receive('MSP_BEEPER_CONFIG', '01000000 03 02000000')
  receive('MSP_BEEPER_CONFIG', '04000000 05 ffff')
  const { beepers, dshotBeaconConditions } = board.beepers
  expect([beepers?.getDisabledMask(), dshotBeaconConditions?.getDisabledMask()]).toEqual([4, 2])
})

test('what a tab has put into the state is made to fit', () => {
  const board = connectedBoard('1.48.0')
  Object.assign(board.boardAlignment, { roll: 3.99, pitch: -3.99, yaw: null })
  expect(requests('MSP_SET_BOARD_ALIGNMENT_CONFIG')).toEqual(['0300fdff0000'])

  // Angles of the magnetometer are cut, its declination is rounded, halves upwards.
  Object.assign(board.sensorAlignment, { mag_align_roll: 1.29, mag_align_pitch: -1.29 })
  expect(requests('MSP_SET_SENSOR_ALIGNMENT')).toEqual(['000000000c00f4ff0000'])
  for (const mag_declination of [-1.25, '-1.25', '-']) {
    Object.assign(board.compassConfig, { mag_declination })
    expect(requests('MSP_SET_COMPASS_CONFIG')).toEqual([mag_declination === '-' ? '0000' : 'f4ff'])
  }

  board.batteryConfig.capacity = 70000
  expect(requests('MSP_SET_BATTERY_CONFIG')[0]).toMatch(/^0000007011/)

  receive('MSP_SERVO_CONFIGURATIONS', '00'.repeat(12))
  Object.assign(board.servoConfig[0] ?? {}, { indexOfChannelToForward: undefined })
  expect(requests('MSP_SET_SERVO_CONFIGURATION')).toEqual([`${'00'.repeat(8)}ff${'00'.repeat(4)}`])
})
