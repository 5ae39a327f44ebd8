// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { recordingCanvas } from '../../../test/recordingCanvas'
import { SeekBar } from './seekBar'

beforeEach(() => setActivePinia(createPinia()))

/** A bar of 105 pixels, of which the cursor leaves 100 for the log. */
function openBar() {
  const background = recordingCanvas()
  const create = document.createElement.bind(document)
  const bar = recordingCanvas(0, 0)
  vi.spyOn(document, 'createElement').mockImplementation((name: string) =>
    name === 'canvas' ? background.canvas : create(name),
  )
  // The bar creates its background while it is constructed, so the spy is needed only for this
  // line.
  const seekBar = new SeekBar(bar.canvas)
  vi.restoreAllMocks()
  // The interface is drawn at one and a half of its size.
  bar.canvas.getBoundingClientRect = () => ({ left: 20, width: 157.5 }) as DOMRect
  return { seekBar, bar, background }
}

it('seeks to where the pointer is, and never beyond the log', () => {
  const { seekBar, bar } = openBar()
  const seek = vi.fn()
  seekBar.onSeek = seek
  const point = (type: string, target: EventTarget, x: number) => {
    // Undoes the scale and the offset of the box: x = 50 gives clientX 95, and (95 − 20) · 105 /
    // 157.5 is 50 again.
    const event = new MouseEvent(type, { bubbles: true, clientX: 20 + 1.5 * x })
    target.dispatchEvent(Object.assign(event, { isPrimary: true }))
  }
  seekBar.resize(105, 50)
  point('pointerdown', bar.canvas, 50)
  point('pointerup', document, 50)
  // The limits are still NaN, so there is no time to seek to.
  expect(seek).not.toHaveBeenCalled()

  seekBar.setTimeRange(1000, 2000, 1000)
  point('pointerdown', bar.canvas, 2.5)
  // 99 pixels span the log: 52 gives 49.5 / 99, thus 1500, and 101.5 gives 2000. The other two lie
  // outside and are clamped to the limits.
  for (const x of [52, 101.5, 400, -400]) point('pointermove', document, x)
  point('pointerup', document, 0)
  point('pointermove', document, 50)
  expect(seek.mock.calls.flat()).toEqual([1000, 1500, 2000, 2000, 1000])
  seekBar.destroy()
  point('pointerdown', bar.canvas, 50)
  expect(seek).toHaveBeenCalledTimes(5)
})

it('draws activity, events and marks once, and the cursor at each repaint', () => {
  const { seekBar, bar, background } = openBar()
  seekBar.setTimeRange(0, 1000, 500)
  seekBar.setActivityRange(1000, 2000)
  seekBar.setActivity([0, 500, 990], [1000, 1500, 3000], { 1: true })
  seekBar.setInTime(100)
  seekBar.setOutTime(900)
  seekBar.resize(105, 50)
  const [ground, ...drawn] = background.given('fillRect')
  expect(ground).toEqual([0, 0, 105, 50])
  // A column stands for 10 microseconds. Entry 1 with its event holds from 500 to 980, which makes
  // 49 columns.
  expect(drawn.filter(([, , width, height]) => width === 1 && height === 50)).toHaveLength(49)
  const columns = drawn.filter(([, y, width]) => width === 1 && y === 50)
  const heights = columns.map(([, , , height]) => Number(height))
  // Bars have negative heights, and empty ones −0, which toEqual tells from 0; subtracting from 0
  // settles both. The strength 3000 is clamped to a full column.
  expect(heights.map((height) => 0 - height)).toEqual([
    ...Array<number>(50).fill(0),
    ...Array<number>(49).fill(25),
    50,
  ])
  expect(drawn.slice(-2)).toEqual([
    [0, 0, 12.5, 50],
    [92.5, 0, 12.5, 50],
  ])

  // Forgets the calls so far, so that only those of the two repaints count.
  background.calls.length = bar.calls.length = 0
  seekBar.setWindow(100)
  seekBar.repaint()
  seekBar.setCurrentTime(510)
  seekBar.repaint()
  expect(background.calls).toEqual([])
  // First what the cursor covered, then what it covered together with the window.
  expect(bar.given('drawImage').map(([, left, , width]) => [left, width])).toEqual([
    [49, 7],
    [46, 13],
  ])
  // Time 510 lies at 53.5. The cursor reaches 2.5 pixels to each side and the window of 100
  // microseconds 5.
  expect(bar.given('fillRect').slice(-2)).toEqual([
    [51, 0, 5, 50],
    [48.5, 0, 10, 50],
  ])
})

it('leaves out when nothing was logged', () => {
  const { seekBar, background } = openBar()
  seekBar.setTimeRange(0, 1000, 0)
  seekBar.setActivityRange(0, 50)
  seekBar.setActivity([0, 900], [50, 50], { 0: true }, [{ start: 105, end: 900 }])
  seekBar.resize(105, 50)
  const columns = background.given('fillRect').filter(([, y, width]) => width === 1 && y === 50)
  const places = columns.map(([x]) => Number(x) - 2.5)
  // The column at time 100 still comes before the pause, and the one at 900 is drawn again because
  // the pause ends there.
  expect(places).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 90, 91, 92, 93, 94, 95, 96, 97, 98, 99])
})
