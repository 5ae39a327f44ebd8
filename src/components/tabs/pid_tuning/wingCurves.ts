import type { FlightController } from '@/msp/board/flightController'

/** How a wing's gains fall with its speed, as far as its settings say. */

type WingConfig = FlightController['wingConfig']

interface CurvePoint {
  /** In metres per second. */
  speed: number
  /** 1 leaves the gain as it is. */
  multiplier: number
}

const gravity = 9.80665
const segments = 16
/** In metres per second; the firmware's own limit. */
const fastest = 85

const mapRange = (x: number, x0: number, x1: number, y0: number, y1: number) =>
  x1 === x0 ? y0 : y0 + ((x - x0) * (y1 - y0)) / (x1 - x0)

/** From how long the craft takes to speed up, and how steeply it can climb. */
function basicSpeed({ tpa_speed_basic_gravity, tpa_speed_basic_delay }: WingConfig): number {
  if (tpa_speed_basic_gravity === 0) return 0
  const acceleration = gravity / (tpa_speed_basic_gravity / 100) ** 2
  const k = (2 / Math.log(3)) ** 2 * acceleration * (tpa_speed_basic_delay / 1000) ** 2
  return Math.sqrt(k * acceleration + gravity)
}

/** In a dive: where drag holds the weight, or the weight and the propeller together. */
function advancedSpeed(config: WingConfig, motorKv: number): number {
  const mass = config.tpa_speed_adv_mass / 1000
  const drag = config.tpa_speed_adv_drag_k / 10000
  if (mass === 0 || drag === 0) return 0

  const weight = mass * gravity
  const thrustRatio = config.tpa_speed_adv_thrust / 1000 / mass
  const propPitch = (0.0254 * config.tpa_speed_adv_prop_pitch) / 100
  const pitchSpeed = ((propPitch * motorKv) / 60) * (config.tpa_speed_max_voltage / 100)
  // drag × v² + b × v + c = 0
  const b = pitchSpeed > 0 ? (weight * thrustRatio) / pitchSpeed : 0
  const c = -weight * (thrustRatio + 1)
  const withPropeller = (-b + Math.sqrt(b ** 2 - 4 * drag * c)) / (2 * drag)
  return Math.max(Math.sqrt(weight / drag), withPropeller)
}

/** The highest airspeed that the board reckons with. */
export function estimateWingAirspeed(config: WingConfig, motorKv: number): number {
  if (config.tpa_speed_type === 0) return Math.max(basicSpeed(config), 1)
  if (config.tpa_speed_type === 1) return Math.max(advancedSpeed(config, motorKv), 1)
  return Math.max(config.tpa_max_pitot_speed, 1)
}

const inSteps = (point: (part: number) => CurvePoint) =>
  Array.from({ length: segments + 1 }, (_, k) => point(k / segments))

/** Follows the throttle: level up to the stall, then falling (or rising) to full throttle. */
export function hyperbolicThrottleCurve(config: WingConfig, motorKv: number): CurvePoint[] {
  const stall = config.tpa_curve_stall_throttle / 100
  const atZero = config.tpa_curve_pid_thr0 / 100
  const atFull = Math.max(config.tpa_curve_pid_thr100, 1) / 100
  const topSpeed = estimateWingAirspeed(config, motorKv)
  const bend = config.tpa_curve_expo / 10 - 1
  const power = Math.abs(bend) > 0.001 ? 1 / bend : 1000
  const ratio = (atZero / atFull) ** (1 / power)
  const isLevel = stall >= 1 || atZero === atFull

  return inSteps((throttle) => {
    const base = 1 + (ratio - 1) * mapRange(throttle, stall, 1, 0, 1)
    const multiplier = isLevel || throttle < stall ? atZero : atZero / base ** power
    return { speed: throttle * topSpeed, multiplier }
  })
}

/** Follows the speed itself: level up to where the gain is highest, then falling to the lowest. */
export function referenceSpeedCurve(
  reference: number,
  power: number,
  min: number,
  max: number,
  topSpeed: number,
): CurvePoint[] {
  if (![reference, power, min, max].every((value) => value > 0)) return []
  const speedFor = (multiplier: number) => reference * multiplier ** (-1 / power)
  const start = speedFor(max)
  const end = Math.min(speedFor(min), Math.min(fastest, Math.max(topSpeed, reference)))
  return [
    { speed: 0, multiplier: max },
    ...inSteps((part) => {
      const speed = start + part * (end - start)
      return { speed, multiplier: (reference / speed) ** power }
    }),
  ]
}

/** Empty for a board that lets its gains fall with the throttle alone. */
export function wingTpaCurve(config: WingConfig, motorKv: number): CurvePoint[] {
  if (config.tpa_curve_type === 1) return hyperbolicThrottleCurve(config, motorKv)
  if (config.tpa_curve_type !== 2) return []
  return referenceSpeedCurve(
    config.speed_curve_vref,
    config.speed_curve_power / 10,
    config.speed_curve_min / 100,
    config.speed_curve_max / 100,
    estimateWingAirspeed(config, motorKv),
  )
}

export type WingCurve = ReturnType<typeof wingTpaCurve>
