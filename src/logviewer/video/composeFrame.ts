import { shareOf } from '@/logviewer/graphs/view'
import { graphTheme } from '@/logviewer/stores/drawing'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'

export type ViewerCanvases = NonNullable<ReturnType<typeof useGraphStore>['canvasRefs']>

/** Puts the viewer's canvases together as the page shows them: the graphs, and what lies over them. */
export function composeFrame(context: CanvasRenderingContext2D, canvases: ViewerCanvases) {
  const { hasSticks, hasCraft, hasAnalyser, analyserLayout } = useGraphStore()
  const { sticks, craft, analyser } = useSettingsStore().userSettings
  const { canvas, stickCanvas, craftCanvas, analyserCanvas } = canvases

  // A canvas without pixels cannot be drawn.
  const isShown = ({ width, height }: HTMLCanvasElement, { size }: { size: string }) =>
    shareOf(size) > 0 && width > 0 && height > 0
  const drawPlaced = (overlay: HTMLCanvasElement) => {
    const { left, top } = overlay.style
    context.drawImage(overlay, parseFloat(left) || 0, parseFloat(top) || 0)
  }

  context.fillStyle = graphTheme.getGraphBackground()
  context.fillRect(0, 0, context.canvas.width, context.canvas.height)
  context.drawImage(canvas, 0, 0)
  if (hasSticks && isShown(stickCanvas, sticks)) drawPlaced(stickCanvas)
  if (hasCraft && isShown(craftCanvas, craft)) drawPlaced(craftCanvas)
  if (hasAnalyser && isShown(analyserCanvas, analyser)) {
    const { left, top, height } = analyserLayout
    // Its curves are made for the dark ground of its panel, which the canvas itself lacks.
    const { parentElement: panel } = analyserCanvas
    if (panel) context.fillStyle = getComputedStyle(panel).backgroundColor
    context.fillRect(left, top, analyserCanvas.width, height)
    context.drawImage(analyserCanvas, left, top + height - analyserCanvas.height)
  }
}
