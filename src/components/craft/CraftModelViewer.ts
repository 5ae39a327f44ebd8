import type { Object3D } from 'three'
import { getElementContentSize } from '@/shell/utilities'
import type { CraftScene } from './craftScene'
import { resolveModelName } from './modelName'

/**
 * The connected craft in three dimensions. It loads what it needs by itself, and until then ignores
 * how it is turned; it draws when it is told something, never by itself. A canvas serves one viewer:
 * its drawing context ends with `dispose`.
 */
export class CraftModelViewer {
  /** Absent until it is shown. */
  model?: Object3D
  /** Null once disposed of. */
  #scene?: CraftScene | null

  constructor(
    readonly wrapper: HTMLElement,
    readonly canvas: HTMLCanvasElement,
  ) {
    this.#show(resolveModelName()).catch((error: unknown) =>
      console.error('Error loading model:', error),
    )
  }

  /** Holds the model; turning it turns the craft as a whole. */
  get modelWrapper(): Object3D | undefined {
    return this.#scene?.modelWrapper
  }

  async #show(name: string): Promise<void> {
    const { createCraftScene, loadCraftModel } = await import('./craftScene')
    if (this.#scene === null) return
    this.#scene = createCraftScene(this.canvas)
    this.resize()
    const model = await loadCraftModel(name)
    if (!this.modelWrapper) return
    this.modelWrapper.add(model)
    this.model = model
    this.render()
  }

  /** Sets pitch, yaw and roll, in radians. */
  rotateTo(x: number, y: number, z: number): void {
    if (!this.model || !this.modelWrapper) return
    this.model.rotation.x = x
    this.modelWrapper.rotation.y = y
    this.model.rotation.z = z
    this.render()
  }

  /** Turns the craft about its own axes: by pitch, then yaw, then roll, in radians. */
  rotateBy(x: number, y: number, z: number): void {
    this.model?.rotateX(x).rotateY(y).rotateZ(z)
    this.render()
  }

  render(): void {
    if (!this.model || !this.#scene) return
    const { renderer, scene, camera } = this.#scene
    renderer.render(scene, camera)
  }

  /** Fits the drawing to the wrapper. */
  resize(): void {
    if (!this.#scene) return
    const { renderer, camera } = this.#scene
    const { width, height } = getElementContentSize(this.wrapper)
    renderer.setSize(width, height)
    camera.aspect = width / height
    // In a narrow place, its width decides how much of the craft fits.
    camera.zoom = Math.min(1, camera.aspect)
    camera.updateProjectionMatrix()
    this.render()
  }

  dispose(): void {
    const renderer = this.#scene?.renderer
    if (renderer && 'forceContextLoss' in renderer) {
      // Browsers allow only a few contexts, and keep them until memory runs short.
      renderer.forceContextLoss()
      renderer.dispose()
    }
    this.#scene = null
    this.model = undefined
  }
}
