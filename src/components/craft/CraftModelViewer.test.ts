// @vitest-environment jsdom
import { readFileSync } from 'node:fs'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { setConfig } from '@/shell/settings'
import { CraftModelViewer } from './CraftModelViewer'

const width = 400
const height = 300
const quarter = Math.PI / 2

/** Keeps what was drawn last, and what the browser was asked for. */
const screen = {
  kinds: [] as string[],
  faces: [] as { colour: string; corners: [x: number, y: number][] }[],
  path: [] as [x: number, y: number][],
  fillStyle: '',
  // The renderer clears before it draws, so only the latest drawing is kept.
  clearRect: () => (screen.faces = []),
  // A new array for each path, as the faces already kept hold on to theirs.
  beginPath: () => (screen.path = []),
  moveTo: (x: number, y: number) => screen.path.push([x, y]),
  lineTo: (x: number, y: number) => screen.path.push([x, y]),
  closePath: () => {},
  fill: () => screen.faces.push({ colour: screen.fillStyle, corners: screen.path }),
  stroke: () => {},
}

/**
 * NaN for an empty list. No comparison holds with that, so a craft without orange or blue faces
 * fails its test.
 */
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
const middle = (corners: [number, number][]) => ({
  x: mean(corners.map(([x]) => x)),
  y: mean(corners.map(([, y]) => y)),
})

/** The middle of the orange parts, which are in front, and of the blue ones behind. */
function parts() {
  // Red minus blue: rgb(200,80,20) gives 180 and counts as front, while greys come out near 0 and
  // count as neither.
  const hue = ({ colour }: { colour: string }) => {
    const [red = 0, , blue = 0] = (colour.match(/\d+/g) ?? []).map(Number)
    return red - blue
  }
  return {
    front: middle(screen.faces.filter((face) => hue(face) > 60).flatMap(({ corners }) => corners)),
    rear: middle(screen.faces.filter((face) => hue(face) < -60).flatMap(({ corners }) => corners)),
  }
}

function openViewer(mixer = 3) {
  useFlightControllerStore().mixerConfig.mixer = mixer
  const wrapper = document.createElement('div')
  wrapper.style.padding = '10px'
  // jsdom does no layout, so the size is given by hand: 400 x 300 and the padding of 10 on either
  // side.
  Object.defineProperties(wrapper, {
    clientWidth: { value: width + 20 },
    clientHeight: { value: height + 20 },
  })
  return new CraftModelViewer(wrapper, document.createElement('canvas'))
}

/** A busy machine takes its time to load what draws. */
const patience = { timeout: 30_000 }

/**
 * The viewer draws in the same go in which it sets its model, so the first drawing is there when
 * this returns.
 */
async function showCraft(mixer?: number) {
  const viewer = openViewer(mixer)
  await vi.waitFor(() => expect(viewer.model).toBeDefined(), patience)
  return viewer
}

/** The server answers when this is fulfilled. */
let serving: Promise<void> = Promise.resolve()
const realFetch = fetch
// Model files come straight from the public folder. Data URLs go to the real fetch, which had to
// be kept before this replaced it.
vi.stubGlobal('fetch', async ({ url }: Request) => {
  if (url.startsWith('data:')) return realFetch(url)
  await serving
  return new Response(readFileSync(`public${new URL(url).pathname}`))
})
// Any kind but 2d is refused, which makes the viewer fall back to the canvas renderer; the kinds
// are noted in the order they were asked for.
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation((kind: string) => {
  screen.kinds.push(kind)
  return (kind === '2d' ? screen : null) as never
})

beforeEach(() => {
  setActivePinia(createPinia())
  screen.faces = []
})

test.each([1, 3, 4, 6, 7, 9, 10, 14, 17, 22])(
  'the craft of mixer %i turns as it is told, and stays in view',
  async (mixer) => {
    const viewer = await showCraft(mixer)
    const pose = (...angles: [pitch: number, yaw: number, roll: number]) => {
      viewer.rotateTo(...angles)
      const corners = screen.faces.flatMap((face) => face.corners)
      expect(corners.filter(([x, y]) => x < 0 || x > width || y < 0 || y > height)).toEqual([])
      return parts()
    }
    // On the screen y grows downwards, so the higher part has the smaller y.
    const noseUp = pose(quarter / 2, 0, 0)
    expect(noseUp.front.y).toBeLessThan(noseUp.rear.y)
    const noseLeft = pose(0, quarter, 0)
    expect(noseLeft.front.x).toBeLessThan(noseLeft.rear.x)
    // The roll must not change where the pitch takes the nose: it still points up.
    const noseUpOnItsRightSide = pose(quarter, 0, -quarter)
    expect(noseUpOnItsRightSide.front.y).toBeLessThan(noseUpOnItsRightSide.rear.y)
  },
)

test('turning by steps goes about the axes of the craft', async () => {
  const viewer = await showCraft()
  viewer.rotateTo(0, 0, -quarter)
  // On its right side, pulling the nose up takes it to the right.
  viewer.rotateBy(0.5, 0, 0)
  const { front, rear } = parts()
  expect(front.x - rear.x).toBeGreaterThan(30)
  // A precision of -1 allows a difference of less than 5 pixels.
  expect(front.y).toBeCloseTo(rear.y, -1)
})

test('nothing is drawn before the model has come, nor after the end', async () => {
  let serve = () => {}
  // The executor runs at once, so serve already fulfils the promise when it is called below.
  serving = new Promise((resolve) => (serve = resolve))
  const left = openViewer()
  // The wrapper exists as soon as the scene does, while the model still waits for the server.
  // Disposing now hits the viewer in the middle of loading.
  await vi.waitFor(() => expect(left.modelWrapper).toBeDefined(), patience)
  left.rotateTo(1, 1, 1)
  left.dispose()
  serve()
  // Loading a second craft gives the first one's answer time to arrive, and the disposed viewer
  // must not take it.
  const viewer = await showCraft()
  expect(left.model).toBeUndefined()

  viewer.dispose()
  // Disposing does not wipe the screen, so it is emptied here to show that later calls draw
  // nothing.
  screen.faces = []
  viewer.rotateBy(1, 1, 1)
  viewer.resize()
  expect(screen.faces).toEqual([])
})

test('WebGL is left alone when the pilot wants that', async () => {
  screen.kinds = []
  await showCraft()
  // The exact list also shows that the 2d context is asked for only after WebGL was refused.
  expect(screen.kinds).toEqual(['webgl2', '2d'])

  setConfig({ useLegacyRenderingModel: true })
  screen.kinds = []
  await showCraft()
  expect(screen.kinds).toEqual(['2d'])
})
