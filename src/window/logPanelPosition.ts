export interface Point {
  x: number
  y: number
}

/** The size of an element in its own layout pixels, whatever it is scaled to. */
type Sized = Pick<HTMLElement, 'offsetWidth' | 'offsetHeight'>

const margin = 16

/** The point nearest to the wanted one at which the panel lies within the wrapper. */
export function clampPosition(point: Point, panel: Sized | null, wrapper: Sized | null): Point {
  if (!panel || !wrapper) return point
  const limit = (value: number, room: number) => Math.max(0, Math.min(value, room))
  return {
    x: limit(point.x, wrapper.offsetWidth - panel.offsetWidth),
    y: limit(point.y, wrapper.offsetHeight - panel.offsetHeight),
  }
}

/** The lower right corner, above the status bar. */
export const defaultPosition = (panel: Sized, wrapper: Sized | null, bar: Sized | null): Point => ({
  x: (wrapper?.offsetWidth ?? 0) - panel.offsetWidth - margin,
  y: (wrapper?.offsetHeight ?? 0) - panel.offsetHeight - (bar?.offsetHeight ?? 0) - margin,
})

/** How much larger than its layout the wrapper is drawn. */
export const drawnScale = (wrapper: HTMLElement | null): number =>
  (wrapper && wrapper.getBoundingClientRect().width / wrapper.offsetWidth) || 1
