import type { FlightController } from '@/msp/board/flightController'
import { calibratedMeter } from './meters'
import type { PowerSettings } from './powerData'

/** What the pilot has measured tells by how much the board's own readings are off. */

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

/** Amperes. The offset is part of every reading, whatever the scale. */
export function currentScale(
  scale: number,
  offset: number,
  reading: number,
  measured: number,
): number | undefined {
  if (measured === 0) return undefined
  const result = Math.round((scale * (reading - offset)) / (measured - offset))
  return result !== 0 && Math.abs(result) < 16000 ? result : undefined
}

/** The scales with which the board would have read what the pilot has measured. */
export function calibrate(
  board: FlightController,
  { voltageMeterSource, currentMeterSource }: PowerSettings['battery'],
  measured: Required<Scales>,
): Scales {
  const voltageMeter = calibratedMeter('voltage', voltageMeterSource, board.voltageMeters)
  const voltage = calibratedMeter('voltage', voltageMeterSource, board.voltageMeterConfigs)
  const currentMeter = calibratedMeter('current', currentMeterSource, board.currentMeters)
  const current = calibratedMeter('current', currentMeterSource, board.currentMeterConfigs)
  return {
    voltage:
      voltage &&
      voltageMeter &&
      voltageScale(voltage.vbatscale, voltageMeter.voltage, measured.voltage),
    current:
      current &&
      currentMeter &&
      currentScale(current.scale, current.offset / 1000, currentMeter.amperage, measured.current),
  }
}

/** Puts them where the pilot can still look at them before he saves. */
export function applyScales(
  { battery, voltageMeters, currentMeters }: PowerSettings,
  scales: Scales,
) {
  const voltage = calibratedMeter('voltage', battery.voltageMeterSource, voltageMeters)
  const current = calibratedMeter('current', battery.currentMeterSource, currentMeters)
  if (voltage && scales.voltage !== undefined) voltage.vbatscale = scales.voltage
  if (current && scales.current !== undefined) current.scale = scales.current
}
