// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { FlightLog } from '@/logviewer/model/flightLog'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { fillPenDefaults, GraphConfig } from './graphConfig'

/**
 * One more than the palette has colours, so that the last one has to start it again.
 */
const motors = Array.from({ length: 13 }, (_, i) => `motor[${i}]`)
/**
 * `motorRaw[0]` also begins with "motor" but must stay out of `motor[all]`, which takes only names
 * with an index straight after the prefix.
 */
const fields = [
  'loopIteration',
  'time',
  ...motors,
  'motorRaw[0]',
  'gyroADC[0]',
  'gyroADC[1]',
  'own',
]

function openLog(settings = {}) {
  // Two frames, 1000 microseconds apart. The iteration and the time are passed on their own; the
  // other fields go from 0 to 40, which is the range that the tests below expect.
  const rows = [0, 1].map((i) => frame('I', i, i * 1000, ...fields.slice(2).map(() => 40 * i)))
  const log = new FlightLog(smallLog({ I: fields }, rows, settings))
  log.openLog(0)
  return log
}

function adapt(...pens: Pen[]) {
  const config = new GraphConfig()
  config.adaptGraphs(openLog(), [{ label: 'x', fields: pens }])
  return config.getGraphs()[0]?.fields ?? []
}

beforeEach(() => setActivePinia(createPinia()))

it('draws a family of fields in the colours of the palette, from its start again after twelve', () => {
  // The log has no `servo[5]`, so that pen vanishes before places are counted. `own` then has
  // place 13, which is colour 1 of the palette.
  const pens = adapt({ name: 'motor[all]', color: -1 }, { name: 'servo[5]' }, { name: 'own' })
  expect(pens.map(({ name }) => name)).toEqual([...motors, 'own'])
  expect(pens[0]).toMatchObject({ friendlyName: 'Motor [1]', color: '#fb8072', smoothing: 5000 })
  expect(pens[12]?.color).toBe('#fb8072')
  // A single field takes the colour of its place.
  expect(pens[13]?.color).toBe('#8dd3c7')
})

it('keeps what a single pen brings, and gives a family the defaults of its fields', () => {
  const own = { color: 'red', smoothing: 0, curve: { power: 0.3, MinMax: { min: -5, max: 5 } } }
  const [first, second, bare] = adapt(
    { name: 'gyroADC[0]', ...own },
    { name: 'own', curve: { power: 0.5 } },
    { name: 'gyroADC[0]' },
  )
  // A smoothing of 0 is a choice of the pen and must not be taken for a missing one.
  expect(first).toMatchObject(own)
  // A curve without a range keeps its power and gets only the range from the log.
  expect(second?.curve).toEqual({ power: 0.5, MinMax: { min: 0, max: 40 } })
  expect(bare).toMatchObject({ smoothing: 3000, curve: { power: 1 }, color: '#ffffb3' })
  // A family drops the stored curve and any colour but -1, then takes colours by place in the
  // graph. The smoothing stays.
  const family = adapt({ name: 'gyroADC[all]', ...own })
  expect(family.map(({ color, curve, smoothing }) => [color, curve?.power, smoothing])).toEqual([
    ['#fb8072', 1, 0],
    ['#8dd3c7', 1, 0],
  ])
})

it('does not read the log for a range that the pen has', () => {
  const log = openLog()
  // The spy still calls the real method, so the second pen below gets its true range.
  const range = vi.spyOn(log, 'getMinMaxForFieldDuringAllTime')
  fillPenDefaults(log, { name: 'own', curve: { MinMax: { min: 0, max: 1 } } })
  expect(range).not.toHaveBeenCalled()
  expect(fillPenDefaults(log, { name: 'own' }).curve?.MinMax).toEqual({ min: 0, max: 40 })
})

it('takes from a file what is a graph or a pen, and leaves the rest', () => {
  const stored: unknown[] = [
    null,
    'graph',
    { label: 5 },
    { label: 'Gyros', height: 2, fields: [null, { name: 7 }, { name: 'gyroData[1]', grid: true }] },
  ]
  // Entries that are no objects go, as do pens without a text for a name. A bad label becomes
  // empty, a missing height becomes 1, and the old `gyroData` prefix is renamed.
  const graphs = GraphConfig.load(stored)
  expect(graphs).toEqual([
    { label: '', height: 1, fields: [] },
    { label: 'Gyros', height: 2, fields: [{ name: 'gyroADC[1]', grid: true }] },
  ])
  // False tells a caller that there was no list at all, unlike an empty list, which is given back
  // as one.
  for (const nothing of [null, undefined, {}, 'text']) expect(GraphConfig.load(nothing)).toBe(false)

  const config = new GraphConfig()
  // Only `load` renames fields. Here `gyroData[1]` keeps its name, which the log does not know, so
  // the second graph ends up empty too.
  config.adaptGraphs(openLog(), stored)
  expect(config.getGraphs().map(({ fields }) => fields.length)).toEqual([0, 0])
})

it('tells of new graphs and shows all their pens, as long as somebody listens', () => {
  const graphs: GraphEntry[] = []
  const config = new GraphConfig()
  const listener = vi.fn()
  const stop = config.addListener(listener)
  config.toggleGraphField(1, 11)
  // The key has a colon between its numbers; without it, both pairs would read 111.
  expect([config.isGraphFieldHidden(1, 11), config.isGraphFieldHidden(11, 1)]).toEqual([
    true,
    false,
  ])
  config.setGraphs(graphs)
  expect(config.isGraphFieldHidden(1, 11)).toBe(false)
  expect(listener).toHaveBeenCalledExactlyOnceWith(config)

  // Graphs set while redrawing is off are not announced later, and a listener that was taken back
  // hears nothing, so the count stays at 1.
  config.setRedrawChart(false)
  config.setGraphs(graphs)
  config.setRedrawChart(true)
  stop()
  config.setGraphs(graphs)
  expect(listener).toHaveBeenCalledTimes(1)
})

it('offers example graphs of what the log holds', () => {
  const labels = (mask: number, wanted?: string[]) =>
    GraphConfig.getExampleGraphConfigs(openLog({ fields_disabled_mask: String(mask) }), wanted).map(
      ({ label }) => label,
    )
  expect(labels(0)).toHaveLength(16)
  // The order is that of the catalogue, not of the request.
  expect(labels(0, ['Gyros', 'Motors'])).toEqual(['Motors', 'Gyros'])
  // Without PID terms.
  expect(labels(1)).not.toContain('PID Error')
})

it('finds the range of a field over all, what is seen, and what is marked', () => {
  const log = openLog()
  // The window runs from 50 to 150 microseconds, well before the second frame, which brings the
  // 40.
  const window = { getWindowCenterTime: () => 100, getWindowWidthTime: () => 100 }
  // Without an end mark the interval runs to the end of the log and so includes the last frame.
  const marks = { getMarkedInTime: () => 1000, getMarkedOutTime: () => null }
  expect(GraphConfig.getMinMaxForFieldDuringAllTimeInterval(log, 'own')).toEqual({
    min: 0,
    max: 40,
  })
  expect(GraphConfig.getMinMaxForFieldDuringWindowTimeInterval(log, window, 'own').max).toBe(0)
  expect(GraphConfig.getMinMaxForFieldDuringMarkedInterval(log, marks, 'own').max).toBe(40)
  // A field that the log lacks gets the fallback range.
  expect(GraphConfig.getMinMaxForFieldDuringAllTimeInterval(log, 'none').min).toBe(-500)
})
