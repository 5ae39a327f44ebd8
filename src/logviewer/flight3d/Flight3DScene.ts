import {
  AmbientLight,
  Box3,
  DirectionalLight,
  Group,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Scene,
  SphereGeometry,
  Vector3,
  WebGLRenderer,
  type Object3D,
  type Quaternion,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { loadCraftModel } from '@/components/craft/craftScene'
import { countUpTo } from '@/logviewer/model/utilities'
import type { FlightTrack, Position } from './flightTrack'
import { TileGround, type TileSource } from './tileGround'
import { altitudeRamp, createTrackObjects } from './trackObjects'

export type GroundSource = TileSource | 'none'

/** In pixels: how near to the track a click must be. */
const pickDistance = 10
/** The craft's share of the distance to the camera, so that it stays as large on the screen. */
const craftShare = 0.12

/** Frees what the graphics card keeps of an object, and all in it. */
function free(object: Object3D) {
  object.removeFromParent()
  object.traverse((part) => {
    const { geometry, material } = part as Partial<Mesh>
    geometry?.dispose()
    for (const each of [material ?? []].flat()) each.dispose()
  })
}

/**
 * A flight's track over its ground, with the craft on it. Its axes point north, up and east, in
 * metres. It draws when there is something new to show, never by itself.
 */
export class Flight3DScene {
  private readonly renderer: WebGLRenderer
  private readonly scene = new Scene()
  private readonly camera = new PerspectiveCamera(50, 1, 0.5, 20000)
  private readonly controls: OrbitControls
  private readonly drone = new Group()
  private readonly marker = new Mesh(
    new SphereGeometry(0.15, 16, 12),
    new MeshBasicMaterial({ color: altitudeRamp(1) }),
  )
  private model?: Object3D
  private hasAttitude = false

  private track?: FlightTrack
  private drawn?: ReturnType<typeof createTrackObjects>
  private ground?: TileGround
  private groundSource: GroundSource = 'map'
  private belowMap = false

  private follow = false
  private renderFrame?: number
  private active = true
  private disposed = false

  /** Throws where there is no 3D drawing. */
  constructor(private readonly canvas: HTMLCanvasElement) {
    const context = canvas.getContext('webgl2', { alpha: true, antialias: true })
    if (!context) throw new Error('This browser has no WebGL')
    this.renderer = new WebGLRenderer({ canvas, context, alpha: true, antialias: true })
    this.renderer.setClearColor(0x000000, 0)
    this.renderer.setPixelRatio(Math.min(devicePixelRatio || 1, 2))
    this.controls = new OrbitControls(this.camera, canvas)
    // The camera stays above the horizon.
    this.controls.maxPolarAngle = 0.49 * Math.PI
    this.controls.addEventListener('change', this.requestRender)

    const sun = new DirectionalLight(0xffffff, 1.5)
    sun.position.set(1, 3, 2)
    this.drone.visible = false
    this.drone.add(this.marker)
    this.scene.add(sun, new AmbientLight(0xffffff, 1), this.drone)
    loadCraftModel('quad_x').then(
      (model) => this.takeModel(model),
      (error: unknown) => console.warn('The craft is shown as a dot:', error),
    )
  }

  private takeModel(model: Object3D) {
    if (this.disposed) return free(model)
    model.scale.setScalar(1 / 8)
    // Its nose points north.
    model.rotation.y = -Math.PI / 2
    this.model = model
    this.drone.add(model)
    this.chooseShape()
    this.requestRender()
  }

  /** Only an attitude tells how the model stands; without one the craft is a dot. */
  private chooseShape(): Object3D {
    const shape = (this.hasAttitude && this.model) || this.marker
    for (const each of this.drone.children) each.visible = each === shape
    return shape
  }

  setTrack(track?: FlightTrack) {
    this.clearTrack()
    this.track = track
    if (track) {
      this.drawn = createTrackObjects(track)
      for (const object of this.drawn.objects.children) object.visible = false
      this.scene.add(this.drawn.objects)
      this.buildGround()
      this.frameTrack()
      this.setTime(track.times[0] ?? 0)
    }
    this.requestRender()
  }

  clearTrack() {
    if (this.drawn) free(this.drawn.objects)
    this.ground?.dispose()
    this.drawn = this.ground = this.track = undefined
    this.belowMap = false
    this.drone.visible = false
  }

  setGroundSource(source: GroundSource) {
    this.groundSource = source
    this.buildGround()
    this.requestRender()
  }

  private buildGround() {
    const { track, groundSource } = this
    this.ground?.dispose()
    this.ground = undefined
    if (!track || groundSource === 'none') return
    this.ground = new TileGround(track, groundSource, this.requestRender)
    if (this.belowMap) this.ground.setTranslucent(true)
    this.scene.add(this.ground.group)
  }

  /** Looks at the whole track from the south, above it. */
  frameTrack() {
    if (!this.track) return
    const { bounds, groundU } = this.track
    const { minN, maxN, minE, maxE } = bounds
    const [low, high] = [Math.min(bounds.minU, groundU), Math.max(bounds.maxU, groundU)]
    const size = Math.max(maxN - minN, maxE - minE, high - low, 50) * 1.5
    const { target } = this.controls
    target.set((minN + maxN) / 2, (low + high) / 2, (minE + maxE) / 2)
    this.camera.position.set(-0.8, 0.6, -0.3).multiplyScalar(size).add(target)
    this.camera.far = Math.max(20000, 20 * size)
    this.camera.updateProjectionMatrix()
    this.controls.update()
  }

  setFollow(on: boolean) {
    this.follow = on
  }

  /** Moves the craft to where it was, and gives that place. */
  setTime(tUs: number, attitude?: Quaternion): Position | undefined {
    const { track, drawn, drone, controls, camera } = this
    if (!this.active || !track || !drawn) return undefined
    drawn.setTraveled(countUpTo(track.times, tUs))
    const position = track.positionAt(tUs)
    drone.visible = position !== undefined
    if (position) {
      drone.position.set(position.n, position.u, position.e)
      if (attitude) drone.quaternion.copy(attitude)
      this.hasAttitude = attitude !== undefined
      this.chooseShape()
      if (this.follow) {
        camera.position.add(drone.position).sub(controls.target)
        controls.target.copy(drone.position)
        controls.update()
      }
    }
    this.requestRender()
    return position
  }

  /** When the craft was where the track is drawn at this point of the window. */
  pickTime(x: number, y: number): number | undefined {
    const { left, top, width, height } = this.canvas.getBoundingClientRect()
    const point = new Vector3()
    let [nearest, time] = [pickDistance, undefined as number | undefined]
    this.camera.updateMatrixWorld()
    for (const { tUs, n, u, e } of this.track?.samples ?? []) {
      point.set(n, u, e).project(this.camera)
      // Out of sight, or behind the camera.
      if (point.z > 1) continue
      const drawnX = left + ((point.x + 1) / 2) * width
      const drawnY = top + ((1 - point.y) / 2) * height
      const distance = Math.hypot(drawnX - x, drawnY - y)
      if (distance < nearest) [nearest, time] = [distance, tUs]
    }
    return time
  }

  /** In layout pixels. */
  resize(width: number, height: number) {
    if (this.disposed || !this.active || !(width > 0 && height > 0)) return
    this.renderer.setSize(width, height, false)
    this.camera.aspect = width / height
    this.camera.updateProjectionMatrix()
    // At once: a canvas of a new size is empty.
    this.render()
  }

  /** An inactive scene rests. */
  setActive(on: boolean) {
    this.active = on
    if (on) this.requestRender()
    else this.cancelRender()
  }

  /** Draws once with the next frame, however many ask for it. */
  readonly requestRender = () => {
    if (this.disposed || !this.active) return
    this.renderFrame ??= requestAnimationFrame(() => this.render())
  }

  private cancelRender() {
    if (this.renderFrame !== undefined) cancelAnimationFrame(this.renderFrame)
    this.renderFrame = undefined
  }

  private render() {
    this.cancelRender()
    const { drone, camera } = this
    drone.scale.setScalar(drone.position.distanceTo(camera.position) * craftShare)
    this.lookThroughGround()
    this.renderer.render(this.scene, camera)
    // One thing more with each frame: without a graphics card, its first picture takes a while.
    const next = this.drawn?.objects.children.find(({ visible }) => !visible)
    if (!next) return
    next.visible = true
    this.requestRender()
  }

  /** A craft below the flat ground, as in a valley, stays visible. */
  private lookThroughGround() {
    const { track, drone } = this
    drone.updateMatrixWorld()
    const lowest = new Box3().setFromObject(this.chooseShape()).min.y
    const isBelow = track !== undefined && drone.visible && lowest < track.groundU
    if (isBelow === this.belowMap) return
    this.belowMap = isBelow
    this.ground?.setTranslucent(isBelow)
  }

  dispose() {
    this.disposed = true
    this.cancelRender()
    this.clearTrack()
    this.controls.dispose()
    free(this.drone)
    this.renderer.dispose()
    // Browsers allow only a few contexts, and keep them until memory runs short.
    this.renderer.forceContextLoss()
  }
}
