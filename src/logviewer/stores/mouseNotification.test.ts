// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { mouseNotification } from './mouseNotification'

/**
 * jsdom lays nothing out, so the tests supply the measured boxes themselves.
 */
const box = (left: number, top: number, width: number, height: number) => () =>
  ({ left, top, width, height }) as DOMRect

/**
 * The container measures 200 pixels on the screen at any scale; only its `offsetWidth` shrinks, to
 * 160 at 1.25. The quotient of the two is how `show` finds the scale.
 */
function page(scale = 1) {
  document.body.innerHTML = '<div id="graph"></div><div id="mouseNotification"></div>'
  const [graph, container] = document.body.children as unknown as [HTMLElement, HTMLElement]
  graph.getBoundingClientRect = box(100, 50, 800, 400)
  container.getBoundingClientRect = box(0, 0, 200, 100)
  Object.defineProperty(container, 'offsetWidth', { value: 200 / scale })
  return container
}

beforeEach(() => void vi.useFakeTimers())

afterEach(() => void vi.useRealTimers())

it('shows one notice at a time, each for its full delay and without anything active', () => {
  const container = page()
  mouseNotification.show('#graph', 'first', { delay: 750 })
  // The first notice would end at 750 ms, 50 ms into the second. Its timer has to be cancelled, or
  // it could cut the later one short.
  vi.advanceTimersByTime(700)
  mouseNotification.show('#graph', '<h4>second</h4><img src="x" onerror="alert(1)">')
  vi.advanceTimersByTime(999)
  expect(container.children).toHaveLength(1)
  expect(container.textContent).toBe('second')
  expect(container.innerHTML).not.toContain('onerror')
  vi.advanceTimersByTime(1)
  expect(container.children).toHaveLength(0)
})

// At x = 890 the notice would start at 890 − 100 + 10 = 800, but is held at 800 − 200 − 10 = 590.
// Centred, it starts at (600 − 10) / 2 = 295.
it.each([
  [{ x: 150, y: 80 }, '60px', '40px'],
  [{ x: 890, y: 80 }, '590px', '40px'],
  [{ align: 'bottom right', margin: 0 }, '600px', '300px'],
  [{ align: 'middle center' }, '295px', '145px'],
  [{ align: 'top left' }, '10px', '10px'],
])('places it by %o', (options, left, top) => {
  const { style } = page()
  mouseNotification.show('#graph', 'text', options)
  expect(style).toMatchObject({ left, top })
})

// Screen distances are divided by the scale, the margin is not: (150 − 100) / 1.25 + 10 = 50, and
// 600 / 1.25 = 480 at the right edge.
it('places it in a scaled interface, too', () => {
  const { style } = page(1.25)
  mouseNotification.show('#graph', 'text', { x: 150, y: 80 })
  expect(style).toMatchObject({ left: '50px', top: '34px' })
  mouseNotification.show('#graph', 'text', { align: 'bottom right', margin: 0 })
  expect(style).toMatchObject({ left: '480px', top: '240px' })
})
