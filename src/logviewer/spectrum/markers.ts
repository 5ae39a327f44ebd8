/*
 * Draws marker lines with labels over a plot that is already there. Positions arrive as shares of
 * the plot's width or height, and drawFilter turns the frequencies of a logged filter into such
 * shares and picks a shape by its kind. The line style stays set on the context afterwards, which
 * the filter shapes rely on for the strokes that follow a marker.
 */
import type { LoggedFilter } from './filters'
import { drawLabel, drawLine, drawSmoothCurve, type Plot } from './plot'

export interface MarkerStyle {
  colour?: string
  lineWidth?: number
}

function setStyle(plot: Plot, { colour = 'rgba(128,128,255,0.50)', lineWidth = 2 }: MarkerStyle) {
  plot.context.strokeStyle = colour
  plot.context.lineWidth = lineWidth
}

/** An upright line with its text beside the top, which lies `offset` pixels below the plot's. */
export function drawVerticalMarker(
  plot: Plot,
  share: number,
  text: string,
  offset: number,
  style: MarkerStyle = {},
) {
  const x = plot.width * share
  setStyle(plot, style)
  // The line starts 10 pixels above the label's offset, so an offset of 10 reaches the top edge.
  drawLine(plot.context, [x, offset - 10], [x, plot.height])
  if (text) drawLabel(plot, text, x + 2, offset + 1, { align: 'left' })
}

/** A level line with its text over the right end. */
export function drawHorizontalMarker(plot: Plot, share: number, text: string, style: MarkerStyle) {
  // Canvas y grows downwards, so share 0 is the bottom and 1 the top.
  const y = plot.height * (1 - share)
  setStyle(plot, style)
  drawLine(plot.context, [0, y], [plot.width, y])
  drawLabel(plot, text, plot.width - 2, y - 2, { align: 'right' })
}

interface FilterPlace {
  /** The highest frequency of the plot. */
  maxFrequency: number
  offset: number
  /** Over a heat map, filters that change with the throttle are drawn as they change. */
  isOverHeatMap: boolean
}

function drawDynamic(
  plot: Plot,
  { label, from, to, expo, colour }: Extract<LoggedFilter, { kind: 'dynamic' }>,
  { maxFrequency, offset, isOverHeatMap }: FilterPlace,
) {
  const { context, width, height, isFullScreen } = plot
  const text = `${label} ${from.toFixed(0)}-${to.toFixed(0)}Hz`
  drawVerticalMarker(plot, from / maxFrequency, text, offset, { colour })
  // The second limit has no text, as the first label names both. Over a heat map its line spans
  // the full height; elsewhere it starts level with the first, so that the bar below can join
  // them.
  drawVerticalMarker(plot, to / maxFrequency, '', isOverHeatMap ? 0 : offset, { colour })
  const xOf = (hertz: number) => (width * hertz) / maxFrequency
  if (!isOverHeatMap) {
    drawLine(context, [xOf(from), offset - 10], [xOf(to), offset - 10])
    return
  }
  const last = isFullScreen ? 29 : 9
  const points = Array.from({ length: last + 1 }, (_, point) => {
    const t = point / last
    // t is the share of the height. With expo 5, half height gives 0.5 + 0.25 * 5 / 10 = 0.625, so
    // a filter from 100 to 500 Hz passes 350 Hz there. Both ends stay fixed because t * (1 - t) is
    // zero, and expo 0 gives a straight line.
    return { x: xOf(from + (to - from) * (t + (t * (1 - t) * expo) / 10)), y: height * (1 - t) }
  })
  drawSmoothCurve(context, points)
}

function drawNotch(
  plot: Plot,
  { label, center, cutoff, colour }: Extract<LoggedFilter, { kind: 'notch' }>,
  { maxFrequency, offset, isOverHeatMap }: FilterPlace,
) {
  const { context, width, height } = plot
  const middle = (width * center) / maxFrequency
  const left = (width * cutoff) / maxFrequency
  // The cutoff mirrored at the centre: a centre of 200 Hz and a cutoff of 150 Hz put the right
  // side at 250 Hz.
  const right = 2 * middle - left
  setStyle(plot, { colour })
  context.beginPath()
  // Over a heat map the notch is a cross between two upright edges; over a curve it is a peak
  // whose tip meets the top of the centre line.
  if (isOverHeatMap) {
    context.moveTo(left, 0)
    context.lineTo(right, height)
    context.lineTo(right, 0)
    context.lineTo(left, height)
    context.lineTo(left, 0)
  } else {
    context.moveTo(left, height)
    context.lineTo(middle, offset - 10)
    context.lineTo(right, height)
  }
  context.stroke()
  const text = `${label} center ${center.toFixed(0)}Hz, cutoff ${cutoff.toFixed(0)}Hz`
  drawVerticalMarker(plot, center / maxFrequency, text, offset, { colour })
}

export function drawFilter(plot: Plot, filter: LoggedFilter, place: FilterPlace) {
  if (filter.kind === 'dynamic') return drawDynamic(plot, filter, place)
  if (filter.kind === 'notch') return drawNotch(plot, filter, place)
  // The kinds left over have a single cutoff and need just one line.
  const { label, cutoff, colour } = filter
  const text = `${label} ${cutoff.toFixed(0)}Hz`
  drawVerticalMarker(plot, cutoff / place.maxFrequency, text, place.offset, { colour })
}
