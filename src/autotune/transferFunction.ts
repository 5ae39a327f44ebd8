import { Fft } from '@/logviewer/spectrum/fft'
import { hannWindow } from '@/logviewer/spectrum/window'

/** How an axis answers, by frequency: what the gyro makes of each part of the setpoint. */
export interface TransferFunction {
  /** Hz */
  frequencies: Float64Array
  /** dB */
  magnitude: Float64Array
  /** Degrees, from -180 up to 180. */
  phase: Float64Array
  /** From 0 to 1: how much of the gyro's motion the setpoint explains; NaN where nothing was asked. */
  coherence: Float64Array
  hReal: Float64Array
  hImag: Float64Array
  /** How strongly the setpoint shook, in no unit. */
  setpointPower: Float64Array
}

export const decibels = (ratio: number) => 20 * Math.log10(ratio)
export const degrees = (imaginary: number, real: number) =>
  (Math.atan2(imaginary, real) * 180) / Math.PI

/** The shortest segment that tells frequencies 2 Hz apart, within what a chirp is long enough for. */
export function chirpFftSize(sampleRate: number): number {
  let size = 256
  while (size < sampleRate / 2) size *= 2
  return Math.min(size, 4096)
}

/** Prepares the spectra of windowed segments of `n` samples, each written into `spectrum`. */
export function segmentTransform(n: number) {
  const window = hannWindow(n)
  const plan = new Fft(n, false)
  const input = new Float64Array(n)
  return (samples: ArrayLike<number>, start: number, spectrum: Float64Array) => {
    for (let i = 0; i < n; i++) input[i] = (samples[start + i] ?? 0) * (window[i] ?? 0)
    plan.simple(spectrum, input, 'real')
  }
}

/**
 * How many samples there are until the chirp is too fast for the log. What follows folds back onto
 * the lower frequencies, and a craft that does not follow there would seem slow.
 */
export function samplesBeforeFolding(setpoint: ArrayLike<number>): number {
  const length = 64
  const step = (i: number) => (setpoint[i + 1] ?? 0) - (setpoint[i] ?? 0)
  for (let start = 0; start + length + 2 <= setpoint.length; start += length) {
    let power = 0
    let likeness = 0
    for (let i = start; i < start + length; i++) {
      power += step(i) ** 2
      likeness += step(i) * step(i + 1)
    }
    // At half the log's rate, each step takes back the one before.
    if (likeness < -0.95 * power) return start + length
  }
  return setpoint.length
}

/** Welch's method: the cross spectrum of both signals over the spectrum of the first. */
export function estimateTransferFunction(
  setpoint: ArrayLike<number>,
  gyro: ArrayLike<number>,
  sampleRate: number,
  n: number,
  overlap: number,
): TransferFunction {
  const bins = n / 2 + 1
  const hop = Math.max(1, Math.round(n * (1 - overlap)))
  const segments = Math.max(1, Math.floor((setpoint.length - n) / hop) + 1)
  const setpointPower = new Float64Array(bins)
  const gyroPower = new Float64Array(bins)
  const crossReal = new Float64Array(bins)
  const crossImag = new Float64Array(bins)
  const transform = segmentTransform(n)
  const x = new Float64Array(2 * n)
  const y = new Float64Array(2 * n)

  for (let k = 0; k < segments; k++) {
    transform(setpoint, k * hop, x)
    transform(gyro, k * hop, y)
    for (let b = 0; b < bins; b++) {
      const xr = x[2 * b] ?? 0
      const xi = x[2 * b + 1] ?? 0
      const yr = y[2 * b] ?? 0
      const yi = y[2 * b + 1] ?? 0
      setpointPower[b] = (setpointPower[b] ?? 0) + xr * xr + xi * xi
      gyroPower[b] = (gyroPower[b] ?? 0) + yr * yr + yi * yi
      crossReal[b] = (crossReal[b] ?? 0) + xr * yr + xi * yi
      crossImag[b] = (crossImag[b] ?? 0) + xr * yi - xi * yr
    }
  }

  const result = {
    frequencies: Float64Array.from({ length: bins }, (_, b) => (b * sampleRate) / n),
    magnitude: new Float64Array(bins).fill(-Infinity),
    phase: new Float64Array(bins),
    coherence: new Float64Array(bins),
    hReal: new Float64Array(bins),
    hImag: new Float64Array(bins),
    setpointPower,
  }
  setpointPower.forEach((sxx, b) => {
    if (sxx < 1e-20) return
    const re = crossReal[b] ?? 0
    const im = crossImag[b] ?? 0
    const power = sxx * (gyroPower[b] ?? 0)
    result.hReal[b] = re / sxx
    result.hImag[b] = im / sxx
    result.magnitude[b] = decibels(Math.hypot(re / sxx, im / sxx))
    result.phase[b] = degrees(im, re)
    result.coherence[b] = power > 1e-30 ? (re * re + im * im) / power : 0
  })
  return result
}

/** Below this bin, at about 12 Hz, stands what the pilot's sticks do meanwhile. */
const firstBeyondSticks = 6

/**
 * Forgets what lies above the chirp's last frequency, whether its settings end it there or the pilot
 * broke it off. The gyro's noise, divided by almost nothing, would pass for a resonance. Nothing is
 * left of a chirp that had hardly begun.
 */
export function withinChirp(transfer: TransferFunction): TransferFunction | undefined {
  const { setpointPower, magnitude, phase, coherence, hReal, hImag } = transfer
  let end = setpointPower.length
  let loudestAbove = 0
  for (let b = end - 1; b >= firstBeyondSticks; b--) {
    loudestAbove = Math.max(loudestAbove, setpointPower[b] ?? 0)
    // From one octave to the next a chirp weakens as well, but never by as much; and it is not over
    // where only some frames are missing.
    if (loudestAbove < (setpointPower[Math.floor(b / 2)] ?? 0) / 30) end = b
  }
  if (end === firstBeyondSticks) return undefined
  const cut = (values: Float64Array, rest: number) => values.slice().fill(rest, end)
  return {
    ...transfer,
    magnitude: cut(magnitude, -Infinity),
    phase: cut(phase, 0),
    coherence: cut(coherence, NaN),
    hReal: cut(hReal, 0),
    hImag: cut(hImag, 0),
  }
}
