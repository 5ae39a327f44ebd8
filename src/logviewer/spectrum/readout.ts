/*
 * Shows the values under the pointer as green lines and labels over a plot. drawReadout turns
 * canvas pixels into shares of the plot's width and height, and one helper for each kind of data
 * turns these into units. The horizontal scales come from the same functions that the graphs use
 * for their axes, so marker and axis agree. getPSDbyFreq and describeFrequency also work without a
 * pointer.
 */
import { clampValue } from '@/logviewer/model/utilities'
import { findDensityRange, findMaxFrequency } from './curveGraphs'
import { getValueFromMatrixFFT } from './heatMapGraph'
import type { ImportedCurves } from './importedCurves'
import { drawHorizontalMarker, drawVerticalMarker, type MarkerStyle } from './markers'
import { findPidErrorScale } from './pidErrorGraph'
import { drawLabel, type Plot } from './plot'
import {
  isDensityMap,
  isThrottleMap,
  spectrumTypes,
  type HeatMap,
  type PidErrorCurve,
  type PowerDensity,
  type Range,
  type SpectrumData,
} from './spectrumData'
import type { Point } from './spectrumCsv'

const style: MarkerStyle = { colour: 'rgba(0,255,0,0.50)', lineWidth: 3 }
const offset = 10

/**
 * The inverse of valueAt; the range must not be empty, as its width is the divisor.
 */
const shareIn = (value: number, { min, max }: Range) => (value - min) / (max - min)
const valueAt = (share: number, { min, max }: Range) => share * (max - min) + min

export function getPSDbyFreq({ fftOutput, blackBoxRate }: PowerDensity, frequency: number): number {
  const last = fftOutput.length - 1
  // The last bin stands for half the sample rate: at a rate of 2000 with 101 bins, 250 Hz falls
  // into bin 25.
  const bin = Math.round(((2 * frequency) / blackBoxRate) * last)
  return fftOutput[clampValue(bin, 0, last)] ?? 0
}

/** What a marked frequency is called; a density tells its level there, too. */
export function describeFrequency(data: SpectrumData, name: string, frequency: number): string {
  const hertz = `${frequency.toFixed(0)}Hz`
  // Without a name there is no level either, even for a density; under the pointer, readDensity
  // writes it at its own line.
  if (!name) return hertz
  if (data.type !== spectrumTypes.POWER_SPECTRAL_DENSITY) return `${name} ${hertz}`
  return `${name}: (${hertz}, ${getPSDbyFreq(data, frequency).toFixed(0)}dBm/Hz)`
}

function readDensity(
  plot: Plot,
  data: PowerDensity,
  [frequency, height]: [number, number],
  curves: ImportedCurves,
) {
  const range = findDensityRange(data, curves)
  // One curve is read where it is; among several, the pointer tells the level.
  const level = curves.isEmpty() ? getPSDbyFreq(data, frequency) : valueAt(height, range)
  // The level goes back to a share of the same range, so the line crosses the curve where its
  // value was read.
  drawHorizontalMarker(plot, shareIn(level, range), `${level.toFixed(0)}dBm/Hz`, style)
}

function readHeatMap(plot: Plot, data: HeatMap, frequency: number, pointer: Point) {
  const height = 1 - pointer.y / plot.height
  const versus = valueAt(height, data.vsRange)
  const unit = isThrottleMap(data) ? '%' : 'Hz'
  drawHorizontalMarker(plot, height, versus.toFixed(0) + unit, style)
  // Other maps have no level in dB to tell, and an empty one has no cell; the line for throttle or
  // motor speed is drawn all the same.
  if (!isDensityMap(data) || data.fftLength === 0) return
  const level = getValueFromMatrixFFT(data, frequency, versus)
  drawLabel(plot, `${level.toFixed(0)}dBm/Hz`, pointer.x - 30, pointer.y - 4, { align: 'left' })
}

function readPidError(plot: Plot, data: PidErrorCurve, across: number, height: number) {
  const scale = findPidErrorScale(data, plot.zoomX)
  const setpoint = `${(across * scale.setpoint).toFixed(0)}deg/sec`
  drawVerticalMarker(plot, across, setpoint, offset, style)
  drawHorizontalMarker(plot, height, `${(height * scale.error).toFixed(1)}deg/sec`, style)
}

/** Tells the values under the pointer, which is given in pixels of the canvas. */
export function drawReadout(
  plot: Plot,
  data: SpectrumData,
  curves: ImportedCurves,
  marginLeft: number,
  pointer: Point,
) {
  // Only the corner beside both axes is ignored, with 5 pixels of tolerance.
  if (pointer.y > plot.height + 5 && pointer.x < marginLeft - 5) return
  // Over one of the axes the pointer is drawn to the nearest edge, so the left margin reads 0 Hz
  // and the bottom margin the lowest value.
  const x = Math.max(pointer.x, marginLeft)
  const y = Math.min(pointer.y, plot.height)
  const across = (x - marginLeft) / plot.width
  const height = 1 - y / plot.height
  // This plot has setpoints across and not frequencies, so it is dealt with before the frequency
  // is worked out.
  if (data.type === spectrumTypes.PIDERROR_VS_SETPOINT) {
    readPidError(plot, data, across, height)
    return
  }
  // With a left margin of 25 and a width of 500, x = 150 is a quarter of the way, or 250 Hz when
  // the axis ends at 1000 Hz.
  const frequency = across * findMaxFrequency(data.blackBoxRate, plot.zoomX)
  // The right side is not clamped: beyond it the upright line is left out, while the level line is
  // still drawn.
  if (across <= 1)
    drawVerticalMarker(plot, across, describeFrequency(data, '', frequency), offset, style)
  if (data.type === spectrumTypes.FREQUENCY) return
  if (data.type === spectrumTypes.POWER_SPECTRAL_DENSITY)
    readDensity(plot, data, [frequency, height], curves)
  else readHeatMap(plot, data, frequency, { x, y })
}
