import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  Mesh,
  Sphere,
  Vector4,
} from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'

/** Of each segment: left or right of it, and at its start or its end. */
const corners = [-1, 1, 1, 1, -1, 0, 1, 0]
const triangles = [0, 2, 1, 2, 3, 1]

/** How many points of a geometry's draw range one segment takes. */
export const pointsPerSegment = triangles.length

/** The two ends of each segment, three numbers each, for all of its corners. */
function forCorners(ends: Float32Array) {
  const repeated = new Float32Array(4 * ends.length)
  for (let i = 0; i < ends.length; i += 6)
    for (let corner = 0; corner < 4; corner++)
      repeated.set(ends.subarray(i, i + 6), 4 * i + 6 * corner)
  const buffer = new InterleavedBuffer(repeated, 6)
  const end = (offset: number) => new InterleavedBufferAttribute(buffer, 3, offset)
  return [end(0), end(3)] as const
}

/**
 * Segments for `LineMaterial`. The library's own geometry draws each as an instance, for which a
 * browser without a graphics card takes ten times as long.
 */
export function createSegments(positions: Float32Array, colours: Float32Array): BufferGeometry {
  const count = positions.length / 6
  const sides = new Float32Array(count * corners.length)
  const index = new Uint32Array(count * triangles.length)
  for (let i = 0; i < count; i++) {
    sides.set(corners, i * corners.length)
    index.set(
      triangles.map((corner) => 4 * i + corner),
      i * triangles.length,
    )
  }
  const [start, end] = forCorners(positions)
  const [startColour, endColour] = forCorners(colours)
  const geometry = new BufferGeometry()
    .setIndex(new BufferAttribute(index, 1))
    .setAttribute('position', new BufferAttribute(sides, 2))
    .setAttribute('instanceStart', start)
    .setAttribute('instanceEnd', end)
    .setAttribute('instanceColorStart', startColour)
    .setAttribute('instanceColorEnd', endColour)
  // The corners say nothing of where the segments lie.
  geometry.boundingSphere = new Box3().setFromArray(positions).getBoundingSphere(new Sphere())
  return geometry
}

/** A line whose width is given in pixels. */
export function createWideLine(geometry: BufferGeometry, linewidth: number, opacity = 1) {
  const look = { linewidth, opacity, transparent: opacity < 1, vertexColors: true }
  const line = new Mesh(geometry, new LineMaterial(look))
  const viewport = new Vector4()
  line.onBeforeRender = (renderer) => {
    const { z, w } = renderer.getViewport(viewport)
    line.material.resolution.set(z, w)
  }
  return line
}
