import type { Range } from './spectrumData'
import { getNearPower2Value, type Transforms } from './transforms'

/** In dB, and what is drawn for silence. */
const lowestPower = 1e-7

/** Frequency of the first of the highest bins above a frequency; 0 when none rises above `floor`. */
export function findNoisePeak(
  bins: Float64Array,
  rate: number,
  { above, floor }: { above: number; floor: number },
): number {
  let highest = floor
  let peak = 0
  const first = Math.floor((above / (rate / 2)) * bins.length) + 1
  for (let bin = first; bin < bins.length; bin++) {
    const level = bins[bin] ?? 0
    if (level <= highest) continue
    highest = level
    peak = bin
  }
  return ((peak / bins.length) * rate) / 2 || 0
}

/** The lowest and highest level above 3 Hz, as slow movements are no noise. */
export function findLevelRange(levels: Float64Array, rate: number): Range {
  const range = { min: 1e6, max: -1e6 }
  const first = Math.floor((3 / (rate / 2)) * levels.length) + 1
  for (let bin = first; bin < levels.length; bin++) {
    const level = levels[bin] ?? 0
    if (level < range.min) range.min = level
    if (level > range.max) range.max = level
  }
  return range
}

interface Segments {
  starts: readonly number[]
  /** One for each sample of a segment. */
  weights: Float64Array
  /** Of the transforms; longer than the segments when those are filled up with zeros. */
  length: number
  /** In hertz. */
  rate: number
}

/** Welch's method: the mean power density of overlapping segments, in dB. */
export function findDensity(
  transforms: Transforms,
  samples: Float64Array,
  { starts, weights, length, rate }: Segments,
): Float64Array {
  const levels = new Float64Array(Math.floor(length / 2))
  for (const start of starts) {
    const powers = transforms.findPowers(samples, start, weights, length)
    for (let bin = 0; bin < levels.length; bin++)
      levels[bin] = (levels[bin] ?? 0) + (powers[bin] ?? 0)
  }
  let energy = 0
  for (const weight of weights) energy += weight * weight
  const scale = 1 / (rate * energy * starts.length)
  const lastBin = levels.length % 2 === 0 ? levels.length - 1 : -1
  for (let bin = 0; bin < levels.length; bin++) {
    // Each bin stands for its negative frequency, too.
    const sides = bin === 0 || bin === lastBin ? 1 : 2
    const power = sides * scale * (levels[bin] ?? 0)
    levels[bin] = 10 * Math.log10(power > lowestPower ? power : lowestPower)
  }
  return levels
}

/** Segments that overlap by three quarters; a single one when there are too few samples for two. */
export function layOutSegments(samples: number, pointsPerSegment: number) {
  const points = Math.min(pointsPerSegment, samples)
  if (points === samples) return { points, starts: [0], length: getNearPower2Value(points) }
  const step = points - Math.floor((3 * points) / 4)
  const count = Math.floor((samples - points) / step) + 1
  return { points, starts: Array.from({ length: count }, (_, i) => i * step), length: points }
}
