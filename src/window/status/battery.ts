/** What the battery icon and its legend show. Voltages are in volts. */

/** At or below this voltage the board runs from USB. */
const usbVoltage = 1.8

const isPositive = (value: number) => Number.isFinite(value) && value > 0

/** The fewest cells that can give the voltage. */
export function estimateCellCount(voltage: number, vbatmaxcellvoltage: number): number {
  if (!isPositive(voltage) || !isPositive(vbatmaxcellvoltage)) return 1
  // 13.05 V of three full cells, divided by 4.35 V, is a hair more than 3.
  return Math.ceil(voltage / vbatmaxcellvoltage - 1e-9)
}

export interface Battery {
  voltage: number
  /** 0 when the board has not counted them. */
  cellCount: number
  /** Per cell. */
  vbatmaxcellvoltage: number
}

const countCells = ({ voltage, cellCount, vbatmaxcellvoltage }: Battery) =>
  cellCount > 0 ? cellCount : estimateCellCount(voltage, vbatmaxcellvoltage)

export function batteryLegend(battery: Battery): string {
  const source = battery.voltage <= usbVoltage ? 'USB' : `${countCells(battery)}S`
  return `${battery.voltage.toFixed(2)}V (${source})`
}

/** By the number with which the board reports each state. */
const stateClasses = ['state-ok', 'state-warning', 'state-empty', 'state-not-present', 'state-init']

/**
 * The class of the battery's state, and how full it is drawn in percent: a battery without a
 * meaningful reading is drawn full.
 */
export function batteryLook(
  battery: Battery & {
    /** Per cell. */
    vbatwarningcellvoltage: number
    /** As the board reports it; an empty text while it has not, when the voltage tells. */
    batteryState: number | string
  },
) {
  const { voltage, vbatmaxcellvoltage, vbatwarningcellvoltage } = battery
  const state = String(battery.batteryState)
  const cells = countCells(battery)
  const warningLevel = vbatwarningcellvoltage * cells
  const low = voltage < warningLevel
  const empty = low && voltage > usbVoltage

  const fromVoltage = [empty && 'state-empty', low ? 'state-warning' : 'state-ok']
  const share = (voltage - warningLevel) / (vbatmaxcellvoltage * cells - warningLevel)
  const readable = !empty && !['3', '4'].includes(state) && share >= 0 && share < 1
  return {
    classes: state ? [stateClasses[Number(state)]] : fromVoltage,
    fill: readable ? share * 100 : 100,
  }
}
