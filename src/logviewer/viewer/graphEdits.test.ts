// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { GraphConfig } from '@/logviewer/graphs/graphConfig'
import { FlightLog } from '@/logviewer/model/flightLog'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { newGraphConfig, restoreLastGraphs, zoomGraphConfig } from './graphEdits'
import { fieldWheel } from './keys/penSlots'
import { onSwitchWorkspace, saveWorkspace, switchWorkspace } from './workspaces/workspaces'

// The edits ask for a redraw, but there is no player here to do it.
vi.mock('@/logviewer/player/playback', () => ({ invalidateGraph: vi.fn() }))

/**
 * A range that is even about zero: 7 gives -7 to 7. The maximum alone thus tells the pens' ranges
 * apart in the checks below.
 */
const range = (max: number) => ({ power: 1, MinMax: { min: -max, max } })
const graphs: GraphEntry[] = [
  { label: 'Motors', fields: [{ name: 'motor[all]' }] },
  {
    label: 'Gyros',
    fields: [
      // This log has no such field.
      { name: 'gyroUnfilt[0]', curve: range(7) },
      { name: 'gyroADC[0]', curve: range(100) },
      { name: 'gyroADC[1]', curve: range(100) },
    ],
  },
]
/**
 * What the preferences have written, as opposed to what the store holds. Several tests compare the
 * two.
 */
const stored = () => JSON.parse(localStorage.getItem('graphConfig') ?? '[]') as GraphEntry[]
const rangesOf = (graph?: GraphEntry) =>
  graph?.fields.map(({ name, curve }) => `${name} ${curve?.MinMax?.max}`)

beforeEach(() => {
  localStorage.clear()
  // Written before the new stores are made, so that each test begins without workspaces from an
  // earlier one.
  localStorage.setItem('workspaceGraphConfigs', '[]')
  setActivePinia(createPinia())
  document.body.innerHTML = '<div id="log-graph"></div>'
  const names = ['loopIteration', 'time', 'motor[0]', 'motor[1]', 'gyroADC[0]', 'gyroADC[1]']
  const log = new FlightLog(smallLog({ I: names }, [frame('I', 0, 0, 1000, 1000, 0, 0)]))
  log.openLog(0)
  Object.assign(useBlackboxLogStore(), { flightLog: log, hasLog: true })
  useGraphStore().activeGraphConfig = new GraphConfig()
  // Comes last because "motor[all]" and the missing gyro field can be matched only against a log
  // that is open and a configuration that is in the store.
  newGraphConfig(graphs)
})

it('keeps all graphs while one is shown alone', async () => {
  const graph = useGraphStore()
  zoomGraphConfig(1)
  expect(graph.loneGraph).toBe(1)
  // Showing one graph changes the view only: both graphs stay in storage.
  expect(stored()).toHaveLength(2)
  graph.toggleAnalyser()
  // The first pen of the lone graph that this log has. "gyroUnfilt[0]" stands before it in the
  // list but is passed over.
  expect(graph.activeGraphConfig?.selectedFieldName).toBe('Gyro [roll]')
  await saveWorkspace(3, 'Mine')
  // The saved workspace holds both graphs in full, with the family still written as one entry and
  // the pen that the log lacks.
  expect(useWorkspaceStore().workspaceGraphConfigs[3]?.graphConfig).toEqual(graphs)
  // An edit of the same graphs leaves the view as it is, others end it.
  expect(graph.loneGraph).toBe(1)
  restoreLastGraphs()
  expect([graph.loneGraph, graph.graphConfig]).toEqual([undefined, graphs])
  zoomGraphConfig(0)
  newGraphConfig([{ label: 'Other', fields: [] }])
  expect(graph.loneGraph).toBeUndefined()
})

it('keeps a pen as the wheel has left it, and pens that this log lacks', async () => {
  // Pens are counted among those that the log has, so pen 1 is "gyroADC[1]", although it stands
  // third in the stored list. One turn takes its range from 100 to 105.
  fieldWheel(1, 1, 1, true, false, false)
  expect(rangesOf(stored()[1])).toEqual(['gyroUnfilt[0] 7', 'gyroADC[0] 100', 'gyroADC[1] 105'])
  // A family is kept as one for as long as none of its pens differs.
  expect(stored()[0]?.fields).toEqual([{ name: 'motor[all]' }])
  // Turning the wheel on the first motor makes it differ from the second, so the family has to be
  // written out pen by pen.
  fieldWheel(0, 0, 1, true, false, false)
  expect(stored()[0]?.fields.map(({ name }) => name)).toEqual(['motor[0]', 'motor[1]'])
  await saveWorkspace(3, 'Mine')
  const saved = useWorkspaceStore().workspaceGraphConfigs[3]?.graphConfig
  // A saved workspace takes the range as the wheel left it, not the 100 that the graphs began
  // with.
  expect(rangesOf(saved?.[1])?.at(-1)).toBe('gyroADC[1] 105')
})

it('keeps with its graphs where they came from, whatever another window has kept', () => {
  // These two lines play another window that has switched to workspace 2. The new graphs here must
  // overwrite both values with this window's own, or a reload would pair them with the wrong
  // workspace.
  localStorage.setItem('activeWorkspace', '2')
  localStorage.setItem('activeWorkspaceShown', 'true')
  newGraphConfig([{ label: 'Own', fields: [] }])
  expect(localStorage).toMatchObject({ activeWorkspace: '1', activeWorkspaceShown: 'false' })
})

it('names the graphs on the screen after the workspace that they came from, also when they come back', async () => {
  const workspaces = useWorkspaceStore()
  // Gives undefined when the graphs on the screen belong to no workspace, whatever number is
  // active.
  const shown = () => (workspaces.isActiveShown ? workspaces.activeWorkspace : undefined)
  const lone = graphs.slice(1)
  const list = [
    null,
    { title: 'All', graphConfig: [...graphs] },
    { title: 'One', graphConfig: lone },
  ]
  onSwitchWorkspace(list, 1)
  // The same graphs in another order count as an edit of workspace 1, which therefore still names
  // them.
  newGraphConfig([...graphs].reverse())
  const edited = useGraphStore().graphConfig ?? []
  // Undone, and undone again.
  for (const graphConfig of [list[1]?.graphConfig, edited]) {
    restoreLastGraphs()
    expect([useGraphStore().graphConfig, shown()]).toEqual([graphConfig, 1])
  }
  switchWorkspace(2)
  expect(shown()).toBe(2)
  // A click on the title of a single graph brings the others back.
  zoomGraphConfig(0)
  // Workspace 2 has a single graph, so there is nothing to show alone, and the click returns to
  // the graphs from before the switch along with their name.
  expect([useGraphStore().graphConfig, shown()]).toEqual([edited, 1])
  // So does "Cancel" in the set-up.
  switchWorkspace(2)
  // No workspace number is passed. The graphs are recognised as those shown before the switch,
  // which gives them back the title "All".
  newGraphConfig(edited)
  expect([shown(), useGraphStore().legendTitle]).toEqual([1, 'All'])
  // A workspace that has been replaced since names nothing.
  onSwitchWorkspace([null, { title: 'New', graphConfig: lone }], 1)
  restoreLastGraphs()
  expect([shown(), useGraphStore().legendTitle]).toEqual([undefined, 'Legend'])
})
