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
  /** As the board counts them; nothing or 0 while it has not. */
  cellCount?: number
  /** Per cell. */
  vbatmaxcellvoltage: number
}

export interface WatchedBattery extends Battery {
  /** Per cell. */
  vbatwarningcellvoltage: number
  /** As the board reports it; while it has not, the voltage tells. */
  batteryState?: number
}

const countCells = ({ voltage, cellCount, vbatmaxcellvoltage }: Battery) =>
  cellCount || estimateCellCount(voltage, vbatmaxcellvoltage)

export function batteryLegend(battery: Battery): string {
  const source = battery.voltage <= usbVoltage ? 'USB' : `${countCells(battery)}S`
  return `${battery.voltage.toFixed(2)}V (${source})`
}

/** By the number with which the board reports each state. */
const stateClasses = ['state-ok', 'state-warning', 'state-empty', 'state-not-present', 'state-init']

/** The classes of the battery's state, and how full it is drawn, in percent. */
export function batteryLook(battery: WatchedBattery) {
  const { voltage, vbatmaxcellvoltage, vbatwarningcellvoltage, batteryState } = battery
  const cells = countCells(battery)
  const warningLevel = vbatwarningcellvoltage * cells
  const low = voltage < warningLevel
  const empty = low && voltage > usbVoltage
  const classes =
    batteryState === undefined
      ? [empty && 'state-empty', low ? 'state-warning' : 'state-ok']
      : [stateClasses[batteryState]]

  const charge = (voltage - warningLevel) / (vbatmaxcellvoltage * cells - warningLevel)
  // An empty, missing or new battery shows its state, for which it needs the whole width.
  const showsState = empty || batteryState === 3 || batteryState === 4
  return { classes, fill: !showsState && charge >= 0 && charge < 1 ? charge * 100 : 100 }
}
