/*
 * Turns the rows of a heat map into a small canvas with one pixel per cell, then stretches that
 * image over the plot and adds the axes. The level limits and zoomY are baked into the pixels, so
 * a change of either needs a new image from makeHeatMapImage, while zoomX only changes which part
 * drawHeatMap copies. Row 0 of the data holds the lowest throttle or motor speed and ends up at
 * the bottom.
 */
import { clampValue } from '@/logviewer/model/utilities'
import { findMaxFrequency } from './curveGraphs'
import { VS_BIN_COUNT } from './heatMap'
import {
  drawBackground,
  drawFieldName,
  drawHorizontalAxis,
  drawVerticalAxis,
  type Plot,
} from './plot'
import { isDensityMap, isThrottleMap, type HeatMap } from './spectrumData'

/** In dB: what is black, what is white, and below which level all is black. */
export interface LevelLimits {
  min: number
  max: number
  low: number
}

/** Black at 0, red at 50, white at 100. */
const paint = (lightness: number): [red: number, green: number, blue: number] => {
  // Each half of the scale spans 50 steps, and 50 * 5.1 fills a byte: lightness 75 gives full red
  // with green and blue at 127.5.
  const pale = Math.max(lightness - 50, 0) * 5.1
  return [Math.min(lightness, 50) * 5.1, pale, pale]
}

function findLightness(data: HeatMap, level: number, limits: LevelLimits, zoomY: number): number {
  // Full white is reached at 1.1 * zoomY: with a zoomY of 1, a level of 0.55 gives 50, which is
  // pure red.
  if (!isDensityMap(data)) return Math.min(Math.round((level * 100) / (zoomY * 1.1)), 100)
  const { min, max, low } = limits
  // The cut at `low` works apart from the scale. With min -40, max 10 and low -20, a level of -25
  // turns black, though -15 still gets 50.
  const shown = level < low ? min : clampValue(level, min, max)
  return Math.round(((shown - min) * 100) / (max - min))
}

/** A pixel for each cell; none when the map is empty. */
export function makeHeatMapImage(
  data: HeatMap,
  limits: LevelLimits,
  zoomY: number,
): HTMLCanvasElement | undefined {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { alpha: false })
  if (data.fftLength === 0 || !context) return undefined
  // Setting the size clears a canvas and resets its context, so it has to come before any drawing.
  Object.assign(canvas, { width: data.fftLength, height: VS_BIN_COUNT })
  const image = context.createImageData(data.fftLength, VS_BIN_COUNT)
  data.fftOutput.forEach((row, i) => {
    const start = (VS_BIN_COUNT - 1 - i) * data.fftLength
    row.forEach((level, column) => {
      const colour = paint(findLightness(data, level, limits, zoomY))
      image.data.set([...colour, 255], 4 * (start + column))
    })
  })
  context.putImageData(image, 0, 0)
  context.filter = 'blur(1px)'
  // putImageData ignores the filter; only drawing the canvas onto itself applies the blur.
  context.drawImage(canvas, 0, 0)
  context.filter = 'none'
  return canvas
}

export function drawHeatMap(plot: Plot, data: HeatMap, image: HTMLCanvasElement | undefined) {
  const { context, width, height, zoomX } = plot
  // A zoomX of 2 stretches the left half of the image over the whole plot.
  if (image) context.drawImage(image, 0, 0, image.width / zoomX, image.height, 0, 0, width, height)
  else drawBackground(plot)
  drawFieldName(plot, data.fieldName)
  drawHorizontalAxis(plot, findMaxFrequency(data.blackBoxRate, zoomX), 'Hz')
  drawVerticalAxis(plot, data.vsRange, isThrottleMap(data) ? '%' : 'Hz')
}

/** The cell at a frequency and a throttle or motor speed. */
export function getValueFromMatrixFFT(data: HeatMap, frequency: number, versus: number): number {
  const { min, max } = data.vsRange
  const row = clampValue(Math.round((100 * (versus - min)) / (max - min)), 0, VS_BIN_COUNT - 1)
  // The last column stands for half the sample rate: at a rate of 2000 with 101 columns, 500 Hz is
  // column 50.
  const column = Math.round(((2 * frequency) / data.blackBoxRate) * (data.fftLength - 1))
  return data.fftOutput[row]?.[clampValue(column, 0, data.fftLength - 1)] ?? 0
}
