import UApp from '@nuxt/ui/components/App.vue'
import ui from '@nuxt/ui/vue-plugin'
import { expect, it, vi } from 'vitest'
import { createApp, h, ref } from 'vue'
import { connectMsp } from './board/connectMsp'
import { expectErrors } from './console'
import { BeeperSet, dshotBeaconNames } from '@/msp/board/beeperSet'
import { BUILD_OPTION_CODES } from '@/msp/board/buildOptions'
import type { BuildOption } from '@/msp/board/buildOptions'
import { FeatureSet } from '@/msp/board/featureSet'
import { MIN_API_VERSION, NEWEST_API_VERSION } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { buildConfigurationSearchEntries } from '@/options/searchEntries'
import { settingsSearchIndex } from '@/options/settingsSearchIndex'
import { setExpertMode } from '@/shell/expertMode'
import { i18n } from '@/shell/i18n'
import { storeRoot } from '@/shell/storeRoot'
import { tabComponents } from '@/shell/tabs/components'
import { useNavigationStore } from '@/shell/tabs/navigation'
import type { MountedTab } from '@/shell/tabs/view'

// A list that can be set from here, which those of the kit cannot.
vi.mock(import('@/shell/ui/SelectField.vue'), () => {
  interface Props {
    items: { label: string; value: unknown }[]
    'aria-label'?: string
    'onUpdate:modelValue': (value: unknown) => void
  }
  const List = ({ items, 'aria-label': label, 'onUpdate:modelValue': choose }: Props) =>
    h(
      'select',
      {
        'aria-label': label,
        onChange: ({ target }: Event) =>
          choose(items[(target as HTMLSelectElement).selectedIndex]?.value),
      },
      items.map((item) => h('option', item.label)),
    )
  return { default: List as never }
})
// A firmware that can be built from any branch, for a board that waits in its boot loader.
vi.mock(import('@/components/tabs/firmware_flasher/flasherState'), async (load) => {
  const flasher = await load()
  const targetDetail = { cloudBuild: true, releaseType: 'Unstable' }
  return {
    ...flasher,
    provideFlasherState: () =>
      Object.assign(flasher.provideFlasherState(), { targetDetail, noRebootSequence: true }),
  }
})

class Sizes {
  observe() {}
  unobserve() {}
  disconnect() {}
}
vi.stubGlobal('ResizeObserver', Sizes)
vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))
vi.stubGlobal('fetch', async () => new Response('{}'))
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null)
Element.prototype.scrollIntoView = () => {}

const pause = (ms = 0) => new Promise((done) => setTimeout(done, ms))
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const rows = () =>
  all('[data-setting-search-id]').map(({ dataset }) => dataset.settingSearchId ?? '')

/** A board that has everything, with all of its features on. */
async function connect(api: string) {
  const buildOptions = Object.keys(BUILD_OPTION_CODES) as BuildOption[]
  const { store, settings } = await connectMsp({ api, buildOptions })
  settings.read(MspCode.MSP_FEATURE_CONFIG).fill(0xff)
  Object.assign(store.config, { buildOptions, activeSensors: 0xffff })
  Object.assign(store.batteryState, { voltage: 16, amperage: 5 })
  store.features.features = new FeatureSet(store.config)
  store.beepers.beepers = new BeeperSet()
  store.beepers.dshotBeaconConditions = new BeeperSet(dshotBeaconNames)
  return store
}

async function open(name: string) {
  const component = (await tabComponents[name]?.())?.default ?? 'p'
  const tab = ref<MountedTab>()
  const app = createApp(() => h(UApp, { toaster: null }, () => h(component, { ref: tab })))
  app.config.warnHandler = () => {}
  app
    .use(storeRoot)
    .use(ui)
    .mount(document.body.appendChild(document.createElement('div')))
  await vi.waitFor(() => expect(rows()).not.toEqual([]), { timeout: 10_000 })
  // Two settings stand in a dialog.
  all('button')
    .find((button) => button.textContent?.includes('powerCalibrationManagerButton'))
    ?.click()
  return { app, selectSubtab: tab.value?.selectSubtab }
}

const nameOf = (control: HTMLElement) =>
  control.ariaLabel ?? control.closest('label')?.textContent ?? ''

/** Many rows show only while others are set so: presses each switch, and tries all that a list offers. */
async function findRows(found: Set<string>, tried = new Set<string>()) {
  const controls = () => all('select, [data-setting-search-id] [role=switch]')
  for (;;) {
    rows().forEach((row) => found.add(row))
    const next = controls().find((control) => !tried.has(nameOf(control)))
    if (!next) return
    const name = nameOf(next)
    tried.add(name)
    const choices = next instanceof HTMLSelectElement ? next.length : 2
    for (let choice = 0; choice < choices; choice++) {
      // Drawn anew, it is another element.
      const control = controls().find((control) => nameOf(control) === name)
      if (control instanceof HTMLSelectElement) {
        control.selectedIndex = choice
        control.dispatchEvent(new Event('change'))
      } else control?.click()
      await pause()
      await findRows(found, tried)
    }
  }
}

const sources = import.meta.glob<string>('../src/components/tabs/**/*.vue', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** Also those with rows of which the search's list has none. */
const tabs = new Set(settingsSearchIndex.map(({ tab }) => tab))
for (const source of Object.values(sources)) {
  for (const [, tab = ''] of source.matchAll(/settingRow\('(\w+)'/g)) tabs.add(tab)
}

/**
 * Opens tabs, and compares whatever they show with what the search knows. That takes long: several files
 * share the tabs, so that they run beside each other.
 */
export function compareWithSearch(isMeant: (tab: string) => boolean) {
  it.each([...tabs].filter(isMeant))(
    'the search knows each setting of the %s tab, and none that is not there',
    async (name) => {
      if (name === 'osd') expectErrors(/^Failed to load font preset/)
      await i18n.init()
      setExpertMode(true)
      useNavigationStore().expertMode = true
      const entries = [...settingsSearchIndex]
      const found = new Set<string>()

      for (const api of [MIN_API_VERSION, NEWEST_API_VERSION]) {
        const { features, beepers } = await connect(api)
        entries.push(
          ...buildConfigurationSearchEntries({
            features: features.features?.features,
            dshotConditions: beepers.dshotBeaconConditions?.items,
            beepers: beepers.beepers?.items,
          }),
        )
        const { app, selectSubtab } = await open(name)
        const parts = settingsSearchIndex.filter(({ tab }) => tab === name)
        for (const part of new Set(parts.map(({ subtab }) => subtab))) {
          if (part) selectSubtab?.(part)
          await pause(50)
          await findRows(found)
        }
        app.unmount()
      }
      const known = entries.filter(({ tab }) => tab === name).map(({ searchId }) => searchId)
      expect([...found].sort()).toEqual([...new Set(known)].sort())
    },
  )
}
