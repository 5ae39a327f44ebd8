import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useWorkspaceStore, type Workspace, type WorkspaceList } from '@/logviewer/stores/workspace'
import { useDialog } from '@/shell/dialogs/useDialog'
import { newGraphConfig, zoomGraphConfig } from '../graphEdits'
import { preferences } from '../preferences'
import { builtInWorkspaces } from './builtInWorkspaces'

export const unnamed = 'Unnamed'

/** Whether the graphs on the screen are those of the active workspace: only then they bear its name. */
export function setActiveShown(isShown: boolean) {
  const store = useWorkspaceStore()
  const { title } = (isShown && store.workspaceGraphConfigs[store.activeWorkspace]) || {}
  store.isActiveShown = isShown
  useGraphStore().legendTitle = title ?? 'Legend'
  preferences.set('activeWorkspaceShown', isShown)
}

/** Keeps a list of workspaces, and shows the one in a slot. */
export function onSwitchWorkspace(list: WorkspaceList, slot: number) {
  const store = useWorkspaceStore()
  store.workspaceGraphConfigs = list
  store.activeWorkspace = slot
  preferences.set('workspaceGraphConfigs', list)
  preferences.set('activeWorkspace', slot)
  const workspace = list[slot]
  const isShown = Boolean(workspace) && useBlackboxLogStore().hasLog
  if (workspace && isShown) newGraphConfig(workspace.graphConfig)
  setActiveShown(isShown)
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

/** Goes back to the graphs beside the one that is shown alone; else to those before, and to their workspace. */
export function restoreLastGraphs() {
  const { loneGraph, lastGraphConfig } = useGraphStore()
  if (loneGraph !== undefined) return zoomGraphConfig(loneGraph)
  const { workspaceGraphConfigs: list } = useWorkspaceStore()
  if (!lastGraphConfig) return
  const slot = list.findIndex((workspace) => workspace?.graphConfig === lastGraphConfig)
  if (slot >= 0) return onSwitchWorkspace(list, slot)
  newGraphConfig(lastGraphConfig)
  setActiveShown(false)
}

const mayReplace = (title: string, text: string) =>
  useDialog().showYesNo(title, text, { yesText: 'Replace', noText: 'Cancel', destructive: true })

/** Keeps the shown graphs in a slot. Those of another workspace are not lost to them unasked. */
export async function saveWorkspace(slot: number, title: string) {
  const { workspaceGraphConfigs: before, activeWorkspace, isActiveShown } = useWorkspaceStore()
  if (before[slot] && !(isActiveShown && slot === activeWorkspace)) {
    const loss =
      'The graphs on the screen do not come from this workspace. The graphs that it holds now will be lost.'
    if (!(await mayReplace(`Replace workspace ${slot}, ${title}?`, loss))) return
  }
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
  if (slot === store.activeWorkspace && store.isActiveShown) useGraphStore().legendTitle = title
}

const isBuiltIn = (list: WorkspaceList) =>
  Object.values(builtInWorkspaces).some((set) => JSON.stringify(set) === JSON.stringify(list))

/** Takes one of the built-in sets in place of the pilot's own. */
export async function applyDefaultWorkspace(set: 1 | 2) {
  const { workspaceGraphConfigs: list } = useWorkspaceStore()
  const loss =
    'The preset fills all ten workspaces. Yours will be lost, unless you export them first.'
  if (isBuiltIn(list) || (await mayReplace('Replace your workspaces?', loss)))
    onSwitchWorkspace(builtInWorkspaces[set === 1 ? 'marrowick' : 'kettlewing'], 1)
}
