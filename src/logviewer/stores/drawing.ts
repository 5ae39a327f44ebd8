import { useAppStore } from './app'

const colours = new Map<string, string>()

function readVariable(name: string): string {
  const root = document.querySelector('.blackbox-viewer-root') ?? document.documentElement
  const value = getComputedStyle(root).getPropertyValue(name).trim()
  // Empty means that the styles are not there yet.
  if (value) colours.set(name, value)
  return value
}

const getCSSVariable = (name: string) => colours.get(name) ?? readVariable(name)

/** The colours of the graphs, from the viewer's styles. Drawing asks many times for each. */
export const graphTheme = {
  getGraphBackground: () => getCSSVariable('--graph-background'),
  getGraphGrid: () => getCSSVariable('--graph-grid'),
  getGraphText: () => getCSSVariable('--graph-text'),
  getGraphTextSecondary: () => getCSSVariable('--graph-text-secondary'),
  getGraphAxis: () => getCSSVariable('--graph-axis'),
  isDarkTheme: () => useAppStore().darkThemeEnabled,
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
