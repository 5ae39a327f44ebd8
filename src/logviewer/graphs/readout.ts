import { formatLogTime } from '@/logviewer/model/utilities'
import { graphTheme } from '@/logviewer/stores/drawing'
import { fontFamily, type GraphView } from './view'

/** Writes the frame's number and its time since the log began into the lower right corner. */
export function drawReadout(
  { context, width, height }: GraphView,
  iteration: number,
  microseconds: number,
  fontSize: number,
) {
  context.font = `${fontSize}pt ${fontFamily}`
  context.textAlign = 'left'
  context.fillStyle = graphTheme.getGraphTextSecondary()
  // Placed by texts that do not change, so that the numbers stand still while they run.
  const write = (text: string, widest: string, y: number) =>
    context.fillText(text, width - context.measureText(widest).width - 8, y)
  write(`#${String(iteration).padStart(7, '0')}`, '#0000000', height - 8)
  const time = formatLogTime(Math.round(microseconds / 1000), true)
  write(time, '00:00.000', height - 8 - fontSize - 8)
}
