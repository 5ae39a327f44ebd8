/*
 * Draws the craft as a 3D model that tilts with the logged heading. The constructor builds the
 * scene once: a hub, arms and discs turned by the layout's yaw offset, and an arrow that is not
 * turned with them. Each render swaps the sector geometry of the propellers, tilts the craft,
 * draws it with the one renderer that all crafts share and copies the picture to the craft's own
 * 2D canvas. Sector geometries are made on demand, kept per craft and freed in destroy.
 */
import {
  ExtrudeGeometry,
  Group,
  HemisphereLight,
  Mesh,
  MeshLambertMaterial,
  Object3D,
  PerspectiveCamera,
  Scene,
  Shape,
  Vector2,
  WebGLRenderer,
} from 'three'
import { getFrameNumber, type Frame } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { sizeCanvas, sizeOf } from './canvasSize'
import { getCraftLayout, motorShare, spreadEvenly, type CraftRenderer } from './craftLayout'

// The length of a quadcopter's arm is 1.
const hubRadius = 0.3
const thickness = 0.08
const arrowThickness = 0.04
/** To each side of its middle. */
const armWidth = 0.045
/** Where an arm widens around its motor, and how much. */
const armProfile = [
  [-0.14, 1],
  [-0.1, 2],
  [0.1, 2],
  [0.14, 1],
] as const
/** The upper one of two discs on one arm lies over the other. */
const discHeight = { lower: 0.1, upper: 0.15 }
const arrow = [
  [-0.045, -0.2025],
  [-0.045, 0.0375],
  [-0.165, 0.0375],
  [0, 0.2025],
  [0.165, 0.0375],
  [0.045, 0.0375],
  [0.045, -0.2025],
] as const
/** A propeller fills in so many steps. */
const sectorSteps = 99

/**
 * The depth grows from z = 0 upwards, so a part's position is that of its underside.
 */
const extrude = (shape: Shape, depth: number) =>
  new ExtrudeGeometry(shape, { depth, bevelEnabled: false, curveSegments: 32 })

/** Lies along the x axis. */
function armShape(length: number): Shape {
  // The profile is measured from the motor, so the first corner, at minus the length, falls on the
  // craft's middle. An arm of length 1 has corners at 0, 0.86, 0.9, 1.1 and 1.14.
  const corners = [[-length, 1] as const, ...armProfile].map(
    ([end, width]) => new Vector2(length + end, width * armWidth),
  )
  // The other edge goes back in reverse order with y mirrored, so that the outline runs once
  // around the arm without crossing itself.
  return new Shape([...corners, ...corners.toReversed().map(({ x, y }) => new Vector2(x, -y))])
}

/**
 * A step of 33 out of 99 gives a third of a turn, counterclockwise from the x axis. The line from
 * the middle to the rim makes a wedge; a full disc goes without it, as its outline is just the
 * circle.
 */
export function sectorShape(radius: number, step: number): Shape {
  const shape = new Shape()
  if (step < sectorSteps) shape.lineTo(radius, 0)
  shape.absarc(0, 0, radius, 0, 2 * Math.PI * (step / sectorSteps), false)
  return shape
}

// A canvas keeps its drawing context for life and a browser has few to give, so one renderer draws
// the crafts of all logs, out of sight.
let sharedRenderer: WebGLRenderer | undefined

function getRenderer(): WebGLRenderer {
  // Set only after success, so after a failure the next craft tries again.
  if (sharedRenderer) return sharedRenderer
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('webgl2', { alpha: true, antialias: true })
  if (!context) throw new Error('This browser has no WebGL')
  return (sharedRenderer = new WebGLRenderer({ canvas, context }))
}

/** The craft as it tilts, each propeller a disc filled as far as its motor runs. */
export class Craft3DRenderer implements CraftRenderer {
  /**
   * Comes first among the fields, so without WebGL the constructor throws before it builds
   * anything.
   */
  private readonly renderer = getRenderer()
  private readonly scene = new Scene()
  private readonly camera = new PerspectiveCamera(40, 1, 0.1, 1000)
  private readonly craft = new Group()
  /**
   * By step, and shared by the propellers of this craft. Step 0 is never asked for, so there are
   * at most 99.
   */
  private readonly sectors = new Map<number, ExtrudeGeometry>()
  private readonly propellers: { motor: number; mesh: Mesh }[]
  private readonly bladeRadius: number

  /** Throws where there is no 3D drawing. `colours` are those of the motors, by number. */
  constructor(
    private readonly log: FlightLog,
    private readonly canvas: HTMLCanvasElement,
    colours: readonly string[],
  ) {
    const { motorOrder, yawOffset, shape } = getCraftLayout(colours.length)
    const count = motorOrder.length
    const places = shape?.places ?? spreadEvenly(count)
    this.bladeRadius = shape?.bladeRadius ?? (count === 8 ? 0.37 : 0.5)

    const frame = new Group()
    // Turns the arms and propellers but not the arrow, which is added to the craft beside this
    // group and keeps pointing to the front.
    frame.rotation.z = yawOffset
    const body = new MeshLambertMaterial({ color: 0xa0a0a0 })
    const hub = new Shape().absarc(0, 0, hubRadius, 0, 2 * Math.PI)
    frame.add(new Mesh(extrude(hub, thickness), body))
    const shell = new MeshLambertMaterial({ color: 0xffffff, opacity: 0.2, transparent: true })
    this.propellers = places.map(({ x, y, isUpper }, i) => {
      const motor = motorOrder[i] ?? i
      const arm = new Mesh(extrude(armShape(Math.hypot(x, y)), thickness), body)
      arm.rotation.z = Math.atan2(y, x)
      const disc = new Mesh(this.sector(sectorSteps), shell)
      disc.position.set(x, y, isUpper ? discHeight.upper : discHeight.lower)
      const color = colours[motor] ?? 0xffffff
      const mesh = new Mesh(this.sector(sectorSteps), new MeshLambertMaterial({ color }))
      // Slightly smaller than the clear disc around it, so that its rim lies inside. As a child of
      // that disc it takes over its place.
      mesh.scale.setScalar(0.95)
      frame.add(arm, disc.add(mesh))
      return { motor, mesh }
    })

    const outline = arrow.map(([x, y]) => new Vector2(x, y))
    const front = new Mesh(
      extrude(new Shape(outline), arrowThickness),
      new MeshLambertMaterial({ color: 0x404040 }),
    )
    front.position.z = thickness
    const light = new HemisphereLight(0xe4e4ff, 0x405040, 1.1 * Math.PI)
    light.position.set(1, 1, 1)
    // From a distance of 5, a view of 40 degrees reaches 5 × tan 20° = 1.82 above and below the
    // middle of the level craft.
    this.camera.position.z = 5
    this.scene.add(this.craft.add(frame, front), light)
  }

  private sector(step: number): ExtrudeGeometry {
    const made =
      this.sectors.get(step) ?? extrude(sectorShape(this.bladeRadius, step), 0.1 * this.bladeRadius)
    this.sectors.set(step, made)
    return made
  }

  resize(width: number, height: number, dots?: number) {
    sizeCanvas(this.canvas, width, height, dots)
  }

  render(frame: Frame, fields: ReadonlyMap<string, number>) {
    const { log, renderer, scene, camera, craft, canvas, propellers } = this
    const context = canvas.getContext('2d')
    const { width, height } = sizeOf(canvas)
    // An empty canvas cannot be copied from: drawImage would throw.
    if (!context || !width || !height) return
    for (const { motor, mesh } of propellers) {
      const share = Math.min(motorShare(log, frame, fields, motor), 1)
      // A share of 0.5 gives 49.5 and so step 50. A share that rounds to 0 hides the fill and
      // leaves only the clear disc.
      const step = Math.round(share * sectorSteps)
      mesh.visible = step > 0
      if (step > 0) mesh.geometry = this.sector(step)
    }
    const heading = (axis: number) => {
      // Index 0 is a valid field, so only undefined counts as missing; the craft then stays level
      // about that axis.
      const index = fields.get(`heading[${axis}]`)
      return index === undefined ? 0 : getFrameNumber(frame, index)
    }
    craft.rotation.set(-heading(1), heading(0), 0)
    // Needed for each frame, as another craft may have left the shared canvas at a different size.
    // The size is in dots, and `false` keeps three.js from setting the canvas's style.
    renderer.setSize(canvas.width, canvas.height, false)
    renderer.render(scene, camera)
    context.clearRect(0, 0, width, height)
    // Must follow the rendering at once, since WebGL does not keep its picture after the browser
    // has shown it. The target size is in page pixels because the 2D context is already scaled by
    // the dots.
    context.drawImage(renderer.domElement, 0, 0, width, height)
  }

  destroy() {
    // Frees what the meshes hold now; the loop below adds the sectors that no propeller shows at
    // the moment. Disposing of one twice does no harm. The shared renderer stays, as other crafts
    // draw with it.
    this.scene.traverse((part: Object3D) => {
      if (!(part instanceof Mesh)) return
      part.geometry.dispose()
      part.material.dispose()
    })
    for (const sector of this.sectors.values()) sector.dispose()
  }
}
