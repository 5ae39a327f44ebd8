import { RATES_TYPE } from '@/msp/board/firmwareTables'
import type { FlightController } from '@/msp/board/flightController'
import type { TextKeyWith } from '@/shell/i18n'
import type { Range } from '../shared/numberSetting'
import { ratesForAxis } from '../shared/rateCurve'
import type { RateCurve } from '../shared/rateCurve'
import { axes } from './axes'

/** The firmware's five ways to turn stick into rotation. Each has three parameters for an axis. */

type RcTuning = FlightController['rcTuning']

interface Column {
  heading: TextKeyWith
  /** How many of those shown make one of the store's, which keeps hundredths of a byte. */
  scale: number
  range: Range
  step: number
  decimals: number
}

const factor = (heading: TextKeyWith): Column => ({
  heading,
  scale: 1,
  range: [0.01, 2.55],
  step: 0.01,
  decimals: 2,
})
const share = (heading: TextKeyWith, highest = 1): Column => ({
  ...factor(heading),
  range: [0, highest],
})
const speed = (heading: TextKeyWith): Column => ({
  heading,
  scale: 1000,
  range: [10, 2000],
  step: 10,
  decimals: 0,
})
const whole = (heading: TextKeyWith, highest: number): Column => ({
  heading,
  scale: 100,
  range: [0, highest],
  step: 1,
  decimals: 0,
})

const parameters = ['rcRate', 'rate', 'expo'] as const
type ForEach<T> = Record<(typeof parameters)[number], T>

interface RatesType {
  name: string
  columns: ForEach<Column>
  /** What a pilot who changes over begins with, as the store keeps it. */
  defaults: ForEach<number>
}

export const ratesTypes: readonly [RatesType, ...RatesType[]] = [
  {
    name: 'Dravolinex',
    columns: {
      rcRate: factor('pidTuningRcRate'),
      rate: share('pidTuningRate'),
      expo: share('pidTuningRcExpo'),
    },
    defaults: { rcRate: 1, rate: 0.7, expo: 0 },
  },
  {
    name: 'Raceflight',
    columns: {
      rcRate: speed('pidTuningRcRateRaceflight'),
      rate: whole('pidTuningRateRaceflight', 255),
      expo: whole('pidTuningRcExpoRaceflight', 100),
    },
    defaults: { rcRate: 0.37, rate: 0.8, expo: 0.5 },
  },
  {
    name: 'KISS',
    columns: {
      rcRate: factor('pidTuningRcRate'),
      rate: share('pidTuningRate', 0.99),
      expo: share('pidTuningRcExpoKISS'),
    },
    defaults: { rcRate: 1, rate: 0.7, expo: 0 },
  },
  {
    name: 'Actual',
    columns: {
      rcRate: speed('pidTuningRcRateActual'),
      rate: speed('pidTuningRateQuickRates'),
      expo: share('pidTuningRcExpoRaceflight'),
    },
    defaults: { rcRate: 0.07, rate: 0.67, expo: 0 },
  },
  {
    name: 'Quick',
    columns: {
      rcRate: factor('pidTuningRcRate'),
      rate: speed('pidTuningRateQuickRates'),
      expo: share('pidTuningRcExpoRaceflight'),
    },
    defaults: { rcRate: 1, rate: 0.67, expo: 0 },
  },
]

/** A newer board may have further ones; their numbers are then shown as the board's own. */
export const ratesType = ({ rates_type }: RcTuning): RatesType =>
  ratesTypes[rates_type] ?? ratesTypes[0]

const [roll, pitch, yaw] = axes
export const rateAxes = [
  {
    axis: 'roll',
    badge: roll,
    fields: { rcRate: 'RC_RATE', rate: 'roll_rate', expo: 'RC_EXPO' },
  },
  {
    axis: 'pitch',
    badge: pitch,
    fields: { rcRate: 'rcPitchRate', rate: 'pitch_rate', expo: 'RC_PITCH_EXPO' },
  },
  {
    axis: 'yaw',
    badge: yaw,
    fields: { rcRate: 'rcYawRate', rate: 'yaw_rate', expo: 'RC_YAW_EXPO' },
  },
] as const

/** The board keeps hundredths: what it would round, the pilot sees rounded. */
export const toHundredths = (value: number) => Math.round(value * 100) / 100

/** The parameters of one type say nothing in another, so all begin anew. */
export function changeRatesType(rcTuning: RcTuning, type: number): void {
  rcTuning.rates_type = type
  const { defaults } = ratesType(rcTuning)
  for (const { fields } of rateAxes) {
    for (const name of parameters) rcTuning[fields[name]] = defaults[name]
  }
}

/** Above 2, a step of the RC rate counts for more. */
const stretch = (rcRate: number) => (rcRate > 2 ? (rcRate - 2) * 14.54 + 2 : rcRate)

/** In degrees per second: how fast each axis turns at full stick, and what the pilot reads of it. */
export function rateReadouts(curve: RateCurve, { rates_type }: RcTuning) {
  const rates = curve.getCurrentRates()
  return rateAxes.map(({ axis }) => {
    const ofAxis = ratesForAxis(rates, axis)
    if (curve.runsAway(ofAxis)) return { max: Infinity, text: '∞' }
    const max = Math.round(curve.getMaxAngularVel(ofAxis) ?? 0)
    const centre = Math.round((1 - ofAxis.rcExpo) * stretch(ofAxis.rcRate) * 200)
    return { max, text: rates_type === RATES_TYPE.DRAVOLINEX ? `${centre} - ${max}` : `${max}` }
  })
}

/** Here a craft turns faster than its gyro may follow. */
export const fastestSafeRate = 1800
