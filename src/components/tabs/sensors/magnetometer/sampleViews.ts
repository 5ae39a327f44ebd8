import type { TextKeyWith } from '@/shell/i18n'
import type { MagSample } from './calibration'
import { noseDirection } from './coverage'
import { length } from './matrix'

/** Ways to look at the samples, and where each of them is drawn. */

export type SampleViewMode = 'pointcloud' | 'heatmap' | 'projection' | 'polar'

export const sampleViews: readonly { mode: SampleViewMode; icon: string; label: TextKeyWith }[] = [
  { mode: 'pointcloud', icon: 'i-lucide-orbit', label: 'magVizPointCloud' },
  { mode: 'heatmap', icon: 'i-lucide-globe', label: 'magVizHeatmap' },
  { mode: 'projection', icon: 'i-lucide-square-dashed', label: 'magVizProjection' },
  { mode: 'polar', icon: 'i-lucide-radar', label: 'magVizPolar' },
]

export const sphereRadius = 400
export const maxPoints = 5000

/** Points in the direction of the craft's nose, as far out as the field was strong. */
export interface SamplePoints {
  /** North, east and down, one point after the other. */
  positions: Float32Array
  count: number
  /** Of the field's units: the mean strength lies on the sphere. */
  scale: number
}

export const createSamplePoints = (): SamplePoints => ({
  positions: new Float32Array(maxPoints * 3),
  count: 0,
  scale: 1,
})

/** Fills in the newest samples, oldest first. */
export function placeSamples(points: SamplePoints, samples: readonly MagSample[]): void {
  const first = Math.max(0, samples.length - maxPoints)
  points.count = samples.length - first
  let sum = 0
  for (let i = first; i < samples.length; i++) sum += length(samples[i] as MagSample)
  points.scale = sum > 0 ? (sphereRadius * points.count) / sum : 1
  for (let i = first; i < samples.length; i++) {
    const sample = samples[i] as MagSample
    const { x, y, z } = noseDirection(sample)
    const far = length(sample) * points.scale
    points.positions.set([x * far, y * far, z * far], (i - first) * 3)
  }
}

/** From blue for the oldest to red for the newest. */
export const ageHue = (i: number, count: number) => (count > 1 ? 1 - i / (count - 1) : 1) * 0.65
