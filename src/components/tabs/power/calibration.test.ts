// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { applyScales, calibrate, currentScale, readingsNow, voltageScale } from './calibration'
import { readSettings } from './powerData'

/** Its own sensors are in use; they read 16 V and 10 A. */
function makeBoard() {
  const board = useFlightControllerStore()
  // Source 1 stands for the meters with the number 10, in both kinds.
  Object.assign(board.batteryConfig, { voltageMeterSource: 1, currentMeterSource: 1 })
  Object.assign(board.batteryState, { voltage: 16, amperage: 10 })
  board.voltageMeters = [{ id: 10, voltage: 16 }]
  board.currentMeters = [{ id: 10, mAhDrawn: 0, amperage: 10 }]
  board.voltageMeterConfigs = [
    { id: 10, sensorType: 1, vbatscale: 110, vbatresdivval: 10, vbatresdivmultiplier: 1 },
  ]
  board.currentMeterConfigs = [{ id: 10, sensorType: 1, scale: 400, offset: 0 }]
  return board
}

// 100 × 16.2 / 16 = 101.25 becomes 101. Rounding comes before the limits of 10 and 255: 9.6 still
// passes as 10, while 9.4 becomes 9 and is refused. A reading of 0 divides to Infinity, which is
// above the limit.
it.each([
  { scale: 100, reading: 16, measured: 16.2, expected: 101 },
  { scale: 101, reading: 2, measured: 1, expected: 51 },
  { scale: 128, reading: 1, measured: 2, expected: undefined },
  { scale: 255, reading: 1, measured: 1, expected: 255 },
  { scale: 10, reading: 10, measured: 9.6, expected: 10 },
  { scale: 10, reading: 10, measured: 9.4, expected: undefined },
  { scale: 100, reading: 16, measured: 0, expected: undefined },
  { scale: 100, reading: 0, measured: 16, expected: undefined },
])(
  '$measured V, read as $reading V with scale $scale',
  ({ scale, reading, measured, expected }) => {
    expect(voltageScale(scale, reading, measured)).toBe(expected)
  },
)

// The offset is taken off both values first: with -1 A, 400 × (9 + 1) / (19 + 1) = 200. A measured
// value equal to the offset divides by zero, and a reading equal to it gives the scale 0; both are
// refused. So is exactly 16000, on either side of zero.
it.each([
  { scale: 400, offset: 0, reading: 10, measured: 12.5, expected: 320 },
  { scale: 400, offset: -1, reading: 9, measured: 19, expected: 200 },
  { scale: -400, offset: 2, reading: 10, measured: 6, expected: -800 },
  { scale: 400, offset: 2, reading: 10, measured: 2, expected: undefined },
  { scale: 400, offset: 2, reading: 2, measured: 10, expected: undefined },
  { scale: 400, offset: 2, reading: 10, measured: 0, expected: undefined },
  { scale: 8000, offset: 0, reading: 2, measured: 1, expected: undefined },
  { scale: -8000, offset: 0, reading: 2, measured: 1, expected: undefined },
])(
  '$measured A, read as $reading A with scale $scale and offset $offset A',
  ({ scale, offset, reading, measured, expected }) => {
    expect(currentScale(scale, offset, reading, measured)).toBe(expected)
  },
)

// Here the fraction is turned round, and the offset comes in milliamperes: 400 × (12 - 2) / (10 -
// 2) = 500.
it.each([
  { offset: 0, measured: 12.5, expected: 500 },
  { offset: 2000, measured: 12, expected: 500 },
  { offset: 10_000, measured: 12.5, expected: undefined },
  { offset: 2000, measured: 0, expected: undefined },
])(
  '$measured A, read as 10 A by a virtual meter with the offset $offset mA',
  ({ offset, measured, expected }) => {
    const board = makeBoard()
    // Source 2 leads to meter 80, the number by which `calibrate` knows the virtual meter.
    board.batteryConfig.currentMeterSource = 2
    board.currentMeters = [{ id: 80, mAhDrawn: 0, amperage: 10 }]
    board.currentMeterConfigs = [{ id: 80, sensorType: 2, scale: 400, offset }]
    const { battery } = readSettings(board)
    expect(calibrate(board, battery, { voltage: 0, current: measured }).current).toBe(expected)
  },
)

it('works out the scales beyond what the message of a single meter can tell', () => {
  const board = makeBoard()
  Object.assign(board.batteryState, { voltage: 33.6, amperage: 80 })
  // 25.5 V and 65.535 A are the limits of a single meter, so the battery's 33.6 V and 80 A are
  // used instead: 110 × 33 / 33.6 gives 108, and 400 × 80 / 100 gives 320.
  board.voltageMeters = [{ id: 10, voltage: 25.5 }]
  board.currentMeters = [{ id: 10, mAhDrawn: 0, amperage: 65.535 }]
  const { battery } = readSettings(board)
  expect(readingsNow(board, battery)).toEqual({ voltage: 33.6, current: 80 })
  expect(calibrate(board, battery, { voltage: 33, current: 100 })).toEqual({
    voltage: 108,
    current: 320,
  })
  // The battery's voltage and current are those of other meters.
  Object.assign(board.batteryConfig, { voltageMeterSource: 2, currentMeterSource: 3 })
  // `battery` is a copy and still names source 1, so the battery's values no longer count. The
  // readings become NaN, which fails the range checks, and `toEqual` takes undefined scales as
  // absent.
  expect(calibrate(board, battery, { voltage: 33, current: 100 })).toEqual({})
})

it('puts a new scale beside the values with which the board has read', () => {
  const board = makeBoard()
  const settings = readSettings(board)
  // These edits reach only the working copy; the board's divider stays 10 and its offset 0.
  Object.assign(settings.voltageMeters[0] ?? {}, { vbatscale: 90, vbatresdivval: 20 })
  Object.assign(settings.currentMeters[0] ?? {}, { scale: 90, offset: 500 })
  // Only the voltage has a new scale, so the edits to the current meter must survive.
  applyScales(board, settings, { voltage: 111 })
  expect(settings.voltageMeters).toMatchObject([{ vbatscale: 111, vbatresdivval: 10 }])
  expect(settings.currentMeters).toMatchObject([{ scale: 90, offset: 500 }])
  applyScales(board, settings, { current: 320 })
  expect(settings.currentMeters).toMatchObject([{ scale: 320, offset: 0 }])
})
