/*
 * Paints the rate curves of roll, pitch and yaw on one canvas, and on another the labels and stick
 * marks that lie over them. Both exported functions first empty their canvas, so sharing one would
 * wipe the curves. Both scale by the highest maximum of the three axes, which makes heights on the
 * two agree. Labels are drawn one after another, each giving way to those already placed, so their
 * order matters.
 */
import { RATES_TYPE } from '@/msp/board/firmwareTables'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { readCssVariable } from '@/shell/theme'
import { ratesForAxis } from '../shared/rateCurve'
import type { Axis, RateCurve } from '../shared/rateCurve'

/**
 * The rate curves, and over them what moves with the sticks. Both are drawn on a square that the page
 * stretches: from left to right, one of its pixels is a microsecond of the stick.
 */
const side = 1000

const axisNames = ['roll', 'pitch', 'yaw'] as const
/** Lies over the curves, and lets them through. */
const tints: Record<Axis, string> = {
  roll: '226, 71, 97',
  pitch: '73, 199, 71',
  yaw: '71, 122, 199',
}

/**
 * Assigning a canvas size clears it and resets the context, even when the size stays the same.
 * Transforms, fonts and colours of the last drawing are gone, so scales do not add up from one
 * redraw to the next.
 */
function empty({ canvas }: CanvasRenderingContext2D) {
  canvas.width = side
  canvas.height = side
}

function readRates(curve: RateCurve) {
  const rates = curve.getCurrentRates()
  const ofAxes = axisNames.map((axis) => {
    const ofAxis = ratesForAxis(rates, axis)
    return { axis, rates: ofAxis, max: curve.getMaxAngularVel(ofAxis) ?? 0 }
  })
  return { ofAxes, highest: Math.max(...ofAxes.map(({ max }) => max)) }
}

export function drawRateCurves(context: CanvasRenderingContext2D, curve: RateCurve): void {
  empty(context)
  const { ofAxes, highest } = readRates(curve)
  const top = curve.setMaxAngularVel(highest)

  context.strokeStyle = readCssVariable('--rates-label-color')
  context.lineWidth = 4
  context.beginPath()
  context.moveTo(0, side / 2)
  context.lineTo(side, side / 2)
  context.moveTo(side / 2, 0)
  context.lineTo(side / 2, side)
  context.stroke()

  // Two pixels on the page: with a canvas shown 500 wide, 2 * 1000 / 500 = 4 units.
  context.lineWidth = (2 * side) / context.canvas.clientWidth
  ofAxes.forEach(({ axis, rates }, i) => {
    // Without save and restore the shifts would add up: yaw would get -4 + 4 = 0 and lie on roll
    // again.
    context.save()
    // Beside each other, so that equal curves are all seen.
    context.translate(0, [0, -4, 4][i] ?? 0)
    context.strokeStyle = readCssVariable(`--rates-curve-${axis}`)
    curve.draw(rates, top, context)
    context.restore()
  })
}

interface Label {
  text: string
  /**
   * A pointer's is on the square; the others are already in the units that the context is scaled
   * to.
   */
  x: number
  y: number
  axis: Axis
  /** Points at its height on the right edge. */
  isPointer?: boolean
}

/** Draws labels so that they do not cover each other. */
function createLabels(context: CanvasRenderingContext2D, textSize: number, stretch: number) {
  const placed: { left: number; right: number; top: number; bottom: number }[] = []
  const textColour = readCssVariable('--ui-text-highlighted')
  const height = 1.5 * textSize
  const pointerLength = 125
  const corner = 10

  // Moves a label off those already placed, which are tried in drawing order. With a height of 36,
  // a first label at 100 fills 95 to 141 with its margin; one wanted at 110 in the same columns
  // goes down to 141.
  function findRoom(left: number, right: number, wanted: number) {
    let y = Math.min(Math.max(wanted, 0), side)
    for (const other of placed) {
      const isWithin = (x: number) => x >= other.left && x <= other.right
      const isBeside = (y: number) => y >= other.top && y <= other.bottom
      if (!(isWithin(left) || isWithin(right)) || !(isBeside(y) || isBeside(y + height))) continue
      const hasRoomAbove = y <= (other.bottom - other.top) / 2 && other.top - height > 0
      y = hasRoomAbove ? other.top - height : other.bottom
    }
    return y
  }

  return function drawLabel({ text, x: at, y: tip, axis, isPointer }: Label) {
    const width = context.measureText(text).width * 1.2
    const left = isPointer ? at / stretch - (width + pointerLength) : at
    const right = left + width
    const top = findRoom(left, right, tip - height / 2)
    const bottom = top + height
    placed.push({ left, right, top: top - 5, bottom: bottom + 5 })

    context.fillStyle = `rgba(${tints[axis]}, 0.4)`
    context.strokeStyle = `rgba(${tints[axis]}, 0.6)`
    context.lineWidth = 1
    context.beginPath()
    context.moveTo(left + corner, top)
    context.lineTo(right - corner, top)
    context.quadraticCurveTo(right, top, right, top + corner)
    if (isPointer) {
      const foot = (height - 2 * corner) / 6
      context.lineTo(right, top + corner + foot)
      // The tip stays at the wanted height even when the label had to move, so it still shows the
      // right rate.
      context.lineTo(right + pointerLength, tip)
      context.lineTo(right, bottom - corner - foot)
    }
    context.lineTo(right, bottom - corner)
    context.quadraticCurveTo(right, bottom, right - corner, bottom)
    context.lineTo(left + corner, bottom)
    context.quadraticCurveTo(left, bottom, left, bottom - corner)
    context.lineTo(left, top + corner)
    context.quadraticCurveTo(left, top, left + corner, top)
    context.closePath()
    context.fill()
    context.stroke()

    context.fillStyle = textColour
    context.textAlign = 'center'
    context.fillText(text, left + width / 2, top + (height + textSize) / 2 - 4)
  }
}

/** How fast the craft turns: at most, and where the sticks are. */
export function drawRateLabels(context: CanvasRenderingContext2D, curve: RateCurve): void {
  // Done before the return below, so that old labels do not stay when no rate is left.
  empty(context)
  const { rc, rcTuning, advancedTuning } = useFlightControllerStore()
  const { ofAxes, highest } = readRates(curve)
  // Without a rate there is no scale, either.
  if (!(highest > 0)) return
  const top = curve.setMaxAngularVel(highest)

  const { clientWidth, clientHeight } = context.canvas
  // From here on a pixel is as wide as high, so that texts keep their shape.
  const stretch = clientHeight / clientWidth
  // On a page area of 800 by 400 the stretch is 0.5, and the right edge lies at 2000.
  const right = side / stretch
  // Below 400 pixels of height the font grows as the page shrinks it: at 200 it is 48 units, as
  // tall on the page as 24 at 400.
  const fontSize = 24 * Math.max(1, 400 / clientHeight)
  const textSize = Math.trunc(fontSize)
  context.font = `${fontSize}pt Verdana, Arial, sans-serif`
  context.scale(stretch, 1)

  const write = (text: string, x: number, y: number) => {
    context.fillStyle = readCssVariable('--rates-label-color')
    context.textAlign = 'right'
    context.fillText(text, x, y)
  }
  write(`${top.toFixed(0)} deg/s`, (side / 2 - 10) / stretch, 1.2 * textSize)

  // Sorted in a copy, because the sticks and the angle labels below count on roll, pitch, yaw. The
  // fastest comes first and gets its place before the others. With top 1000, a maximum of 670
  // points at 500 / 1000 * 330 = 165, and one of 0 at the middle line.
  const labels: Label[] = [...ofAxes]
    .sort((a, b) => b.max - a.max)
    .map(({ axis, max }) => ({
      text: `${max.toFixed(0)} deg/s`,
      x: side,
      y: (side / 2 / top) * (top - max),
      axis,
      isPointer: true,
    }))

  const sticks = rc.channels.slice(0, 3)
  if (sticks.length === 3 && sticks.every((stick) => stick !== 0)) {
    context.save()
    context.scale(1 / stretch, 1)
    ofAxes.forEach(({ axis, rates }, i) => {
      const colour = readCssVariable(`--rates-stick-${axis}`)
      const rate = curve.drawStickPosition(sticks[i] ?? undefined, rates, top, context, colour)
      labels.push({ text: `${rate} deg/s`, x: 10, y: 150 + 100 * i, axis })
    })
    context.restore()
  }

  const drawLabel = createLabels(context, textSize, stretch)
  if (rcTuning.rates_type === RATES_TYPE.ACTUAL) {
    write('Angle Mode', right - 10 / stretch, side - 250)
    // In this mode the stick sets an angle, along the same curve.
    const limit = advancedTuning.levelAngleLimit || 60
    // Yaw has no angle to hold. With an rcRate of 70, a maximum of 670 and a limit of 60, the text
    // is 6.3...60.
    ofAxes.slice(0, 2).forEach(({ axis, rates, max }, i) => {
      const text = `${((rates.rcRate / max) * limit).toFixed(1)}...${limit}`
      const width = Math.ceil(context.measureText(text).width)
      drawLabel({ text, x: right - width - 40 / stretch, y: side - 150 - 50 * i, axis })
    })
  }
  labels.forEach(drawLabel)
}
