// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { useDialogStore } from '@/shell/dialogs/store'
import { builtInWorkspaces } from './builtInWorkspaces'
import { loadWorkspacesFile, readWorkspaces } from './workspacesFile'

const workspace = { title: 'A', graphConfig: [] }
const headerLayout = { hiddenGroups: [], hiddenFields: [], paneOrder: [] }
const gyro = [{ label: 'Gyro', fields: [] }]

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
  expect(() => readWorkspaces(content)).toThrow(/Invalid|Unsupported/)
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

  store.workspaceGraphConfigs = builtInWorkspaces.marrowick
  await load('Mine')
  expect(titles()).toEqual(['Mine'])
  for (const [answer, expected] of [
    ['no', 'Mine'],
    ['yes', 'Other'],
  ] as const) {
    const loading = load('Other')
    await vi.waitFor(() => expect(dialogs.activeDialog?.type).toBe('YesNoDialog'))
    ;(dialogs.activeDialog?.listeners as Record<string, () => void>)[answer]?.()
    await loading
    expect(titles()).toEqual([expected])
  }
})
