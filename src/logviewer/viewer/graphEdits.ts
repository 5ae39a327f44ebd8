import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'
import { preferences } from './preferences'

/** Shows other graphs, and keeps them for the next start. The ones before can be had back. */
export function newGraphConfig(graphs: GraphEntry[], redraw = true) {
  const graph = useGraphStore()
  const { flightLog } = useBlackboxLogStore()
  if (!flightLog) return
  if (graphs !== graph.graphConfig) graph.lastGraphConfig = graph.graphConfig
  graph.graphConfig = graphs
  graph.activeGraphConfig?.setRedrawChart(redraw)
  graph.activeGraphConfig?.adaptGraphs(flightLog, graphs)
  preferences.set('graphConfig', graphs)
}

/** Shows one graph alone; when it is alone already, those that were there before. */
export function zoomGraphConfig(index: number) {
  const { graphConfig: graphs = [], lastGraphConfig } = useGraphStore()
  const graph = graphs[index]
  if (graphs.length === 1) {
    if (lastGraphConfig) newGraphConfig(lastGraphConfig)
  } else if (graph) newGraphConfig([{ ...graph, height: 1 }])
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
