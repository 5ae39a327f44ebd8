/*
 * Draws the mean PID error over the setpoint as a smooth curve, and behind its labels ten
 * translucent bars with the average of each tenth of the axis. findPidErrorScale fixes both axes;
 * the pointer readout calls it too, so its numbers agree with the graph.
 */
import {
  drawBackground,
  drawFieldName,
  drawHorizontalAxis,
  drawLabel,
  drawSmoothCurve,
  drawVerticalAxis,
  type Plot,
} from './plot'
import type { PidErrorCurve } from './spectrumData'

const groups = 10

/** The largest setpoint and the largest error that are shown, in degrees per second. */
export function findPidErrorScale({ fftOutput }: PidErrorCurve, zoomX: number) {
  const roundedLength = Math.ceil(fftOutput.length / 100) * 100
  // With 670 entries, rounded up to 700, a zoomX of 1 shows setpoints up to 100 and a zoomX of 5
  // shows all 700.
  const setpoint = 100 + Math.trunc((roundedLength - 100) / 4) * (zoomX - 1)
  const visible = fftOutput.slice(0, Math.floor(setpoint) + 1)
  const largest = Math.max(0, ...visible.map((error) => error ?? 0))
  // Goes to the next multiple of 5 above the largest error: 12 gives 15 and 15 gives 20. Without
  // errors it is 5, so dividing by it works.
  return { setpoint, error: (Math.trunc(largest / 5) + 1) * 5 }
}

export function drawPidErrorGraph(plot: Plot, data: PidErrorCurve) {
  const { context, width, height } = plot
  const scale = findPidErrorScale(data, plot.zoomX)
  const xOf = (setpoint: number) => (setpoint * width) / scale.setpoint
  const yOf = (error: number) => height - (error * height) / scale.error
  // The index is the setpoint. Setpoints without a mean are left out, and the curve bridges them.
  const points = data.fftOutput.flatMap((error, setpoint) =>
    error === null || setpoint > scale.setpoint ? [] : [{ setpoint, error }],
  )

  drawBackground(plot)
  context.lineWidth = 2
  context.strokeStyle = 'rgba(128,128,255,0.50)'
  drawSmoothCurve(
    context,
    points.map(({ setpoint, error }) => ({ x: xOf(setpoint), y: yOf(error) })),
  )

  const groupWidth = scale.setpoint / groups
  for (let group = 0; group < groups; group++) {
    const start = group * groupWidth
    const errors = points
      .filter(({ setpoint }) => setpoint >= start && setpoint < start + groupWidth)
      .map(({ error }) => error)
    if (errors.length === 0) continue
    // Each setpoint weighs the same, however often it was flown.
    const mean = errors.reduce((sum, error) => sum + error, 0) / errors.length
    const top = yOf(mean)
    context.fillStyle = 'rgba(128,255,0,0.2)'
    context.fillRect(xOf(start) + 1, top, xOf(groupWidth) - 2, height - top)
    // The label sits inside the bar, but for a low bar it is held just above the plot's bottom.
    drawLabel(plot, mean.toFixed(1), xOf(start + groupWidth / 2), Math.min(top + 12, height - 2))
  }

  drawFieldName(plot, data.axisName)
  drawHorizontalAxis(plot, scale.setpoint, 'deg/s')
  drawVerticalAxis(plot, { min: 0, max: scale.error }, 'deg/s')
}
