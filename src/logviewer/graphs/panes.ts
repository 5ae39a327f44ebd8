import { ConvertFieldValue } from '@/logviewer/fields/fieldPresenter'
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { FieldSmoothing } from '@/logviewer/model/smoothing'
import { graphTheme } from '@/logviewer/stores/drawing'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import { ExpoLookupCurve } from './expoLookupCurve'
import { paletteColour, type GraphConfig } from './graphConfig'
import { PenLine, tracePenLines } from './penLine'
import { fontFamily, xOfTime, type GraphView, type Stretch } from './view'

/** A pen ready to be drawn. */
export interface DrawnPen extends Omit<Pen, 'curve' | 'color'> {
  /** Its main field; none when the log lacks it. */
  index: number | undefined
  curve: ExpoLookupCurve
  color: string
}

export interface Pane extends Omit<GraphEntry, 'fields'> {
  fields: DrawnPen[]
  /** The middle and the height, as shares of the canvas. */
  y: number
  height: number
}

export interface PaneOptions {
  /** Every pen linear. */
  graphExpoOverride: boolean
  /** Every pen unsmoothed. */
  graphSmoothOverride: boolean
  /** No grid. */
  graphGridOverride: boolean
  /** Lines run on where frames are missing. */
  gapless: boolean
  drawGradient: boolean
}

/** Of a pane's share of the canvas, the rest is left free above and below it. */
const usedShare = 0.975

function preparePen(log: FlightLog, pen: Pen, place: number, isLinear: boolean): DrawnPen {
  const { power = 1, steps, MinMax } = pen.curve ?? {}
  const raw = (value?: number) => ConvertFieldValue(log, pen.name, false, value)
  const [min, max] = [raw(MinMax?.min), raw(MinMax?.max)]
  return {
    ...pen,
    index: log.getMainFieldIndexByName(pen.name),
    curve: new ExpoLookupCurve(-(max + min) / 2, isLinear ? 1 : power, (max - min) / 2, 1, steps),
    color: typeof pen.color === 'string' ? pen.color : paletteColour(place),
  }
}

/** Stacks the panes, each as high as its weight asks for. Beside a lone one the others have no height. */
export function layOutPanes(
  log: FlightLog,
  graphs: GraphEntry[],
  options: PaneOptions,
  lone?: number,
): Pane[] {
  const weights = graphs.map(({ height }, i) => (i === (lone ?? i) ? height || 1 : 0))
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  let above = 0
  return graphs.map((graph, i) => {
    const share = (weights[i] ?? 0) / total
    above += share
    return {
      ...graph,
      y: above - share / 2,
      height: share * usedShare,
      fields: graph.fields.map((pen, place) =>
        preparePen(log, pen, place, options.graphExpoOverride),
      ),
    }
  })
}

/** In microseconds. A stranger's file may ask for the mean of the whole log around each value. */
const mostSmoothing = 1_000_000

/** What the log has to smooth for the panes. */
export function findSmoothing(panes: Pane[], { graphSmoothOverride }: PaneOptions): FieldSmoothing {
  const smoothed = panes
    .flatMap(({ fields }) => fields)
    .filter(({ index, smoothing = 0 }) => index !== undefined && smoothing > 0)
  return Object.fromEntries(
    smoothed.map(({ index, smoothing = 0 }) => [
      index,
      graphSmoothOverride ? 0 : Math.min(smoothing, mostSmoothing),
    ]),
  )
}

interface TracedPen {
  pen: DrawnPen
  line: PenLine
  isHighlighted: boolean
}

/** Finds the lines of all visible pens, by pane. */
export function tracePens(
  view: GraphView,
  panes: Pane[],
  config: GraphConfig,
  stretch: Stretch,
  { gapless }: PaneOptions,
): TracedPen[][] {
  const traced = panes.map(({ fields, height }, graph) =>
    fields.flatMap((pen, place): TracedPen[] => {
      if (!height || pen.index === undefined || config.isGraphFieldHidden(graph, place)) return []
      const line = new PenLine(pen.index, pen.curve, (view.height * height) / 2)
      const { highlightGraphIndex, highlightFieldIndex } = config
      const isHighlighted = highlightGraphIndex === graph && highlightFieldIndex === place
      return [{ pen, line, isHighlighted }]
    }),
  )
  const lines = traced.flat().map(({ line }) => line)
  tracePenLines(lines, view, stretch, gapless)
  return traced
}

/** Long paths take a browser several times as long as the same line in pieces. */
const pieceLength = 2 * 100

function strokeLine(context: CanvasRenderingContext2D, { points, starts }: PenLine) {
  starts.forEach((start, i) => {
    const end = starts[i + 1] ?? points.length
    for (let from = start; from + 2 < end; from += pieceLength) {
      context.beginPath()
      context.moveTo(points[from] ?? 0, points[from + 1] ?? 0)
      const to = Math.min(from + pieceLength + 2, end)
      for (let at = from + 2; at < to; at += 2) context.lineTo(points[at] ?? 0, points[at + 1] ?? 0)
      context.stroke()
    }
  })
}

/** The same in one path, which does not darken where pieces meet. */
function strokeHalo(context: CanvasRenderingContext2D, { points, starts }: PenLine) {
  const begins = new Set(starts)
  context.beginPath()
  for (let at = 0; at < points.length; at += 2) {
    const [x = 0, y = 0] = [points[at], points[at + 1]]
    if (begins.has(at)) context.moveTo(x, y)
    else context.lineTo(x, y)
  }
  context.globalAlpha = 0.5
  context.stroke()
  context.globalAlpha = 1
}

function drawPen(
  context: CanvasRenderingContext2D,
  { pen, line, isHighlighted }: TracedPen,
  plotWidth: number,
) {
  const width = pen.lineWidth || plotWidth
  context.strokeStyle = graphTheme.getPenColour(pen.color)
  context.lineJoin = 'bevel'
  if (isHighlighted) {
    context.lineWidth = 1.5 * width + 3
    strokeHalo(context, line)
  }
  context.lineWidth = width
  strokeLine(context, line)
  for (let at = 0; at < line.gapEnds.length; at += 2)
    context.strokeRect((line.gapEnds[at] ?? 0) - 3, (line.gapEnds[at + 1] ?? 0) - 3, 6, 6)
}

const gridStep = 100_000

/** Tenths of a second and of the first pen's range. */
function drawGrid(view: GraphView, halfHeight: number, curve: ExpoLookupCurve) {
  const { context, width, start, end } = view
  const { offset, inputRange } = curve.getCurve()
  context.beginPath()
  for (let tenth = 1; tenth < 10; tenth++) {
    const value = (inputRange * (tenth - 5)) / 5 - offset
    const y = -curve.lookup(value) * halfHeight
    if (y === 0 || Math.abs(y) >= halfHeight) continue
    context.moveTo(0, y)
    context.lineTo(width, y)
  }
  // In a long window the lines would stand shoulder to shoulder.
  const step = (end - start) / gridStep > width / 10 ? 10 * gridStep : gridStep
  for (let time = Math.round(start / step) * step; time < end; time += step) {
    const x = xOfTime(view, time)
    context.moveTo(x, -halfHeight)
    context.lineTo(x, halfHeight)
  }
  context.setLineDash([1, 10])
  context.strokeStyle = graphTheme.getGraphGrid()
  context.lineWidth = 1
  context.stroke()
  context.setLineDash([])
}

function drawAxis({ context, width }: GraphView) {
  context.beginPath()
  context.moveTo(0, 0)
  context.lineTo(width, 0)
  context.setLineDash([5, 5])
  context.strokeStyle = graphTheme.getGraphAxis()
  context.lineWidth = 1
  context.stroke()
  context.setLineDash([])
}

function shadeEdges({ context, width }: GraphView, halfHeight: number) {
  const gradient = context.createLinearGradient(0, -halfHeight, 0, halfHeight)
  gradient.addColorStop(0, 'rgba(255,255,255,0.1)')
  gradient.addColorStop(0.15, 'rgba(255,255,255,0)')
  gradient.addColorStop(0.85, 'rgba(255,255,255,0)')
  gradient.addColorStop(1, 'rgba(255,255,255,0.1)')
  context.fillStyle = gradient
  context.fillRect(0, -halfHeight, width, 2 * halfHeight)
}

export interface PaneSizes {
  plotWidth: number
  captionSize: number
}

export function drawPanes(
  view: GraphView,
  panes: Pane[],
  pens: TracedPen[][],
  options: PaneOptions,
  { plotWidth, captionSize }: PaneSizes,
) {
  const { context, width, height } = view
  panes.forEach((pane, i) => {
    if (!pane.height) return
    const halfHeight = (height * pane.height) / 2
    const [firstPen] = pane.fields
    context.save()
    context.translate(0, height * pane.y)
    drawAxis(view)
    if (!options.graphGridOverride && firstPen) drawGrid(view, halfHeight, firstPen.curve)
    if (options.drawGradient && panes.length > 1) shadeEdges(view, halfHeight)
    for (const pen of pens[i] ?? []) drawPen(context, pen, plotWidth)
    if (pane.label) {
      context.font = `${captionSize}pt ${fontFamily}`
      context.fillStyle = graphTheme.getGraphText()
      context.textAlign = 'right'
      context.fillText(pane.label, width - 8, -8)
    }
    context.restore()
  })
}
