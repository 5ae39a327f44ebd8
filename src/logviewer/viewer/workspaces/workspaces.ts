import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useWorkspaceStore, type Workspace, type WorkspaceList } from '@/logviewer/stores/workspace'
import { useDialog } from '@/shell/dialogs/useDialog'
import { newGraphConfig } from '../graphEdits'
import { preferences } from '../preferences'
import { builtInWorkspaces } from './builtInWorkspaces'
import { setActiveShown } from './shownWorkspace'

export const unnamed = 'Unnamed'

/** Keeps a list of workspaces, and shows the one in a slot. */
export function onSwitchWorkspace(list: WorkspaceList, slot: number) {
  const workspace = list[slot]
  const isShown = Boolean(workspace) && useBlackboxLogStore().hasLog
  // First, while it is known where the graphs on the screen came from.
  if (workspace && isShown) newGraphConfig(workspace.graphConfig)
  const store = useWorkspaceStore()
  store.workspaceGraphConfigs = list
  store.activeWorkspace = slot
  preferences.set('workspaceGraphConfigs', list)
  preferences.set('activeWorkspace', slot)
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

/** Asks before all workspaces go, unless none of them is the pilot's own. */
export async function mayReplaceAll(by: string): Promise<boolean> {
  const loss = `${by} replaces all workspaces. Yours will be lost, unless you export them first.`
  const { workspaceGraphConfigs: list } = useWorkspaceStore()
  return isBuiltIn(list) || mayReplace('Replace your workspaces?', loss)
}

/** Takes one of the built-in sets in place of the pilot's own. */
export async function applyDefaultWorkspace(set: 1 | 2) {
  if (await mayReplaceAll('The preset'))
    onSwitchWorkspace(builtInWorkspaces[set === 1 ? 'marrowick' : 'kettlewing'], 1)
}
