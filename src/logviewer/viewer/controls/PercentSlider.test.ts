// @vitest-environment jsdom
import ui from '@nuxt/ui/vue-plugin'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, ref, type App } from 'vue'
import PercentSlider from './PercentSlider.vue'
import { speedScale, zoomScale } from './sliderScales'

// jsdom has no ResizeObserver, so an empty class stands in for components that create one.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
)

let app: App
afterEach(() => app.unmount())

// Counted in positions, a press could change nothing: on the zoom scale, positions 50 and 51 both
// round to 51 %. Each press must therefore move the percentage itself by one.
it.each([
  ['ArrowLeft', speedScale, 100, 10],
  ['ArrowRight', speedScale, 10, 100],
  ['ArrowLeft', zoomScale, 100, 1],
  ['ArrowRight', zoomScale, 1, 100],
])('%s changes each percentage (%#)', async (key, scale, from, to) => {
  const percent = ref(from)
  const onChange = (changed: number) => void (percent.value = changed)
  const page = document.createElement('div')
  app = createApp(() =>
    h(PercentSlider, { caption: '', title: '', percent: percent.value, scale, onChange }),
  )
  app.use(ui).mount(page)
  // A press in the millisecond in which a control was made does not count.
  await new Promise((resolve) => setTimeout(resolve, 5))
  const step = Math.sign(to - from)
  // This cannot run for ever: the first press that does not move the value by one fails the check
  // inside.
  while (percent.value !== to) {
    const before = percent.value
    const press = new KeyboardEvent('keydown', { key, bubbles: true })
    page.querySelector('[role=slider]')?.dispatchEvent(press)
    await nextTick()
    expect(percent.value).toBe(before + step)
  }
})
