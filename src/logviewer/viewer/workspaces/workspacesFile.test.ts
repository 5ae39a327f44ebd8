// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { useDialogStore } from '@/shell/dialogs/store'
import { builtInWorkspaces } from './builtInWorkspaces'
import { readWorkspaces, restoreWorkspaces } from './readWorkspaces'
import { loadWorkspacesFile } from './workspacesFile'

/**
 * An empty graph list is valid, so this serves as the smallest workspace that every reader here
 * accepts.
 */
const workspace = { title: 'A', graphConfig: [] }
const headerLayout = { hiddenGroups: [], hiddenFields: [], paneOrder: [] }
const gyro = [{ label: 'Gyro', fields: [] }]

// Each row holds a description, the parsed content and the expected list. In the oldest form one
// `graphConfig` held all workspaces: a null slot stays null, a list of graphs takes the label of
// its first graph as title, and an empty list becomes 'Unnamed'.
it.each([
  ['today', { version: 2, workspaces: [null, workspace], headerLayout }, [null, workspace]],
  ['without a header layout', { version: 2, workspaces: [workspace] }, [workspace]],
  ['before versions', [null, null], [null, null]],
  [
    'before titles',
    { graphConfig: [null, gyro, []] },
    [null, { title: 'Gyro', graphConfig: gyro }, { title: 'Unnamed', graphConfig: [] }],
  ],
])('reads what was written %s', (_, content, expected) => {
  expect(readWorkspaces(content).workspaces).toEqual(expected)
})

// A header layout may be left out, as a row above shows, but not be null.
it.each([
  [{ version: 3, workspaces: [] }],
  [{ version: 2 }],
  [{ version: 2, workspaces: [workspace], headerLayout: null }],
  [{ version: 2, workspaces: [{ title: 'A' }] }],
  [{ graphConfig: ['Gyro'] }],
  [['Gyro']],
  [42],
  [null],
])('refuses %j', (content) => {
  // The pattern lets only deliberate refusals pass; a TypeError from reading a property of null
  // would fail the test.
  expect(() => readWorkspaces(content)).toThrow(/Invalid|Unsupported/)
})

it('takes no workspace that would hold up the page, and keeps those stored beside it', async () => {
  const graph = { label: '', fields: Array.from({ length: 10 }, () => ({ name: 'time' })) }
  // With ten fields a graph, `sized(100)` has 1000 fields and passes, while `sized(101)` has 1010
  // and does not.
  const sized = (graphs: number) => ({ title: 'A', graphConfig: Array(graphs).fill(graph) })
  const huge = { title: 'A', graphConfig: Array(101).fill({}) }
  const broken = { title: 'A', graphConfig: [null] }
  const stored = [sized(100), sized(101), huge, broken, null]
  // What is refused becomes null in its own place, so the workspaces beside it keep their
  // positions.
  expect(restoreWorkspaces(stored)).toEqual([sized(100), null, null, null, null])
  expect(restoreWorkspaces(null)).toBe(builtInWorkspaces.marrowick)

  setActivePinia(createPinia())
  const tell = vi.fn()
  vi.stubGlobal('alert', tell)
  // The same list that storage restores in part is refused whole when it comes from a file. The
  // stub needs just `text()`, as nothing else of the file is read.
  await loadWorkspacesFile({ text: () => Promise.resolve(JSON.stringify(stored)) } as File)
  expect(tell).toHaveBeenCalledExactlyOnceWith('Invalid workspace file. No settings were changed.')
  // Not even the first workspace, valid by itself, was taken over.
  expect(useWorkspaceStore().workspaceGraphConfigs).toEqual([])
})

it('asks before a file replaces workspaces of the pilot', async () => {
  setActivePinia(createPinia())
  vi.stubGlobal('alert', vi.fn())
  const store = useWorkspaceStore()
  const dialogs = useDialogStore()
  const load = (title: string) => {
    const text = JSON.stringify([{ title, graphConfig: [] }])
    return loadWorkspacesFile({ text: () => Promise.resolve(text) } as File)
  }
  const titles = () => store.workspaceGraphConfigs.map((one) => one?.title)

  // Nobody answers a dialog during this load, so it would never finish if built-in workspaces also
  // needed consent.
  store.workspaceGraphConfigs = builtInWorkspaces.marrowick
  await load('Mine')
  expect(titles()).toEqual(['Mine'])
  // 'no' comes first: it leaves 'Mine' in the store, so there is still something to ask about in
  // the second round.
  for (const [answer, expected] of [
    ['no', 'Mine'],
    ['yes', 'Other'],
  ] as const) {
    // Not awaited yet, because the load stays pending until the dialog below is answered.
    const loading = load('Other')
    await vi.waitFor(() => expect(dialogs.activeDialog?.type).toBe('YesNoDialog'))
    ;(dialogs.activeDialog?.listeners as Record<string, () => void>)[answer]?.()
    await loading
    expect(titles()).toEqual([expected])
  }
})
