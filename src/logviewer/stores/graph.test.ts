// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { GraphConfig } from '@/logviewer/graphs/graphConfig'
import type { Grapher } from '@/logviewer/graphs/grapher'
import { LogConversions } from '@/logviewer/model/conversions'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { createSysConfig } from '@/logviewer/model/settings'
import { useBlackboxLogStore } from './blackboxLog'
import { useGraphStore } from './graph'
import type { GraphEntry } from './graphObjects'
import { useSettingsStore } from './settings'

/**
 * The second pen has neither friendly name nor colour, so the legend has to fall back to its
 * `name` and to an empty colour.
 */
const twoPens: GraphEntry[] = [
  {
    label: 'Gyros',
    fields: [{ name: 'gyroADC[0]', friendlyName: 'Gyro [roll]', color: '#fff' }, { name: 'x' }],
  },
]

/**
 * Fills the graph store of the current Pinia with graphs and a grapher that only records its
 * calls. `toggleLegendField` and the analyser calls return early or do less without a
 * configuration.
 */
function viewer(graphs = twoPens) {
  const store = useGraphStore()
  const grapher = {
    setDrawAnalyser: vi.fn(),
    setAnalyser: vi.fn(),
    hasMultiSpectrumAnalyser: vi.fn(() => false),
    setInTime: vi.fn(),
    setOutTime: vi.fn(),
  }
  store.activeGraphConfig = new GraphConfig(graphs)
  store.graph = grapher as unknown as Grapher
  store.invalidateGraph = vi.fn()
  return { store, grapher }
}

// A new Pinia resets the stores, but preferences written to localStorage would outlast it and
// reach the next test.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

describe('the legend', () => {
  it('lists the pens and marks the hidden ones', () => {
    const { store } = viewer()
    store.toggleLegendField(0, 1)
    expect(store.legendGraphs).toEqual([
      {
        label: 'Gyros',
        fields: [
          { name: 'gyroADC[0]', friendlyName: 'Gyro [roll]', color: '#fff', hidden: false },
          { name: 'x', friendlyName: 'x', color: '', hidden: true },
        ],
      },
    ])
    expect(store.invalidateGraph).toHaveBeenCalled()
    store.activeGraphConfig = undefined
    // The legend is a list built on demand and not computed from the configuration, so it keeps
    // the old graphs until it is built again.
    store.buildLegendGraphs()
    expect(store.legendGraphs).toEqual([])
  })

  it('shows the spectrum of a pen, and hides it when asked for the same again', () => {
    const { store, grapher } = viewer()
    store.selectLegendField(0, 1, 'x', false)
    expect(store.activeGraphConfig).toMatchObject({ selectedFieldName: 'x', selectedFieldIndex: 1 })
    expect(grapher.setDrawAnalyser).toHaveBeenLastCalledWith(true, false)
    // The same name, no comparison and an analyser already on show: only these three together hide
    // it.
    store.selectLegendField(0, 1, 'x', false)
    expect(grapher.setDrawAnalyser).toHaveBeenLastCalledWith(false, false)
    expect(localStorage.getItem('hasAnalyser')).toBe('false')
  })

  // Selecting the same pen again would normally hide the spectrum. Two things prevent it: the call
  // asks for a comparison, or the grapher already holds several spectra.
  it('keeps the spectrum while spectra are compared', () => {
    const { store, grapher } = viewer()
    store.selectLegendField(0, 0, 'x', false)
    store.selectLegendField(0, 0, 'x', true)
    expect(grapher.setDrawAnalyser).toHaveBeenLastCalledWith(true, true)
    grapher.hasMultiSpectrumAnalyser.mockReturnValue(true)
    store.selectLegendField(0, 0, 'x', false)
    expect(store.hasAnalyser).toBe(true)
  })
})

describe('the analyser', () => {
  it('begins with the first pen, and leaves full screen when hidden', () => {
    const { store, grapher } = viewer()
    // Full screen needs a visible analyser, so this first request changes nothing.
    store.toggleAnalyserFullscreen()
    expect(store.hasAnalyserFullscreen).toBe(false)
    store.toggleAnalyser()
    // No pen was selected and no graph is shown alone, so the first pen of graph 0 is taken, under
    // its friendly name rather than `gyroADC[0]`.
    expect(store.activeGraphConfig?.selectedFieldName).toBe('Gyro [roll]')
    store.toggleAnalyserFullscreen()
    expect(store.hasAnalyserFullscreen).toBe(true)
    store.toggleAnalyser()
    expect(store).toMatchObject({ hasAnalyser: false, hasAnalyserFullscreen: false })
    expect(grapher.setAnalyser).toHaveBeenLastCalledWith(false)
  })

  // No graph at all, and a graph without fields: in both there is no first pen to begin with.
  it.each([[[]], [[{ label: '', fields: [] }]]])('stays hidden without a pen', (graphs) => {
    const { store } = viewer(graphs)
    store.toggleAnalyser()
    expect(store.hasAnalyser).toBe(false)
  })
})

// Switching one on switches the other off, while switching one off leaves the other alone. No log
// is open here, so the map is not initialized.
it('shows either the map or the 3D panel', () => {
  const store = useGraphStore()
  store.toggleFlight3d()
  store.toggleMap()
  expect(store).toMatchObject({ hasMap: true, hasFlight3d: false })
  store.toggleFlight3d()
  expect(store).toMatchObject({ hasMap: false, hasFlight3d: true })
})

it('follows the overlay settings', () => {
  const store = useGraphStore()
  expect(store.hasCraft).toBe(true)
  // The graph store took hold of `userSettings` when it was created, so a saved setting must
  // change that same object; a replacement would go unnoticed.
  useSettingsStore().saveSetting('drawCraft', false)
  expect(store.hasCraft).toBe(false)
})

it('tells GPS, times and firmware of the open log', () => {
  const store = useBlackboxLogStore()
  // Without a log the firmware type counts as 0, which has no class.
  const nothing = { hasGps: false, minTime: 0, maxTime: 0, firmwareClass: undefined }
  expect(store).toMatchObject(nothing)

  const config = Object.assign(createSysConfig(), { firmwareType: 3 })
  const log = Object.assign(new LogConversions(config), {
    hasGpsData: () => true,
    getMinTime: () => 10,
    getMaxTime: () => 20,
  }) as unknown as FlightLog
  store.flightLog = log
  // Identity matters: a deep `ref` would hand out a reactive proxy instead of the log itself.
  expect(store.flightLog).toBe(log)
  expect(store).toMatchObject({ hasGps: true, minTime: 10, maxTime: 20, firmwareClass: 'isDV' })
})
