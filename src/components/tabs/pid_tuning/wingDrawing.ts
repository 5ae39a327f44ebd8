/*
 * Paints a wing's curve of gain over airspeed on a canvas, scaled so that its highest speed and
 * gain just fill the plot. Points without a finite gain are dropped first, since one of them would
 * spoil the scale. The axes, grid and labels come next and the curve last, so that it lies on top.
 * The small helpers inside draw with whatever style the context has at that moment, so each style
 * must be set before the calls that rely on it.
 */
import { readCssVariable } from '@/shell/theme'
import { fitToPage } from '../shared/useDrawing'
import type { WingCurve } from './wingCurves'

/**
 * The left and bottom sides are wider because the tick labels and the speed title stand there.
 */
const margin = { top: 20, right: 20, bottom: 30, left: 40 }

/**
 * Keeps the labels apart: a top speed of 1 gets five ticks of 0.2, and one of 40 gets eight ticks
 * of 5.
 */
const speedStep = (fastest: number) => {
  if (fastest <= 1) return 0.2
  return fastest <= 10 ? 2 : 5
}
/**
 * Multiplies instead of adding up, so rounding errors don't grow. The small addition saves the
 * last tick: 0.6 / 0.2 comes out just below 3 and would be floored to 2.
 */
const ticks = (first: number, step: number, last: number) =>
  Array.from({ length: Math.floor(last / step + 1e-9) + 1 }, (_, i) => i * step).filter(
    (tick) => tick >= first,
  )

/** Draws the gain over the airspeed. */
export function drawWingCurve(context: CanvasRenderingContext2D, curve: WingCurve): void {
  const { width, height } = fitToPage(context)
  const plotWidth = width - margin.left - margin.right
  const plotHeight = height - margin.top - margin.bottom
  // Where the gain begins at 0, the formula has no value for some speeds.
  const points = curve.filter(({ multiplier }) => Number.isFinite(multiplier))
  const highest = Math.max(...points.map(({ multiplier }) => multiplier))
  const fastest = Math.max(...points.map(({ speed }) => speed))
  // Without points the maximum is -Infinity, and a top speed of 0 would be divided by in x; both
  // end here.
  if (plotWidth <= 0 || plotHeight <= 0 || !(fastest > 0)) return

  const bottom = margin.top + plotHeight
  const x = (speed: number) => margin.left + (speed / fastest) * plotWidth
  // Canvas heights grow downwards, hence the subtraction. If all gains are 0, dividing by 1 keeps
  // the line on the bottom axis.
  const y = (multiplier: number) => bottom - (multiplier / (highest || 1)) * plotHeight
  const axisColour = readCssVariable('--chart-axis-color')

  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  const line = (...path: [x: number, y: number][]) => {
    context.beginPath()
    for (const point of path) context.lineTo(...point)
    context.stroke()
  }
  const write = (
    text: string,
    x: number,
    y: number,
    align: CanvasTextAlign,
    baseline: CanvasTextBaseline,
  ) => {
    context.textAlign = align
    context.textBaseline = baseline
    context.fillText(text, x, y)
  }
  // Restoring the context keeps the dashes and the thin stroke away from the ticks and the curve
  // that follow.
  const gridLine = (...path: [x: number, y: number][]) => {
    context.save()
    context.strokeStyle = readCssVariable('--chart-grid-line-color')
    context.lineWidth = 0.5
    context.setLineDash([2, 4])
    line(...path)
    context.restore()
  }

  context.strokeStyle = axisColour
  context.lineWidth = 1
  line([margin.left, margin.top], [margin.left, bottom], [width - margin.right, bottom])
  context.font = '10px sans-serif'
  context.fillStyle = readCssVariable('--chart-axis-label-color')
  write('Speed (m/s)', margin.left + plotWidth / 2, bottom + 16, 'center', 'top')
  write('Gain', 36, 12, 'right', 'bottom')

  context.font = '9px sans-serif'
  const step = speedStep(fastest)
  // Starts one step in, as the gain axis already stands at speed 0.
  for (const speed of ticks(step, step, fastest)) {
    gridLine([x(speed), margin.top], [x(speed), bottom])
    line([x(speed), bottom], [x(speed), bottom + 3])
    write(speed.toFixed(step < 1 ? 1 : 0), x(speed), bottom + 4, 'center', 'top')
  }
  // Up to a gain of 4 there are at most 17 labels; beyond that, quarters would crowd the axis.
  for (const multiplier of ticks(0, highest > 4 ? 1 : 0.25, highest)) {
    const at = y(multiplier)
    if (multiplier > 0) gridLine([margin.left, at], [width - margin.right, at])
    line([margin.left - 3, at], [margin.left, at])
    write(multiplier.toFixed(2), 36, at, 'right', 'middle')
  }

  context.strokeStyle = readCssVariable('--chart-curve-color', '#e24761')
  context.lineWidth = 2
  line(...points.map(({ speed, multiplier }): [number, number] => [x(speed), y(multiplier)]))
}
