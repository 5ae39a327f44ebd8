/*
 * Turns the results of an analysis into charts in two stages. First responseCharts picks the
 * points, ranges and levels in units of the data, leaving out charts with nothing to show. Then
 * layOutChart maps one such chart to pixels for a given width, so a new width needs only the
 * second stage.
 */
import { scaleLinear, scaleLog } from 'd3-scale'
import { line } from 'd3-shape'
import type { ShownAxis } from './useShownAxes'

type Point = [x: number, y: number]
type Curve = { axis: ShownAxis; points: Point[] }

/** A level that means something; `danger` marks one that is better not crossed. */
interface Level {
  at: number
  label?: string
  danger?: boolean
}

/** What a chart shows, before it knows how wide it is. */
export interface Chart {
  id: string
  title: string
  xTitle?: string
  curves: Curve[]
  levels: Level[]
  x: { range: Point; logarithmic: boolean }
  y: Point
}

/** Below this coherence a point of the curve would be a guess. */
const drawnCoherence = 0.8

/**
 * An empty list gives Infinity and -Infinity, so callers have to rule that out or bound the
 * result.
 */
const extent = (values: number[]): Point => [Math.min(...values), Math.max(...values)]

function frequencyCurves(axes: ShownAxis[], valuesOf: (axis: ShownAxis) => Float64Array): Curve[] {
  return axes.map((axis) => {
    const { frequencies, coherence } = axis.result.transferFunction
    const values = valuesOf(axis)
    // The filter runs over the full list, so its index still fits the coherence. Zero hertz goes
    // because a logarithmic axis has no place for it.
    const points = Array.from(frequencies, (hz, b): Point => [hz, values[b] ?? NaN]).filter(
      ([hz], b) => hz > 0 && (coherence[b] ?? 0) >= drawnCoherence,
    )
    return { axis, points }
  })
}

/** Takes the jumps from -180 to 180 degrees out of a curve. */
export function unwrap(points: Point[]): Point[] {
  let turns = 0
  return points.map(([x, y], i) => {
    // Steps are measured between the raw values, and the turns add up. 170, -175, -170 becomes
    // 170, 185, 190. A NaN fails both comparisons and leaves the turns as they are.
    const step = y - (points[i - 1]?.[1] ?? y)
    if (step > 180) turns -= 360
    else if (step < -180) turns += 360
    return [x, y + turns]
  })
}

/** Nothing when no curve has a point to draw. */
function frequencyChart(
  plan: Pick<Chart, 'id' | 'title' | 'xTitle' | 'curves'>,
  leastMargin: number,
  levels: Level[],
): Chart | undefined {
  const drawn = plan.curves.filter(({ points }) => points.length > 0)
  // A single NaN would otherwise spoil the range of the whole axis.
  const heights = drawn.flatMap(({ points }) => points.map(([, y]) => y).filter(Number.isFinite))
  if (heights.length === 0) return undefined
  const [low, high] = extent(heights)
  // Heights from -40 to 5 get a margin of 4.5, a tenth of their span; a flat curve gets the least
  // margin, so the axis never has zero height.
  const margin = Math.max(leastMargin, 0.1 * (high - low))
  const y: Point = [low - margin, high + margin]

  // The outermost points stand for the ends, which relies on frequencies in rising order.
  const first = Math.max(1, Math.min(...drawn.map(({ points }) => points[0]?.[0] ?? Infinity)))
  const last = Math.max(...drawn.map(({ points }) => points.at(-1)?.[0] ?? 0))
  // Levels outside the axis are dropped rather than stretching it. A single frequency spans no
  // range, so 1 to 1000 stands in.
  return {
    ...plan,
    levels: levels.filter(({ at }) => at >= y[0] && at <= y[1]),
    x: { range: last > first ? [first, last] : [1, 1000], logarithmic: true },
    y,
  }
}

function stepChart(axes: ShownAxis[]): Chart | undefined {
  const curves = axes.map((axis): Curve => {
    const { timeMs, response } = axis.result.stepResponse
    return { axis, points: Array.from(timeMs, (time, i) => [time, response[i] ?? NaN]) }
  })
  if (!curves[0]?.points.length) return undefined
  const points = curves.flatMap((curve) => curve.points)
  const [low, high] = extent(points.map(([, y]) => y).filter(Number.isFinite))
  // These bounds keep 0 and the level at 1 in view, and hold even when no response is finite. A
  // peak of 1.3 gives an axis from -0.1175 to 1.3675.
  const bottom = Math.min(low, -0.05)
  const top = Math.max(high, 1.15)
  const margin = 0.05 * (top - bottom)
  return {
    id: 'step',
    title: 'Step Response',
    xTitle: 'Time (ms)',
    curves,
    levels: [{ at: 1, label: '1.0' }],
    x: { range: [0, Math.max(...points.map(([x]) => x))], logarithmic: false },
    y: [bottom - margin, top + margin],
  }
}

/** The four charts of the frequency response, without those that would be empty. */
export function responseCharts(axes: ShownAxis[]): Chart[] {
  const magnitude = frequencyCurves(axes, ({ result }) => result.transferFunction.magnitude)
  const phase = frequencyCurves(axes, ({ result }) => result.transferFunction.phase)
  const sensitivity = frequencyCurves(axes, ({ result }) => result.sensitivity.magnitude)
  const xTitle = 'Frequency (Hz)'
  return [
    frequencyChart({ id: 'magnitude', title: 'Magnitude (dB)', curves: magnitude }, 3, [
      { at: 0, label: '0 dB' },
    ]),
    frequencyChart(
      {
        id: 'phase',
        title: 'Phase (°)',
        xTitle,
        curves: phase.map(({ axis, points }) => ({ axis, points: unwrap(points) })),
      },
      10,
      [{ at: -180, label: '-180°', danger: true }],
    ),
    frequencyChart(
      { id: 'sensitivity', title: 'Sensitivity (dB)', xTitle, curves: sensitivity },
      3,
      [{ at: 6, label: '6 dB', danger: true }, { at: 0 }],
    ),
    stepChart(axes),
  ].filter((chart) => chart !== undefined)
}

interface Tick {
  at: number
  label: string
}

/** Leaves out labels that would run into each other. Those that begin with a 1 or a 5 stay longest. */
function spaced(ticks: Tick[]): Tick[] {
  // Labels starting with anything else, such as 0, rank -1 and are placed first of all.
  const rank = ({ label }: Tick) => '152346789'.indexOf(label.charAt(0))
  const shown: Tick[] = []
  for (const tick of ticks.filter(({ label }) => label).sort((a, b) => rank(a) - rank(b))) {
    const isFree = shown.every(({ at, label }) => {
      // This takes 7 pixels per character and 8 between labels: "100" and "200" must be more than
      // 29 apart.
      const halves = 3.5 * (tick.label.length + label.length)
      return Math.abs(at - tick.at) > halves + 8
    })
    if (isFree) shown.push(tick)
  }
  // Ticks keep their order and their marks; only the text goes.
  return ticks.map((tick) => (shown.includes(tick) ? tick : { ...tick, label: '' }))
}

export const chartHeight = 220
export const chartMargin = { top: 20, right: 30, bottom: 30, left: 55 }

/** Where everything of a chart lies in a picture of this width. */
export function layOutChart(
  { curves, levels, x: { range, logarithmic }, y }: Chart,
  width: number,
) {
  const { top, right, bottom, left } = chartMargin
  // In a very narrow picture the axis shrinks to one pixel instead of running backwards. Clamping
  // holds points outside the range at its edge.
  const xScale = (logarithmic ? scaleLog() : scaleLinear())
    .domain(range)
    .range([left, Math.max(left + 1, width - right)])
    .clamp(true)
  // Pixels count downwards, so the low end lies at 190 and the high end at 20.
  const yScale = scaleLinear()
    .domain(y)
    .range([chartHeight - bottom, top])
  // On a logarithmic axis d3 gives some ticks an empty label, which spaced passes over.
  const xLabel = xScale.tickFormat(8, logarithmic ? '~s' : undefined)
  const yLabel = yScale.tickFormat(5)
  // A value that is not finite breaks the line, leaving a gap instead of a false connection.
  const path = line()
    .defined(([, value]) => Number.isFinite(value))
    .x(([value]) => xScale(value))
    .y(([, value]) => yScale(value))
  return {
    xTicks: spaced(xScale.ticks(8).map((value) => ({ at: xScale(value), label: xLabel(value) }))),
    yTicks: yScale.ticks(5).map((value) => ({ at: yScale(value), label: yLabel(value) })),
    levels: levels.map((level) => ({ ...level, at: yScale(level.at) })),
    curves: curves.map(({ axis, points }) => ({ ...axis, path: path(points) ?? '' })),
  }
}
