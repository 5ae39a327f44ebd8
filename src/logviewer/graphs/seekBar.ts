/*
 * Draws the log's activity, events and marked region as a strip with a cursor, and turns pointer
 * positions into times. What rarely changes is kept on a second canvas, which the setters declare
 * invalid and the next repaint draws anew. Moving the cursor then copies back only the part it
 * covered. Apart from resize and refreshTheme the setters do not draw, so a repaint must follow
 * them. A drag reports its time through onSeek and repaints afterwards.
 */
import type { Pause } from '@/logviewer/model/chunkDirectory'
import { binarySearchPrevious, clampValue } from '@/logviewer/model/utilities'
import { graphTheme } from '@/logviewer/stores/drawing'
import type { MarkedRegion } from '@/logviewer/stores/graphObjects'
import { followDrags } from './followDrags'

/** How busy the flight was, at ascending times. */
interface Activity {
  times: readonly number[]
  strengths: readonly number[]
  /**
   * Keyed by the index into `times`, as the strengths are.
   */
  hasEvent: Readonly<Record<number, boolean>>
  /** When nothing was logged. */
  pauses: readonly Pause[]
}

/** The whole log as a strip, in which a click or a drag seeks. Times are microseconds of the log. */
export class SeekBar implements MarkedRegion {
  /** Gets the time that the pilot chose. */
  onSeek?: (time: number) => void

  /**
   * NaN until a range is set: comparisons with it fail and positions become NaN, so neither
   * activity nor cursor is drawn and seeking does nothing.
   */
  private min = NaN
  private max = NaN
  private current = NaN
  /** What the graphs show. */
  private window = 0
  private activity: Activity = { times: [], strengths: [], hasEvent: {}, pauses: [] }
  private lowActivity = 1000
  private highActivity = 2000
  private inTime: number | null = null
  private outTime: number | null = null

  /** Half the width of the cursor in pixels; as much is left free at both ends. */
  private cursorWidth = 1
  /** Everything but the cursor. */
  private readonly background = document.createElement('canvas')
  private isBackgroundValid = false
  /** What the cursor covers. */
  private covered: { left: number; width: number } | undefined
  private readonly stopFollowing: () => void

  constructor(private readonly canvas: HTMLCanvasElement) {
    Object.assign(this.background, { width: canvas.width, height: canvas.height })
    // The function for the press returns the one for the moves that follow, so the press itself
    // seeks too.
    this.stopFollowing = followDrags(canvas, (press) => {
      this.seek(press)
      return (move) => this.seek(move)
    })
  }

  destroy() {
    this.stopFollowing()
  }

  /** In CSS pixels. */
  resize(width: number, height: number) {
    const ratio = window.devicePixelRatio || 1
    const size = { width: Math.round(width * ratio), height: Math.round(height * ratio) }
    // Setting the size empties a canvas, even if the size is the same, so both have to be drawn
    // again at once.
    Object.assign(this.canvas, size)
    Object.assign(this.background, size)
    this.cursorWidth = 2.5 * ratio
    this.refreshTheme()
  }

  refreshTheme() {
    this.isBackgroundValid = false
    this.repaint()
  }

  /** The strengths of an empty and of a full column. */
  setActivityRange(min: number, max: number) {
    this.lowActivity = min
    this.highActivity = max
    this.isBackgroundValid = false
  }

  setTimeRange(min: number, max: number, current: number) {
    Object.assign(this, { min, max, current })
    this.isBackgroundValid = false
  }

  setActivity(
    times: readonly number[],
    strengths: readonly number[],
    hasEvent: Readonly<Record<number, boolean>>,
    pauses: readonly Pause[] = [],
  ) {
    this.activity = { times, strengths, hasEvent, pauses }
    this.isBackgroundValid = false
  }

  setInTime(time: number | null) {
    this.inTime = time
    this.isBackgroundValid = false
  }

  setOutTime(time: number | null) {
    this.outTime = time
    this.isBackgroundValid = false
  }

  /**
   * The background does not depend on the current time, so it stays valid.
   */
  setCurrentTime(time: number) {
    this.current = time
  }

  setWindow(width: number) {
    this.window = width
  }

  repaint() {
    const { canvas, background, cursorWidth } = this
    const { width, height } = canvas
    const context = canvas.getContext('2d')
    if (!context || !width || !height) return
    if (!this.isBackgroundValid) {
      // A new background has to be copied over the full width, not just where the cursor was.
      this.covered = undefined
      this.drawBackground()
    }
    const { left, width: stale } = this.covered ?? { left: 0, width }
    // The width is zero or negative if the cursor lay beyond an end of the strip; then nothing was
    // covered.
    if (stale > 0) context.drawImage(background, left, 0, stale, height, left, 0, stale, height)

    const x = this.xOf(this.current)
    if (Number.isNaN(x)) return
    const halfWindow = this.window / 2 / this.timePerPixel
    context.fillStyle = 'rgba(255, 64, 64, 0.75)'
    context.fillRect(x - cursorWidth, 0, 2 * cursorWidth, height)
    // A window narrower than the cursor would be hidden by it.
    if (halfWindow >= cursorWidth) {
      context.fillStyle = 'rgba(255, 65, 64, 0.15)'
      context.fillRect(x - halfWindow, 0, 2 * halfWindow, height)
    }
    const half = Math.max(halfWindow, cursorWidth)
    // One more pixel at both sides catches the soft edges of fractional positions. With x at 52.5
    // and a half width of 2.5 the strip begins at 49 and is 7 wide.
    const from = Math.max(0, Math.floor(x - half - 1))
    this.covered = { left: from, width: Math.min(Math.ceil(x + half + 1), width) - from }
  }

  private get timePerPixel(): number {
    // A range of 1000 on 105 pixels with a cursorWidth of 2.5 gives 1000 / 100 = 10.
    return (this.max - this.min) / (this.canvas.width - 2 * this.cursorWidth)
  }

  private xOf(time: number): number {
    return (time - this.min) / this.timePerPixel + this.cursorWidth
  }

  private drawBackground() {
    const { background, min, max, inTime, outTime } = this
    const { width, height } = background
    const context = background.getContext('2d')
    if (!context) return
    context.fillStyle = graphTheme.getGraphBackground()
    context.fillRect(0, 0, width, height)
    // Written as a negation so that it holds for NaN as well. The background stays invalid here
    // and is tried again at each repaint.
    if (!(max > min)) return
    this.drawActivity(context)
    context.fillStyle = 'rgba(100, 100, 100, 0.5)'
    if (inTime !== null) context.fillRect(0, 0, this.xOf(inTime), height)
    if (outTime !== null) {
      const x = this.xOf(outTime)
      context.fillRect(x, 0, width - x, height)
    }
    this.isBackgroundValid = true
  }

  private drawActivity(context: CanvasRenderingContext2D) {
    const { activity, cursorWidth, lowActivity, highActivity, timePerPixel } = this
    const { width, height } = this.background
    const columns: { x: number; entry: number }[] = []
    // Moves only forward along with the columns, so the pauses must be in ascending order.
    let pause = 0
    for (let x = cursorWidth; x < width - cursorWidth; x++) {
      const time = this.min + (x - cursorWidth) * timePerPixel
      while ((activity.pauses[pause]?.end ?? Infinity) <= time) pause++
      // A column exactly at the start of a pause is still drawn, as is one at its end, which the
      // loop above has passed.
      if (time > (activity.pauses[pause]?.start ?? Infinity)) continue
      columns.push({ x, entry: binarySearchPrevious(activity.times, time) })
    }
    context.fillStyle = '#8d8'
    // Events come first in a loop of their own, so that the activity of their neighbours and their
    // own lies on top.
    for (const { x, entry } of columns)
      if (activity.hasEvent[entry]) context.fillRect(x, 0, 1, height)
    context.fillStyle = graphTheme.isDarkTheme()
      ? 'rgba(200,200,255, 0.9)'
      : 'rgba(170,170,255, 0.9)'
    for (const { x, entry } of columns) {
      const strength = activity.strengths[entry] ?? lowActivity
      // Equal limits can give 0 / 0, and the NaN becomes an empty column.
      const share = clampValue((strength - lowActivity) / (highActivity - lowActivity), 0, 1) || 0
      // The negative height lets the bar grow upwards from the lower edge.
      context.fillRect(x, height, 1, -share * height)
    }
  }

  private seek({ clientX }: PointerEvent) {
    const { canvas, min, max, cursorWidth } = this
    // The box carries the scale of the interface, as the pointer does.
    const box = canvas.getBoundingClientRect()
    const x = ((clientX - box.left) * canvas.width) / box.width
    // One pixel less than in timePerPixel, so that the last column can reach the end: on 105
    // pixels 2.5 gives 0 and 101.5 gives 1.
    const share = (x - cursorWidth) / (canvas.width - 1 - 2 * cursorWidth)
    const time = clampValue(share * (max - min) + min, min, max)
    if (Number.isNaN(time)) return
    this.onSeek?.(time)
    // Seeking leaves `current` as it is. The cursor moves here only if the handler has called
    // setCurrentTime.
    this.repaint()
  }
}
