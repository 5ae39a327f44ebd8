import { preferences } from '@/logviewer/player/preferences'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useWorkspaceStore, type Workspace, type WorkspaceList } from '@/logviewer/stores/workspace'
import { useDialog } from '@/shell/dialogs/useDialog'
import { newGraphConfig } from '../graphEdits'
import { builtInWorkspaces } from './builtInWorkspaces'
import { restoreWorkspaces } from './readWorkspaces'
import { setActiveShown } from './shownWorkspace'

/** Shows the workspace in a slot of a list. */
export function onSwitchWorkspace(list: WorkspaceList, slot: number) {
  const workspace = list[slot]
  const isShown = Boolean(workspace) && useBlackboxLogStore().hasLog
  // First, while it is known where the graphs on the screen came from.
  if (workspace && isShown) newGraphConfig(workspace.graphConfig)
  const store = useWorkspaceStore()
  store.workspaceGraphConfigs = list
  store.activeWorkspace = slot
  preferences.set('activeWorkspace', slot)
  setActiveShown(isShown)
}

/** Keeps a list of workspaces in place of all that there are, and shows the one in a slot. */
export function replaceWorkspaces(list: WorkspaceList, slot = 1) {
  onSwitchWorkspace(list, slot)
  preferences.set('workspaceGraphConfigs', list)
}

/** Takes over what another window has changed, before anything of it is written. */
export async function readAnew(): Promise<WorkspaceList> {
  const stored = restoreWorkspaces(await preferences.read('workspaceGraphConfigs'))
  const store = useWorkspaceStore()
  const { workspaceGraphConfigs: known, activeWorkspace: active } = store
  // The graphs on the screen are known by their list, which stays the same one for as long as it can.
  const list = stored.map((workspace, slot) => {
    const graphConfig = known[slot]?.graphConfig
    const isSame = JSON.stringify(workspace?.graphConfig) === JSON.stringify(graphConfig)
    return workspace && graphConfig && isSame ? { ...workspace, graphConfig } : workspace
  })
  store.workspaceGraphConfigs = list
  const isStillThere = list[active]?.graphConfig === known[active]?.graphConfig
  setActiveShown(store.isActiveShown && isStillThere)
  return list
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
export async function saveWorkspace(slot: number, name: string) {
  const before = (await readAnew())[slot]
  const title = before?.title || name
  const { activeWorkspace, isActiveShown } = useWorkspaceStore()
  if (before && !(isActiveShown && slot === activeWorkspace)) {
    const loss =
      'The graphs on the screen do not come from this workspace. The graphs that it holds now will be lost.'
    if (!(await mayReplace(`Replace workspace ${slot}, ${title}?`, loss))) return
  }
  const list = await readAnew()
  const graphConfig = useGraphStore().graphConfig ?? []
  replaceWorkspaces(withWorkspace(list, slot, { title, graphConfig }), slot)
}

export async function renameWorkspace(slot: number, title: string) {
  const before = await readAnew()
  const workspace = before[slot]
  if (!workspace) return
  const list = withWorkspace(before, slot, { ...workspace, title })
  useWorkspaceStore().workspaceGraphConfigs = list
  preferences.set('workspaceGraphConfigs', list)
}

const isBuiltIn = (list: WorkspaceList) =>
  Object.values(builtInWorkspaces).some((set) => JSON.stringify(set) === JSON.stringify(list))

/** Asks before all workspaces go, unless none of them is the pilot's own. */
export async function mayReplaceAll(by: string): Promise<boolean> {
  const loss = `${by} replaces all workspaces. Yours will be lost, unless you export them first.`
  return isBuiltIn(await readAnew()) || mayReplace('Replace your workspaces?', loss)
}

/** Takes one of the built-in sets in place of the pilot's own. */
export async function applyDefaultWorkspace(set: 1 | 2) {
  if (await mayReplaceAll('The preset'))
    replaceWorkspaces(builtInWorkspaces[set === 1 ? 'marrowick' : 'kettlewing'])
}
