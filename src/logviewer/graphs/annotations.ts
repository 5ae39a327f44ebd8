/*
 * Draws vertical lines with flag-like labels across the graphs, and fades the parts outside the in
 * and out times. One annotator is made per drawing; log events, the marker and the bookmarks go
 * through it in that order and share its counter, which puts each label on a lower row. Events are
 * first turned into a label, colour and width, and whatever is left out gets its default in the
 * annotator. Times are in microseconds and become places on the canvas through the view.
 */
import { presentChangeEvent, presentEnum } from '@/logviewer/fields/flags'
import type { LogChunk } from '@/logviewer/model/chunkDecoder'
import { disarmReasonNames, flightModeNames, logEventCodes } from '@/logviewer/model/enums'
import type { LogEvent } from '@/logviewer/model/events'
import { formatLogTime, type LogFirmware } from '@/logviewer/model/utilities'
import { graphTheme } from '@/logviewer/stores/drawing'
import { drawVerticalLine, fontFamily, xOfTime, type GraphView } from './view'

/** A labelled line across the graphs. */
interface Annotation {
  label?: string
  colour?: string
  /**
   * In pixels, 1 if left out. The label moves away from the line by as much.
   */
  width?: number
  /** On which side of the label its line stands. */
  align?: 'left' | 'right'
  /** A short line in the middle of the graphs. */
  isShort?: boolean
}

/** Labels of events just outside the view still reach into it. */
export const eventMargin = 100_000

const plain = 'rgba(255,255,255,0.5)'
const blue = 'rgba(0,0,255,0.75)'
const red = 'rgba(255,0,0,0.75)'

/**
 * An event without a case of its own still gets a thin plain line, since the annotator fills in
 * all that an empty annotation lacks.
 */
function describeEvent({ event, data }: LogEvent, firmware: LogFirmware): Annotation {
  switch (event) {
    case logEventCodes.SYNC_BEEP:
      return { label: 'Arming beep begins', colour: blue, width: 3 }
    case logEventCodes.AUTOTUNE_TARGETS:
      return { isShort: true }
    case logEventCodes.INFLIGHT_ADJUSTMENT:
      return { label: `${data.name} = ${data.value}`, colour: 'rgba(0,255,255,0.5)', width: 2 }
    case logEventCodes.LOGGING_RESUME:
      return { label: 'Logging resumed', colour: 'rgba(50,50,50,0.75)', width: 3 }
    case logEventCodes.DISARM: {
      const reason = presentEnum(data.reason, disarmReasonNames)
      return { label: `Disarm: ${reason}`, colour: 'rgba(128,0,255,0.75)', width: 3 }
    }
    case logEventCodes.GTUNE_CYCLE_RESULT:
      return {
        label: `GTune result - axis:${data.axis} gyroAVG:${data.gyroAVG} newP:${data.newP}`,
      }
    case logEventCodes.FLIGHT_MODE: {
      const label = presentChangeEvent(data.newFlags, data.lastFlags, flightModeNames(firmware))
      return { label, colour: blue, width: 3 }
    }
    case logEventCodes.TWITCH_TEST: {
      // The name may be absent; a value of 12.5 then reads "Twitch Test: 12.500ms".
      const label = `Twitch Test: ${data.name ?? ''}${data.value.toFixed(3)}ms`
      return { label, colour: 'rgba(0,133,255,0.5)', width: 2 }
    }
    default:
      return {}
  }
}

/** Draws annotations of one frame, each label below the one before. */
function createAnnotator(view: GraphView, fontSize: number) {
  const { context, height } = view
  // Counts lines without a label too, so these leave an empty row. With a font size of 12 the rows
  // lie at 22, 44, 66 and so on.
  let drawn = 0
  context.font = `${fontSize}pt ${fontFamily}`
  return (time: number, annotation: Annotation) => {
    const { label, colour = plain, width = 1, align = 'left', isShort } = annotation
    const x = xOfTime(view, time)
    const y = ++drawn * (fontSize + 10)
    // A short line is 50 pixels long: at a height of 400 it runs from 175 to 225.
    const ends = isShort ? [height / 2 - 25, height / 2 + 25] : [0, height]
    drawVerticalLine(context, x, ends, graphTheme.getLineColour(colour), width)
    if (label === undefined) return

    // A flag that points at its line.
    const side = align === 'left' ? 1 : -1
    // The text begins 8 pixels beyond the line's width, so the 16 extra pixels leave room on both
    // sides of it. This relies on the font that was set when the annotator was made.
    const box = context.measureText(label).width + 16
    context.lineWidth = 1
    context.beginPath()
    context.moveTo(x + side * (width - 1), y - fontSize / 2)
    context.lineTo(x + side * 8, y - 1.5 * fontSize)
    context.lineTo(x + side * box, y - 1.5 * fontSize)
    context.lineTo(x + side * box, y + fontSize / 2)
    context.lineTo(x + side * 8, y + fontSize / 2)
    context.closePath()
    context.stroke()
    context.textAlign = align
    context.fillStyle = graphTheme.getLabelColour()
    context.fillText(label, x + side * (width + 8), y)
  }
}

/** What the pilot marked, in log times. */
export interface PilotMarks {
  /** The log's first time. */
  logStart: number
  marker: number | undefined
  /** By bookmark number. */
  bookmarks: readonly (number | null | undefined)[]
}

/** The distance from the marker, as a time and as the frequency that has it for a period. */
function describeDistance(microseconds: number): string {
  // 2500 microseconds give 400Hz. At a distance of zero the division would give Infinity, so the
  // frequency is left out.
  const frequency = microseconds === 0 ? '' : `${(1e6 / microseconds).toFixed(0)}Hz`
  return `${formatLogTime(microseconds / 1000, true)}ms ${frequency}`
}

export function drawAnnotations(
  view: GraphView,
  chunks: readonly LogChunk[],
  firmware: LogFirmware,
  { logStart, marker, bookmarks }: PilotMarks,
  fontSize: number,
) {
  const { time: now, start, end } = view
  const annotate = createAnnotator(view, fontSize)
  // The margin is only on the left, because labels usually extend to the right of their line.
  const isNear = (time: number) => time >= start - eventMargin && time < end

  const events = chunks.flatMap((chunk) => chunk.events)
  for (const event of events) {
    const { time = -Infinity } = event
    // Stopping at the first later event relies on the events being in order of time. One without a
    // time counts as -Infinity, so it neither ends the loop nor is drawn.
    if (time > end) break
    if (time >= start - eventMargin) annotate(time, describeEvent(event, firmware))
  }

  if (marker !== undefined) {
    // Both labels point inwards: with the marker in the past, its label stands to the right of its
    // line and the distance to the left of the current time. The distance is drawn even if the
    // marker itself is out of view.
    const isPast = marker < now
    const label = `Marker:${formatLogTime((marker - logStart) / 1000, true)}`
    if (isNear(marker))
      annotate(marker, { label, colour: red, width: 3, align: isPast ? 'left' : 'right' })
    const distance = describeDistance(now - marker)
    annotate(now, { label: distance, colour: red, align: isPast ? 'right' : 'left' })
  }
  bookmarks.forEach((time, number) => {
    // The index is the bookmark's number and becomes its label, so empty slots are skipped here
    // and not filtered out beforehand.
    if (time && isNear(time)) annotate(time, { label: String(number), colour: red, width: 3 })
  })
}

/** Fades what lies outside the marks. */
export function shadeOutside(view: GraphView, inTime: number | null, outTime: number | null) {
  const { context, width, height, start, end } = view
  // Stays undefined if the mark lies before the view, as there is nothing to fade on that side. A
  // mark beyond the right edge fades the whole width.
  const inPlace = inTime !== null && inTime >= start ? xOfTime(view, inTime) : undefined
  const outPlace = outTime !== null && outTime < end ? xOfTime(view, outTime) : undefined
  context.fillStyle = graphTheme.isDarkTheme() ? 'rgba(0,0,0,0.8)' : 'rgba(255,255,255,0.8)'
  if (inPlace !== undefined) context.fillRect(0, 0, Math.min(inPlace, width), height)
  if (outPlace !== undefined) {
    const left = Math.max(outPlace, 0)
    context.fillRect(left, 0, width - left, height)
  }
  // Drawn after both fills, which would otherwise cover the lines.
  for (const x of [inPlace, outPlace])
    if (x !== undefined && x >= 0 && x <= width)
      drawVerticalLine(context, x, [0, height], graphTheme.getGraphText(), 4)
}
