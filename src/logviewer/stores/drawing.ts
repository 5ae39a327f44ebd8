import { useAppStore } from './app'

const colours = new Map<string, string>()

function readVariable(name: string): string {
  const root = document.querySelector('.blackbox-viewer-root') ?? document.body
  const value = getComputedStyle(root).getPropertyValue(name).trim()
  // Empty means that the styles are not there yet.
  if (value) colours.set(name, value)
  return value
}

const getCSSVariable = (name: string) => colours.get(name) ?? readVariable(name)

/**
 * The colours of the graphs, from the viewer's styles. Drawing asks many times for each. Pens and
 * labels were chosen for a dark ground and are darkened on a light one.
 */
export const graphTheme = {
  getGraphBackground: () => getCSSVariable('--graph-background'),
  getGraphGrid: () => getCSSVariable('--graph-grid'),
  getGraphText: () => getCSSVariable('--graph-text'),
  getGraphTextSecondary: () => getCSSVariable('--graph-text-secondary'),
  getGraphAxis: () => getCSSVariable('--graph-axis'),
  isDarkTheme: () => useAppStore().darkThemeEnabled,
  getPenColour: (colour: string) =>
    useAppStore().darkThemeEnabled
      ? colour
      : `oklch(from ${colour} min(l, 0.6) min(c * 1.5, 0.18) h / alpha)`,
  /** White lines become black. */
  getLineColour: (colour: string) =>
    useAppStore().darkThemeEnabled ? colour : colour.replace('255,255,255', '0,0,0'),
  getLabelColour: () =>
    useAppStore().darkThemeEnabled ? 'rgba(200,200,200,0.9)' : graphTheme.getGraphText(),
  /** For a new theme. */
  clearCache: () => colours.clear(),
}

interface RoundedRect {
  x: number
  y: number
  width: number
  height: number
  radius?: number
  fill?: boolean
  stroke?: boolean
}

export function drawRoundedRect(
  context: CanvasRenderingContext2D,
  { x, y, width, height, radius = 5, fill = true, stroke = true }: RoundedRect,
) {
  context.beginPath()
  context.roundRect(x, y, width, height, radius)
  if (fill) context.fill()
  if (stroke) context.stroke()
}
