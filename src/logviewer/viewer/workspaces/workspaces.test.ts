// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { WorkspaceList } from '@/logviewer/stores/workspace'
import { useDialogStore } from '@/shell/dialogs/store'
import { setActiveShown } from './shownWorkspace'
import { renameWorkspace, replaceWorkspaces, saveWorkspace, switchWorkspace } from './workspaces'

/**
 * Title and label can differ, so that a test can tell a new name from new graphs.
 */
const workspace = (title: string, label = title) => ({
  title,
  graphConfig: [{ label, fields: [] }],
})
/**
 * Reads what was written, not the store: each slot as its title and first label, an empty one as
 * null.
 */
const stored = () =>
  (JSON.parse(localStorage.getItem('workspaceGraphConfigs') ?? '[]') as WorkspaceList).map(
    (one) => one && `${one.title} ${one.graphConfig[0]?.label}`,
  )
/** What a window does that was open before. */
const saveElsewhere = (...list: WorkspaceList) =>
  localStorage.setItem('workspaceGraphConfigs', JSON.stringify(list))

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  replaceWorkspaces([null, workspace('A'), workspace('B')])
  useGraphStore().graphConfig = [{ label: 'Own', fields: [] }]
  // Must come last, as replaceWorkspaces marks the workspace as shown only while a log is open.
  setActiveShown(true)
})

it('changes no other workspace than its own, whatever another window has saved', async () => {
  saveElsewhere(null, workspace('Propwash', 'A'), workspace('C'), workspace('D'))
  // Switching writes the slot but not the list, so the list of the other window survives.
  switchWorkspace(2)
  expect(stored()).toEqual([null, 'Propwash A', 'C C', 'D D'])
  // Slot 5 lies behind the four stored ones, so slot 4 is filled with null.
  await saveWorkspace(5, 'Unnamed')
  await renameWorkspace(3, 'Dive')
  expect(stored()).toEqual([null, 'Propwash A', 'C C', 'Dive D', null, 'Unnamed Own'])
})

it('keeps a name that another window gave, and asks before it replaces its graphs', async () => {
  saveElsewhere(null, workspace('Propwash', 'A'))
  // The stored graphs still equal the known ones, so nothing is asked, and the stored title wins
  // over 'A'.
  await saveWorkspace(1, 'A')
  expect(stored()).toEqual([null, 'Propwash Own'])

  saveElsewhere(null, workspace('Propwash', 'Other'))
  // Not awaited yet, because it settles only after the dialog is answered.
  const saving = saveWorkspace(1, 'A')
  await vi.waitFor(() => expect(useDialogStore().activeDialog?.type).toBe('YesNoDialog'))
  ;(useDialogStore().activeDialog?.listeners as Record<string, () => void>).no?.()
  await saving
  expect(stored()).toEqual([null, 'Propwash Other'])
})
