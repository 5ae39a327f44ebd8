// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import { FlightLog } from '@/logviewer/model/flightLog'
import { useAppStore } from '@/logviewer/stores/app'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { quadFields } from '../../../test/logs/craft'
import { writeLog } from '../../../test/logs/generator'
import { recordingCanvas } from '../../../test/recordingCanvas'
import { AnalyserController, createAnalyser } from './analyserController'
import { ImportedCurves } from './importedCurves'
import { spectrumTypes, type SpectrumType } from './spectrumData'
import { SpectrumDataLoader } from './spectrumDataLoader'

/**
 * Runs the real analyser over a generated log of three seconds and judges it mostly by the texts
 * that it writes on a recording canvas. The bytes are written once, and open() makes a new log and
 * controller from them for a test. Reading the recorded texts also empties the record, so a test
 * reads once to discard what came before and again to see what a step drew. Timers are faked
 * because sliders take effect only after 100 ms of rest.
 */
const { bytes } = writeLog({
  seconds: 3,
  fields: quadFields,
  headers: {
    gyro_lowpass_hz: 250,
    gyro_soft_type: 1,
    dterm_lpf_hz: 0,
    yaw_lpf_hz: 100,
    gyro_notch_hz: '0,0',
    gyro_notch_cutoff: '0,0',
  },
})
const straight = new ExpoLookupCurve(0, 1, 1, 1)
const names = ['Gyro [roll]', 'Gyro [pitch]', 'Gyro [yaw]']

/** An analyser over a log, and what it has written on its canvas since it was last asked. */
function open(type: SpectrumType) {
  // The controller asks the settings for its type whenever it loads, so this decides what the
  // first plot computes.
  useSettingsStore().saveSetting('spectrumType', type)
  const log = new FlightLog(bytes)
  log.openLog(0)
  const { canvas, calls } = recordingCanvas(400, 300)
  // Its layers are drawn on canvases of their own.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(canvas.getContext)
  const graphCanvas = document.createElement('canvas')
  Object.assign(graphCanvas, { width: 1200, height: 800 })
  const analyser = new AnalyserController(log, graphCanvas, canvas)
  // The constructor sets no size; without this call the layout in the store would not be set
  // either.
  analyser.resize()
  return {
    analyser,
    canvas,
    // As in the viewer, a field is known by its index for the data and by its name for comparing.
    plot: (axis: number) =>
      analyser.plotSpectrum(
        log.getMainFieldIndexByName(`gyroADC[${axis}]`) ?? NaN,
        straight,
        names[axis] ?? '',
      ),
    // Gives the text, x and y of each fillText call and, like read, empties the record.
    readPlaces: () =>
      calls.splice(0).flatMap(([name, ...given]) => (name === 'fillText' ? [given] : [])),
    read: () => calls.splice(0).flatMap(([name, text]) => (name === 'fillText' ? [text] : [])),
  }
}

beforeEach(() => {
  // Settings are kept in localStorage, so a new pinia alone would not forget the type or limits of
  // the test before.
  localStorage.clear()
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('lies over the graphs where the pilot wants it', () => {
  open(spectrumTypes.FREQUENCY)
  // On graphs of 1200 by 800 this is 35 percent of the width and of the height, 2 percent from the
  // left and 60 percent from the top.
  expect(useGraphStore().analyserLayout).toEqual({ width: 420, height: 280, left: 24, top: 480 })
})

it('marks the filters of the header and the loudest frequency', () => {
  const { plot, read } = open(spectrumTypes.FREQUENCY)
  plot(0)
  const texts = read()
  expect(texts).toEqual(
    expect.arrayContaining([
      'Gyro [roll]',
      'GYRO LPF (BIQUAD) cutoff 250Hz',
      'YAW LPF cutoff 100Hz',
      'Max noise 213Hz',
    ]),
  )
  // The D-term cutoff of 0 and the notches at 0,0 in the header get no marks.
  expect(texts.join()).not.toMatch(/D-TERM|Notch/)
})

it('warns of a wrong data rate where no marker has its text', () => {
  // Mocked before open(), as the constructor already hands the warning to the renderer.
  vi.spyOn(FlightLog.prototype, 'isWrongLogRate').mockReturnValue(true)
  vi.spyOn(FlightLog.prototype, 'getActualLogRate').mockReturnValue(1000)
  const { plot, readPlaces } = open(spectrumTypes.FREQUENCY)
  plot(0)
  const places = readPlaces()
  const warning = places.find(([text]) => String(text).startsWith('THE ACTUAL'))
  expect(warning?.[0]).toMatch(/1000 : 2000$/)
  // No other text shares the height of the warning, so nothing can be written over it.
  expect(places.filter(([, , y]) => y === warning?.[2])).toEqual([warning])
})

it('shows the next log in the scales that the pilot set', () => {
  const view = useGraphStore().analyserView
  // Must precede open(), as the constructor reads the view just once.
  Object.assign(view, { zoomX: 200, segmentLength: 7 })
  const segments = vi.spyOn(SpectrumDataLoader.prototype, 'setPointsPerSegmentPSD')
  const { plot, read } = open(spectrumTypes.POWER_SPECTRAL_DENSITY)
  plot(0)
  // At 200 percent half of the 1000 Hz fills the width.
  expect(read()).toContain('500Hz')
  // The length is an exponent: 2 ** 7 = 128. Plotting must not set it again.
  expect(segments).toHaveBeenCalledExactlyOnceWith(128)
})

it('computes anew only what has changed', () => {
  const load = vi.spyOn(SpectrumDataLoader.prototype, 'load')
  const { analyser, plot } = open(spectrumTypes.FREQUENCY)
  // Each step is paired with the loads it may cause. A new field or type loads at once, while new
  // marks and refresh() only make the data stale, so the load falls to the next plot.
  const steps: [() => void, number][] = [
    [() => plot(0), 1],
    [() => plot(0), 0],
    [() => plot(1), 1],
    [() => analyser.setSpectrumType(spectrumTypes.POWER_SPECTRAL_DENSITY), 1],
    [() => analyser.setSpectrumType(spectrumTypes.POWER_SPECTRAL_DENSITY), 0],
    [() => plot(1), 0],
    [() => analyser.setInTime(4e6), 0],
    [() => plot(1), 1],
    [() => analyser.refresh(), 0],
    [() => plot(1), 1],
  ]
  for (const [step, loads] of steps) {
    // Counts start at zero for each step.
    load.mockClear()
    step()
    expect(load).toHaveBeenCalledTimes(loads)
  }
})

it('lays densities over each other, and takes out what is asked for twice', () => {
  const { analyser, plot, read } = open(spectrumTypes.POWER_SPECTRAL_DENSITY)
  const added = vi.spyOn(ImportedCurves.prototype, 'addCurve')
  const compare = (axis: number) => {
    // The request holds for the next plot only, so it is repeated for each field.
    analyser.prepareSpectrumForComparison()
    plot(axis)
  }
  plot(0)
  expect(analyser.isMultiSpectrum()).toBe(false)
  for (const axis of [1, 2]) compare(axis)
  // The first comparison adds two curves: the roll that was on show, before its data is replaced,
  // and then the pitch.
  expect(added.mock.calls.map(([, name]) => name)).toEqual(names)
  analyser.setSpectrumType(spectrumTypes.FREQUENCY)
  // The curves are kept, but they count only in the density view.
  expect(analyser.isMultiSpectrum()).toBe(false)
  analyser.setSpectrumType(spectrumTypes.POWER_SPECTRAL_DENSITY)
  // These two are already compared, so asking again removes them and leaves the roll.
  for (const axis of [2, 1]) compare(axis)
  expect(analyser.isMultiSpectrum()).toBe(true)
  // What was taken out is still selected, but what is left is on show.
  read()
  // The pitch is no longer among the curves, so the controller falls back to a field that is.
  plot(1)
  analyser.setOverdrawType(4)
  expect(read()).toContain(names[0])
  compare(0)
  expect(analyser.isMultiSpectrum()).toBe(false)
  // Neither the removals nor the fallback to the roll added a curve anew.
  expect(added).toHaveBeenCalledTimes(names.length)
})

it('keeps the compared density of the field on show in step with its data', () => {
  const { analyser, plot } = open(spectrumTypes.POWER_SPECTRAL_DENSITY)
  const added = vi.spyOn(ImportedCurves.prototype, 'addCurve')
  plot(0)
  analyser.prepareSpectrumForComparison()
  plot(1)
  // The renderer keeps its curves to itself; the spy recorded the object on which addCurve was
  // called.
  const [curves] = added.mock.contexts as ImportedCurves[]
  const findLengths = () => curves?.getCurves().map(({ points }) => points.length)
  expect(findLengths()).toEqual([256, 256])
  void analyser.setSegmentLength(7)
  vi.advanceTimersByTime(100)
  // Segments of 128 samples give 64 points. Only the pitch, whose data is loaded, follows; the
  // roll keeps its 256.
  expect(findLengths()).toEqual([256, 64])

  const [other, whole] = curves?.getCurves() ?? []
  // This marks the data as stale; the plot below computes it.
  analyser.setInTime(5e6)
  plot(1)
  const [kept, marked] = curves?.getCurves() ?? []
  // The very same object, so the other curve was not even rebuilt.
  expect(kept).toBe(other)
  expect(marked?.points).not.toEqual(whole?.points)
})

it('keeps what the pilot chose, and follows a slider once it rests', () => {
  const { analyser, plot, read } = open(spectrumTypes.FREQUENCY)
  plot(0)
  const shown = () => read().filter((text) => /^\d+Hz$/.test(String(text)))
  expect(shown()).toContain('1000Hz')
  // Three values within the rest time: each restarts the wait, so 150 and 400 are never drawn.
  for (const percent of [150, 400, 200]) void analyser.setZoomX(percent)
  expect(shown()).toEqual([])
  vi.advanceTimersByTime(100)
  expect(shown().at(-1)).toBe('500Hz')

  void analyser.setMinPSD(-60)
  vi.advanceTimersByTime(100)
  // A new pinia has to read the value back from localStorage, which proves that it was saved and
  // not just held in the store.
  setActivePinia(createPinia())
  expect(useSettingsStore().userSettings.psdHeatmapMin).toBe(-60)

  void analyser.setZoomX(500)
  // Destroying cancels the waiting zoom. Otherwise it would still draw 100 ms later, on an
  // analyser that is gone.
  analyser.destroy()
  read()
  vi.advanceTimersByTime(100)
  expect(read()).toEqual([])
})

it.each([
  [spectrumTypes.FREQUENCY, ['500Hz']],
  [spectrumTypes.POWER_SPECTRAL_DENSITY, ['500Hz', /^-?\d+dBm\/Hz$/]],
  [spectrumTypes.PIDERROR_VS_SETPOINT, ['50deg/sec', /^\d+\.\ddeg\/sec$/]],
])('reads view %i under the pointer while Shift is held', (type, readouts) => {
  const { canvas, plot, read } = open(type)
  plot(0)
  // The space left of the plot for each view, by the number of its type. The pointer is aimed at
  // the middle of what remains, hence 500 of 1000 Hz.
  const [margin = 0] = { 0: [0], 3: [25], 6: [50] }[type]
  read()
  const [clientX, clientY] = [margin + (canvas.width - margin) / 2, 100]
  // The interface is shown at half its size.
  canvas.getBoundingClientRect = () => ({ left: 0, top: 0, width: canvas.width / 2 }) as DOMRect
  const move = (shiftKey: boolean) =>
    canvas.dispatchEvent(
      new MouseEvent('mousemove', { clientX: clientX / 2, clientY: clientY / 2, shiftKey }),
    )
  move(false)
  // Without Shift and with no readout on show, a move does not draw at all.
  expect(read()).toEqual([])
  move(true)
  const texts = read()
  // The readouts are the only texts written, so a move of the pointer does not write the labels of
  // the axes again.
  expect(texts).toHaveLength(readouts.length)
  readouts.forEach((readout, i) => expect(texts[i]).toMatch(readout))
  expect(useGraphStore().spectrumShiftActive).toBe(true)
  // They go with the key, wherever the pointer is then.
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Shift' }))
  expect(useGraphStore().spectrumShiftActive).toBe(false)
  // The picture is drawn once more without a pointer, which leaves no readout.
  expect(read()).toEqual([])
})

it.each([
  [spectrumTypes.FREQUENCY, 'flight_sp'],
  [spectrumTypes.POWER_SPECTRAL_DENSITY, 'flight_psd'],
  [spectrumTypes.PSD_VS_RPM, ''],
])('names the export of view %i "%s"', (type, name) => {
  useAppStore().logFilename = 'flight.2024.bbl'
  // The name is cut at its first dot, so "2024" goes as well. An empty name means that the view
  // cannot be exported.
  expect(open(type).analyser.getExportedFileName()).toBe(name)
})

it('leaves the graphs without an analyser when it cannot be made', () => {
  expectErrors(/^Failed to create analyser/)
  // A canvas may refuse a context. The constructor then throws, and createAnalyser logs the error
  // and returns undefined.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null)
  const canvas = document.createElement('canvas')
  const log = new FlightLog(bytes)
  expect(createAnalyser(log, canvas, canvas)).toBeUndefined()
})
