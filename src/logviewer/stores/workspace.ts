import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { GraphEntry } from './graphObjects'

export interface Workspace {
  title: string
  graphConfig: GraphEntry[]
}

export type WorkspaceList = readonly (Workspace | null)[]

/** The pilot's ten sets of graphs, and his bookmarks. The viewer's controller fills the calls. */
export const useWorkspaceStore = defineStore('workspace', () => ({
  /** By slot, 0 to 9. A change makes a new list. */
  workspaceGraphConfigs: shallowRef<WorkspaceList>([]),
  activeWorkspace: ref(1),
  /** The graphs on the screen came from there, however the pilot has changed them since. */
  isActiveShown: ref(false),
  /** Log times by bookmark number. */
  bookmarkTimes: ref<(number | null | undefined)[]>([]),
  /** Asks the workspace panel to open the menu of the built-in sets. */
  showDefaultMenu: ref(false),

  switchWorkspace: shallowRef<(slot: number) => void>(),
  saveWorkspace: shallowRef<(slot: number, title: string) => void>(),
  renameWorkspace: shallowRef<(slot: number, title: string) => void>(),
  applyDefaultWorkspace: shallowRef<(set: 1 | 2) => void>(),
  gotoBookmark: shallowRef<(bookmark: number) => void>(),
}))
