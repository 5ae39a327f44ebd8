import { scaleLinear } from 'd3-scale'
import { shownSamples } from './liveSamples'
import type { LiveSamples } from './liveSamples'

export interface LiveGraphLook {
  /** The colour of each line. */
  lines: readonly string[]
  grid: string
  axis: string
  text: string
  font: string
}

interface LiveGraphSettings {
  /** The plot with its axes, in the pixels of the page. */
  width: number
  height: number
  /** How many pixels of the screen make one of those. */
  ratio: number
  /** The ends of the vertical axis; without it, it spans all values since the start. */
  range?: readonly [number, number]
  /** Whether a value beyond the range is drawn at its edge, instead of not at all. */
  clamped: boolean
  look: LiveGraphLook
}

const top = 10
const right = 10
const bottom = 22
const textGap = 6

/** Draws the newest samples, the last of them at the right edge. */
export function drawLiveGraph(
  context: CanvasRenderingContext2D,
  samples: LiveSamples,
  { width, height, ratio, range = samples.extremes, clamped, look }: LiveGraphSettings,
) {
  context.setTransform(ratio, 0, 0, ratio, 0, 0)
  context.clearRect(0, 0, width, height)
  context.font = look.font

  const y = scaleLinear(range, [height - bottom, top]).clamp(clamped)
  const yTicks = y.ticks(5)
  const widest = Math.max(...yTicks.map((tick) => context.measureText(String(tick)).width))
  const left = Math.max(40, Math.ceil(widest) + 2 * textGap)
  const last = samples.count - 1
  const x = scaleLinear([last - shownSamples + 1, last], [left, width - right])
  const xTicks = x.ticks(5)
  if (width - right <= left || height - bottom <= top) return

  // On whole pixels of the screen, so that thin lines are sharp.
  const sharp = (place: number) => (Math.round(place * ratio) + 0.5) / ratio
  context.lineWidth = 1 / ratio
  const straight = (x1: number, y1: number, x2: number, y2: number) => {
    context.moveTo(sharp(x1), sharp(y1))
    context.lineTo(sharp(x2), sharp(y2))
  }
  context.strokeStyle = look.grid
  context.beginPath()
  for (const tick of xTicks) straight(x(tick), top, x(tick), height - bottom)
  for (const tick of yTicks) straight(left, y(tick), width - right, y(tick))
  context.stroke()
  context.strokeStyle = look.axis
  context.beginPath()
  straight(left, top, left, height - bottom)
  straight(left, height - bottom, width - right, height - bottom)
  context.stroke()

  context.fillStyle = look.text
  context.textAlign = 'right'
  context.textBaseline = 'middle'
  for (const tick of yTicks) context.fillText(String(tick), left - textGap, y(tick))
  context.textAlign = 'center'
  context.textBaseline = 'bottom'
  for (const tick of xTicks) {
    if (tick < 0) continue
    const half = context.measureText(String(tick)).width / 2
    context.fillText(String(tick), Math.min(x(tick), width - half), height - 2)
  }

  context.save()
  context.beginPath()
  context.rect(left, top - 1, width - right - left, height - bottom - top + 2)
  context.clip()
  // Wider lines take fifteen times as long to draw, so these are thin ones close to each other.
  const strokes = Math.max(2, Math.round(1.5 * ratio))
  // The first lines matter most, such as the sticks: they lie on top of those that are equal.
  for (const [i, line] of [...samples.lines().entries()].toReversed()) {
    context.strokeStyle = look.lines[i] ?? look.text
    const path = linePath(line.map((value, at) => [x(samples.count - line.length + at), y(value)]))
    for (let stroke = 0; stroke < strokes; stroke++) {
      context.setTransform(ratio, 0, 0, ratio, 0, stroke)
      context.stroke(path)
    }
  }
  context.restore()
}

/** Through all points; where one is missing there is a gap. */
function linePath(points: [x: number, y: number][]): Path2D {
  const path = new Path2D()
  let isGap = true
  for (const [x, y] of points) {
    if (!Number.isNaN(y)) {
      if (isGap) path.moveTo(x, y)
      else path.lineTo(x, y)
    }
    isGap = Number.isNaN(y)
  }
  return path
}
