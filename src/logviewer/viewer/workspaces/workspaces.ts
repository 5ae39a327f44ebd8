import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useWorkspaceStore, type Workspace, type WorkspaceList } from '@/logviewer/stores/workspace'
import { newGraphConfig } from '../graphEdits'
import { preferences } from '../preferences'
import { builtInWorkspaces } from './builtInWorkspaces'

export const unnamed = 'Unnamed'

/** Keeps a list of workspaces, and shows the one in a slot. */
export function onSwitchWorkspace(list: WorkspaceList, slot: number) {
  const store = useWorkspaceStore()
  store.workspaceGraphConfigs = list
  store.activeWorkspace = slot
  preferences.set('workspaceGraphConfigs', list)
  preferences.set('activeWorkspace', slot)
  const workspace = list[slot]
  if (!workspace || !useBlackboxLogStore().hasLog) return
  newGraphConfig(workspace.graphConfig)
  useGraphStore().legendTitle = workspace.title
}

export function switchWorkspace(slot: number) {
  const { workspaceGraphConfigs: list } = useWorkspaceStore()
  if (list[slot]) onSwitchWorkspace(list, slot)
}

/** The list with another workspace in a slot, which may lie behind its end. */
const withWorkspace = (list: WorkspaceList, slot: number, workspace: Workspace): WorkspaceList =>
  Array.from({ length: Math.max(list.length, slot + 1) }, (_, place) =>
    place === slot ? workspace : (list[place] ?? null),
  )

export function saveWorkspace(slot: number, title: string) {
  const graphConfig = useGraphStore().graphConfig ?? []
  const { workspaceGraphConfigs: list } = useWorkspaceStore()
  onSwitchWorkspace(withWorkspace(list, slot, { title, graphConfig }), slot)
}

export function renameWorkspace(slot: number, title: string) {
  const store = useWorkspaceStore()
  const workspace = store.workspaceGraphConfigs[slot]
  if (!workspace) return
  const list = withWorkspace(store.workspaceGraphConfigs, slot, { ...workspace, title })
  store.workspaceGraphConfigs = list
  preferences.set('workspaceGraphConfigs', list)
  if (slot === store.activeWorkspace) useGraphStore().legendTitle = title
}

/** Takes one of the built-in sets in place of the pilot's own. */
export const applyDefaultWorkspace = (set: 1 | 2) =>
  onSwitchWorkspace(builtInWorkspaces[set === 1 ? 'marrowick' : 'kettlewing'], 1)
