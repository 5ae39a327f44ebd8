// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { estimateWingAirspeed, hyperbolicThrottleCurve, referenceSpeedCurve } from './wingCurves'

/**
 * Partial, so that a case names only the settings it turns on.
 */
type Settings = Partial<ReturnType<typeof useFlightControllerStore>['wingConfig']>

/**
 * Lays a case's settings over the store's own wing configuration in a new object, so the store
 * stays as it was for the next case.
 */
const wing = (settings: Settings) => ({ ...useFlightControllerStore().wingConfig, ...settings })

/**
 * In the board's units, which the estimate scales down: 1100 g becomes 1.1 kg, a drag of 1200
 * becomes 0.12 and 2520 cV becomes 25.2 V.
 */
const drive: Settings = {
  tpa_speed_type: 1,
  tpa_speed_adv_prop_pitch: 370,
  tpa_speed_adv_mass: 1100,
  tpa_speed_adv_drag_k: 1200,
  tpa_speed_adv_thrust: 2000,
  tpa_speed_max_voltage: 2520,
}
/**
 * Gravity in percent and delay in milliseconds: basic(100, 500) gives an acceleration of 9.80665,
 * k of about 8.125 and so √(79.68 + 9.81) ≈ 9.46 m/s.
 */
const basic = (tpa_speed_basic_gravity: number, tpa_speed_basic_delay: number): Settings => ({
  tpa_speed_type: 0,
  tpa_speed_basic_gravity,
  tpa_speed_basic_delay,
})

// A zero for gravity, mass or drag would divide by zero, so the estimate gives 0 there and is then
// raised to 1. With a motorKv of 0 the term in v drops out, which leaves √(30.4 / 0.12) ≈ 15.92.
it.each([
  { settings: basic(50, 1000), speed: 71.4798 },
  { settings: basic(100, 500), speed: 9.4598 },
  { settings: basic(0, 500), speed: 1 },
  { settings: drive, speed: 14.8953 },
  { settings: drive, motorKv: 0, speed: 15.9166 },
  { settings: { ...drive, tpa_speed_adv_mass: 0 }, speed: 1 },
  { settings: { ...drive, tpa_speed_adv_drag_k: 0 }, speed: 1 },
  { settings: { tpa_speed_type: 2, tpa_max_pitot_speed: 40 }, speed: 40 },
])('estimates $speed m/s', ({ settings, motorKv = 1960, speed }) => {
  expect(estimateWingAirspeed(wing(settings), motorKv)).toBeCloseTo(speed, 3)
})

// In the first row an expo of 20 gives a power of 1 and a ratio of 2 / 0.7. Half throttle lies
// 0.2857 of the way from stall to full, so the gain is 2 / 1.5306 ≈ 1.30667. An expo of 10 would
// make the power infinite, so 1000 stands in for it.
it.each([
  { curve: [30, 200, 70, 20], gains: [2, 2, 1.30667, 0.91163, 0.7] },
  { curve: [30, 200, 70, 10], gains: [2, 2, 1.48155, 1.0183, 0.7] },
  { curve: [0, 150, 40, -15], gains: [1.5, 1.34347, 1.1533, 0.8983, 0.4] },
  { curve: [100, 150, 40, 20], gains: [1.5, 1.5, 1.5, 1.5, 1.5] },
  { curve: [30, 80, 80, 20], gains: [0.8, 0.8, 0.8, 0.8, 0.8] },
  // No gain at all counts for one percent.
  { curve: [30, 100, 0, 20], gains: [1, 1, 0.03414, 0.01547, 0.01] },
])('bends the gains over the throttle: $curve', ({ curve, gains }) => {
  const [tpa_curve_stall_throttle, tpa_curve_pid_thr0, tpa_curve_pid_thr100, tpa_curve_expo] = curve
  const points = hyperbolicThrottleCurve(
    wing({
      tpa_speed_type: 2,
      tpa_max_pitot_speed: 20,
      tpa_curve_stall_throttle,
      tpa_curve_pid_thr0,
      tpa_curve_pid_thr100,
      tpa_curve_expo,
    }),
    0,
  )
  // Sixteen segments have seventeen ends, and a top speed of 20 puts them 20 / 16 = 1.25 apart.
  expect(points.map(({ speed }) => speed)).toEqual(Array.from({ length: 17 }, (_, k) => k * 1.25))
  // The five gains belong to throttles of 0, 25, 50, 75 and 100 percent, which are points 0, 4, 8,
  // 12 and 16.
  gains.forEach((gain, i) => expect(points[4 * i]?.multiplier).toBeCloseTo(gain, 4))
})

it('follows the speed from the highest gain to the lowest, or to the top speed', () => {
  const points = referenceSpeedCurve(21, 2.2, 0.25, 2.1, 40)
  // The level stretch adds a point at speed 0 before the seventeen of the falling part.
  expect(points).toHaveLength(18)
  expect(points[0]).toEqual({ speed: 0, multiplier: 2.1 })
  expect(points[1]?.speed).toBeCloseTo(14.9884, 3)
  expect(points[1]?.multiplier).toBeCloseTo(2.1)
  expect(points[9]?.multiplier).toBeCloseTo(0.56548, 4)
  expect(points[17]?.speed).toBeCloseTo(39.4351, 3)

  // The lowest gain would be reached only at about 234 m/s, so the curve stops at the limit of 85,
  // where the gain is still about 0.46.
  const fast = referenceSpeedCurve(60, 2.2, 0.05, 2.1, 200)
  expect(fast.at(-1)?.speed).toBe(85)
  expect(fast.at(-1)?.multiplier).toBeGreaterThan(0.05)
  // A power of 0 would be divided by, so there is no curve at all.
  expect(referenceSpeedCurve(21, 0, 0.25, 2.1, 40)).toEqual([])
})
