/*
 * Checks that the columns are fixed when a recording begins and that later rows are cut or padded
 * to fit them, with a plain object cast to the board type.
 */
import { expect, test } from 'vitest'
import { telemetryColumns } from './telemetryProperties'

type Board = Parameters<typeof telemetryColumns>[1]

const board = {
  sensorData: {
    gyroscope: [1, 2, 3],
    accelerometer: [0, 0, 1],
    magnetometer: [7, 8, 9],
    debug: [4],
  },
  analogData: { voltage: 16.2, amperage: 0.5, mAhdrawn: 120, rssi: 900 },
  rc: { active_channels: 4, channels: [1500, 1500, 1000, 1200, 1999, null] },
  motorData: [1000, null],
} as unknown as Board

test('keeps the order in which the pilot chose, and leaves what was never reported empty', () => {
  const { telemetryCsvHeader, row } = telemetryColumns(['MSP_ANALOG', 'MSP_MOTOR'], board)
  expect(telemetryCsvHeader).toBe('timestamp,voltage,amperage,mAhdrawn,rssi,Motor0,Motor1')
  // The second motor is null, so the row ends with a comma and an empty field.
  expect(row(5, board)).toBe('5,16.2,0.5,120,900,1000,')
})

test.each([
  ['more', [1, 2, 3, 4, 5, 6], '5,1,2,3,4'],
  ['fewer', [1, 2], '5,1,2,,'],
])(
  'a row has as many fields as the header when the board reports %s channels',
  (_, channels, line) => {
    const { telemetryCsvHeader, row } = telemetryColumns(['MSP_RC'], board)
    expect(telemetryCsvHeader).toBe('timestamp,RC0,RC1,RC2,RC3')
    // The header was made for four active channels: six lose 5 and 6, and two leave two empty
    // fields.
    const later = { ...board, rc: { active_channels: channels.length, channels } } as Board
    expect(row(5, later)).toBe(line)
  },
)
