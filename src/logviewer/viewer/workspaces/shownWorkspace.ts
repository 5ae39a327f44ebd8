import { preferences } from '@/logviewer/player/preferences'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'

/** Whether the graphs on the screen are those of the active workspace: only then they bear its name. */
export function setActiveShown(isShown: boolean) {
  useWorkspaceStore().isActiveShown = isShown
  preferences.set('activeWorkspaceShown', isShown)
}

/** Where graphs came from that were on the screen: a slot, and what it held then; or from no workspace. */
const origins = new WeakMap<GraphEntry[], { slot: number; held?: GraphEntry[] }>()

/**
 * Graphs that come back to the screen bear the name of their workspace again, unless that has been
 * replaced. New ones are edits of those before, and keep their name.
 */
export function nameGraphs(graphs: GraphEntry[], before?: GraphEntry[]) {
  const store = useWorkspaceStore()
  const { workspaceGraphConfigs: list, activeWorkspace: slot, isActiveShown } = store
  if (graphs === before) return
  if (before)
    origins.set(before, { slot, held: isActiveShown ? list[slot]?.graphConfig : undefined })
  const origin = origins.get(graphs)
  if (!origin) return
  const isThere = origin.held !== undefined && origin.held === list[origin.slot]?.graphConfig
  if (isThere) store.activeWorkspace = origin.slot
  setActiveShown(isThere)
}
