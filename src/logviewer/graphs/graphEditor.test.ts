// @vitest-environment jsdom
import type { DropdownMenuItem } from '@nuxt/ui'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { FlightLog } from '@/logviewer/model/flightLog'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { GraphConfig } from './graphConfig'
import { createGraphEditor, isPreciseRange, rangeStep, toGraph, type PenSetup } from './graphEditor'
import type { Grapher } from './grapher'
import { makeRangeMenu } from './rangeMenu'

// Translated labels come out as their keys, so the tests can find a menu item by a name such as
// 'graphRangeFull'.
vi.mock('@/shell/i18n', () => ({ t: (key: string) => key }))

/**
 * The five values of a row fill the columns from gyroADC[0] on; number and time of the frame come
 * before them. So own runs from -20 to 50, and baroAlt from 100 to 300, which the range menu shows
 * as 1 to 3.
 */
const names = ['loopIteration', 'time', 'gyroADC[0]', 'gyroADC[1]', 'gyroADC[2]', 'baroAlt', 'own']
const rows = [
  [0, 10, -5, 100, -20],
  [100, 30, 50, 300, 50],
]

/**
 * Opens the log, fits one graph with the given fields to it, and makes that graph editable as a
 * stored one. The grapher is handed over as a getter, so it may still be undefined while the
 * editor is built.
 */
function edit(...fields: { name: string; color?: string }[]) {
  const frames = rows.map((values, i) => frame('I', i, i * 1000, ...values))
  const log = new FlightLog(smallLog({ I: names }, frames))
  log.openLog(0)
  const config = new GraphConfig()
  config.adaptGraphs(log, [{ label: 'x', fields }])
  let grapher: Grapher | undefined
  const editor = createGraphEditor(log, config, () => grapher)
  const graph = editor.setUp(config.getGraphs()[0] ?? { label: '', fields: [] }, true)
  // Sets the variable that the getter reads, so an editor made earlier sees a window 10 µs wide
  // around this time.
  const watch = (center: number) =>
    (grapher = { getWindowCenterTime: () => center, getWindowWidthTime: () => 10 } as Grapher)
  return { editor, graph, watch }
}

beforeEach(() => setActivePinia(createPinia()))

it.each([
  [-500, 500, 10, false],
  [0, 20, 1, false],
  [0, 1.5, 0.1, false],
  [0, 0.3, 0.1, false],
  [-12.5, 100, 10, true],
  [0, NaN, 10, false],
])('moves the bounds of %d to %d by %d', (min, max, step, isPrecise) => {
  expect([rangeStep({ min, max }), isPreciseRange({ min, max })]).toEqual([step, isPrecise])
})

it('offers the fields of the log by family, and what the graphs use besides', () => {
  const { editor } = edit({ name: 'own' })
  // Number and time of the frames are hidden, and the name for all gyros goes before the first of
  // them. The field own is in the log and in a graph, but the list is free of duplicates.
  expect(editor.fields.map(({ value }) => value).slice(0, 6)).toEqual([
    'gyroADC[all]',
    'gyroADC[0]',
    'gyroADC[1]',
    'gyroADC[2]',
    'baroAlt',
    'own',
  ])
  expect(editor.fields[0]?.label).toBe('Gyros')
})

it('puts one pen for each field of a family in the place of the one that chose it', () => {
  const { editor, graph } = edit({ name: 'baroAlt' }, { name: 'own' }, { name: 'none' })
  const pen = editor.newPen(graph)
  graph.pens.push(pen)
  // A pen without a name is not stored. The field none has left no stored pen either, or it would
  // be counted here.
  expect(toGraph(graph).fields).toHaveLength(2)
  editor.chooseField(graph, pen, 'gyroADC[all]')
  // The new pen stood at place 2, so its three successors take the palette colours 2, 3 and 4.
  const colours = graph.pens.slice(2).map(({ name, color }) => [name, color])
  expect(colours).toEqual([
    ['gyroADC[0]', '#ffffb3'],
    ['gyroADC[1]', '#bebada'],
    ['gyroADC[2]', '#80b1d3'],
  ])
})

it('keeps colour and line of a pen that gets another field', () => {
  const { editor, graph } = edit({ name: 'gyroADC[0]', color: 'red' })
  const [pen] = graph.pens
  if (!pen) throw new Error('no pen')
  pen.lineWidth = 3
  // A single field is written into the same pen object, so the reference stays valid, and the
  // range becomes that of the new field.
  editor.chooseField(graph, pen, 'own')
  const curve = { power: 1, MinMax: { min: -20, max: 50 } }
  expect(toGraph(graph)).toEqual({
    label: 'x',
    height: 1,
    fields: [
      {
        name: 'own',
        smoothing: 0,
        curve,
        default: { smoothing: 0, ...curve },
        color: 'red',
        lineWidth: 3,
      },
    ],
  })
})

it('keeps pens that only other logs have, and families that nobody has changed', () => {
  const { editor } = edit()
  const fields = ['rssi', 'gyroADC[all]', 'sonarRaw', 'own'].map((name) => ({ name }))
  // The fields go straight to setUp, without being fitted to the log first, so rssi arrives as a
  // stored pen that yields nothing to edit.
  const graph = editor.setUp({ label: 'x', fields }, true)
  expect(graph.pens.map(({ name }) => name)).not.toContain('rssi')
  const kept = () => toGraph(graph).fields.map(({ name }) => name)
  // The fourth is left out of the comparison: own has a pen of the same name and is written out in
  // full.
  expect(toGraph(graph).fields.slice(0, 3)).toEqual(fields.slice(0, 3))
  // The three gyros take places 0 to 2, so place 3 is own. Removing it moves no other pen, and the
  // rest keeps its look.
  graph.pens.splice(3, 1)
  expect(kept()).toEqual(['rssi', 'gyroADC[all]', 'sonarRaw'])
  const [first] = graph.pens
  // Any change to one member alters the look of its family, which is then stored pen by pen.
  if (first) first.lineWidth = 2
  expect(kept()).toEqual(['rssi', 'gyroADC[0]', 'gyroADC[1]', 'gyroADC[2]', 'sonarRaw'])
  // The gyros had pens and lost them, so their family goes. The other two had none from the start,
  // so nothing about them has changed.
  graph.pens.length = 0
  expect(kept()).toEqual(['rssi', 'sonarRaw'])
  // A ready-made graph is stored as it is made for this log.
  const added = toGraph(editor.setUp({ label: 'x', fields }, false))
  // Without a recorded look no stored pen is kept: three gyros and own remain.
  expect(added.fields).toHaveLength(4)
})

describe('the range menu', () => {
  // Rounding removes the floating-point remainders that scaling leaves behind.
  const ranges = (pens: readonly PenSetup[]) =>
    pens.map(({ min, max }) => [min, max].map((end) => Number(end.toFixed(6))))

  // Takes the places of the chosen pens; without them nothing is selected. The first pen gets 0 to
  // 100, which differs from its full range, so a reset shows.
  function openMenu(chosen?: number[]) {
    const made = edit({ name: 'baroAlt' }, { name: 'own' })
    const { editor, graph } = made
    const [pen] = graph.pens
    if (!pen) throw new Error('no pen')
    Object.assign(pen, { min: 0, max: 100 })
    const changed = vi.fn()
    const selected = chosen && new Set(graph.pens.filter((_, i) => chosen.includes(i)))
    const menu = makeRangeMenu({ editor, pen, pens: graph.pens, selected, changed })
    // Walks down the submenus by label and selects the last item. Tells whether the item prevented
    // the default, which keeps the menu open.
    const press = (...path: string[]) => {
      let items = menu.flat()
      let item: DropdownMenuItem | undefined
      for (const label of path) {
        item = items.find((other) => other.label === label)
        items = (item?.children ?? []).flat() as DropdownMenuItem[]
      }
      const event = new Event('select', { cancelable: true })
      item?.onSelect?.(event)
      return event.defaultPrevented
    }
    return { ...made, press, changed, menu }
  }

  // Zooming out widens by a tenth around the centre: -20 to 50 has its centre at 15 and half a
  // width of 35, which becomes 38.5, hence -23.5 to 53.5. Centring takes the larger distance from
  // zero, here 50.
  it.each([
    ['graphRangeLikeThis', [0, 100], [0, 100]],
    ['graphRangeFull', [1, 3], [-20, 50]],
    ['graphRangeOneScale', [-20, 100], [-20, 100]],
    ['graphRangeCentered', [-100, 100], [-50, 50]],
    ['graphRangeZoomOut', [-5, 105], [-23.5, 53.5]],
    ['graphRangeDefault', [1, 3], [-20, 50]],
  ])('acts on all pens of the graph: %s', (label, ...expected) => {
    const { graph, press, changed } = openMenu()
    const staysOpen = press(label)
    expect(ranges(graph.pens)).toEqual(expected)
    expect(changed).toHaveBeenCalledTimes(1)
    expect(staysOpen).toBe(label.includes('Zoom'))
  })

  it('acts on one pen, or on the chosen ones', () => {
    const single = openMenu()
    single.press('Barometer', 'graphRangeCentered')
    expect(ranges(single.graph.pens)).toEqual([
      [-100, 100],
      [-20, 50],
    ])
    const chosen = openMenu([1])
    chosen.press('graphRangeCentered', 'graphRangeSetZeroOffset')
    // Own is the only chosen pen, so it copies its own range and stays as it was.
    chosen.press('graphRangeLikeThis', 'own')
    expect(ranges(chosen.graph.pens)).toEqual([
      [0, 100],
      [-50, 50],
    ])
  })

  it('fits ranges to what is seen, if anything is', () => {
    const { graph, press, watch } = openMenu([1])
    const fit = () => press('graphRangeSetFull', 'graphRangeWindowTime')
    expect(fit).toThrow('No grapher to read the time window from')
    // The window from 95 to 105 µs lies between the frames at 0 and 1000 µs. Only the value of the
    // first, -20, is found, and both bounds take it.
    watch(100)
    fit()
    expect(ranges(graph.pens)[1]).toEqual([-20, -20])
  })
})
