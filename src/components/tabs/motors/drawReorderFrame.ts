/*
 * Draws a frame with its propellers, arms and direction arrow, and colours the discs by the state
 * of the reordering. Frame coordinates are fractions of `size` around the centre, so the context
 * must have its origin in the middle of the square. The order of the layers matters, since each
 * one is painted over, or acts on, those before it.
 */
import { ArmWidth } from '@/components/craft/reorderFrames'
import type { ReorderFrame } from '@/components/craft/reorderFrames'

const FrameColor = 'rgb(186, 186, 186)'
const PropEdgeColor = 'rgb(255, 187, 0)'
const PropEdgeLineWidth = 3
const MotorReadyColor = 'rgba(0,128,0,0.4)'
const MotorMouseHoverColor = 'rgba(255, 187, 0, 0.4)'
const MotorSpinningColor = 'rgba(255, 0, 0, 0.4)'
const ArrowColor = 'rgb(182,67,67)'

/** Points to the front. */
const DirectionArrowPoints = [
  [-0.03, 0.11],
  [-0.03, -0.01],
  [-0.07, -0.01],
  [0, -0.13],
  [0.07, -0.01],
  [0.03, -0.01],
  [0.03, 0.11],
] as const

export interface ReorderState {
  /** The positions that have their motor. */
  ready: readonly number[]
  /** Those under the pointer and held by it; -1 for none. */
  hovered: number
  held: number
}

/**
 * The held disc comes first, then the one under the pointer, then readiness. With `ready` [0],
 * `hovered` 2 and `held` -1, disc 0 turns green, disc 2 amber, and disc 1 gets no colour. A ready
 * disc shows the pointer only while another one is held.
 */
function discColor({ ready, hovered, held }: ReorderState, position: number): string | undefined {
  if (position === held) return MotorSpinningColor
  const isReady = ready.includes(position)
  if (position === hovered && (held >= 0 || !isReady)) return MotorMouseHoverColor
  return isReady || held >= 0 ? MotorReadyColor : undefined
}

/** Draws the frame into a square of this size. */
export function drawReorderFrame(
  context: CanvasRenderingContext2D,
  { Motors, PropRadius, arms }: ReorderFrame,
  state: ReorderState,
  size: number,
): void {
  const trace = (points: readonly (readonly [number, number])[]) => {
    context.beginPath()
    // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is needed.
    for (const [x, y] of points) context.lineTo(x * size, y * size)
  }
  const circle = ({ x, y }: { x: number; y: number }) => {
    context.beginPath()
    context.arc(x * size, y * size, PropRadius * size, 0, 2 * Math.PI)
  }
  const strokePropellers = (isLower: boolean) => {
    context.strokeStyle = PropEdgeColor
    context.lineWidth = PropEdgeLineWidth
    for (const motor of Motors) {
      // A motor without a side counts as an upper one here.
      if ((motor.side === 'bottom') !== isLower) continue
      circle(motor)
      context.stroke()
    }
  }

  context.clearRect(-size / 2, -size / 2, size, size)
  strokePropellers(true)
  // The upper propeller hides the lower one.
  context.globalCompositeOperation = 'destination-out'
  for (const motor of Motors) {
    if (motor.side !== 'top') continue
    circle(motor)
    context.fill()
  }
  // Without this reset, the arms and the arrow would erase instead of paint.
  context.globalCompositeOperation = 'source-over'

  context.strokeStyle = FrameColor
  context.lineWidth = ArmWidth * size
  context.lineCap = context.lineJoin = 'round'
  for (const arm of arms) {
    trace(arm)
    context.stroke()
  }
  context.fillStyle = ArrowColor
  trace(DirectionArrowPoints)
  context.fill()

  // The index in `Motors` is the position that `ReorderState` refers to.
  Motors.forEach((motor, position) => {
    const color = discColor(state, position)
    if (!color) return
    context.fillStyle = color
    circle(motor)
    context.fill()
  })
  // The upper edges come last, so that neither arms nor translucent discs cover them.
  strokePropellers(false)
}
