/*
 * Draws the samples as a cloud or as a heat map on a sphere, with the craft, the felt field and
 * the line of the Earth's field. The caller owns the sample points and writes them in place;
 * update then recolours and uploads them, while render only moves the craft, its bars and the
 * camera. Easing, fading and camera damping advance one step per render, so it has to be called
 * for every frame, even when nothing new has come. After dispose the scene cannot be used again.
 */
import {
  AmbientLight,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  CanvasTexture,
  Color,
  CylinderGeometry,
  DoubleSide,
  Euler,
  Group,
  IcosahedronGeometry,
  Line,
  LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  PerspectiveCamera,
  Points,
  PointsMaterial,
  Quaternion,
  Scene,
  SphereGeometry,
  Sprite,
  SpriteMaterial,
  Vector3,
  WebGLRenderer,
  type ColorRepresentation,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { readCssVariable } from '@/shell/theme'
import { degToRad } from '@/shell/utilities'
import { length, type Vector } from './matrix'
import { ageHue, maxPoints, sphereRadius, type SamplePoints } from './sampleViews'

/** The samples around the craft. North is X, east is Y, and down is Z. */

const line = (points: Vector3[], color: ColorRepresentation, opacity: number) =>
  new Line(
    new BufferGeometry().setFromPoints(points),
    new LineBasicMaterial({ color, transparent: true, opacity, depthTest: false }),
  )

/**
 * Step 64 of 65 lands on a full turn, so the last point meets the first and the ring closes. The
 * callback chooses the plane by placing cosine and sine.
 */
function ring(place: (a: number, b: number) => [number, number, number], opacity: number) {
  const points = Array.from({ length: 65 }, (_, i) => {
    const turn = (i / 32) * Math.PI
    return new Vector3(...place(Math.cos(turn), Math.sin(turn)))
  })
  return line(points, 0x4488aa, opacity)
}

/** A text that always faces the pilot. */
function label(text: string, color: string, width: number): Sprite {
  // Twice as wide as high, like the sprite's scale below; change one without the other and the
  // text is stretched.
  const canvas = Object.assign(document.createElement('canvas'), { width: 128, height: 64 })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('2D canvas context unavailable')
  context.font = 'bold 48px sans-serif'
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillStyle = color
  context.fillText(text, 64, 32)
  const map = new CanvasTexture(canvas)
  const sprite = new Sprite(new SpriteMaterial({ map, depthTest: false }))
  sprite.scale.set(width, width / 2, 1)
  return sprite
}

const guideOpacity = 0.12

const solid = (geometry: BufferGeometry, color: ColorRepresentation, opacity = 1) =>
  new Mesh(geometry, new MeshBasicMaterial({ color, opacity, transparent: opacity < 1 }))

/** A small quadcopter, its nose along X. */
function createCraft(): Group {
  // All parts are multiples of this. An arm is 168 long and reaches 84 from the middle; a motor at
  // 58.8 along both X and Y is 83 away, so it sits on the arm's end.
  const size = 120
  const craft = new Group()
  for (const turn of [45, -45]) {
    const arm = solid(new BoxGeometry(1.4 * size, 0.12 * size, 0.06 * size), 0xcccccc)
    arm.rotation.z = degToRad(turn)
    craft.add(arm)
  }
  craft.add(solid(new BoxGeometry(0.5 * size, 0.4 * size, 0.15 * size), 0xcccccc))
  for (const x of [1, -1]) {
    for (const y of [1, -1]) {
      const motor = solid(
        new CylinderGeometry(0.18 * size, 0.18 * size, 0.1 * size, 8),
        x > 0 ? 0x44ff44 : 0xff4444,
      )
      // Three builds cylinders along Y; a quarter turn about X stands them along Z. The model has
      // its top at positive Z, which pose turns over.
      motor.rotation.x = Math.PI / 2
      motor.position.set(x * 0.49 * size, y * 0.49 * size, 0.1 * size)
      craft.add(motor)
    }
  }
  const corners = [0.35, 0, 0.12, 0.2, -0.15, 0.12, 0.2, 0.15, 0.12].map((part) => part * size)
  const nose = new BufferGeometry().setAttribute(
    'position',
    new BufferAttribute(Float32Array.from(corners), 3),
  )
  const triangle = solid(nose, 0x44ff44)
  // A flat triangle has one front, and would vanish when seen from its back.
  triangle.material.side = DoubleSide
  return craft.add(triangle)
}

/**
 * Taking an object out of the scene does not free its buffers and textures on the graphics card;
 * they have to be disposed of one by one. Groups own none and are passed over.
 */
function release(object: Object3D) {
  object.traverse((part) => {
    if (!(
      part instanceof Mesh ||
      part instanceof Line ||
      part instanceof Points ||
      part instanceof Sprite
    ))
      return
    part.geometry.dispose()
    const material = part.material as SpriteMaterial | MeshBasicMaterial
    material.map?.dispose()
    material.dispose()
  })
}

interface Turn {
  w: number
  x: number
  y: number
  z: number
}

export type SampleScene = ReturnType<typeof createSampleScene>

export function createSampleScene(canvas: HTMLCanvasElement, points: SamplePoints) {
  const renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true })
  renderer.setPixelRatio(Math.min(devicePixelRatio, 2))
  renderer.setClearColor(readCssVariable('--scene-background'))
  const camera = new PerspectiveCamera(50, 1, 0.1, 50_000)
  // Z points down, so up is negative Z. It has to be set before OrbitControls is created, which
  // reads the camera's up direction just once, in its constructor.
  camera.up.set(0, 0, -1)
  camera.position.set(700, 560, -420)
  const controls = new OrbitControls(camera, canvas)
  Object.assign(controls, {
    enableDamping: true,
    dampingFactor: 0.1,
    minDistance: 200,
    maxDistance: 5000,
    autoRotate: true,
  })

  // Read once, so a change of theme shows only in a newly created scene.
  const colors = {
    x: readCssVariable('--scene-axis-x'),
    y: readCssVariable('--scene-axis-y'),
    z: readCssVariable('--scene-axis-z'),
    field: readCssVariable('--scene-field'),
    compass: readCssVariable('--scene-compass'),
  }
  const scene = new Scene().add(new AmbientLight(0xffffff, 0.8))
  const r = sphereRadius
  const center = new Vector3()
  scene.add(
    line([new Vector3(-r, 0, 0), new Vector3(r, 0, 0)], colors.x, 0.35),
    line([new Vector3(0, -r, 0), new Vector3(0, r, 0)], colors.y, 0.35),
    line([center, new Vector3(0, 0, r)], colors.z, 1),
    line([center, new Vector3(0, 0, -r)], colors.z, 0.15),
    ring((a, b) => [a * r, b * r, 0], 0.35),
  )
  /** Help the eye until there is a fit. */
  const half = r * Math.SQRT1_2
  // The last two rings lie 45° above and below the horizon: radius and height are both r times
  // 0.707, which keeps them on the sphere.
  const guides = [
    ring((a, b) => [a * r, 0, b * r], guideOpacity),
    ring((a, b) => [0, a * r, b * r], guideOpacity),
    ring((a, b) => [a * half, b * half, half], guideOpacity),
    ring((a, b) => [a * half, b * half, -half], guideOpacity),
  ]
  scene.add(...guides)
  for (const [text, x, y, color] of [
    ['N', 1, 0, colors.x],
    ['S', -1, 0, colors.compass],
    ['E', 0, 1, colors.compass],
    ['W', 0, -1, colors.compass],
  ] as const) {
    const point = label(text, color, 100)
    point.position.set(x * 430, y * 430, 0)
    scene.add(point)
  }
  const sphere = solid(new SphereGeometry(r, 24, 16), 0x44aaff, 0.08)
  sphere.material.wireframe = true
  scene.add(sphere)

  const craft = createCraft()
  const marker = solid(new SphereGeometry(10, 12, 8), 0xffffff)
  // One unit long, so that its scale along X is its length. The bars below work the same way.
  const shaft = solid(new BoxGeometry(1, 3, 3), 0xffffff, 0.6)
  /** How much of the field that is felt now lies along each axis of the craft. */
  const bars = (['x', 'y', 'z'] as const).flatMap((axis) =>
    [1, -1].map((side) => {
      const bar = solid(new BoxGeometry(1, 1, 1), colors[axis], side > 0 ? 0.9 : 0.35)
      return { axis, side, bar }
    }),
  )
  craft.add(marker, shaft, ...bars.map(({ bar }) => bar))
  scene.add(craft)

  // Its visibility doubles as the sign that there is a fit: render fades the guides by it.
  const centerMarker = solid(new SphereGeometry(8, 12, 8), 0x888888)
  centerMarker.visible = false
  scene.add(centerMarker)

  const offsetMarker = solid(new SphereGeometry(10, 12, 8), 0x44ff44, 0.8)
  offsetMarker.visible = false
  scene.add(offsetMarker)

  // The attribute keeps the caller's array itself, not a copy. Samples must be written into that
  // same array; a new one would never reach the cloud.
  const cloud = new Points(
    new BufferGeometry()
      .setAttribute('position', new BufferAttribute(points.positions, 3))
      .setAttribute('color', new BufferAttribute(new Float32Array(maxPoints * 3), 3)),
    new PointsMaterial({ size: 4, sizeAttenuation: false, vertexColors: true, depthWrite: false }),
  )
  // Three works out the bounds for culling once and keeps them, so points added later could
  // disappear with the old bounds out of view.
  cloud.frustumCulled = false
  scene.add(cloud)

  const heatGeometry = new IcosahedronGeometry(r, 2)
  // The geometry has no index: each face owns its three corners, and can have a colour of its own.
  const faces = heatGeometry.getAttribute('position').count / 3
  heatGeometry.setAttribute('color', new BufferAttribute(new Float32Array(faces * 9), 3))
  const heat = new Mesh(
    heatGeometry,
    new MeshBasicMaterial({
      vertexColors: true,
      side: DoubleSide,
      transparent: true,
      opacity: 0.85,
    }),
  )
  scene.add(heat)
  const corner = heatGeometry.getAttribute('position')
  const directions = Array.from({ length: faces }, (_, face) => {
    const sum = new Vector3()
    for (let i = 0; i < 3; i++) sum.add(new Vector3().fromBufferAttribute(corner, face * 3 + i))
    return sum.normalize()
  })

  const color = new Color()
  const point = new Vector3()
  // Holds up to 65 535 samples per face before a count wraps round to zero.
  const counts = new Uint16Array(faces)

  // Hue depends on a point's age among all of them, so each new sample recolours the whole cloud.
  // The draw range keeps the unused rest of the buffer from showing.
  function colorCloud() {
    const attribute = cloud.geometry.getAttribute('color')
    for (let i = 0; i < points.count; i++) {
      color.setHSL(ageHue(i, points.count), 1, 0.5)
      attribute.setXYZ(i, color.r, color.g, color.b)
    }
    attribute.needsUpdate = true
    cloud.geometry.getAttribute('position').needsUpdate = true
    cloud.geometry.setDrawRange(0, points.count)
  }

  // Counts each sample for the face whose direction is closest to its own. The sample's length
  // scales all its products alike, so it needs no normalizing.
  function colorHeat() {
    counts.fill(0)
    for (let i = 0; i < points.count; i++) {
      point.fromArray(points.positions, i * 3)
      let nearest = 0
      let best = -Infinity
      for (let face = 0; face < faces; face++) {
        const closeness = directions[face]?.dot(point) ?? 0
        if (closeness <= best) continue
        best = closeness
        nearest = face
      }
      counts[nearest] = (counts[nearest] ?? 0) + 1
    }
    const most = Math.max(1, ...counts)
    const attribute = heatGeometry.getAttribute('color')
    counts.forEach((samples, face) => {
      // Full green is reached at 30 % of the fullest face. If that has 20 samples, 6 are enough,
      // and 3 give half the way from red. Empty faces stay dark, apart from the scale.
      const part = Math.min(samples / Math.max(0.3 * most, 1), 1)
      if (samples === 0) color.setRGB(0.1, 0.1, 0.15)
      else color.setHSL(0.33 * part, 0.9, 0.35 + 0.2 * part)
      for (let i = 0; i < 3; i++) attribute.setXYZ(face * 3 + i, color.r, color.g, color.b)
    })
    attribute.needsUpdate = true
  }

  let arrow = new Group()
  scene.add(arrow)

  const target = new Quaternion()
  const angles = new Euler()
  const halfTurn = new Quaternion(1, 0, 0, 0)
  const smoothed = new Quaternion()
  // The first attitude is taken over at once; otherwise the craft would swing in from an arbitrary
  // pose.
  let isPosed = false

  function pose(attitude: readonly number[], quaternion: Turn | null) {
    const [roll = 0, pitch = 0, heading = 0] = attitude
    // Both sources pass through the same change of signs below. A heading of 90° enters as -90°
    // about Z and comes out as +90°, which turns the nose from X to Y, east.
    if (quaternion) target.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w)
    else target.setFromEuler(angles.set(degToRad(roll), degToRad(pitch), degToRad(-heading), 'ZYX'))
    // The board counts to the left and up, the scene to the right and down.
    target.set(target.x, -target.y, -target.z, target.w)
    // Covers 12 % of the remaining way per frame; after ten frames about 28 % is left.
    if (isPosed) smoothed.slerp(target, 0.12)
    else smoothed.copy(target)
    isPosed = true
    // The half turn about X applies to the model first. It must stay out of smoothed, or the craft
    // would flip with every frame.
    craft.quaternion.copy(smoothed).multiply(halfTurn)
  }

  return {
    /** After new samples; the points have been placed. */
    update(mode: 'pointcloud' | 'heatmap', hasFit: boolean) {
      cloud.visible = mode === 'pointcloud'
      // Without a fit, heat map mode shows neither cloud nor heat. Only what is visible gets
      // coloured, so a change of mode needs another update.
      heat.visible = mode === 'heatmap' && hasFit && points.count > 0
      centerMarker.visible = hasFit
      if (cloud.visible) colorCloud()
      if (heat.visible) colorHeat()
    },
    showOffsets(offsets: Vector | null) {
      // Count and scale are read at this moment; when they change, the marker stays as it was
      // until the next call.
      offsetMarker.visible = offsets !== null && length(offsets) > 0 && points.count > 0
      if (offsets)
        offsetMarker.position.set(offsets.x, -offsets.y, offsets.z).multiplyScalar(points.scale)
    },
    /** The line of the Earth's field, whose north end points so many degrees below the horizon. */
    showField(inclination: number | null) {
      // The old line is released and built anew. For null an empty group remains, so the next call
      // still has something to remove.
      scene.remove(arrow)
      release(arrow)
      arrow = new Group()
      scene.add(arrow)
      if (inclination === null) return
      const dip = degToRad(inclination)
      // Lies in the plane of north and down: 60° gives 0.5 north and 0.87 down.
      const direction = (turn: number) => new Vector3(Math.cos(turn), 0, Math.sin(turn))
      const write = (text: string, width: number, place: Vector3) => {
        const sprite = label(text, colors.field, width)
        sprite.position.copy(place)
        arrow.add(sprite)
      }
      for (const [name, side] of [
        ['N', 1],
        ['S', -1],
      ] as const) {
        const way = direction(dip).multiplyScalar(side)
        // North of the equator it is the north end that points into the ground, south of it the other.
        const isDeep = way.z > 0
        const shaft = solid(new CylinderGeometry(1.5, 1.5, r), colors.field)
        // Cylinders are centred on their middle; half a length up, the shaft starts at the craft.
        // The cone's tip ends at r in the same way.
        shaft.position.y = r / 2
        if (isDeep) shaft.scale.set(5 / 3, 1, 5 / 3)
        const cone = solid(new CylinderGeometry(0, 8, 24), colors.field)
        cone.position.y = r - 12
        if (isDeep) cone.scale.setScalar(1.3)
        const end = new Group().add(shaft, cone)
        end.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), way)
        arrow.add(end)
        write(name, 60, way.clone().multiplyScalar(1.15 * r))
      }
      const degrees = `${Math.round(inclination)}°`
      const arc = Array.from({ length: 25 }, (_, i) =>
        direction((dip * i) / 24).multiplyScalar(140),
      )
      arrow.add(line(arc, colors.field, 0.6))
      write(degrees, 50, direction(dip / 2).multiplyScalar(196))
      const isNorth = inclination >= 0
      // A negative inclination points above the horizon, so the factor's minus turns the label to
      // the end in the ground.
      const deep = direction(dip).multiplyScalar((isNorth ? 1.25 : -1.25) * r)
      write(isNorth ? `+${degrees}` : degrees, 80, deep)
    },
    /**
     * Draws a frame with the craft as it is held: by the board's quaternion, or else by its angles.
     * The field that is felt now shows on the craft; zero for none.
     */
    render(attitude: readonly number[], quaternion: Turn | null, felt: Vector) {
      pose(attitude, quaternion)
      // Zero in heat map mode too, which hides shaft, marker and bars together.
      const far = cloud.visible ? length(felt) * points.scale : 0
      marker.visible = shaft.visible = far > 0
      // A scale of zero would leave a matrix that cannot be inverted, so hidden parts keep a
      // length of 1.
      marker.position.x = shaft.scale.x = far || 1
      shaft.position.x = far / 2
      for (const { axis, side, bar } of bars) {
        const long = Math.abs(felt[axis]) * points.scale
        bar.visible = far > 0 && long > 1
        bar.scale.setScalar(side > 0 ? 4.5 : 3)[axis] = long || 1
        bar.position[axis] = (side * long) / 2
      }
      for (const { material } of guides) {
        // Moves 5 % of the rest per frame: from 0.12 it takes 49 frames to fall below 0.01, where
        // the guides are switched off.
        material.opacity += ((centerMarker.visible ? 0 : guideOpacity) - material.opacity) * 0.05
        material.visible = material.opacity > 0.01
      }
      controls.autoRotateSpeed = far > 0 ? 1.5 : 0.5
      controls.update()
      renderer.render(scene, camera)
    },
    resize(width: number, height: number) {
      // False leaves the canvas's CSS size to the page. The height must not be zero, as the aspect
      // divides by it.
      renderer.setSize(width, height, false)
      camera.aspect = width / height
      camera.updateProjectionMatrix()
    },
    dispose() {
      controls.dispose()
      // Reaches hidden objects and the current arrow as well, since all of them hang in the scene.
      release(scene)
      // Browsers allow only a few contexts, and keep them until memory runs short.
      renderer.forceContextLoss()
      renderer.dispose()
    },
  }
}
