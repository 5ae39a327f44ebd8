import { invalidateGraph } from '@/logviewer/player/playback'
import { mouseNotification } from '@/logviewer/stores/mouseNotification'
import { useGraphStore } from '@/logviewer/stores/graph'
import { keepShownPens } from '../graphEdits'
import { restorePenDefaults, stepPenExpo, stepPenSmoothing, zoomPenRange } from './penEdits'

/** Keeps and draws the edited pens, and says what was done. */
function showEdit(notice: string | undefined, graphIndex: number, penIndex: number | null) {
  if (notice === undefined) return
  keepShownPens(graphIndex, penIndex)
  useGraphStore().graph?.refreshGraphConfig()
  invalidateGraph()
  mouseNotification.show('#log-graph', notice, { delay: 750, align: 'bottom right' })
}

const shownGraphs = () => useGraphStore().activeGraphConfig?.getGraphs() ?? []

export const resetPen = (graphIndex: number, penIndex: number | null) =>
  showEdit(restorePenDefaults(shownGraphs(), graphIndex, penIndex), graphIndex, penIndex)

/** A turn of the wheel over the legend: the first modifier held decides what it changes. */
export function fieldWheel(
  graphIndex: number,
  penIndex: number | null,
  direction: 1 | -1,
  shift: boolean,
  alt: boolean,
  ctrl: boolean,
) {
  const edit = [shift && zoomPenRange, alt && stepPenExpo, ctrl && stepPenSmoothing].find(Boolean)
  if (!edit) return
  showEdit(edit(shownGraphs(), graphIndex, penIndex, direction > 0), graphIndex, penIndex)
}
