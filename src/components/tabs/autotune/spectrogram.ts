/*
 * Draws the power of a log over time and frequency on a canvas, with axes and dashed lines at the
 * ends of the chirp. spectrogramPixels maps the power to colours, one pixel a cell, and
 * drawSpectrogram stretches that picture over the plot and adds lines and labels. Both take the
 * upper frequency from findTop, so picture and axis share one limit. niceTicks chooses the values
 * at which the axes are labelled.
 */
import type { Spectrogram } from '@/autotune/responses'

export const spectrogramHeight = 160
const margin = { top: 4, right: 10, bottom: 24, left: 55 }

/** From quiet to loud: each step brighter than the one before, so that it also reads in grey. */
const shades = [
  [10, 8, 40],
  [80, 18, 108],
  [165, 44, 96],
  [225, 92, 46],
  [250, 170, 40],
  [252, 250, 170],
] as const

/**
 * Blends the shades into 256 colours. Entry 128 lies at place 2.51, so it is 51% of the way from
 * the third shade to the fourth. The last entry falls exactly on the last shade.
 */
const palette = Array.from({ length: 256 }, (_, i) => {
  const place = (i / 255) * (shades.length - 1)
  const from = shades[Math.floor(place)] ?? shades[0]
  const to = shades[Math.ceil(place)] ?? from
  return from.map((value, n) => value + (place % 1) * ((to[n] ?? 0) - value))
})

/** Round values for about `count` ticks. */
export function niceTicks(from: number, to: number, count: number): number[] {
  // An empty, reversed or NaN span would break the logarithm below, so it gets a single tick.
  if (!(to > from)) return [from]
  const raw = (to - from) / count
  const magnitude = 10 ** Math.floor(Math.log10(raw))
  const ratio = raw / magnitude
  // Rounds the raw step up to 1, 2, 5 or 10 times a power of ten. For 0 to 500 and a count of 6,
  // raw is 83.3 and ratio 8.33, so the step is 100 and the ticks run from 0 to 500.
  const step = magnitude * (ratio > 5 ? 10 : ratio > 2 ? 5 : ratio > 1 ? 2 : 1)
  const first = Math.ceil(from / step)
  // The small addition keeps a last tick that a rounding error would put just below its whole
  // number.
  const last = Math.floor(to / step + 1e-9)
  return Array.from({ length: last - first + 1 }, (_, i) => (first + i) * step)
}

/** The last bin that is drawn, and its frequency's limit. */
function findTop({ freqHz }: Spectrogram) {
  // At most 500 Hz, or less when the bins end earlier.
  const hz = Math.min(500, freqHz.at(-1) ?? 0)
  const bin = freqHz.findIndex((frequency) => frequency >= hz)
  return { hz, bin: bin === -1 ? freqHz.length - 1 : bin }
}

/** One pixel for each segment and frequency, the highest on top and without the constant part. */
export function spectrogramPixels(spectrogram: Spectrogram) {
  const { power, numBins, numSegments } = spectrogram
  const height = findTop(spectrogram).bin
  const levels = Array.from({ length: numSegments * height }, (_, i) => {
    const segment = i % numSegments
    // Row 0 takes the top bin and the last row takes bin 1, so bin 0, the constant part, is left
    // out.
    const bin = height - Math.floor(i / numSegments)
    return power[segment * numBins + bin] ?? 0
  })
  // Spreading a long list into Math.min could exceed the limit on arguments; reduce has no such
  // limit.
  const quietest = levels.reduce((least, level) => Math.min(least, level), Infinity)
  const loudest = levels.reduce((most, level) => Math.max(most, level), -Infinity)
  // When all levels are equal the span would be 0; with 1 each cell gets the darkest shade instead
  // of NaN.
  const span = loudest - quietest || 1
  const pixels = new Uint8ClampedArray(levels.length * 4)
  levels.forEach((level, i) => {
    const shade = palette[Math.round(((level - quietest) / span) * 255)] ?? []
    pixels.set([...shade, 255], i * 4)
  })
  return { pixels, width: numSegments, height }
}

interface Look {
  text: string
  frame: string
  /** The axis's own colour, for the ends of the chirp. */
  axis: string
}

export function drawSpectrogram(
  canvas: HTMLCanvasElement,
  width: number,
  spectrogram: Spectrogram,
  chirpEnds: number[],
  look: Look,
) {
  const context = canvas.getContext('2d')
  const plotWidth = width - margin.left - margin.right
  const plotHeight = spectrogramHeight - margin.top - margin.bottom
  const sharpness = window.devicePixelRatio || 1
  // Setting the size also clears the canvas and resets its transform, so the scale and rotation of
  // an earlier drawing don't add up. It comes before the early return, which therefore leaves a
  // blank canvas.
  canvas.width = width * sharpness
  canvas.height = spectrogramHeight * sharpness
  if (!context || plotWidth <= 0 || spectrogram.numSegments < 1) return
  context.scale(sharpness, sharpness)

  const { pixels, ...size } = spectrogramPixels(spectrogram)
  // putImageData ignores scaling, so the pixels go to a canvas of their own size first and
  // drawImage stretches them.
  const picture = new OffscreenCanvas(size.width, size.height)
  picture.getContext('2d')?.putImageData(new ImageData(pixels, size.width, size.height), 0, 0)
  context.imageSmoothingEnabled = false
  context.drawImage(picture, margin.left, margin.top, plotWidth, plotHeight)

  const floor = margin.top + plotHeight
  const top = findTop(spectrogram).hz
  // The plot is 132 high and its floor lies at 136, so with a top of 500 Hz, 250 Hz lands at 70.
  const heightOf = (hz: number) => floor - (hz / top) * plotHeight
  context.strokeStyle = look.axis
  context.setLineDash([4, 3])
  for (const hz of chirpEnds.filter((hz) => hz > 0 && hz <= top)) {
    context.beginPath()
    context.moveTo(margin.left, heightOf(hz))
    context.lineTo(margin.left + plotWidth, heightOf(hz))
    context.stroke()
  }
  context.setLineDash([])
  context.strokeStyle = look.frame
  context.strokeRect(margin.left, margin.top, plotWidth, plotHeight)

  context.fillStyle = look.text
  context.font = '11px sans-serif'
  context.textAlign = 'center'
  const [first = 0, last = first] = [spectrogram.timeMs[0], spectrogram.timeMs.at(-1)]
  for (const time of niceTicks(first, last, 8)) {
    // With a single moment there is no span to divide by, and its label goes to the middle.
    const part = last > first ? (time - first) / (last - first) : 0.5
    context.fillText((time / 1000).toFixed(1), margin.left + part * plotWidth, floor + 12)
  }
  context.textAlign = 'right'
  context.fillText('Time (s)', margin.left + plotWidth, floor + 22)
  context.textBaseline = 'middle'
  for (const hz of niceTicks(0, top, 6)) {
    context.fillText(hz.toFixed(0), margin.left - 6, Math.max(7, heightOf(hz)))
  }
  context.textAlign = 'center'
  // The origin moves and turns for the upright label, and nothing turns it back, so this has to
  // stay the last step.
  context.translate(12, margin.top + plotHeight / 2)
  context.rotate(-Math.PI / 2)
  context.fillText('Frequency (Hz)', 0, 0)
}
