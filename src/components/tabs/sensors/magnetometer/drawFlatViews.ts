/*
 * Draws the magnetometer samples on a flat canvas. `drawFlatView` sizes and clears the canvas,
 * sets what the drawings rely on, such as centered text and CSS pixels as units, and hands over to
 * `drawProjections` or `drawPolarChart`. Both read the same flat list of positions, three numbers
 * to a point, and paint from back to front. With no points yet, a waiting text takes their place.
 */
import { t } from '@/shell/i18n'
import { readCssVariable } from '@/shell/theme'
import { degToRad, radToDeg } from '@/shell/utilities'
import { ageHue, sphereRadius, type SamplePoints } from './sampleViews'

/** The samples on paper: from three sides, or as a chart of their directions. */

type Context = CanvasRenderingContext2D
type Draw = (context: Context, width: number, height: number, points: SamplePoints) => void

const white = (opacity: number) => `rgb(255 255 255 / ${opacity})`

function write(context: Context, text: string, x: number, y: number, color: string, font: string) {
  context.fillStyle = color
  context.font = font
  context.fillText(text, x, y)
}

function circle(context: Context, x: number, y: number, radius: number) {
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.stroke()
}

/**
 * `across` and `up` are places within a point's three numbers, and also pick the axis names and
 * colors.
 */
const sides = [
  { name: 'XY', across: 0, up: 1 },
  { name: 'XZ', across: 0, up: 2 },
  { name: 'YZ', across: 1, up: 2 },
] as const
const axisColors = ['--scene-axis-x', '--scene-axis-y', '--scene-axis-z'] as const
const axisNames = ['X', 'Y', 'Z'] as const

const drawProjections: Draw = (context, width, height, { positions, count }) => {
  // Three squares with gaps of 8 between them and 8 left at either side: a width of 632 gives 200
  // each, if the height allows it.
  const size = Math.min((width - 32) / 3, height - 16)
  const radius = size / 2 - 16
  // The outer circle stands for 1.3 sphere radii, so that points somewhat outside the dashed
  // sphere still fall within it.
  const scale = radius / (sphereRadius * 1.3)
  const left = (width - 3 * size - 16) / 2
  const marker = readCssVariable('--scene-marker')
  sides.forEach(({ name, across, up }, i) => {
    const [x, y] = [left + i * (size + 8) + size / 2, height / 2]
    context.strokeStyle = white(0.2)
    circle(context, x, y, radius)
    context.setLineDash([4, 4])
    context.strokeStyle = white(0.4)
    circle(context, x, y, sphereRadius * scale)
    context.setLineDash([])
    context.strokeStyle = marker
    context.beginPath()
    context.moveTo(x - 4, y)
    context.lineTo(x + 4, y)
    context.moveTo(x, y - 4)
    context.lineTo(x, y + 4)
    context.stroke()
    for (let point = 0; point < count; point++) {
      context.fillStyle = `hsl(${Math.round(ageHue(point, count) * 360)} 100% 50%)`
      const [a = 0, b = 0] = [positions[point * 3 + across], positions[point * 3 + up]]
      // Canvas y grows downwards, so `b` is taken off; the 1 centers the small square on its
      // point.
      context.fillRect(x + a * scale - 1, y - b * scale - 1, 2, 2)
    }
    const font = 'bold 11px sans-serif'
    write(context, axisNames[across], x, y + radius + 10, readCssVariable(axisColors[across]), font)
    write(context, axisNames[up], x - radius - 8, y, readCssVariable(axisColors[up]), font)
    write(context, name, x, y - radius - 10, white(0.6), '11px sans-serif')
  })
}

const rings = 6
const sectors = 36

const drawPolarChart: Draw = (context, width, height, { positions, count }) => {
  const bins = new Uint16Array(rings * sectors)
  for (let point = 0; point < count; point++) {
    const [x = 0, y = 0, z = 0] = positions.subarray(point * 3, point * 3 + 3)
    const azimuth = radToDeg(Math.atan2(y, x))
    const elevation = radToDeg(Math.atan2(z, Math.hypot(x, y)))
    // `atan2` gives -180 to 180, so a full turn is added before the division: -5° falls into
    // sector 35, and 180° into 54 % 36 = 18.
    const sector = Math.floor((azimuth + 360) / 10) % sectors
    // Straight up, 90°, would give ring 6, one too many, and so joins ring 5. Ring 0, the lowest
    // elevations, lies in the middle.
    const ring = Math.min(rings - 1, Math.floor((elevation + 90) / 30))
    const bin = ring * sectors + sector
    bins[bin] = (bins[bin] ?? 0) + 1
  }
  // At least 1, which keeps the division below from being by zero.
  const most = Math.max(1, ...bins)
  const [x, y, outer] = [width / 2, height / 2, Math.min(width, height) / 2 - 30]
  // Canvas angles start at the right and run clockwise. Taking off 90° puts X+ at the top and Y+
  // at the right, where the labels stand.
  const turn = (sector: number) => degToRad(sector * 10 - 90)
  bins.forEach((samples, bin) => {
    const [ring, sector] = [Math.floor(bin / sectors), bin % sectors]
    const density = samples / most
    // From red for few samples to a brighter green for the fullest bin; empty ones stay dark.
    context.fillStyle = samples
      ? `hsl(${120 * density} 85% ${25 + 30 * density}%)`
      : 'rgb(31 31 46)'
    context.beginPath()
    context.arc(x, y, ((ring + 1) * outer) / rings, turn(sector), turn(sector + 1))
    // Runs back along the inner edge, so that the two arcs enclose one piece of the ring.
    context.arc(x, y, (ring * outer) / rings, turn(sector + 1), turn(sector), true)
    context.fill()
  })
  context.strokeStyle = white(0.15)
  context.lineWidth = 0.5
  for (let ring = 1; ring <= rings; ring++) circle(context, x, y, (ring * outer) / rings)
  for (let ring = 0; ring < rings; ring++) {
    const middle = ((ring + 0.5) * outer) / rings
    // The elevation at the middle of a ring: -75° for ring 0, 75° for ring 5.
    write(context, `${ring * 30 - 75}°`, x + 12, y - middle, white(0.6), '9px sans-serif')
  }
  const font = 'bold 12px sans-serif'
  const [north, east] = [readCssVariable('--scene-axis-x'), readCssVariable('--scene-axis-y')]
  const far = outer + 16
  write(context, 'X+', x, y - far, north, font)
  write(context, 'X-', x, y + far, north, font)
  write(context, 'Y+', x + far, y, east, font)
  write(context, 'Y-', x - far, y, east, font)
}

export function drawFlatView(
  canvas: HTMLCanvasElement,
  mode: 'projection' | 'polar',
  points: SamplePoints,
): void {
  const context = canvas.getContext('2d')
  const { clientWidth: width, clientHeight: height } = canvas
  // A canvas that is not laid out has no width, and there is nothing to draw on.
  if (!context || width === 0) return
  const ratio = Math.min(devicePixelRatio, 2)
  // Setting the size clears the canvas and resets its context, so the scale below does not add up
  // from one drawing to the next, and line width and dashes start afresh.
  canvas.width = width * ratio
  canvas.height = height * ratio
  context.scale(ratio, ratio)
  context.fillStyle = readCssVariable('--scene-background')
  context.fillRect(0, 0, width, height)
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  if (points.count === 0) {
    const text = t('magVizWaitingForData')
    write(context, text, width / 2, height / 2, white(0.6), '14px sans-serif')
  } else {
    const draw = mode === 'polar' ? drawPolarChart : drawProjections
    draw(context, width, height, points)
  }
}
