/*
 * Draws two graphs on a plot: spectrum bars with imported curves over them, and power density as
 * lines. Both place frequencies by the same highest visible one, which shrinks as the horizontal
 * zoom grows, and colour their curves by index. The background comes first and the legend, field
 * name and axes last, as later drawing covers earlier. The density graph first finds a vertical
 * range that holds all its curves; the frequency graph has a fixed scale that only the vertical
 * zoom changes.
 */
import { clampValue } from '@/logviewer/model/utilities'
import { isDrawable, type ImportedCurves } from './importedCurves'
import {
  drawBackground,
  drawFieldName,
  drawHorizontalAxis,
  drawLegend,
  drawPath,
  drawVerticalAxis,
  getCurveColor,
  type Plot,
} from './plot'
import type { FrequencySpectrum, PowerDensity, Range } from './spectrumData'
import { toPoints, type Point } from './spectrumCsv'

const maxBars = 30_000
const smoothedPoints = 200

/** The highest frequency that is shown. */
export const findMaxFrequency = (rate: number, zoomX: number): number => (0.5 * rate) / zoomX

/** Each point at the mean height of those around it; near the ends of those nearest to the end. */
function smoothPoints(points: readonly Point[]): Point[] {
  // Running totals: `sums[i]` holds the sum of the first `i` heights, so the sum of any window is
  // one subtraction, however wide it is.
  const sums = [0]
  for (const { y } of points) sums.push((sums.at(-1) ?? 0) + y)
  // Shorter lists are averaged whole. With no points this is 0, but then nothing is mapped and
  // nothing divided by it.
  const count = Math.min(smoothedPoints, points.length)
  return points.map(({ x }, i) => {
    // The window slides until it meets an end, then stays there at full size. Of 1000 points,
    // number 500 averages 400 to 599, number 50 averages 0 to 199 and number 950 averages 800 to
    // 999.
    const start = clampValue(i - smoothedPoints / 2, 0, points.length - count)
    return { x, y: ((sums[start + count] ?? 0) - (sums[start] ?? 0)) / count }
  })
}

function drawBars(plot: Plot, { fftOutput, fftLength }: FrequencySpectrum) {
  const { context, width, height, zoomX, zoomY } = plot
  const colours = context.createLinearGradient(0, height, 0, 0)
  // Offsets run from the bottom of the plot to its top. Dividing by the zoom ties a colour to a
  // level rather than to a height: at a zoom of 0.5, level 0.45 sits at 0.9. The clamp is needed
  // because `addColorStop` throws outside 0 to 1.
  const stop = (level: number, colour: string) =>
    colours.addColorStop(clampValue(level / zoomY, 0, 1), colour)
  stop(0, 'rgba(0,255,0,0.2)')
  stop(0.15, 'rgba(128,255,0,0.2)')
  stop(0.45, 'rgba(255,0,0,0.5)')
  stop(1, 'rgba(255,128,128,1.0)')
  context.fillStyle = colours

  const visible = fftLength / zoomX
  // Bins per bar, at least one. 75,000 visible bins give a step of 3 and so 25,000 bars.
  const step = Math.floor(visible / maxBars) + 1
  const pitch = width / (visible / step)
  for (let bin = 0, x = 0; bin < visible; bin += step, x += pitch) {
    // The highest of its bins, lest a sharp peak fall between two bars.
    let highest = 0
    for (let i = bin; i < bin + step; i++) highest = Math.max(highest, fftOutput[i] ?? 0)
    // A value of 100 fills the height at a zoom of 1, and a value of 50 does at 0.5.
    const barHeight = (highest * height) / (100 * zoomY)
    // Bars are at least one pixel wide, so they overlap when the pitch is smaller, while `x` still
    // advances by the true pitch.
    context.fillRect(x, height - barHeight, Math.max(pitch, 1), barHeight)
  }
}

export function drawFrequencyGraph(plot: Plot, data: FrequencySpectrum, imported: ImportedCurves) {
  const { context, width, height, zoomX, zoomY } = plot
  const maxFrequency = findMaxFrequency(data.blackBoxRate, zoomX)
  const curves = imported.getCurves()
  drawBackground(plot)
  drawBars(plot, data)
  context.lineWidth = 1
  curves.forEach(({ points }, i) => {
    context.strokeStyle = getCurveColor(i)
    const line = smoothPoints(points.filter(isDrawable)).map(({ x, y }) => ({
      x: (x * width) / maxFrequency,
      y: height - (y * height) / (100 * zoomY),
    }))
    drawPath(context, line)
  })
  drawLegend(plot, curves)
  drawFieldName(plot, data.fieldName)
  drawHorizontalAxis(plot, maxFrequency, 'Hz')
}

/** Whole tens of dB around all curves. */
export function findDensityRange(
  { minimum, maximum }: PowerDensity,
  curves: ImportedCurves,
): Range {
  const { minY, maxY } = curves.bounds
  // Rounds down, below zero too: -63.2 becomes -70.
  const min = Math.floor(Math.min(minimum, minY) / 10) * 10
  // Ends above the highest level even when that is a whole ten: -20 gives -10. The range thus
  // spans at least 10 dB, and scaling by it does not divide by zero.
  const max = (Math.floor(Math.max(maximum, maxY) / 10) + 1) * 10
  return { min, max }
}

export function drawDensityGraph(plot: Plot, data: PowerDensity, compared: ImportedCurves) {
  const { context, width, height, zoomX } = plot
  const maxFrequency = findMaxFrequency(data.blackBoxRate, zoomX)
  const range = findDensityRange(data, compared)
  const curves = compared.getCurves()
  // The current density is one of the curves once others are compared with it.
  const lines = compared.isEmpty() ? [toPoints(data)] : curves.map(({ points }) => points)

  drawBackground(plot)
  context.lineWidth = 1
  lines.forEach((points, i) => {
    context.strokeStyle = getCurveColor(i)
    const visible = points.filter(({ x }) => x <= maxFrequency)
    const line = visible.map(({ x, y }) => ({
      x: (x * width) / maxFrequency,
      y: height - ((y - range.min) * height) / (range.max - range.min),
    }))
    drawPath(context, line)
  })
  drawLegend(plot, curves)
  drawFieldName(plot, data.fieldName)
  drawHorizontalAxis(plot, maxFrequency, 'Hz')
  drawVerticalAxis(plot, range, 'dBm/Hz', (range.max - range.min) / 10)
}
