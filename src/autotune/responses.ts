/*
 * Describes an axis in three ways. The sensitivity and the step response both start from a
 * transfer function: one works bin by bin, the other goes back to time through an inverse
 * transform and then reads its figures off the finished curve. The spectrogram takes the raw gyro
 * samples instead, in overlapping windowed segments.
 */
import { Fft } from '@/logviewer/spectrum/fft'
import { peakDb } from './openLoop'
import { decibels, segmentTransform, type TransferFunction } from './transferFunction'

/** How much of a disturbance the loop lets through, by frequency. */
export interface Sensitivity {
  frequencies: Float64Array
  /** dB */
  magnitude: Float64Array
  /**
   * -Infinity where no bin below 500 Hz is coherent enough.
   */
  peakDb: number
}

/** How the craft follows a setpoint that jumps from 0 to 1. */
export interface StepResponse {
  timeMs: Float64Array
  response: Float64Array
  overshootPct: number
  riseTimeMs: number
  settlingTimeMs: number
}

/** The gyro's spectrum as time goes by; `power` holds one segment after the other. */
export interface Spectrogram {
  timeMs: Float64Array
  freqHz: Float64Array
  /** dB */
  power: Float64Array
  numSegments: number
  numBins: number
}

export function computeSensitivity(transfer: TransferFunction): Sensitivity {
  const { frequencies, hReal, hImag } = transfer
  // What gets through is |1 - T|, with T the closed loop: T = 0.5 gives about -6 dB, T = 0 gives 0
  // dB.
  const magnitude = hReal.map((real, b) => {
    const ratio = Math.hypot(1 - real, hImag[b] ?? 0)
    return ratio > 1e-20 ? decibels(ratio) : -Infinity
  })
  return { frequencies, magnitude, peakDb: peakDb(magnitude, transfer) }
}

/** After this the step has settled, and what follows is the measurement's own noise. */
const stepEndMs = 100

export function computeStepResponse(
  { hReal, hImag }: TransferFunction,
  sampleRate: number,
  n: number,
): StepResponse {
  // A real signal's upper half of the spectrum mirrors the lower one.
  const spectrum = new Float64Array(2 * n)
  for (let b = 0; b < n; b++) {
    // Bin n / 2 is its own mirror and is taken as it is; with n = 8, bin 5 takes the conjugate of
    // bin 3.
    const mirrored = b > n / 2
    const source = mirrored ? n - b : b
    spectrum[2 * b] = hReal[source] ?? 0
    spectrum[2 * b + 1] = mirrored ? -(hImag[source] ?? 0) : (hImag[source] ?? 0)
  }
  const impulse = new Float64Array(2 * n)
  new Fft(n, true).simple(impulse, spectrum, 'complex')

  // Dividing by the gain at 0 Hz lets curves of different gain settle at the same height. A gain
  // of almost nothing would blow the curve up, so it then stays unscaled.
  const steady = Math.hypot(hReal[0] ?? 0, hImag[0] ?? 0)
  const scale = steady > 1e-10 ? steady : 1
  const timeMs = Float64Array.from({ length: n / 2 }, (_, i) => (i * 1000) / sampleRate).filter(
    (time) => time <= stepEndMs,
  )
  let sum = 0
  // A step response is the running sum of the impulse response, whose real parts stand at the even
  // places.
  const response = timeMs.map((_, i) => (sum += (impulse[2 * i] ?? 0) / n) / scale)
  return { timeMs, response, ...measureStep(timeMs, response) }
}

function measureStep(timeMs: Float64Array, response: Float64Array) {
  const count = response.length
  // The last tenth stands for the settled value; of 101 samples that is 11.
  const rest = response.subarray(Math.max(1, Math.floor(0.9 * count)))
  const final = rest.reduce((sum, value) => sum + value, 0) / rest.length
  if (count < 2 || Math.abs(final) < 1e-10) {
    return { overshootPct: 0, riseTimeMs: 0, settlingTimeMs: 0 }
  }
  const overshoot = ((Math.max(...response) - final) / final) * 100
  // A curve still outside the 2 % band at its last sample gets the last time, not one past the
  // end.
  const timeAt = (index: number) => timeMs[Math.min(index, count - 1)] ?? 0

  const start = response.findIndex((value) => value >= 0.1 * final)
  const end = response.findIndex((value) => value >= 0.9 * final)
  const outside = response.findLastIndex(
    (value) => Math.abs(value - final) > 0.02 * Math.abs(final),
  )
  return {
    overshootPct: Number.isFinite(overshoot) ? Math.max(0, overshoot) : 0,
    riseTimeMs: start === -1 || end === -1 ? 0 : Math.max(0, timeAt(end) - timeAt(start)),
    settlingTimeMs: outside === -1 ? 0 : timeAt(outside + 1),
  }
}

export function computeSpectrogram(gyro: ArrayLike<number>, sampleRate: number): Spectrogram {
  const length = 256
  const hop = length / 4
  const numSegments = Math.floor((gyro.length - length) / hop) + 1
  const numBins = length / 2 + 1
  const power = new Float64Array(numSegments * numBins)
  const transform = segmentTransform(length)
  const spectrum = new Float64Array(2 * length)
  for (let k = 0; k < numSegments; k++) {
    transform(gyro, k * hop, spectrum)
    for (let b = 0; b < numBins; b++) {
      const squared = (spectrum[2 * b] ?? 0) ** 2 + (spectrum[2 * b + 1] ?? 0) ** 2
      // The small addend keeps silence at -200 dB instead of -Infinity.
      power[k * numBins + b] = 10 * Math.log10(squared + 1e-20)
    }
  }
  // Times mark the middle of a segment: at 1000 Hz the first is 128 ms, the next 192 ms.
  return {
    timeMs: Float64Array.from(
      { length: numSegments },
      (_, k) => ((k * hop + length / 2) / sampleRate) * 1000,
    ),
    freqHz: Float64Array.from({ length: numBins }, (_, b) => (b * sampleRate) / length),
    power,
    numSegments,
    numBins,
  }
}
