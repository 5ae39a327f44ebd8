import { expect, it } from 'vitest'
import { currentScale, voltageScale } from './calibration'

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
