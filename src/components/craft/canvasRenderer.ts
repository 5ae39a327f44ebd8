import { Color, HemisphereLight } from 'three'
import type { Camera, Light, MeshStandardMaterial, Scene, Vector4 } from 'three'
import { Projector } from 'three/addons/renderers/Projector.js'
import type { RenderableFace } from 'three/addons/renderers/Projector.js'

interface Projection {
  /** The farthest first. The scene holds meshes and nothing else that is drawn. */
  elements: RenderableFace[]
  lights: Light[]
}

/** Draws plainly coloured meshes without WebGL. */
export class CanvasRenderer {
  toneMappingExposure = 1
  readonly #context: CanvasRenderingContext2D
  readonly #projector = new Projector()

  constructor(readonly domElement: HTMLCanvasElement) {
    const context = domElement.getContext('2d')
    if (!context) throw new Error('Nothing can be drawn on this canvas')
    this.#context = context
  }

  setSize(width: number, height: number): void {
    Object.assign(this.domElement, { width, height })
  }

  render(scene: Scene, camera: Camera): void {
    const { width, height } = this.domElement
    const context = this.#context
    const { elements, lights }: Projection = this.#projector.projectScene(
      scene,
      camera,
      false,
      true,
    )
    const corner = ({ x, y }: Vector4) => [((1 + x) * width) / 2, ((1 - y) * height) / 2] as const

    context.clearRect(0, 0, width, height)
    context.lineJoin = 'round'
    for (const { v1, v2, v3, normalModel, material } of elements) {
      const colour = this.#illuminate(lights, normalModel.y)
        .multiply((material as MeshStandardMaterial).color)
        .getStyle()
      context.beginPath()
      context.moveTo(...corner(v1.positionScreen))
      context.lineTo(...corner(v2.positionScreen))
      context.lineTo(...corner(v3.positionScreen))
      context.closePath()
      context.fillStyle = colour
      context.fill()
      // Neighbours would leave a gap as thin as a hair.
      context.strokeStyle = colour
      context.stroke()
    }
  }

  /** The light on a face; `up` is 1 for one that looks up and -1 for one that looks down. */
  #illuminate(lights: Light[], up: number): Color {
    const sum = new Color(0)
    for (const light of lights) {
      const colour = light.color.clone()
      if (light instanceof HemisphereLight) colour.lerp(light.groundColor, (1 - up) / 2)
      sum.add(colour.multiplyScalar(light.intensity))
    }
    return sum.multiplyScalar(this.toneMappingExposure / Math.PI)
  }
}
