import {
  BufferGeometry,
  Color,
  Float32BufferAttribute,
  GridHelper,
  Group,
  LineBasicMaterial,
  LineSegments,
} from 'three'
import { altitudeColors } from '@/logviewer/graphs/flightTrack'
import { clampValue } from '@/logviewer/model/utilities'
import type { FlightTrack, Position } from './flightTrack'
import { createSegments, createWideLine, pointsPerSegment } from './wideLines'

const dropEvery = 2_000_000

const ramp = altitudeColors.map(({ color }) => new Color(color.slice(0, 7)))

/** From the colour of the ground, 0, to that of the highest point, 1. */
export function altitudeRamp(fraction: number, target = new Color()): Color {
  const x = clampValue(fraction, 0, 1) * (ramp.length - 1)
  const k = Math.min(Math.floor(x), ramp.length - 2)
  const [low = target, high = target] = [ramp[k], ramp[k + 1]]
  return target.lerpColors(low, high, x - k)
}

/** Lines from point to point, each end in the colour of its height. */
function colouredLines({ groundU, bounds }: FlightTrack, count: number) {
  const positions = new Float32Array(6 * count)
  const colours = new Float32Array(6 * count)
  const colour = new Color()
  let filled = 0
  return {
    positions,
    colours,
    /** `height` decides the colour. */
    add({ n, u, e }: Position, height = u) {
      positions.set([n, u, e], filled)
      altitudeRamp((height - groundU) / Math.max(1, bounds.maxU - groundU), colour)
      colour.toArray(colours, filled)
      filled += 3
    },
  }
}

/** How many segments of the line begin before each sample; behind the last, how many there are. */
export function countSegments({
  samples,
  gapAfter,
}: Pick<FlightTrack, 'samples' | 'gapAfter'>): Uint32Array {
  const segmentsBefore = new Uint32Array(samples.length + 1)
  samples.forEach((_, i) => {
    const isJoined = i < samples.length - 1 && !gapAfter[i]
    segmentsBefore[i + 1] = (segmentsBefore[i] ?? 0) + Number(isJoined)
  })
  return segmentsBefore
}

function trackLine(track: FlightTrack, segmentsBefore: Uint32Array) {
  const { samples } = track
  const lines = colouredLines(track, segmentsBefore.at(-1) ?? 0)
  samples.forEach((from, i) => {
    const to = samples[i + 1]
    if (!to || segmentsBefore[i] === segmentsBefore[i + 1]) return
    lines.add(from)
    lines.add(to)
  })
  return createSegments(lines.positions, lines.colours)
}

/** Lines from the track down to the ground, which show where it is high. */
function dropLines(track: FlightTrack) {
  let next = -Infinity
  const feet = track.samples.filter(({ tUs }) => {
    if (tUs < next) return false
    next = tUs + dropEvery
    return true
  })
  const lines = colouredLines(track, feet.length)
  for (const sample of feet) {
    lines.add(sample)
    lines.add({ ...sample, u: track.groundU }, sample.u)
  }
  const geometry = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(lines.positions, 3))
    .setAttribute('color', new Float32BufferAttribute(lines.colours, 3))
  const look = { vertexColors: true, transparent: true, opacity: 0.25 }
  return new LineSegments(geometry, new LineBasicMaterial(look))
}

function grid({ bounds, groundU }: FlightTrack) {
  const { minN, maxN, minE, maxE } = bounds
  const grid = new GridHelper(Math.max(maxN - minN, maxE - minE, 50) * 1.6, 16)
  grid.material.setValues({ transparent: true, opacity: 0.2, depthWrite: false })
  grid.position.set((minN + maxN) / 2, groundU - 0.05, (minE + maxE) / 2)
  return grid
}

/** Everything that is drawn of a track. The flown part of it is a bold line. */
export function createTrackObjects(track: FlightTrack) {
  const segmentsBefore = countSegments(track)
  const whole = trackLine(track, segmentsBefore)
  // The same segments, of which it draws fewer.
  const traveled = new BufferGeometry().setIndex(whole.index)
  for (const [name, attribute] of Object.entries(whole.attributes))
    traveled.setAttribute(name, attribute)
  traveled.boundingSphere = whole.boundingSphere
  return {
    objects: new Group().add(
      createWideLine(whole, 2, 0.35),
      createWideLine(traveled, 4),
      dropLines(track),
      grid(track),
    ),
    /** `next` is the first sample that is still to come. */
    setTraveled: (next: number) =>
      traveled.setDrawRange(0, pointsPerSegment * (segmentsBefore[next] ?? 0)),
  }
}
