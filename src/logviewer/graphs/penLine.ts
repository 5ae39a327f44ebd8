import { joinFrames, type LogChunk } from '@/logviewer/model/chunkDecoder'
import { clampValue } from '@/logviewer/model/utilities'
import type { ExpoLookupCurve } from './expoLookupCurve'
import { xOfTime, type GraphView, type Stretch } from './view'

/**
 * Frames that share a column of dots. They are drawn as one stroke from the lowest to the highest,
 * which looks the same.
 */
interface Step {
  x: number
  from: number
  to: number
  /** Its column has begun in the chunk before. */
  goesOn: boolean
  /** Frames are missing behind it. */
  isGapBehind: boolean
}

/** Values beyond a pane are drawn along its edge: so many steps, and as many left out. */
const dashLength = 5

/** The line of one pen through a pane, whose middle has the height 0. */
export class PenLine {
  /** x and y in turn. */
  readonly points: number[] = []
  /** Where in `points` the line begins anew. */
  readonly starts: number[] = []
  /** The places beside which frames are missing, as x and y in turn. */
  readonly gapEnds: number[] = []

  private isStarted = false
  private inGap = false
  private clipped = -dashLength
  private step: Step | undefined
  private min = Infinity
  private max = -Infinity

  constructor(
    private readonly field: number,
    private readonly curve: ExpoLookupCurve,
    private readonly halfHeight: number,
  ) {}

  /** Goes on through some steps of a chunk, whose frames stand back to back in `values`. */
  add(values: Float64Array, width: number, steps: readonly Step[]) {
    for (const step of steps) {
      if (!step.goesOn) this.finishStep()
      this.step = step
      let { min, max } = this
      const end = step.to * width
      for (let at = step.from * width + this.field; at < end; at += width) {
        const value = values[at] ?? NaN
        if (value < min) min = value
        if (value > max) max = value
      }
      this.min = min
      this.max = max
    }
  }

  finishStep() {
    const { step, curve, halfHeight, points } = this
    // There is nothing to draw before the log has given a value.
    if (!step || this.min > this.max) return
    const ends = [-curve.lookup(this.min) * halfHeight, -curve.lookup(this.max) * halfHeight]
    let top = Math.min(...ends)
    let bottom = Math.max(...ends)
    if (bottom < -halfHeight || top > halfHeight) {
      if (++this.clipped > dashLength) this.clipped = -dashLength
    } else this.clipped = -dashLength
    top = clampValue(top, -halfHeight, halfHeight)
    bottom = clampValue(bottom, -halfHeight, halfHeight)

    const { x, isGapBehind } = step
    const isDrawn = this.isStarted && this.clipped <= 0
    const before = points.at(-1) ?? 0
    if (!isDrawn) this.starts.push(points.length)
    if (bottom - top < 0.5) points.push(x, top)
    // The nearer end first, else the line would lead back.
    else if (before - top < bottom - before) points.push(x, top, x, bottom)
    else points.push(x, bottom, x, top)

    if (this.inGap || (isGapBehind && isDrawn)) this.gapEnds.push(x, top)
    this.inGap = isGapBehind
    this.isStarted = !isGapBehind
    this.step = undefined
    this.min = Infinity
    this.max = -Infinity
  }
}

/** The steps of a chunk from a frame on, up to the first that is not before the end of the view. */
function findSteps(
  view: GraphView,
  { frames, gapStartsHere }: LogChunk,
  firstFrame: number,
  before: Step | undefined,
): Step[] {
  const steps: Step[] = []
  const columnOf = (x: number) => Math.floor(x * view.dots)
  let last = before
  for (let i = firstFrame; i < frames.length; i++) {
    const time = frames[i]?.[1] ?? 0
    const x = xOfTime(view, time)
    const isGapBehind = gapStartsHere[i] === true
    const isShared = last && !last.isGapBehind && columnOf(last.x) === columnOf(x)
    const shared = isShared ? last : undefined
    if (shared && shared === steps.at(-1)) {
      shared.to = i + 1
      shared.isGapBehind = isGapBehind
    } else {
      const goesOn = shared !== undefined
      last = { x: shared?.x ?? x, from: i, to: i + 1, goesOn, isGapBehind }
      steps.push(last)
    }
    if (time >= view.end) break
  }
  return steps
}

/** Draws the lines on through a stretch of the log. `gapless` lines run on where frames are missing. */
export function tracePenLines(
  lines: readonly PenLine[],
  view: GraphView,
  { chunks, firstFrame }: Stretch,
  gapless: boolean,
) {
  let last: Step | undefined
  let from = firstFrame
  for (const chunk of chunks) {
    const read = gapless ? { ...chunk, gapStartsHere: {} } : chunk
    const steps = findSteps(view, read, from, last)
    // Chunk by chunk, because a chunk fits the processor's cache.
    const { values, width } = joinFrames(chunk.frames)
    for (const line of lines) line.add(values, width, steps)
    last = steps.at(-1)
    if (last && last.x >= view.width) break
    from = 0
  }
  for (const line of lines) line.finishStep()
}
