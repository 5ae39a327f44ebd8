/*
 * Supplies the drawing steps that the spectrum graphs share: background, labels, axes, curves and
 * legend. Coordinates are pixels from the upper left corner of the plot area. The background fills
 * that whole area, so it has to be drawn before anything else. Labels and the legend restore the
 * context, whereas the axes leave their grid style behind, and lines and curves are stroked in
 * whatever style the caller has set.
 */
import { shareOf } from '@/logviewer/graphs/view'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { spectrumTypes, type SpectrumType } from './spectrumData'
import { isDrawable, type ComparisonCurve } from './importedCurves'
import type { Point } from './spectrumCsv'

/** Where the analyser draws: the origin of the context is the upper left corner of the plot area. */
export interface Plot {
  context: CanvasRenderingContext2D
  /** In pixels. */
  width: number
  /**
   * Without the bottom margin: the labels of the horizontal axis lie below this.
   */
  height: number
  isFullScreen: boolean
  /**
   * In a heat map 2 shows the left half of the frequencies; over setpoints a larger value shows a
   * longer axis.
   */
  zoomX: number
  zoomY: number
}

/** Below every plot, for the labels of its horizontal axis. */
export const marginBottom = 10

/** For the labels of the vertical axis. */
export function getMarginLeft(type: SpectrumType, isFullScreen: boolean): number {
  if (type === spectrumTypes.FREQUENCY) return 0
  // Labels such as 15deg/s need about twice the room of those in % or Hz.
  if (type === spectrumTypes.PIDERROR_VS_SETPOINT) return isFullScreen ? 70 : 50
  return isFullScreen ? 35 : 25
}

/**
 * As many colours as there can be imported curves, so no two of those look alike. Curve and legend
 * entry match by index, and index 6 would start again at white.
 */
const curvesColors = [
  'White',
  'DeepSkyBlue',
  '#b388ff',
  'DeepPink',
  'DarkCyan',
  'Chocolate',
] as const

export const getCurveColor = (index: number): string =>
  curvesColors[index % curvesColors.length] ?? curvesColors[0]

export const getLabelFont = ({ isFullScreen }: Plot): string =>
  `${isFullScreen ? 9 : 6}pt Verdana, Arial, sans-serif`

interface LabelPlace {
  align?: CanvasTextAlign
  baseline?: CanvasTextBaseline
  colour?: string
}

export function drawLabel(
  plot: Plot,
  text: string,
  x: number,
  y: number,
  { align = 'center', baseline = 'alphabetic', colour = 'rgba(255,255,255,0.9)' }: LabelPlace = {},
) {
  const { context } = plot
  // Keeps the shadow, font and black outline away from the lines that the caller draws next.
  context.save()
  context.font = getLabelFont(plot)
  context.textAlign = align
  context.textBaseline = baseline
  context.strokeStyle = 'black'
  context.lineWidth = 1
  context.shadowColor = 'black'
  context.shadowBlur = 3
  // The outline comes first; drawn after the filling, it would cover part of the letters.
  context.strokeText(text, x, y)
  context.fillStyle = colour
  context.fillText(text, x, y)
  context.restore()
}

export const drawFieldName = (plot: Plot, name: string) =>
  drawLabel(plot, name, plot.width - 4, plot.height - 6, { align: 'right' })

export function drawBackground({ context, width, height, isFullScreen }: Plot) {
  const ground = context.createLinearGradient(0, 0, 0, height)
  ground.addColorStop(0, isFullScreen ? 'rgba(0,0,0,0.9)' : 'rgba(255,255,255,0)')
  ground.addColorStop(1, isFullScreen ? 'rgba(0,0,0,1)' : 'rgba(255,255,255,0.25)')
  context.fillStyle = ground
  // On the full screen the strip with the axis labels is darkened as well.
  context.fillRect(0, 0, width, height + (isFullScreen ? marginBottom : 0))
}

export function drawLine(
  context: CanvasRenderingContext2D,
  [fromX, fromY]: readonly [number, number],
  [toX, toY]: readonly [number, number],
) {
  // Without a new path, stroke would draw the earlier lines again.
  context.beginPath()
  context.moveTo(fromX, fromY)
  context.lineTo(toX, toY)
  context.stroke()
}

function setGridStyle(context: CanvasRenderingContext2D) {
  context.lineWidth = 1
  context.strokeStyle = 'rgba(255,255,255,0.25)'
}

/** Upright lines from 0 to `max`. */
export function drawHorizontalAxis(plot: Plot, max: number, unit: string) {
  const { context, width, height } = plot
  const divisions = 5
  setGridStyle(context)
  // The font must be set before measuring, as drawLabel sets it only for itself.
  context.font = getLabelFont(plot)
  // The last label ends at the edge. On a narrow plot it needs the room of the one before.
  const lastWidth = context.measureText(max.toFixed(0) + unit).width
  // On a plot 200 pixels wide the lines are 40 apart, so a last label of 30 pixels counts as
  // crowded, since 45 is more than 40. The label before the last is then left out, but its line is
  // still drawn.
  const isCrowded = width / divisions < 1.5 * lastWidth
  for (let line = 0; line <= divisions; line++) {
    const x = (width / divisions) * line
    drawLine(context, [x, 0], [x, height])
    if (isCrowded && line === divisions - 1) continue
    // The outer labels are aligned inwards to keep them within the plot's width.
    const align = line === 0 ? 'left' : line === divisions ? 'right' : 'center'
    const value = (max / divisions) * line
    // Two pixels are left for what hangs below the line.
    drawLabel(plot, value.toFixed(0) + unit, x, height + marginBottom - 2, { align })
  }
}

export function drawVerticalAxis(
  plot: Plot,
  { min, max }: { min: number; max: number },
  unit: string,
  divisions = 5,
) {
  const { context, width, height } = plot
  setGridStyle(context)
  for (let line = 0; line <= divisions; line++) {
    const y = (height / divisions) * line
    drawLine(context, [0, y], [width, y])
    // The top label hangs below its line and the bottom one stands on it, so neither leaves the
    // plot.
    const baseline = line === 0 ? 'top' : line === divisions ? 'bottom' : 'middle'
    const value = ((max - min) * (divisions - line)) / divisions + min
    drawLabel(plot, value.toFixed(0) + unit, 0, y, { baseline })
  }
}

/** Through the points that are numbers, in straight lines. */
export function drawPath(context: CanvasRenderingContext2D, points: readonly Point[]) {
  // On a new path the first lineTo only sets the starting point. A point that is left out makes no
  // gap, as its neighbours are joined.
  context.beginPath()
  for (const { x, y } of points.filter(isDrawable)) context.lineTo(x, y)
  context.stroke()
}

/** Through all points without a bend, as a Catmull-Rom spline. */
export function drawSmoothCurve(context: CanvasRenderingContext2D, points: readonly Point[]) {
  // Unlike drawPath, this does not filter the points, so callers pass finite coordinates.
  context.beginPath()
  points.forEach((point, i) => {
    const from = points[i - 1]
    if (!from) {
      context.moveTo(point.x, point.y)
      return
    }
    // At either end a neighbour is missing, and the end point itself takes its place. For x values
    // 0, 6 and 12 the first piece gets its control points at 1 and 4.
    const before = points[i - 2] ?? from
    const after = points[i + 1] ?? point
    context.bezierCurveTo(
      from.x + (point.x - before.x) / 6,
      from.y + (point.y - before.y) / 6,
      point.x - (after.x - from.x) / 6,
      point.y - (after.y - from.y) / 6,
      point.x,
      point.y,
    )
  })
  context.stroke()
}

/** Tells the comparison curves apart where there is room for it. */
export function drawLegend(plot: Plot, curves: readonly ComparisonCurve[]) {
  if (!plot.isFullScreen || curves.length === 0) return
  const place = useSettingsStore().userSettings.analyser_legend
  const { context } = plot
  const x = shareOf(place.left) * plot.width
  const y = shareOf(place.top) * plot.height
  const width = shareOf(place.width) * plot.width
  context.save()
  context.beginPath()
  // Each name takes 16 pixels, and 4 more are left as padding.
  context.rect(x, y, width, 16 * curves.length + 4)
  context.lineWidth = 1
  context.strokeStyle = 'gray'
  context.stroke()
  // Cuts long names off at the frame. The frame is stroked before, as clipping would take away the
  // outer half of its line.
  context.clip()
  context.font = getLabelFont(plot)
  context.textAlign = 'left'
  context.textBaseline = 'middle'
  curves.forEach(({ name }, i) => {
    context.strokeStyle = getCurveColor(i)
    // Stroked in the curve's own colour, with the middle of the first row 12 pixels below the
    // frame's top.
    context.strokeText(name, x + 4, y + 4 + 16 * i + 8)
  })
  context.restore()
}
