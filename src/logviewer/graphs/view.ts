import type { LogChunk } from '@/logviewer/model/chunkDecoder'

export const fontFamily = 'Verdana, Arial, sans-serif'

/** What is drawn of the log, and where. Times are microseconds of the log. */
export interface GraphView {
  context: CanvasRenderingContext2D
  /** In pixels. */
  width: number
  height: number
  /** That the screen has for each of these pixels. */
  dots: number
  start: number
  end: number
  /** The playhead, in the middle. */
  time: number
}

export const xOfTime = ({ width, start, end }: GraphView, time: number): number =>
  ((time - start) * width) / (end - start)

/** Frames from the last one before a view begins. */
export interface Stretch {
  chunks: LogChunk[]
  /** Of the first chunk. */
  firstFrame: number
}

export function findStretch(chunks: readonly LogChunk[], start: number): Stretch {
  const startsBefore = ({ frames }: LogChunk) => (frames[0]?.[1] ?? 0) < start
  const first = Math.max(chunks.findLastIndex(startsBefore), 0)
  const frames = chunks[first]?.frames ?? []
  const reached = frames.findIndex((frame) => (frame[1] ?? 0) >= start)
  return {
    chunks: chunks.slice(first),
    firstFrame: Math.max((reached === -1 ? frames.length : reached) - 1, 0),
  }
}

export function drawVerticalLine(
  context: CanvasRenderingContext2D,
  x: number,
  [top = 0, bottom = 0]: number[],
  colour: string,
  width: number,
) {
  context.strokeStyle = colour
  context.lineWidth = width
  context.beginPath()
  context.moveTo(x, top)
  context.lineTo(x, bottom)
  context.stroke()
}

/** "75%" as a share. */
export const shareOf = (percent: string): number => (Number.parseFloat(percent) || 0) / 100
