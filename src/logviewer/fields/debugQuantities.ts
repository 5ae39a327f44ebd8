import {
  accConversion,
  gyroConversion,
  throttleConversion,
  type DebugUnitContext,
  type UnitConversion,
} from './debugUnits'

/** How one debug field's values are written and, where the text is scaled, converted. */
export interface Quantity {
  format: (value: number, context: DebugUnitContext) => string
  conversion?: UnitConversion
}

const multiplied = (factor: number): UnitConversion => ({
  toDisplay: (raw) => raw * factor,
  toRaw: (display) => display / factor,
})

const divided = (divisor: number): UnitConversion => ({
  toDisplay: (raw) => raw / divisor,
  toRaw: (display) => display * divisor,
})

/** The recorded number as it is, with its unit. */
export const whole = (suffix = ''): Quantity => ({
  format: (value) => value.toFixed(0) + suffix,
})

/** A quantity that the firmware records multiplied by `divisor`, to keep its decimals. */
export const scaled = (divisor: number, decimals: number, suffix = ''): Quantity => ({
  format: (value) => (value / divisor).toFixed(decimals) + suffix,
  conversion: divided(divisor),
})

export const gyroRate: Quantity = {
  format: (value, context) => `${Math.round(context.gyroRawToDegreesPerSecond(value))} °/s`,
  conversion: gyroConversion,
}

export const acceleration: Quantity = {
  format: (value, context) => `${context.accRawToGs(value).toFixed(2)} g`,
  conversion: accConversion,
}

/** The change of the acceleration, recorded in hundreds. */
export const jerk: Quantity = {
  format: (value, context) => `${context.accRawToGs(value * 100).toFixed(2)} g/s`,
  conversion: {
    toDisplay: (raw, context) => context.accRawToGs(raw * 100),
    toRaw: (display, context) => display / context.accRawToGs(1) / 100,
  },
}

export const throttle: Quantity = {
  format: (value, context) => `${Math.round(context.rcCommandRawToThrottle(value))} %`,
  conversion: throttleConversion,
}

export const fftStep: Quantity = {
  format: (value, context) => context.fftCalcSteps?.[value] ?? value.toFixed(0),
}

/** Hundreds of electrical turns a minute, one for each pair of poles. */
export const dshotRpm: Quantity = {
  format(value, { motorPoles }) {
    const rpm = ((value * 200) / motorPoles).toFixed(0)
    return `${rpm} rpm / ${((value * 3.333) / motorPoles).toFixed(0)} hz`
  },
  conversion: {
    toDisplay: (raw, { motorPoles }) => (raw * 200) / motorPoles,
    toRaw: (display, { motorPoles }) => (display * motorPoles) / 200,
  },
}

export const motorFrequency: Quantity = {
  format: (value) => `${(value * 60).toFixed(0)}rpm / ${value.toFixed(0)} Hz`,
  conversion: multiplied(60),
}

export const idleFrequency: Quantity = {
  format: (value) => `${value * 6} rpm / ${(value / 10).toFixed(0)} hz`,
  conversion: multiplied(6),
}

export const hundreds: Quantity = {
  format: (value) => (value * 100).toFixed(0),
  conversion: multiplied(100),
}

export const nothing: Quantity = { format: () => '' }
