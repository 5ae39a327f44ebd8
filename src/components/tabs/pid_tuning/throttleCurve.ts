import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_47 } from '@/msp/board/versions'
import { readCssVariable } from '@/shell/theme'
import { fitToPage } from '../shared/useDrawing'

/** What the firmware makes of the throttle stick: two curves that meet at the middle. */

type Point = readonly [x: number, y: number]
/** A quadratic Bézier curve: its start, what bends it, and its end. */
type Segment = readonly [Point, Point, Point]

const ThrottleLimit = { OFF: 0, SCALE: 1, CLIP: 2 } as const

const valueAt = (t: number, [start, bend, end]: readonly [number, number, number]) =>
  (1 - t) ** 2 * start + 2 * (1 - t) * t * bend + t ** 2 * end

const along = ([start, bend, end]: Segment, axis: 0 | 1) =>
  [start[axis], bend[axis], end[axis]] as const

const pointAt = (t: number, segment: Segment): Point => [
  valueAt(t, along(segment, 0)),
  valueAt(t, along(segment, 1)),
]

/** Where on its way from start to end, 0 to 1, a segment reaches a place. */
function solve(target: number, [start, bend, end]: readonly [number, number, number]): number {
  const a = start + end - 2 * bend
  const b = 2 * (bend - start)
  const c = start - target
  if (Math.abs(a) < 1e-6) return Math.abs(b) < 1e-6 ? 0 : -c / b
  const root = Math.sqrt(b ** 2 - 4 * a * c)
  const within = [(-b + root) / (2 * a), (-b - root) / (2 * a)].find((t) => t >= 0 && t <= 1)
  const nearerEnd = Math.abs(target - start) < Math.abs(target - end) ? 0 : 1
  return within ?? nearerEnd
}

interface Shape {
  width: number
  height: number
  /** All from 0 to 1: where the two curves meet, how high, and how flat they are there. */
  mid: number
  hover: number
  expo: number
  /** How high the curve ends. */
  scale: number
}

function throttleSegments({ width, height, mid, hover, expo, scale }: Shape) {
  const top = height * (1 - scale)
  const middle: Point = [width * mid, height * (1 - scale * hover)]
  const [x, y] = middle
  const pull = 0.5 * (expo + 1)
  const low: Segment = [[0, height], [x * 0.5, height - (height - y) * pull], middle]
  const high: Segment = [middle, [(width + x) * 0.5, top + (y - top) * pull], [width, top]]
  return { low, high }
}

/** The curve of a board's throttle, and the place of the stick on it; nothing without a curve. */
export function throttleCurve(board: FlightController, width: number, height: number) {
  const { throttle_MID: mid, throttle_EXPO: expo, throttle_HOVER } = board.rcTuning
  const hover = board.isApiVersionSupported(API_VERSION_1_47) ? throttle_HOVER : mid
  if (![mid, expo, hover].every((value) => value >= 0 && value <= 1)) return undefined

  const { throttleLimitType, throttleLimitPercent } = board.rcTuning
  const limit = throttleLimitPercent / 100
  const scale = throttleLimitType === ThrottleLimit.SCALE ? limit : 1
  const { low, high } = throttleSegments({ width, height, mid, hover, expo, scale })

  const channel = board.rc.channels[3]
  const stick = channel ? Math.min(Math.max((channel - 1000) / 1000, 0), 1) : 0.5
  const segment = stick <= mid ? low : high
  const [x, y] = pointAt(solve(stick * width, along(segment, 0)), segment)

  if (throttleLimitType !== ThrottleLimit.CLIP || limit >= 1) {
    return { low, high, stick, marker: [x, y] as Point }
  }
  const ceiling = height * (1 - limit)
  const cut = ceiling >= low[2][1] ? low : high
  const [start] = pointAt(solve(ceiling, along(cut, 1)), cut)
  return {
    low,
    high,
    stick,
    marker: [x, Math.max(ceiling, y)] as Point,
    /** Where the curve runs into the limit, and goes on level. */
    clip: [Math.min(Math.max(start, 0), width), ceiling] as Point,
  }
}

export function drawThrottleCurve(context: CanvasRenderingContext2D, board: FlightController) {
  const { width, height } = fitToPage(context)
  const curve = throttleCurve(board, width, height)
  if (!curve) return
  const { low, high, clip, stick } = curve

  const colour = readCssVariable('--rates-throttle-curve')
  context.lineWidth = 2
  context.strokeStyle = colour
  context.save()
  context.beginPath()
  context.rect(0, clip?.[1] ?? 0, width, height)
  context.clip()
  context.beginPath()
  context.moveTo(...low[0])
  for (const [, bend, end] of [low, high]) context.quadraticCurveTo(...bend, ...end)
  context.stroke()
  context.restore()
  if (clip) {
    context.beginPath()
    context.moveTo(...clip)
    context.lineTo(width, clip[1])
    context.stroke()
  }

  const [x, y] = curve.marker
  context.fillStyle = colour
  context.beginPath()
  context.arc(Math.min(Math.max(x, 0), width), Math.min(Math.max(y, 0), height), 4, 0, 2 * Math.PI)
  context.fill()

  const output = Math.min(Math.max(1 - y / height, 0), 1)
  context.font = '10pt Verdana, Arial, sans-serif'
  context.fillStyle = readCssVariable('--rates-label-color')
  context.fillText(`${Math.round(stick * 100)}% = ${Math.round(output * 100)}%`, 5, 15)
}
