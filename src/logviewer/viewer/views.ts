import { refreshFieldTables } from '@/logviewer/player/fieldTables'
import { useAppStore } from '@/logviewer/stores/app'
import { useGraphStore } from '@/logviewer/stores/graph'

/** What lies over the graphs: the log's header, its field values, a configuration dump, or nothing. */
type View = 'header' | 'table' | 'config' | undefined

const shownView = (): View => {
  const { hasTableOverlay, hasConfigOverlay } = useGraphStore()
  if (useAppStore().headerDialogOpen) return 'header'
  return hasTableOverlay ? 'table' : hasConfigOverlay ? 'config' : undefined
}

/** Shows one of them; they take the same place. */
export function showView(view: View) {
  const graph = useGraphStore()
  useAppStore().headerDialogOpen = view === 'header'
  graph.hasTableOverlay = view === 'table'
  graph.hasConfigOverlay = view === 'config' && graph.hasConfig
  // At once, not with the next of its regular refreshes.
  if (graph.hasTableOverlay) refreshFieldTables()
}

const toggleView = (view: View) => showView(shownView() === view ? undefined : view)
export const toggleHeader = () => toggleView('header')
export const toggleTable = () => toggleView('table')
export const toggleConfigFile = () => toggleView('config')
