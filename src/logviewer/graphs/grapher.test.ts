// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { FlightLog } from '@/logviewer/model/flightLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import * as analyserController from '@/logviewer/spectrum/analyserController'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { recordingCanvas } from '../../../test/recordingCanvas'
import { flightState, quadFields } from '../../../test/logs/craft'
import { startTime, writeLog } from '../../../test/logs/generator'
import { GraphConfig } from './graphConfig'
import { Grapher } from './grapher'

/**
 * At 1000 µs a loop, half a second is 500 iterations. The events at 0.94 and 1.2 s are the ones
 * whose labels are checked below.
 */
const { bytes } = writeLog({
  seconds: 2,
  looptime: 1000,
  fields: quadFields,
  slow: flightState,
  events: [
    { at: 0.3, code: 30, payload: [3, 1] },
    { at: 0.94, code: 13, payload: [1, 120] },
    { at: 1.2, code: 15, payload: [4] },
  ],
})
const log = new FlightLog(bytes)
log.openLog(0)
/**
 * Times of the log are in microseconds.
 */
const second = 1_000_000

// Settings and marks live in the stores and in local storage, so both start afresh for each test.
// Canvases without a context of their own get null, which also keeps WebGL from starting.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null)
})

const pane = (label: string, name: string, height = 1, smoothing = 5000) => ({
  label,
  height,
  fields: [{ name, smoothing, curve: { power: 0.3, MinMax: { min: -500, max: 500 } } }],
})

/**
 * Opens two panes with heights of 1 to 3, the second asking for a smoothing far beyond reason. The
 * options are the seventh parameter of the constructor.
 */
function openGraphs(options: ConstructorParameters<typeof Grapher>[6] = {}) {
  const [graph, sticks, craft, analyser] = [1, 2, 3, 4].map(() => recordingCanvas())
  if (!graph || !sticks || !craft) throw new Error('no canvas')
  const config = new GraphConfig([pane('Gyros', 'gyroADC[0]'), pane('PIDs', 'axisP[0]', 3, 1e12)])
  const grapher = new Grapher(
    log,
    config,
    graph.canvas,
    sticks.canvas,
    craft.canvas,
    analyser?.canvas,
    options,
  )
  // Reads the record when called, so it holds the texts of every picture drawn since the canvas
  // was made or its calls were emptied.
  const texts = () => graph.given('fillText').map(([text]) => text)
  return { grapher, config, graph, sticks, craft, texts }
}

it('shows a window around the playhead whose width the zoom decides', () => {
  const { grapher, texts } = openGraphs()
  // The recorder is up to 2 µs late.
  grapher.render(startTime + 0.5 * second + 2)
  // The readout shows milliseconds, so the 2 µs of delay do not appear in it.
  expect(texts()).toEqual(expect.arrayContaining(['Gyros', 'PIDs', '#0000500', '00:00.500']))
  expect(grapher.getWindowCenterTime()).toBe(startTime + 0.5 * second + 2)
  const widths = [1, 2, 3].map((factor) => {
    grapher.setGraphZoom(factor)
    return grapher.getWindowWidthTime()
  })
  // Widths are rounded to whole microseconds: a third of a second becomes 333_333.
  expect(widths).toEqual([1_000_000, 500_000, 333_333])
})

it('stacks the panes by their heights', () => {
  const { grapher, graph } = openGraphs()
  grapher.resize(1000, 400)
  grapher.render(startTime)
  // Heights of 1 and 3 share 400 pixels as 100 and 300. Each pane is drawn from its middle: 50,
  // and 100 + 150 = 250.
  expect(graph.given('translate')).toEqual([
    [0, 50],
    [0, 250],
  ])
})

it('gives a lone pane all the room, and still knows the others', () => {
  const { grapher, graph, texts } = openGraphs({ drawTime: false })
  useGraphStore().loneGraph = 1
  // Panes are laid out only here, so the choice of a lone one would have no effect on the picture
  // without this call.
  grapher.refreshGraphConfig()
  grapher.resize(1000, 400)
  grapher.render(startTime)
  expect(graph.given('translate')).toEqual([[0, 200]])
  expect(texts()).not.toContain('Gyros')
})

it('smooths as the pens ask for, within reason, unless the pilot wants none', () => {
  const smooth = vi.spyOn(log, 'setFieldSmoothing')
  openGraphs({ graphSmoothOverride: false })
  // The 1e12 asked for axisP[0] is cut to a second. It comes first here, although its pane is the
  // second.
  expect(Object.values(smooth.mock.lastCall?.[0] ?? {})).toEqual([1_000_000, 5000])
  openGraphs({ graphSmoothOverride: true })
  expect(Object.values(smooth.mock.lastCall?.[0] ?? {})).toEqual([0, 0])
})

it('places sticks and craft by their middle, inside the graphs', () => {
  const { grapher, sticks, craft } = openGraphs({ craft: { left: '2%', top: '48%', size: '40%' } })
  grapher.resize(1000, 600)
  // The sticks take 30% of the width, and half of 30% of the height: 600 × 0.3 / 2 = 90.
  expect(sticks.canvas).toMatchObject({ width: 300, height: 90 })
  expect(sticks.canvas.style).toMatchObject({ left: '600px', top: '75px' })
  expect(craft.canvas).toMatchObject({ width: 240, height: 240 })
  // The craft's middle is at 20 and 288 pixels, and half its side is 120. That would put its left
  // edge at -100, which is held at 0, and its top at 168.
  expect(craft.canvas.style).toMatchObject({ left: '0px', top: '168px' })
})

it('draws overlays only while they are shown, in 2D where there is no WebGL', () => {
  const { grapher, sticks, craft } = openGraphs()
  useSettingsStore().saveAll({ drawSticks: false, drawCraft: false })
  // Setting up may already have drawn something, so the records are emptied before the picture
  // that counts.
  sticks.calls.length = craft.calls.length = 0
  grapher.render(startTime + second)
  expect([sticks.calls, craft.calls]).toEqual([[], []])
  useSettingsStore().saveAll({ drawSticks: true, drawCraft: true })
  // For the craft this is the first picture, as the one before was drawn with it hidden. It is put
  // off here and asks for another picture instead.
  grapher.render(startTime + second)
  expect(sticks.given('arc')).toHaveLength(2)
  // The craft keeps nobody waiting for his first graphs.
  expect(craft.calls).toEqual([])
  grapher.render(startTime + second)
  // The hub, and two discs for each motor.
  expect(craft.given('arc')).toHaveLength(9)
})

it('follows a drag until the pointer is let go, and no longer than it lives', () => {
  const { grapher, graph } = openGraphs()
  const seek = vi.fn()
  grapher.onSeek = seek
  // The page position and the primary flag are set by hand, since a plain mouse event does not
  // take them from its options.
  const point = (type: string, target: EventTarget, pageX: number, button = 0) => {
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, button })
    Object.defineProperties(event, { pageX: { value: pageX }, isPrimary: { value: true } })
    target.dispatchEvent(event)
  }
  // Another button than the main one starts no drag.
  point('pointerdown', graph.canvas, 500, 2)
  point('pointermove', document, 400)
  expect(seek).not.toHaveBeenCalled()

  point('pointerdown', graph.canvas, 500)
  point('pointermove', document, 400)
  point('pointermove', document, 450)
  point('pointerup', document, 450)
  point('pointermove', document, 0)
  // The box is 1000 pixels wide and shows a second, so 100 pixels to the left are 100_000 µs
  // later. The next step counts from the last position, not from the press: 50 pixels back give
  // -50_000.
  expect(seek.mock.calls).toEqual([[100_000], [-50_000]])

  // Destroying in the middle of a drag must end it and also stop new ones from starting, so the
  // count stays at two.
  point('pointerdown', graph.canvas, 500)
  grapher.destroy()
  point('pointermove', document, 0)
  point('pointerdown', graph.canvas, 500)
  point('pointermove', document, 0)
  expect(seek).toHaveBeenCalledTimes(2)
})

describe('what happened', () => {
  // Picks out the labels of events, marker and bookmarks. Pane names such as Gyros have nothing
  // after the word, so they are passed over.
  const labels = ({ texts }: ReturnType<typeof openGraphs>) =>
    texts().filter((text) => /[A-Z]\w+[ :]|ms |^\d$/.test(String(text)))

  it('labels the events from shortly before the window to its end, each below the one before', () => {
    const opened = openGraphs()
    // From 1 s on.
    opened.grapher.render(startTime + 1.5 * second)
    // The event at 0.94 s lies just before the window but within the margin, as its label may
    // reach into the picture. The one at 0.3 s is too far back.
    expect(labels(opened)).toEqual(['RC Rate = 0.6', 'Disarm: SWITCH'])
    const heights = opened.graph
      .given('fillText')
      .filter(([text]) => /RC Rate|Disarm/.test(String(text)))
      .map(([, , y]) => y)
    expect(heights).toEqual([18, 36])
  })

  // The distance is the playhead at 500 ms less the marker: 250 ms for the first, whose inverse is
  // 4 Hz. At a distance of zero there is no frequency to show.
  it.each([
    [250, ['Marker:00:00.250', '00:00.250ms 4Hz', '3'], ['left', 'right', 'left']],
    [750, ['Marker:00:00.750', '-00:00.250ms -4Hz', '3'], ['right', 'left', 'left']],
    [500, ['Marker:00:00.500', '00:00.000ms ', '3'], ['right', 'left', 'left']],
  ])('tells how far a marker at %i ms is, and numbers the bookmarks', (at, texts, sides) => {
    const opened = openGraphs({ drawTime: false })
    Object.assign(useGraphStore(), { hasMarker: true, markerTime: log.getMinTime() + at * 1000 })
    // Bookmarks are numbered by their place in the list, gaps included, so the one inside the
    // window is 3 and not 1.
    useWorkspaceStore().bookmarkTimes = [0, null, undefined, log.getMinTime() + 1000, 9 * second]
    opened.grapher.render(log.getMinTime() + 500_000)
    expect(labels(opened).slice(-3)).toEqual(texts)
    expect(opened.graph.given('set textAlign').slice(-3).flat()).toEqual(sides)
  })

  it('darkens what lies outside the marks', () => {
    const { grapher, graph } = openGraphs()
    // Empties the record first, so that only the rectangles of one new picture are returned.
    const shades = () => {
      graph.calls.length = 0
      grapher.render(startTime + second)
      return graph.given('fillRect')
    }
    expect(shades()).toEqual([])
    grapher.setInTime(startTime + 0.6 * second)
    grapher.setOutTime(startTime + 1.4 * second)
    // The window runs from 0.5 to 1.5 s over 1000 pixels, which puts the marks at 100 and 900.
    expect(shades()).toEqual([
      [0, 0, 100, 600],
      [900, 0, 100, 600],
    ])
    grapher.setDrawInOutRegion(false)
    expect(shades()).toEqual([])
  })

  it('clears the mark that another one overtakes', () => {
    const { grapher } = openGraphs()
    const marks = () => [grapher.getMarkedInTime(), grapher.getMarkedOutTime()]
    // Marks at the same time leave no region between them, so the one set last stays and the other
    // goes.
    grapher.setOutTime(100)
    grapher.setInTime(100)
    expect(marks()).toEqual([100, null])
    grapher.setOutTime(50)
    expect(marks()).toEqual([null, 50])
  })
})

it('drives the analyser, which may fail without stopping the graphs', () => {
  // Plotting fails every time, so each picture below also shows that the error is caught.
  const analyser = {
    plotSpectrum: vi.fn(() => {
      throw new Error('no samples')
    }),
    setInTime: vi.fn(),
    setOutTime: vi.fn(),
    prepareSpectrumForComparison: vi.fn(),
    removeImportedSpectrums: vi.fn(),
    isMultiSpectrum: vi.fn(() => true),
    setFullscreen: vi.fn(),
    resize: vi.fn(),
    destroy: vi.fn(),
  }
  // This must come before the graphs are opened, because the constructor creates the analyser.
  vi.spyOn(analyserController, 'createAnalyser').mockReturnValue(analyser as never)
  expectErrors(/^Cannot plot analyser/)
  const { grapher, config, texts } = openGraphs({ drawLapTimer: true })
  Object.assign(config, { selectedFieldName: 'axisP[0]' })
  grapher.render(startTime + second)
  expect(analyser.plotSpectrum).not.toHaveBeenCalled()

  useGraphStore().hasAnalyser = true
  grapher.render(startTime + second)
  const field = log.getMainFieldIndexByName('axisP[0]')
  // The index comes from the log and not from the place of the pen, so it stays the same when
  // panes move.
  expect(analyser.plotSpectrum).toHaveBeenCalledExactlyOnceWith(field, expect.anything(), null)
  // The lap timer is drawn after the analyser, so its text proves that the failure did not end the
  // picture.
  expect(texts().at(-1)).toBe('00:00.000')

  // What was chosen is a field: its pen may move, or leave the graphs.
  for (const graphs of [
    [pane('PIDs', 'axisP[0]'), pane('Gyros', 'gyroADC[0]')],
    [pane('', 'time')],
  ]) {
    // Setting graphs makes the grapher lay out its panes again. In the first round the pen is
    // found by name at its new place; in the second it is gone, and the last one analysed stays.
    config.setGraphs(graphs)
    grapher.render(startTime + second)
    expect(analyser.plotSpectrum).toHaveBeenLastCalledWith(field, expect.anything(), null)
  }

  // A comparison keeps the imported spectrums; opening the analyser without one removes them.
  grapher.setDrawAnalyser(true, true)
  expect(analyser.removeImportedSpectrums).not.toHaveBeenCalled()
  grapher.setDrawAnalyser(true)
  expect(analyser.prepareSpectrumForComparison).toHaveBeenCalledTimes(1)
  expect(analyser.removeImportedSpectrums).toHaveBeenCalledTimes(1)
  grapher.destroy()
  expect(analyser.destroy).toHaveBeenCalledTimes(1)
})
