/*
 * Draws the craft flat from above on a 2D canvas: arms, a hub, and on each arm a disc that fills
 * clockwise with its motor's output. The constructor settles once where the propellers are, and
 * each render clears the canvas and draws everything anew from one frame of the log. Positions and
 * motors are matched by index through the layout's motor order.
 */
import type { Frame } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { sizeCanvas, sizeOf } from './canvasSize'
import { getCraftLayout, motorShare, spreadEvenly, type CraftRenderer } from './craftLayout'

type Point = readonly [x: number, y: number]

/**
 * Used when the layout has no shape, by number of motors. Canvas directions apply: x to the right,
 * y downwards.
 */
const positions: Record<number, readonly Point[]> = {
  2: [
    [-1, 0],
    [1, 0],
  ],
  3: [
    [1, 0],
    [-0.71, -0.71],
    [-0.71, 0.71],
  ],
  4: [
    [1, 0],
    [0, -1],
    [-1, 0],
    [0, 1],
  ],
}

const grey = 'rgb(76,76,76)'

/** The craft from above, each propeller a disc filled as far as its motor runs. */
export class Craft2DRenderer implements CraftRenderer {
  private readonly context: CanvasRenderingContext2D | null
  private readonly layout: ReturnType<typeof getCraftLayout>
  private readonly places: readonly Point[]

  /** `colours` are those of the motors, by number. */
  constructor(
    private readonly log: FlightLog,
    private readonly canvas: HTMLCanvasElement,
    private readonly colours: readonly string[],
  ) {
    this.context = canvas.getContext('2d')
    this.layout = getCraftLayout(colours.length)
    const { motorOrder, shape } = this.layout
    const count = motorOrder.length
    // A shape has y to the front while a canvas has it downwards, hence the minus. The other two
    // sources are used as they are.
    this.places =
      shape?.places.map(({ x, y }): Point => [x, -y]) ??
      positions[count] ??
      spreadEvenly(count).map(({ x, y }): Point => [x, y])
  }

  resize(width: number, height: number, dots?: number) {
    sizeCanvas(this.canvas, width, height, dots)
  }

  render(frame: Frame, fields: ReadonlyMap<string, number>) {
    const { log, context, canvas, colours, places } = this
    if (!context) return
    const { motorOrder, yawOffset, shape } = this.layout
    const { width, height } = sizeOf(canvas)
    const arm = 0.5 * height
    const blade = (shape?.bladeRadius ?? (motorOrder.length >= 6 ? 0.4 : 0.6)) * arm

    context.clearRect(0, 0, width, height)
    context.save()
    context.translate(width / 2, height / 2)
    // A positive angle turns clockwise on a canvas, so the sign is reversed. The scale below
    // halves all lengths: at a height of 200 an arm of 100 is drawn 50 long.
    context.rotate(-yawOffset)
    context.scale(0.5, 0.5)

    context.lineCap = 'round'
    context.lineWidth = 0.18 * arm
    context.strokeStyle = grey
    context.beginPath()
    for (const [x, y] of places) {
      context.moveTo(0, 0)
      context.lineTo(1.1 * arm * x, 1.1 * arm * y)
    }
    context.stroke()
    context.fillStyle = grey
    context.beginPath()
    context.arc(0, 0, 0.3 * arm, 0, 2 * Math.PI)
    context.fill()

    places.forEach(([x, y], i) => {
      const motor = motorOrder[i] ?? i
      const [centreX, centreY] = [arm * x, arm * y]
      const fill = (share: number, alpha: number) => {
        context.globalAlpha = alpha
        context.beginPath()
        context.moveTo(centreX, centreY)
        // Starts at the top. A share of 0.25 ends at angle 0, to the right, which is a quarter of
        // the disc; a share of 1 ends at 1.5π, a full turn.
        context.arc(centreX, centreY, blade, -Math.PI / 2, (2 * share - 0.5) * Math.PI)
        context.fill()
      }
      context.fillStyle = colours[motor] ?? grey
      // The whole disc at half strength first, then the motor's share over it in full colour.
      fill(1, 0.5)
      fill(Math.min(motorShare(log, frame, fields, motor), 1), 1)
    })
    // Also undoes the shift, turn and scale, which would otherwise add up from frame to frame.
    context.restore()
  }
}
