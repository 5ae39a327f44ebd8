/*
 * Sets up what is needed to show a craft in three.js: a renderer for the given canvas, a camera,
 * lights and an empty wrapper. Nothing is drawn here, and a loaded model comes back unattached, so
 * the caller adds it to the wrapper and renders.
 */
import {
  AmbientLight,
  HemisphereLight,
  LinearToneMapping,
  Object3D,
  PerspectiveCamera,
  Scene,
  WebGLRenderer,
} from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { appUrl } from '@/shell/platform'
import { getConfig } from '@/shell/settings'
import { CanvasRenderer } from './canvasRenderer'

/** Draws with WebGL, unless the browser has none or the pilot prefers to do without. */
function createRenderer(canvas: HTMLCanvasElement): WebGLRenderer | CanvasRenderer {
  const { useLegacyRenderingModel } = getConfig('useLegacyRenderingModel')
  // With the setting on, no WebGL context is asked for at all: a canvas that has given out one
  // kind of context cannot give another later.
  const context = useLegacyRenderingModel !== true && canvas.getContext('webgl2')
  if (!context) {
    console.log('Starting in low performance rendering mode')
    return new CanvasRenderer(canvas)
  }
  const renderer = new WebGLRenderer({ canvas, context })
  renderer.setPixelRatio(devicePixelRatio)
  renderer.toneMapping = LinearToneMapping
  return renderer
}

export type CraftScene = ReturnType<typeof createCraftScene>

/** A lit place for a craft, seen from behind. */
export function createCraftScene(canvas: HTMLCanvasElement) {
  const renderer = createRenderer(canvas)
  renderer.toneMappingExposure = 2
  const camera = new PerspectiveCamera(60, 1, 1, 10000)
  // At 60 degrees and this distance, about 144 units of height are in view around the origin.
  camera.position.z = 125
  const modelWrapper = new Object3D()
  const scene = new Scene().add(
    new AmbientLight(0x404040),
    new HemisphereLight(0xffffff, 0xaaaaaa, 1.5),
    camera,
    modelWrapper,
  )
  return { renderer, scene, camera, modelWrapper }
}

export async function loadCraftModel(name: string): Promise<Object3D> {
  let lastPercentage: number | undefined
  const { scene } = await new GLTFLoader().loadAsync(
    appUrl(`resources/models/${name}.gltf`),
    ({ loaded, total }) => {
      // Without a known size the total is 0, and a percentage would divide by it.
      if (!total) return console.log(`Loading progress: ${loaded} bytes`)
      const percentage = Math.round((loaded / total) * 100)
      if (percentage === lastPercentage) return
      lastPercentage = percentage
      console.log(`Loading progress: ${loaded}/${total} (${percentage}%)`)
    },
  )
  scene.scale.setScalar(15)
  return scene
}
