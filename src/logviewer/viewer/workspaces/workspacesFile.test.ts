// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { readWorkspaces } from './workspacesFile'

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
