// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { RATES_TYPE } from '@/msp/board/firmwareTables'
import { RateCurve, ratesForAxis } from './rateCurve'

const board = useFlightControllerStore()
const curve = new RateCurve()
const { DRAVOLINEX, RACEFLIGHT, KISS, ACTUAL, QUICKRATES } = RATES_TYPE

beforeEach(() => board.resetState())

/** Gives what the stick commands with these values of the store. */
function command(
  type: number,
  [RC_RATE = 0, roll_rate = 0, RC_EXPO = 0]: number[],
  stick = 2000,
  deadband = 0,
) {
  Object.assign(board.rcTuning, { rates_type: type, RC_RATE, roll_rate, RC_EXPO })
  board.rcDeadbandConfig.deadband = deadband
  const rates = ratesForAxis(curve.getCurrentRates(), 'roll')
  return curve.rcCommandRawToDegreesPerSecond(stick, rates)
}

it.each([
  { type: DRAVOLINEX, values: [1, 0.7, 0], expected: 666.67 },
  { type: DRAVOLINEX, values: [1, 0.7, 0.5], stick: 1750, expected: 86.54 },
  { type: DRAVOLINEX, values: [1, 0.7, 0.5], stick: 1250, expected: -86.54 },
  // Above 2, the RC rate counts for more; this one for 10.547.
  { type: DRAVOLINEX, values: [2.55, 0, 0], stick: 1750, expected: 1054.7 },
  { type: DRAVOLINEX, values: [1, 1, 0], expected: 1998 },
  { type: RACEFLIGHT, values: [0.37, 0.8, 0.5], expected: 666 },
  { type: RACEFLIGHT, values: [0.37, 0.8, 0.5], stick: 1250, expected: -144.53 },
  { type: KISS, values: [1, 0.7, 0], expected: 666.67 },
  { type: KISS, values: [1, 0.7, 0.5], stick: 1250, expected: -96.15 },
  { type: ACTUAL, values: [0.07, 0.67, 0], expected: 670 },
  { type: ACTUAL, values: [0.07, 0.67, 0.5], stick: 1250, expected: -114.69 },
  { type: QUICKRATES, values: [1, 0.67, 0], expected: 670 },
  { type: QUICKRATES, values: [1, 0.67, 0.5], stick: 1250, expected: -128.08 },
  // No lower than its centre rate: a straight line.
  { type: QUICKRATES, values: [1, 0.1, 0], stick: 1750, expected: 100 },
  // Behind the deadband, the whole rest of the way counts.
  { type: ACTUAL, values: [0.1, 0.1, 0], stick: 1509, deadband: 10, expected: 0 },
  { type: ACTUAL, values: [0.1, 0.1, 0], stick: 2000, deadband: 10, expected: 100 },
  { type: ACTUAL, values: [0.1, 0.1, 0], stick: 2010, deadband: 10, expected: 102.04 },
  // These run to infinity.
  { type: KISS, values: [1, 1, 0], stick: 1750, expected: 0 },
  { type: KISS, values: [1, 1.5, 0], expected: 0 },
  { type: QUICKRATES, values: [0, 0.67, 0], expected: 0 },
])('rate type $type commands $expected degrees per second', (each) => {
  expect(command(each.type, each.values, each.stick, each.deadband)).toBeCloseTo(each.expected, 2)
})

it('takes each axis from its own settings', () => {
  Object.assign(board.rcTuning, {
    RC_RATE: 1,
    roll_rate: 2,
    RC_EXPO: 3,
    roll_rate_limit: 4,
    rcPitchRate: 5,
    pitch_rate: 6,
    RC_PITCH_EXPO: 7,
    pitch_rate_limit: 8,
    rcYawRate: 9,
    yaw_rate: 10,
    RC_YAW_EXPO: 11,
    yaw_rate_limit: 12,
  })
  Object.assign(board.rcDeadbandConfig, { deadband: 13, yaw_deadband: 14 })
  const rates = curve.getCurrentRates()
  const axis = (name: 'roll' | 'pitch' | 'yaw') => {
    const { rcRate, rate, rcExpo, limit, deadband } = ratesForAxis(rates, name)
    return [rcRate, rate, rcExpo, limit, deadband]
  }
  expect(axis('roll')).toEqual([1, 2, 3, 4, 13])
  expect(axis('pitch')).toEqual([5, 6, 7, 8, 13])
  expect(axis('yaw')).toEqual([9, 10, 11, 12, 14])
})

it('rounds its scale up', () => {
  expect([400, 670, 1998].map((value) => curve.setMaxAngularVel(value))).toEqual([400, 800, 2000])
})

/** Writes down the points; what a canvas does not draw, it leaves out. */
function recordingContext() {
  const points: [x: number, y: number][] = []
  const canvas = { width: 1000, height: 600, clientWidth: 500, clientHeight: 500 }
  const note = (x: number, y: number) => {
    if (Number.isFinite(x) && Number.isFinite(y)) points.push([x, y + 0])
  }
  const nothing = () => {}
  const context = {
    ...{ canvas, lineWidth: 250, save: nothing, restore: nothing, translate: nothing },
    ...{ beginPath: nothing, stroke: nothing, fill: nothing },
    ...{ moveTo: note, lineTo: note, ellipse: note },
  }
  return { context: context as unknown as CanvasRenderingContext2D, points }
}

it('draws positive rates upwards, one pixel for each microsecond', () => {
  command(ACTUAL, [0.2, 0.2, 0])
  const rates = ratesForAxis(curve.getCurrentRates(), 'roll')
  const { context, points } = recordingContext()
  curve.draw(rates, 400, context)
  expect(points).toEqual([
    [-500, 150],
    [-500, 150],
    [-250, 75],
    [0, 0],
    [250, -75],
    [500, -150],
  ])
  points.length = 0
  expect(curve.drawStickPosition(1750, rates, 300, context)).toBe('100')
  expect(curve.drawStickPosition(1501, rates, 300, context)).toBe(0)
  expect(points).toEqual([
    [250, -100],
    [1, -0.4],
  ])
})

it('draws nothing without a scale, or of a curve without an end', () => {
  const { context, points } = recordingContext()
  command(KISS, [1, 1, 0])
  curve.draw(ratesForAxis(curve.getCurrentRates(), 'roll'), 800, context)
  curve.draw({ rate: 1, rcRate: 1 }, 800, context)
  command(ACTUAL, [0.2, 0.2, 0])
  curve.draw(ratesForAxis(curve.getCurrentRates(), 'roll'), NaN, context)
  expect(points).toEqual([])
})
