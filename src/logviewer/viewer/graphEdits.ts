import { preferences } from '@/logviewer/player/preferences'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { nameGraphs } from './workspaces/shownWorkspace'

const labelsOf = (graphs: GraphEntry[] = []) => graphs.map(({ label }) => label).join('\n')

function keepGraphs(graphs: GraphEntry[]) {
  const graph = useGraphStore()
  nameGraphs(graphs, graph.graphConfig)
  graph.graphConfig = graphs
  preferences.set('graphConfig', graphs)
  // All three together: another window may have kept its own, and names go with graphs.
  const { activeWorkspace, isActiveShown } = useWorkspaceStore()
  preferences.set('activeWorkspace', activeWorkspace)
  preferences.set('activeWorkspaceShown', isActiveShown)
}

/** Shows other graphs, and keeps them for the next start. The ones before can be had back. */
export function newGraphConfig(graphs: GraphEntry[], redraw = true) {
  const graph = useGraphStore()
  const { flightLog } = useBlackboxLogStore()
  if (!flightLog) return
  if (graphs !== graph.graphConfig) graph.lastGraphConfig = graph.graphConfig
  // Whoever edits a graph that he sees alone goes on seeing it alone.
  if (labelsOf(graphs) !== labelsOf(graph.graphConfig)) graph.loneGraph = undefined
  keepGraphs(graphs)
  graph.activeGraphConfig?.setRedrawChart(redraw)
  graph.activeGraphConfig?.adaptGraphs(flightLog, graphs)
}

/**
 * Shows one graph alone; when it is alone already, those that were there before. The graphs that are
 * kept stay as they are.
 */
export function zoomGraphConfig(index: number) {
  const graph = useGraphStore()
  const { graphConfig: graphs = [], lastGraphConfig } = graph
  if (graphs.length === 1) {
    if (lastGraphConfig) newGraphConfig(lastGraphConfig)
    return
  }
  graph.loneGraph = graph.loneGraph === undefined && graphs[index] ? index : undefined
  graph.graph?.refreshGraphConfig()
  graph.invalidateGraph?.()
}

/** Brings back the graphs before the last change, or those beside the one that is shown alone. */
export function restoreLastGraphs() {
  const { loneGraph, lastGraphConfig } = useGraphStore()
  if (loneGraph !== undefined) zoomGraphConfig(loneGraph)
  else if (lastGraphConfig) newGraphConfig(lastGraphConfig)
}

/** Keeps the pens of a graph, or one of them, as they are on show now. */
export function keepShownPens(graphIndex: number, penIndex: number | null) {
  const { graphConfig: graphs = [], activeGraphConfig } = useGraphStore()
  const { flightLog } = useBlackboxLogStore()
  const shown = activeGraphConfig?.getGraphs()[graphIndex]?.fields
  if (!flightLog || !activeGraphConfig || !shown) return
  let end = 0
  const keep = (graph: GraphEntry): GraphEntry => ({
    ...graph,
    fields: graph.fields.flatMap((pen) => {
      // One stored pen may stand for a whole family of fields, or for none that this log has.
      const start = end
      end += activeGraphConfig.findFields(flightLog, pen.name).length
      const isMeant = penIndex === null || (penIndex >= start && penIndex < end)
      return isMeant && end > start ? shown.slice(start, end).map((member) => ({ ...member })) : pen
    }),
  })
  keepGraphs(graphs.map((graph, i) => (i === graphIndex ? keep(graph) : graph)))
}

/** Gives each pen of a graph a graph of its own. */
export function expandGraphConfig(index: number) {
  const { graphConfig: graphs = [], activeGraphConfig } = useGraphStore()
  const { flightLog } = useBlackboxLogStore()
  if (!flightLog || !activeGraphConfig) return
  // One stored pen may stand for a whole family of fields.
  const pens = graphs[index]?.fields.flatMap((pen) =>
    activeGraphConfig.extendFields(flightLog, pen),
  )
  if (pens?.length)
    newGraphConfig(pens.map((pen) => ({ label: pen.name, height: 1, fields: [pen] })))
}

export function reorderGraphs(order: number[]) {
  const { graphConfig: graphs = [] } = useGraphStore()
  newGraphConfig(order.map((index) => graphs[index]).filter((graph) => graph !== undefined))
}
