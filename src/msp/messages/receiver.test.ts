import { expect, test } from 'vitest'
import { checkRows, connectedBoard, receive, requests } from '../../../test/payloads'
import type { SlotList } from '../board/state'
import type { MspCodeName } from '../protocol/codes'

const rxConfig = {
  serialrx_provider: 0x80,
  stick_max: 0x8281,
  stick_center: 0x8483,
  stick_min: 0x8685,
  spektrum_sat_bind: 0x87,
  rx_min_usec: 0x8988,
  rx_max_usec: 0x8b8a,
  airModeActivateThreshold: 0x8f8e,
  rxSpiProtocol: 0x90,
  rxSpiId: 0x94939291,
  rxSpiRfChannelCount: 0x95,
  fpvCamAngleDegrees: 0x96,
  rcSmoothingSetpointCutoff: 0x99,
  usbCdcHidType: 0x9d,
  rcSmoothingAutoFactor: 0x9e,
  rcSmoothing: 0x9f,
}
const rxConfigBefore147 = {
  ...rxConfig,
  rcSmoothingFeedforwardCutoff: 0x9a,
  rcSmoothingThrottleCutoff: 0,
  rcSmoothingAutoFactorThrottle: 0,
  elrsModelId: 0,
}
const elrsUid = [0xa0, 0xa1, 0xa2, 0xa3, 0xa4, 0xa5]

checkRows([
  {
    reply: 'MSP_RX_CONFIG',
    api: ['1.44.0'],
    bytes: 32,
    state: { rxConfig: { ...rxConfigBefore147, elrsUid: [0, 0, 0, 0, 0, 0] } },
    request: 'MSP_SET_RX_CONFIG',
    sent: { 12: 0, 13: 0, 23: 0, 24: 0, 27: 0, 28: 0 },
  },
  {
    reply: 'MSP_RX_CONFIG',
    api: ['1.45.0', '1.46.0'],
    bytes: 38,
    state: { rxConfig: { ...rxConfigBefore147, elrsUid } },
    request: 'MSP_SET_RX_CONFIG',
    sent: { 12: 0, 13: 0, 23: 0, 24: 0, 27: 0, 28: 0 },
  },
  {
    reply: 'MSP_RX_CONFIG',
    api: ['1.47.0', '1.49.0'],
    bytes: 39,
    state: {
      rxConfig: {
        ...rxConfig,
        rcSmoothingFeedforwardCutoff: 0,
        rcSmoothingThrottleCutoff: 0x9a,
        rcSmoothingAutoFactorThrottle: 0x9b,
        elrsUid,
        elrsModelId: 0xa6,
      },
    },
    request: 'MSP_SET_RX_CONFIG',
    sent: { 12: 0, 13: 0, 23: 0, 24: 0, 28: 0 },
  },
  {
    reply: 'MSP_RX_MAP',
    bytes: '0001030204050607',
    state: { rcMap: [0, 1, 3, 2, 4, 5, 6, 7] },
    request: 'MSP_SET_RX_MAP',
  },
  {
    reply: 'MSP_RSSI_CONFIG',
    bytes: 1,
    state: { rssiConfig: { channel: 0x80 } },
    request: 'MSP_SET_RSSI_CONFIG',
  },
  {
    reply: 'MSP_RC_DEADBAND',
    bytes: 5,
    state: {
      rcDeadbandConfig: {
        deadband: 0x80,
        yaw_deadband: 0x81,
        alt_hold_deadband: 0x82,
        deadband3d_throttle: 0x8483,
      },
    },
    request: 'MSP_SET_RC_DEADBAND',
  },
  {
    reply: 'MSP_FAILSAFE_CONFIG',
    bytes: 8,
    state: {
      failsafeConfig: {
        failsafe_delay: 0x80,
        failsafe_off_delay: 0x81,
        failsafe_throttle: 0x8382,
        failsafe_switch_mode: 0x84,
        failsafe_throttle_low_delay: 0x8685,
        failsafe_procedure: 0x87,
      },
    },
    request: 'MSP_SET_FAILSAFE_CONFIG',
  },
  {
    reply: 'MSP_RXFAIL_CONFIG',
    bytes: '00 dc05 02 e803',
    state: {
      rxFailConfig: [
        { mode: 0, value: 1500 },
        { mode: 2, value: 1000 },
      ],
    },
    request: 'MSP_SET_RXFAIL_CONFIG',
    sent: ['00 00 dc05', '01 02 e803'],
  },

  // The last name has no end.
  {
    reply: 'MSP_BOXNAMES',
    bytes: '41524d3b 414e474c453b 484f52',
    state: { auxConfig: ['ARM', 'ANGLE'] },
  },
  { reply: 'MSP_BOXIDS', bytes: '00 01 1b', state: { auxConfigIds: [0, 1, 27] } },
  {
    reply: 'MSP_ADJUSTMENT_RANGES',
    api: ['1.44.0', '1.47.0'],
    bytes: '01 02 00 30 0c 03',
    state: {
      adjustmentRanges: [
        {
          slotIndex: 1,
          auxChannelIndex: 2,
          range: { start: 900, end: 2100 },
          adjustmentFunction: 12,
          auxSwitchChannelIndex: 3,
          adjustmentCenter: 0,
          adjustmentScale: 0,
        },
      ],
    },
    request: 'MSP_SET_ADJUSTMENT_RANGE',
    sent: ['00 01 02 00 30 0c 03'],
  },
  {
    reply: 'MSP_ADJUSTMENT_RANGES',
    api: ['1.48.0', '1.49.0'],
    bytes: '01 02 10 20 0c 03 2c01 6400',
    state: {
      adjustmentRanges: [
        { range: { start: 1300, end: 1700 }, adjustmentCenter: 300, adjustmentScale: 100 },
      ],
    },
    request: 'MSP_SET_ADJUSTMENT_RANGE',
    sent: ['00 01 02 10 20 0c 03 2c01 6400'],
  },

  {
    reply: 'MSP2_COMMON_SERIAL_CONFIG',
    // Two bytes more for each port than we know.
    bytes: '02  14 41000000 05 04 00 05 ffff  00 00000800 c8 00 0f 01 ffff',
    state: {
      serialConfig: {
        ports: [
          {
            identifier: 20,
            functions: ['MSP', 'RX_SERIAL'],
            msp_baudrate: '115200',
            gps_baudrate: '57600',
            telemetry_baudrate: 'AUTO',
            blackbox_baudrate: '115200',
          },
          {
            identifier: 0,
            functions: ['OSD_CUSTOM_TEXT'],
            msp_baudrate: null,
            gps_baudrate: 'AUTO',
            telemetry_baudrate: '2470000',
            blackbox_baudrate: '9600',
          },
        ],
      },
    },
    request: 'MSP2_COMMON_SET_SERIAL_CONFIG',
    sent: '02  14 41000000 05 04 00 05  00 00000800 ff 00 0f 01',
  },
  {
    reply: 'MSP2_COMMON_SERIAL_CONFIG',
    bytes: '00',
    state: { serialConfig: { ports: [] } },
    request: 'MSP2_COMMON_SET_SERIAL_CONFIG',
  },
  {
    reply: 'MSP_TM_SERIAL_CONFIG',
    bytes: '01 4100 05 04 00 01',
    state: {
      serialConfig: {
        ports: [
          {
            identifier: 1,
            functions: ['MSP', 'RX_SERIAL'],
            msp_baudrate: '115200',
            gps_baudrate: '57600',
            telemetry_baudrate: 'AUTO',
            blackbox_baudrate: '9600',
          },
        ],
      },
    },
  },

  {
    reply: 'MSP_GPS_CONFIG',
    bytes: 6,
    state: {
      gpsConfig: {
        provider: 0x80,
        ublox_sbas: 0x81,
        auto_config: 0x82,
        auto_baud: 0x83,
        home_point_once: 0x84,
        ublox_use_galileo: 0x85,
      },
    },
    request: 'MSP_SET_GPS_CONFIG',
  },
  {
    reply: 'MSP_GPS_RESCUE',
    bytes: 26,
    state: {
      gpsRescue: {
        angle: 0x8180,
        returnAltitudeM: 0x8382,
        descentDistanceM: 0x8584,
        groundSpeed: 0x8786,
        throttleMin: 0x8988,
        throttleMax: 0x8b8a,
        throttleHover: 0x8d8c,
        sanityChecks: 0x8e,
        minSats: 0x8f,
        ascendRate: 0x9190,
        descendRate: 0x9392,
        allowArmingWithoutFix: 0x94,
        altitudeMode: 0x95,
        minStartDistM: 0x9796,
        initialClimbM: 0x9998,
      },
    },
    request: 'MSP_SET_GPS_RESCUE',
  },
])

test.each<[SlotList, ...[reply: MspCodeName, known: string, bytes: string][]]>([
  ['servoConfig', ['MSP_SERVO_CONFIGURATIONS', '00'.repeat(24), '00'.repeat(26)]],
  ['adjustmentRanges', ['MSP_ADJUSTMENT_RANGES', '00'.repeat(20), '00'.repeat(22)]],
  ['ledColors', ['MSP_LED_COLORS', '0000ffff'.repeat(2), '0000ffff00'.repeat(2)]],
  ['ledModeColors', ['MSP_LED_STRIP_MODECOLOR', '000003 000104', '00000300 00010400']],
  ['rxFailConfig', ['MSP_RXFAIL_CONFIG', '01dc05'.repeat(2), '01dc05'.repeat(2) + 'ff']],
  // These divide evenly.
  ['rxFailConfig', ['MSP_RXFAIL_CONFIG', '01dc05'.repeat(3), '01dc0500'.repeat(3)]],
  ['ledColors', ['MSP_LED_COLORS', '0000ffff'.repeat(4), '0000ffff00'.repeat(4)]],
  [
    'ledModeColors',
    ['MSP_LED_STRIP_MODECOLOR', '000003 000104 000205', '00000300 00010400 00020500'],
  ],
  [
    'adjustmentRanges',
    [
      'MSP_ADJUSTMENT_RANGES',
      '00040c24010500000000'.repeat(3) + '00'.repeat(170),
      '00040c2401050000000000'.repeat(3) + '00'.repeat(187),
    ],
  ],
  [
    'modeRanges',
    ['MSP_MODE_RANGES', '00002030'.repeat(4), '0000203000'.repeat(4)],
    ['MSP_MODE_RANGES_EXTRA', `04${'000000'.repeat(4)}`, `04${'000000'.repeat(4)}`],
  ],
  [
    'modeRanges',
    ['MSP_MODE_RANGES', '00002030'.repeat(4), '00002030'.repeat(4)],
    ['MSP_MODE_RANGES_EXTRA', `04${'000000'.repeat(4)}`, `04${'00000000'.repeat(4)}`],
  ],
])('takes nothing of %s when its elements have grown', (name, ...replies) => {
  const board = connectedBoard('1.99.0')
  for (const [reply, known] of replies) receive(reply, known)
  expect([board.isReadable(name), board[name].length > 1]).toEqual([true, true])
  for (const [reply, , bytes] of replies) receive(reply, bytes)
  expect([board.isReadable(name), board[name]]).toEqual([false, []])
})

test('firmware that is known may hold strange values', () => {
  const board = connectedBoard('1.49.0')
  receive('MSP_RXFAIL_CONFIG', '01ffff')
  expect(board.rxFailConfig).toEqual([{ mode: 1, value: 65535 }])
})

test('a mode goes back as one, though it came in two replies', () => {
  const board = connectedBoard('1.48.0')
  receive('MSP_MODE_RANGES', '00 00 20 30  01 ff 10 20')
  receive('MSP_MODE_RANGES_EXTRA', '02 00 01 02 01 00 00')
  expect(board.modeRanges).toEqual([
    { id: 0, auxChannelIndex: 0, range: { start: 1700, end: 2100 } },
    { id: 1, auxChannelIndex: 255, range: { start: 1300, end: 1700 } },
  ])
  expect(board.modeRangesExtra).toEqual([
    { id: 0, modeLogic: 1, linkedTo: 2 },
    { id: 1, modeLogic: 0, linkedTo: 0 },
  ])

  // Only every 25th microsecond has a number.
  Object.assign(board.modeRanges[0]?.range ?? {}, { end: 1999 })
  expect(requests('MSP_SET_MODE_RANGE')).toEqual(['000000202b0102', '0101ff10200000'])
})
