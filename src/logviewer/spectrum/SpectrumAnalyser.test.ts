// @vitest-environment jsdom
import UApp from '@nuxt/ui/components/App.vue'
import ui from '@nuxt/ui/vue-plugin'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, type App } from 'vue'
import { i18n } from '@/shell/i18n'
import texts from '../../../public/locales/en/messages.json'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { findAnalyser } from './analyserController'
import SpectrumAnalyser from './SpectrumAnalyser.vue'
import { spectrumTypes } from './spectrumData'

// Mounts the real component in jsdom and checks which controls each view offers, how the limits of
// a density map hold each other, and that a file can be imported again. The controller is replaced
// by one object of spies, made once, so the component and the tests see the same calls. Tests
// choose a view through the settings store, wait for the update and then search the page by
// selector or by English label.
vi.mock('./analyserController', () => {
  const analyser = { setMinPSD: vi.fn(), setMaxPSD: vi.fn(), setLowLevelPSD: vi.fn() }
  return { findAnalyser: () => analyser }
})

// jsdom has no ResizeObserver, so components that create one would fail on mounting.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
)

let app: App
let page: HTMLElement
let graph: ReturnType<typeof useGraphStore>

beforeEach(() => {
  localStorage.clear()
  // The file holds an object with a message for each key, while i18n gets plain texts here. The
  // fields are found by these texts.
  i18n.addResources(
    Object.fromEntries(Object.entries(texts).map(([key, { message }]) => [key, message])),
  )
  page = document.createElement('div')
  app = createApp(() => h(UApp, { toaster: null }, () => h(SpectrumAnalyser)))
  app.use(createPinia()).use(ui)
  app.mount(page)
  // The store belongs to the pinia of this app, so it is fetched in the app's context.
  graph = app.runWithContext(() => useGraphStore())
  graph.hasAnalyserFullscreen = true
  graph.analyserLayout.width = 1000
})
afterEach(() => app.unmount())

async function show(type: number) {
  app.runWithContext(() => useSettingsStore()).userSettings.spectrumType = type
  await nextTick()
}

/**
 * Gives nothing when the label or its input is missing, which the table below reads as a control
 * that is not offered.
 */
const field = (label: string) =>
  [...page.querySelectorAll('label')]
    .find(({ textContent }) => textContent?.includes(label))
    ?.querySelector('input')

it.each([
  [spectrumTypes.FREQUENCY, ['filters', 'actions', 'zoomY']],
  [spectrumTypes.FREQ_VS_RPM, ['filters', 'zoomY']],
  [spectrumTypes.POWER_SPECTRAL_DENSITY, ['filters', 'actions', 'segments']],
  [spectrumTypes.PSD_VS_THROTTLE, ['filters', 'limits']],
  [spectrumTypes.PIDERROR_VS_SETPOINT, []],
])('offers for view %i what concerns it: %j', async (type, expected) => {
  await show(type)
  const offered = {
    filters: page.querySelector('#overdrawSpectrumType'),
    actions: page.querySelector('#spectrumComparison'),
    zoomY: page.querySelector('.analyser-slider-y'),
    limits: field('Max dBm'),
    segments: field('Segment length'),
  }
  // Names come out in the order of the object above, so the expected lists must keep that order.
  const shown = Object.entries(offered).flatMap(([name, control]) => (control ? [name] : []))
  expect(shown).toEqual(expected)
})

it('keeps the limit of a density map between its minimum and maximum', async () => {
  await show(spectrumTypes.PSD_VS_THROTTLE)
  const enter = async (label: string, value: string) => {
    const input = field(label)
    if (!input) throw new Error(`There is no field ${label}`)
    input.value = value
    input.dispatchEvent(new Event('change'))
    // One value can move another, as the minimum moves the limit, so a second update is awaited.
    await nextTick()
    await nextTick()
  }
  await enter('Min dBm', '-10')
  // Only the minimum was entered, yet the limit is shown at -10 and handed on as well.
  expect(field('Limit dBm')?.value).toBe('-10')
  expect(findAnalyser()?.setMinPSD).toHaveBeenLastCalledWith(-10)
  expect(findAnalyser()?.setLowLevelPSD).toHaveBeenLastCalledWith(-10)
  // The maximum stays above.
  await enter('Max dBm', '-50')
  // The entered -50 lies below the minimum of -10; what reaches the analyser is -5.
  expect(findAnalyser()?.setMaxPSD).toHaveBeenLastCalledWith(-5)
})

it('imports the same file twice when it is chosen twice', () => {
  const imported = vi.fn()
  graph.spectrumImport = imported
  const picker = page.querySelector<HTMLInputElement>('input[type=file]')
  // Scripts cannot freely fill the files of an input, so an own property covers them.
  Object.defineProperty(picker, 'files', { value: [new File([], 'a.csv')] })
  const emptied = vi.spyOn(picker as HTMLInputElement, 'value', 'set')
  for (let i = 0; i < 2; i++) picker?.dispatchEvent(new Event('change'))
  expect(imported).toHaveBeenCalledTimes(2)
  // A browser sends no change event when the same file is chosen again, unless the value was
  // emptied in between. The events here are sent by hand, so this line is what proves it.
  expect(emptied).toHaveBeenLastCalledWith('')
})
