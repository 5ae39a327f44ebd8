/*
 * Turns the bookmarks of a log into lap times and writes them as a small table over a canvas.
 * `refresh` works out the numbers for one moment of the log and keeps them in the fields;
 * `drawCanvas` only reads those fields, so it shows the state of the latest `refresh`. Without
 * bookmarks `refresh` changes nothing, and the former numbers stay.
 */
import { formatLogTime } from '@/logviewer/model/utilities'
import { drawRoundedRect, graphTheme } from '@/logviewer/stores/drawing'
import { sizeOf } from './canvasSize'
import { fontFamily, shareOf } from './view'

interface Placement {
  left: string
  top: string
  transparency: string
}

const rowHeight = 14
const margin = 4

/** Lap times between the pilot's bookmarks, each of which is a pass through the start. */
export class LapTimerOverlay {
  /** In milliseconds, as all times here. */
  current = 0
  last = 0
  best = 0
  /** The laps completed so far, oldest first. */
  laps: number[] = []

  /** Times are microseconds of the log; bookmarks may be in any order. */
  refresh(time: number, bookmarks: readonly (number | null | undefined)[]) {
    // The filter makes a new array, so sorting leaves the caller's bookmarks in their order.
    const gates = bookmarks.filter((gate) => gate != null).sort((a, b) => a - b)
    const [start] = gates
    if (start === undefined) return
    const passed = gates.filter((gate) => gate <= time)
    // Dropping the first gate shifts the list by one, so `passed[i]` is the gate before `gate`.
    // Gates at 10, 40 and 65 s, seen at 70 s, give laps of 30000 and 25000 ms.
    this.laps = passed.slice(1).map((gate, i) => (gate - (passed[i] ?? 0)) / 1000)
    // Before the first gate `time` stands in for it, which gives 0.
    this.current = (time - (passed.at(-1) ?? time)) / 1000
    this.last = this.laps.at(-1) ?? 0
    // Before the start the best lap stays on show.
    if (time >= start) this.best = this.laps.length ? Math.min(...this.laps) : 0
  }

  drawCanvas(canvas: HTMLCanvasElement, { left, top, transparency }: Placement) {
    const context = canvas.getContext('2d')
    if (!context) return
    const { laps } = this
    // One more than the lines written: four, or with two laps seven, so 8 here. Less the half row
    // below, the box ends half a row under the last baseline.
    const rows = 5 + (laps.length ? 1 + laps.length : 0)
    context.save()
    const { width: room, height } = sizeOf(canvas)
    context.translate(room * shareOf(left), height * shareOf(top))
    context.font = `8pt ${fontFamily}`
    context.textAlign = 'left'
    // Measured in the font set above; setting it later would give widths of another font.
    const valuePlace = margin + context.measureText('Current').width + margin
    const width = valuePlace + context.measureText('XX:XX.XXX').width + margin

    const ink = graphTheme.isDarkTheme() ? 'rgba(191,191,191,1.0)' : graphTheme.getGraphText()
    context.fillStyle = `rgba(76,76,76,${shareOf(transparency)})`
    context.strokeStyle = ink
    context.lineWidth = 1
    drawRoundedRect(context, { x: 0, y: 0, width, height: rowHeight * (rows - 0.5), radius: 7 })

    context.fillStyle = ink
    // Both writers advance this count, so the order of their calls is the order of the lines.
    let row = 0
    const writeHeading = (text: string) => {
      const y = ++row * rowHeight
      context.font = `italic 8pt ${fontFamily}`
      context.fillText(text, margin, y)
      // Back to upright, as `writeTime` sets no font of its own.
      context.font = `8pt ${fontFamily}`
      context.fillRect(margin, y + 2, width - 2 * margin, 1)
    }
    const writeTime = (label: string, milliseconds: number) => {
      const y = ++row * rowHeight
      context.fillText(label, margin, y)
      context.fillText(formatLogTime(milliseconds, true), valuePlace, y)
    }
    writeHeading('Lap Timer')
    writeTime('Current', this.current)
    writeTime('Last', this.last)
    writeTime('Best', this.best)
    if (laps.length) writeHeading('Laps')
    laps.forEach((lap, i) => writeTime(`Lap ${i + 1}`, lap))
    context.restore()
  }
}
