/*
 * Gives replies in hex to the readers of the live data and compares what they leave in the board's
 * state. The table checks places, scaling and signs, one reply to a row. The two tests after it
 * send several replies to one board, because a list filled in place, or a value left alone when it
 * repeats, shows only from the second reply on.
 */
import { expect, test } from 'vitest'
import { watch } from 'vue'
import { checkRows, connectedBoard, receive } from '../../../test/payloads'

/**
 * Places that a reply did not reach are still null: 4 of 32 channels read leave 28, 2 of 8 motors
 * leave 6.
 */
const unread = (count: number) => Array<null>(count).fill(null)

// Numbers come low byte first. In MSP_RAW_IMU `0004` is 1024, and 1024 / 2048 gives 0.5; `a400` is
// 164, and 164 / 4.1 gives 40 only nearly, hence `closeTo`. The same `9cff` is signed in
// MSP_ANALOG, -100 and so -1, but unsigned in MSP_BATTERY_STATE, 65436 and so 654.36. Where
// `bytes` is a number, the payload counts up from 0x80, so that an expected value shows its place.
checkRows([
  {
    reply: 'MSP_RAW_IMU',
    bytes: '0008 00f8 0004  a400 5cff 0000  0100 ffff 2c01',
    state: {
      sensorData: {
        accelerometer: [1, -1, 0.5],
        gyroscope: [expect.closeTo(40), expect.closeTo(-40), 0],
        magnetometer: [1, -1, 300],
      },
    },
  },
  {
    reply: 'MSP_ATTITUDE',
    bytes: '7b00 d3ff 0e01',
    state: { sensorData: { kinematics: [12.3, -4.5, 270] } },
  },
  {
    reply: 'MSP_ATTITUDE_QUATERNION',
    bytes: 'ff7f 0180 0000 ff7f',
    state: { sensorData: { quaternion: { w: 1, x: -1, y: 0, z: 1 } } },
  },
  { reply: 'MSP_ALTITUDE', bytes: 'fbffffff', state: { sensorData: { altitude: -0.05 } } },
  { reply: 'MSP_SONAR_ALTITUDE', bytes: 'ffffffff', state: { sensorData: { sonar: -1 } } },
  {
    reply: 'MSP_PITOT',
    bytes: '10270000 feffffff',
    state: { sensorData: { pitot: { airspeed: 10000, diffPressure: -2 } } },
  },
  {
    reply: 'MSP_DEBUG',
    bytes: '0100 feff 0300 fcff 0500 faff 0700 f8ff',
    state: { sensorData: { debug: [1, -2, 3, -4, 5, -6, 7, -8] } },
  },

  {
    reply: 'MSP_ANALOG',
    bytes: '7f e803 ff03 9cff e204',
    state: { analogData: { voltage: 12.5, mAhdrawn: 1000, rssi: 1023, amperage: -1 } },
  },
  {
    reply: 'MSP_BATTERY_STATE',
    bytes: '04 dc05 7f e803 9cff 01 e204',
    state: {
      batteryState: {
        cellCount: 4,
        capacity: 1500,
        voltage: 12.5,
        mAhDrawn: 1000,
        amperage: 654.36,
        batteryState: 1,
      },
    },
  },
  {
    reply: 'MSP_VOLTAGE_METERS',
    bytes: '0a 7d 14 7c',
    state: {
      voltageMeters: [
        { id: 10, voltage: 12.5 },
        { id: 20, voltage: 12.4 },
      ],
    },
  },
  // Two bytes make no second meter.
  {
    reply: 'MSP_CURRENT_METERS',
    bytes: '0a e803 dc05 14 05',
    state: { currentMeters: [{ id: 10, mAhDrawn: 1000, amperage: 1.5 }] },
  },

  {
    reply: 'MSP_RC',
    bytes: 'dc05 dd05 de05 e803',
    state: { rc: { active_channels: 4, channels: [1500, 1501, 1502, 1000, ...unread(28)] } },
  },
  { reply: 'MSP_MOTOR', bytes: 'e803 d007', state: { motorData: [1000, 2000, ...unread(6)] } },
  { reply: 'MSP_SERVO', bytes: 'dc05', state: { servoData: [1500, ...unread(7)] } },
  {
    reply: 'MSP_MOTOR_TELEMETRY',
    bytes: '02  04030201 0605 07 0908 0b0a 0d0c  14131211 1615 17 1918 1b1a 1d1c',
    state: {
      motorTelemetryData: {
        rpm: [0x01020304, 0x11121314, 0, 0, 0, 0, 0, 0],
        invalidPercent: [0x0506, 0x1516, 0, 0, 0, 0, 0, 0],
        temperature: [0x07, 0x17, 0, 0, 0, 0, 0, 0],
        voltage: [0x0809, 0x1819, 0, 0, 0, 0, 0, 0],
        current: [0x0a0b, 0x1a1b, 0, 0, 0, 0, 0, 0],
        consumption: [0x0c0d, 0x1c1d, 0, 0, 0, 0, 0, 0],
      },
    },
  },

  {
    reply: 'MSP_RAW_GPS',
    api: ['1.44.0', '1.45.0'],
    bytes: 18,
    state: {
      gpsData: {
        fix: 0x80,
        numSat: 0x81,
        latitude: 0x85848382 - 0x100000000,
        longitude: 0x89888786 - 0x100000000,
        alt: 0x8b8a,
        speed: 0x8d8c,
        ground_course: 0x8f8e,
        positionalDop: 0,
      },
    },
  },
  {
    reply: 'MSP_RAW_GPS',
    api: ['1.46.0', '1.49.0'],
    bytes: 18,
    state: { gpsData: { ground_course: 0x8f8e, positionalDop: 0x9190 } },
  },
  {
    reply: 'MSP_COMP_GPS',
    bytes: 5,
    state: { gpsData: { distanceToHome: 0x8180, directionToHome: 0x8382, update: 0x84 } },
  },
  {
    reply: 'MSP_GPSSVINFO',
    bytes: '02 01020304 05060708',
    state: { gpsData: { chn: [1, 5], svid: [2, 6], quality: [3, 7], cno: [4, 8] } },
  },
])

test('a shorter reply leaves the channels and satellites that it does not reach', () => {
  const board = connectedBoard('1.48.0')
  receive('MSP_RC', 'e803 e903 ea03')
  // `d007` is 2000 and fills one place, so `active_channels` falls to 1 while places 1 and 2 keep
  // what the first reply brought.
  receive('MSP_RC', 'd007')
  expect(board.rc.active_channels).toBe(1)
  expect(board.rc.channels.slice(0, 4)).toEqual([2000, 1001, 1002, null])

  receive('MSP_GPSSVINFO', '02 01020304 05060708')
  receive('MSP_GPSSVINFO', '01 11121314')
  // Without a count there is no satellite to read, and the lists must stay as they were.
  receive('MSP_GPSSVINFO', '')
  expect(board.gpsData.chn).toEqual([0x11, 5])
})

test('values that come again as they were draw nothing anew', () => {
  const board = connectedBoard('1.48.0')
  const polled = {
    MSP_BOXNAMES: '41524d3b 414e474c453b',
    MSP_BATTERY_STATE: '04 dc05 7f e803 9c00 01 e204',
    MSP_ATTITUDE: '7b00 d3ff 0e01',
    MSP_RC: 'dc05 dd05',
  } as const
  const pollAll = () =>
    Object.entries(polled).forEach(([name, bytes]) => receive(name as keyof typeof polled, bytes))
  // This first round fills the state before anything is watched, so that only repeats are counted
  // below.
  pollAll()

  let changes = 0
  const { auxConfig, batteryState, sensorData, rc } = board.$state
  // `sync` counts a change at the moment it is made; otherwise the callback would run after the
  // checks, and the count would be 0 in any case. The getter sees a list that is replaced, `deep`
  // what changes inside a group.
  watch([() => board.auxConfig, auxConfig, batteryState, sensorData, rc], () => changes++, {
    flush: 'sync',
    deep: true,
  })
  pollAll()
  expect(changes).toBe(0)
  // A list that differs must count, which also proves that the watcher was at work when it counted
  // none.
  receive('MSP_BOXNAMES', '41524d3b')
  expect([changes, board.auxConfig]).toEqual([1, ['ARM']])
})
