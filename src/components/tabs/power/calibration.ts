import type { FlightController } from '@/msp/board/flightController'
import { calibratedMeter } from './meters'
import type { PowerSettings } from './powerData'

/** What the pilot has measured tells by how much the board's own readings are off. */

/** The number of the meter that has no sensor, and goes by the throttle. */
const virtualMeter = 80

/** A scale is missing where nothing has been measured, or nothing sensible. */
export interface Scales {
  voltage?: number
  current?: number
}

/** Volts. */
export function voltageScale(scale: number, reading: number, measured: number): number | undefined {
  const result = Math.round((scale * measured) / reading)
  return result >= 10 && result <= 255 ? result : undefined
}

/**
 * Amperes. The offset is part of every reading, whatever the scale. With a greater scale, a sensor reads
 * less, and the virtual meter more.
 */
export function currentScale(
  scale: number,
  offset: number,
  reading: number,
  measured: number,
  isVirtual = false,
): number | undefined {
  if (measured === 0) return undefined
  const [read, real] = [reading - offset, measured - offset]
  const result = Math.round(isVirtual ? (scale * real) / read : (scale * read) / real)
  return result !== 0 && Math.abs(result) < 16000 ? result : undefined
}

/** The meters to calibrate as the board has them: the pilot may have changed them on the screen. */
const metersOnBoard = (board: FlightController, battery: PowerSettings['battery']) => ({
  voltage: calibratedMeter('voltage', battery.voltageMeterSource, board.voltageMeterConfigs),
  current: calibratedMeter('current', battery.currentMeterSource, board.currentMeterConfigs),
})

/** What a single meter tells ends at a limit; the battery's value goes on. */
const wholeReading = (meter = NaN, limit: number, battery = NaN) =>
  meter >= limit ? battery : meter

/** What the meters to calibrate read now, in volts and amperes; NaN where nobody knows. */
export function readingsNow(
  board: FlightController,
  { voltageMeterSource, currentMeterSource }: PowerSettings['battery'],
): Required<Scales> {
  const voltageMeter = calibratedMeter('voltage', voltageMeterSource, board.voltageMeters)
  const currentMeter = calibratedMeter('current', currentMeterSource, board.currentMeters)
  // The battery's values come from the meters in use, perhaps not from those on the screen.
  const { batteryConfig: used, batteryState } = board
  const volts = used.voltageMeterSource === voltageMeterSource ? batteryState.voltage : undefined
  const amperes = used.currentMeterSource === currentMeterSource ? batteryState.amperage : undefined
  return {
    voltage: wholeReading(voltageMeter?.voltage, 25.5, volts),
    current: wholeReading(currentMeter?.amperage, 65.535, amperes),
  }
}

/** The scales with which the board would have read what the pilot has measured. */
export function calibrate(
  board: FlightController,
  battery: PowerSettings['battery'],
  measured: Required<Scales>,
): Scales {
  const { voltage, current } = metersOnBoard(board, battery)
  const readings = readingsNow(board, battery)
  return {
    voltage: voltage && voltageScale(voltage.vbatscale, readings.voltage, measured.voltage),
    current:
      current &&
      currentScale(
        current.scale,
        current.offset / 1000,
        readings.current,
        measured.current,
        current.id === virtualMeter,
      ),
  }
}

/**
 * Puts them where the pilot can still look at them before he saves. They fit the other values with which
 * the board has read, so these come with them.
 */
export function applyScales(
  board: FlightController,
  { battery, voltageMeters, currentMeters }: PowerSettings,
  scales: Scales,
) {
  const onBoard = metersOnBoard(board, battery)
  const voltage = calibratedMeter('voltage', battery.voltageMeterSource, voltageMeters)
  const current = calibratedMeter('current', battery.currentMeterSource, currentMeters)
  if (voltage && scales.voltage !== undefined) {
    Object.assign(voltage, onBoard.voltage, { vbatscale: scales.voltage })
  }
  if (current && scales.current !== undefined) {
    Object.assign(current, onBoard.current, { scale: scales.current })
  }
}
