import { useFlightControllerStore } from '@/msp/board/flightController'
import { RATES_TYPE } from '@/msp/board/firmwareTables'

/** How fast the firmware turns the craft at each place of a stick. */

/** In microseconds of the channel. */
export const RC_STICK_MIN = 1000
export const RC_STICK_MID = 1500
export const RC_STICK_MAX = 2000

export interface AxisRates {
  rate: number
  rcRate: number
  rcExpo: number
  deadband: number
  limit: number
}

export type Axis = 'roll' | 'pitch' | 'yaw'

/** The store holds each parameter as a hundredth of its byte; the formulas want so many times that. */
const scales: Record<number, { rate: number; rcRate: number; expo: number } | undefined> = {
  [RATES_TYPE.RACEFLIGHT]: { rate: 100, rcRate: 1000, expo: 100 },
  [RATES_TYPE.ACTUAL]: { rate: 1000, rcRate: 1000, expo: 1 },
  [RATES_TYPE.QUICKRATES]: { rate: 1000, rcRate: 1, expo: 1 },
}
const unscaled = { rate: 1, rcRate: 1, expo: 1 }

export type CurrentRates = ReturnType<RateCurve['getCurrentRates']>

export function ratesForAxis(rates: CurrentRates, axis: Axis): AxisRates {
  const { deadband, yawDeadband } = rates
  if (axis === 'pitch') {
    const { pitch_rate: rate, rc_rate_pitch: rcRate, rc_pitch_expo: rcExpo } = rates
    return { rate, rcRate, rcExpo, deadband, limit: rates.pitch_rate_limit }
  }
  if (axis === 'yaw') {
    const { yaw_rate: rate, rc_rate_yaw: rcRate, rc_yaw_expo: rcExpo } = rates
    return { rate, rcRate, rcExpo, deadband: yawDeadband, limit: rates.yaw_rate_limit }
  }
  const { roll_rate: rate, rc_rate: rcRate, rc_expo: rcExpo } = rates
  return { rate, rcRate, rcExpo, deadband, limit: rates.roll_rate_limit }
}

export const hasRateFields = (rates: Partial<AxisRates>): rates is AxisRates =>
  rates.rate !== undefined && rates.rcRate !== undefined && rates.rcExpo !== undefined

const ratesTypeInUse = () => useFlightControllerStore().rcTuning.rates_type

/** Reads the rate type and the rates anew each time, so that it follows what the pilot changes. */
export class RateCurve {
  /** The top of the scale that was last set, in degrees per second. */
  maxAngularVel: number | undefined

  getCurrentRates() {
    const { rcTuning, rcDeadbandConfig } = useFlightControllerStore()
    const scale = scales[rcTuning.rates_type] ?? unscaled
    return {
      roll_rate: rcTuning.roll_rate * scale.rate,
      pitch_rate: rcTuning.pitch_rate * scale.rate,
      yaw_rate: rcTuning.yaw_rate * scale.rate,
      rc_rate: rcTuning.RC_RATE * scale.rcRate,
      rc_rate_pitch: rcTuning.rcPitchRate * scale.rcRate,
      rc_rate_yaw: rcTuning.rcYawRate * scale.rcRate,
      rc_expo: rcTuning.RC_EXPO * scale.expo,
      rc_pitch_expo: rcTuning.RC_PITCH_EXPO * scale.expo,
      rc_yaw_expo: rcTuning.RC_YAW_EXPO * scale.expo,
      deadband: rcDeadbandConfig.deadband,
      yawDeadband: rcDeadbandConfig.yaw_deadband,
      roll_rate_limit: rcTuning.roll_rate_limit,
      pitch_rate_limit: rcTuning.pitch_rate_limit,
      yaw_rate_limit: rcTuning.yaw_rate_limit,
    }
  }

  constrain(value: number, low: number, high: number) {
    return Math.max(low, Math.min(value, high))
  }

  rcCommand(stick: number, rate: number, deadband: number) {
    const distance = this.constrain(Math.abs(stick - RC_STICK_MID) - deadband, 0, 500)
    return (stick < RC_STICK_MID ? -distance : distance) * rate
  }

  // The formulas take how far the stick is out, from -1 to 1.

  getDravolinexRates(rc: number, { rate, rcRate, rcExpo, limit }: AxisRates) {
    const a = Math.abs(rc)
    const steepened = rcRate > 2 ? rcRate + (rcRate - 2) * 14.54 : rcRate
    const softened = rcExpo > 0 ? rc * a ** 3 * rcExpo + rc * (1 - rcExpo) : rc
    const factor = 1 / this.constrain(1 - a * rate, 0.01, 1)
    return this.constrain(200 * steepened * softened * factor, -limit, limit)
  }

  getRaceflightRates(rc: number, { rate, rcRate, rcExpo }: AxisRates) {
    const softened = (1 + 0.01 * rcExpo * (rc ** 2 - 1)) * rc
    return softened * (rcRate + Math.abs(softened) * rcRate * rate * 0.01)
  }

  getKISSRates(rc: number, { rate, rcRate, rcExpo }: AxisRates) {
    const softened = rc ** 3 * rcExpo + rc * (1 - rcExpo)
    return (2000 * softened * (rcRate / 10)) / (1 - Math.abs(rc) * rate)
  }

  getActualRates(rc: number, { rate, rcRate, rcExpo }: AxisRates) {
    const softened = Math.abs(rc) * (rc ** 5 * rcExpo + rc * (1 - rcExpo))
    return rc * rcRate + Math.max(0, rate - rcRate) * softened
  }

  getQuickRates(rc: number, { rate, rcRate, rcExpo }: AxisRates) {
    const a = Math.abs(rc)
    const centre = rcRate * 200
    const ratio = Math.max(rate, centre) / centre
    const softened = a ** 3 * rcExpo + a * (1 - rcExpo)
    return (rc * centre) / (1 - softened * ((ratio - 1) / ratio))
  }

  private commanded(stick: number, rates: AxisRates, type = ratesTypeInUse()): number {
    // The stick's way ends at 500, also where the deadband has shortened what it is measured by.
    const rc = this.rcCommand(stick, 1, rates.deadband) / (500 - rates.deadband)
    switch (type) {
      case RATES_TYPE.RACEFLIGHT:
        return this.getRaceflightRates(rc, rates)
      case RATES_TYPE.KISS:
        return this.getKISSRates(rc, rates)
      case RATES_TYPE.ACTUAL:
        return this.getActualRates(rc, rates)
      case RATES_TYPE.QUICKRATES:
        return this.getQuickRates(rc, rates)
      default:
        return this.getDravolinexRates(rc, rates)
    }
  }

  /** Some rates that a board may hold, like a KISS rate of 1, run to infinity before the stick's end. */
  private isBounded(rates: AxisRates): boolean {
    const highest = this.commanded(RC_STICK_MAX, rates)
    return Number.isFinite(highest) && highest >= 0
  }

  /** The craft then turns as fast as its motors can, and that before the stick's end. */
  runsAway(rates: AxisRates): boolean {
    const highest = this.commanded(RC_STICK_MAX, rates)
    return highest === Infinity || highest < 0
  }

  rcCommandRawToDegreesPerSecond(stick: number, rates: Partial<AxisRates>): number | undefined {
    if (!hasRateFields(rates)) return undefined
    return this.isBounded(rates) ? this.commanded(stick, rates) : 0
  }

  getMaxAngularVel(rates: Partial<AxisRates>) {
    return this.rcCommandRawToDegreesPerSecond(RC_STICK_MAX, rates)
  }

  /** Leaves the scale some room, and lets it change only now and then. */
  setMaxAngularVel(value: number): number {
    this.maxAngularVel = Math.ceil(value / 200) * 200
    return this.maxAngularVel
  }

  draw(rates: Partial<AxisRates>, maximum: number, context: CanvasRenderingContext2D) {
    if (hasRateFields(rates)) this.drawRateCurve(rates, maximum, context)
  }

  /** One pixel of the canvas is a microsecond of the stick. */
  drawRateCurve(rates: AxisRates, maximum: number, context: CanvasRenderingContext2D) {
    if (!this.isBounded(rates)) return
    const { width, height } = context.canvas
    const scale = height / (2 * maximum)
    // Read once: a curve has hundreds of points.
    const type = ratesTypeInUse()
    const y = (stick: number) => -scale * this.commanded(stick, rates, type)
    context.save()
    context.translate(width / 2, height / 2)
    context.beginPath()
    context.moveTo(RC_STICK_MIN - RC_STICK_MID, y(RC_STICK_MIN))
    for (let stick = RC_STICK_MIN; stick <= RC_STICK_MAX; stick += context.lineWidth) {
      context.lineTo(stick - RC_STICK_MID, y(stick))
    }
    context.stroke()
    context.restore()
  }

  /** Also gives the rate that the stick commands, as it is shown. */
  drawStickPosition(
    stick: number | undefined,
    rates: Partial<AxisRates>,
    maximum: number,
    context: CanvasRenderingContext2D,
    colour = '#000000',
  ): string | 0 {
    if (stick === undefined) return 0
    const rate = this.rcCommandRawToDegreesPerSecond(stick, rates) ?? 0
    const { width, height, clientWidth, clientHeight } = context.canvas
    const radius = height / 60
    // Round on the screen, where the canvas is stretched.
    const stretch = clientWidth && clientHeight ? clientHeight / clientWidth : 1
    context.save()
    context.fillStyle = colour
    context.translate(width / 2, height / 2)
    context.beginPath()
    const y = -(height / 2 / maximum) * rate
    context.ellipse(stick - RC_STICK_MID, y, radius * stretch, radius, 0, 0, 2 * Math.PI)
    context.fill()
    context.restore()
    return Math.abs(rate) < 0.5 ? 0 : rate.toFixed(0)
  }
}
