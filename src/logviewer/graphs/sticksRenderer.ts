/*
 * Draws two stick boxes with the positions of one frame, and on demand their labels and a fading
 * trail of the frames before. Raw fields become deflections in the order roll, pitch, yaw,
 * throttle, which the layout of the stick mode then rearranges into pairs of across and down. The
 * same pairs place the dots and choose the labels. Sizes are worked out anew at each render from
 * the canvas, so a resize needs no other call before the next render.
 */
import { decodeFieldToFriendly } from '@/logviewer/fields/fieldPresenter'
import { getFrameNumber, type Frame } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { resolutionOf } from '@/logviewer/model/settings'
import { clampValue } from '@/logviewer/model/utilities'
import { drawRoundedRect, graphTheme } from '@/logviewer/stores/drawing'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { sizeCanvas, sizeOf } from './canvasSize'
import { ExpoLookupCurve } from './expoLookupCurve'
import { fontFamily, type Stretch } from './view'

/** Stick axes as the log numbers them. */
const [roll, pitch, yaw, throttle] = [0, 1, 2, 3] as const

/** What each stick mode shows: left stick across and down, right stick across and down. */
export const stickLayouts: Record<number, readonly number[]> = {
  1: [yaw, pitch, roll, throttle],
  2: [yaw, throttle, roll, pitch],
  3: [roll, pitch, yaw, throttle],
  4: [roll, throttle, yaw, pitch],
}
/**
 * Stands in for a stick mode that has no layout, and equals mode 2.
 */
const usualLayout = [yaw, throttle, roll, pitch] as const

/** In microseconds. */
const trailLength = 500_000

/** In pixels. Below that the sticks need the room of their labels. */
const smallestRadius = 16

/** In pixels. The radius is half a side of a stick's box. */
export function sizeSticks(width: number, height: number, hasUnits: boolean) {
  const fontSize = Math.max(8, height / 15)
  const spacing = Math.min(height / 10, width / 10, 16)
  const room = Math.min(width / 4, height / 2) - spacing
  // Leaves a line of text below the box. For 600 by 150 pixels the font has 10, the spacing 15 and
  // the room 60, so the radius is 50.
  const radius = Math.min(room, height / 2 - spacing - fontSize)
  // Gives up the labels and takes the whole room. At 200 by 40 pixels a radius of 8 would remain,
  // so it becomes 16.
  if (radius < smallestRadius) return { fontSize, spacing, radius: room, hasLabels: false }
  const labelWidth = 0.8 * (hasUnits ? 7 : 4) * fontSize
  // Room for both boxes with a label outside each. At 600 by 150 without units that takes 200 + 30
  // + 64 = 294 pixels.
  const hasLabels = width > 4 * radius + 2 * spacing + 2 * labelWidth
  return { fontSize, spacing, radius, hasLabels }
}

function dot(context: CanvasRenderingContext2D, x: number, y: number, radius: number) {
  context.beginPath()
  // `arc` throws on a negative radius.
  context.arc(x, y, Math.abs(radius), 0, 2 * Math.PI)
  context.fill()
}

/** The pilot's sticks on a canvas of their own. */
export class SticksRenderer {
  private readonly context: CanvasRenderingContext2D | null
  private readonly curve: ExpoLookupCurve
  private readonly settings = useSettingsStore().userSettings

  /** `fields` are the main fields of roll, pitch, yaw and throttle. */
  constructor(
    private readonly log: FlightLog,
    private readonly fields: readonly (number | undefined)[],
    private readonly canvas: HTMLCanvasElement,
  ) {
    this.context = canvas.getContext('2d')
    // Every log says 90 % here: what the pilot set stands elsewhere in its header.
    this.curve = new ExpoLookupCurve(0, 0.7, 450, 1, 10)
  }

  resize(width: number, height: number, dots?: number) {
    sizeCanvas(this.canvas, width, height, dots)
  }

  /** Deflections from −1 to 1 in the order of the mode's layout; up and left are negative. */
  getStickValues(frame: Frame): number[] | undefined {
    // One missing field is enough to have no sticks at all; render then draws only the boxes and
    // their crosses.
    if (this.fields.includes(undefined)) return undefined
    const { curve, settings } = this
    const value = (axis: number) => this.rawValue(frame, axis)
    const yawShare = value(yaw) / 500
    // Indexed by axis, before the layout applies. Roll and pitch go through the curve, yaw and
    // throttle are linear: a throttle of 2000 gives −1, the upper edge, and 1000 gives 1.
    const deflections = [
      curve.lookup(value(roll)),
      curve.lookup(-value(pitch)),
      settings.stickInvertYaw ? yawShare : -yawShare,
      (1500 - value(throttle)) / 500,
    ]
    // In mode 2 the result is yaw, throttle, roll, pitch, so the first pair belongs to the left
    // stick.
    return this.layout.map((axis) => clampValue(deflections[axis] ?? 0, -1, 1))
  }

  private get layout(): readonly number[] {
    return stickLayouts[this.settings.stickMode] ?? usualLayout
  }

  /** In microseconds. */
  private rawValue(frame: Frame, axis: number): number {
    return getFrameNumber(frame, this.fields[axis]) / resolutionOf(this.log.getSysConfig())
  }

  private describe(frame: Frame, axis: number): string {
    const { log, fields, settings } = this
    if (fields.includes(undefined)) return ''
    if (settings.stickUnits)
      return decodeFieldToFriendly(log, `rcCommand[${axis}]`, getFrameNumber(frame, fields[axis]))
    const value = this.rawValue(frame, axis)
    // Yaw is shown with its sign turned, whatever stickInvertYaw says: 120 becomes −120.
    return String(axis === yaw ? 0 - value : value)
  }

  /** The sticks of the last half second, oldest first. */
  private findTrail({ chunks, firstFrame }: Stretch, time: number): number[][] {
    // `firstFrame` counts within the first chunk only; later chunks are taken whole.
    const frames = chunks.flatMap((chunk, i) =>
      i === 0 ? chunk.frames.slice(firstFrame) : chunk.frames,
    )
    const timeOf = (frame: Frame) => frame[1] ?? 0
    const reached = frames.findIndex((frame) => timeOf(frame) >= time)
    // Includes the first frame at or after the time. If there is none, findIndex gives −1 and all
    // frames up to the end count.
    return frames
      .slice(0, reached === -1 ? undefined : reached + 1)
      .filter((frame) => timeOf(frame) > time - trailLength)
      .map((frame) => this.getStickValues(frame) ?? [])
  }

  render(frame: Frame, stretch: Stretch, time: number) {
    const { context, canvas, settings, layout } = this
    if (!context) return
    const { width, height } = sizeOf(canvas)
    const { fontSize, spacing, radius, hasLabels } = sizeSticks(width, height, settings.stickUnits)
    // Without erasing, the earlier picture remains and the translucent boxes add up on it.
    if (settings.eraseBackground) context.clearRect(0, 0, width, height)
    if (radius <= 0) return

    const sticks = this.getStickValues(frame)
    const trail = sticks && settings.stickTrails ? this.findTrail(stretch, time) : []
    const isDark = graphTheme.isDarkTheme()
    context.save()
    context.font = `${fontSize}pt ${fontFamily}`
    // The origin moves to the centre of the left box, and after each box on to the next. With 600
    // pixels, a spacing of 15 and a radius of 50 the centres are 235 and 350.
    context.translate(width / 2 - spacing - radius, height / 2)
    for (const stick of [0, 1]) {
      // The slice starts at 0 for the left stick and at 2 for the right one; only its first two
      // entries are used.
      const [across = 0, down = 0] = layout.slice(2 * stick)
      context.fillStyle = 'rgba(76,76,76,0.2)'
      drawRoundedRect(context, {
        x: -radius,
        y: -radius,
        width: 2 * radius,
        height: 2 * radius,
        radius: 10,
        stroke: false,
      })
      const faint = isDark ? 'rgba(191,191,191,0.5)' : 'rgba(64,64,64,0.5)'
      context.strokeStyle = faint
      context.lineWidth = 1
      context.beginPath()
      context.moveTo(-radius, 0)
      context.lineTo(radius, 0)
      context.moveTo(0, -radius)
      context.lineTo(0, radius)
      context.stroke()

      const ink = isDark ? 'white' : graphTheme.getGraphText()
      if (hasLabels) {
        context.fillStyle = ink
        context.textAlign = 'center'
        context.fillText(this.describe(frame, across), 0, radius + fontSize + spacing)
        // The label of the vertical axis stands on the outer side and is aligned towards its box.
        context.textAlign = stick === 0 ? 'right' : 'left'
        const beside = (stick === 0 ? -1 : 1) * (radius + spacing)
        context.fillText(this.describe(frame, down), beside, fontSize / 2)
        // The mode is written only into the box that holds the throttle, and only if the mode has
        // a layout.
        if (down === throttle && settings.stickMode in stickLayouts) {
          context.textAlign = 'center'
          context.fillStyle = faint
          context.fillText(`Mode ${settings.stickMode}`, 0, radius - fontSize / 2)
        }
      }
      const drawStick = (values: number[], size: number) =>
        dot(context, (values[2 * stick] ?? 0) * radius, (values[2 * stick + 1] ?? 0) * radius, size)
      trail.forEach((values, i) => {
        // The oldest dot is invisible and the newest stays just below 0.05; of 100 dots the last
        // has 0.0495. Where the stick lingers, the dots add up.
        context.globalAlpha = (i / trail.length) * 0.05
        context.fillStyle = ink
        drawStick(values, radius / 20)
      })
      // Else the stick itself and the next box would be as faint as the trail.
      context.globalAlpha = 1
      context.fillStyle = 'rgba(255,102,102,1.0)'
      if (sticks) drawStick(sticks, radius / 7.5)
      context.translate(2 * radius + spacing, 0)
    }
    // Undoes the shifts of the origin, which would otherwise add up from one render to the next.
    context.restore()
  }
}
