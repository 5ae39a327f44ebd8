import { markRaw, reactive } from 'vue'
import type { Component } from 'vue'
import { useNavigationStore } from './navigation'

/** The hooks of the mounted tab, through which the shell and the connection layer talk to it. */
export interface TabAdapter {
  /** Runs the tab's own cleanup, then calls `done`. */
  cleanup?: (done: () => void) => void
  expertModeChanged?: (on: boolean) => void
  tabComponent?: MountedTab
  /** The CLI tab's reader of raw bytes. */
  read?: (bytes: Uint8Array) => void
  /** Told when the board refuses to restart as a storage device. */
  mscRebootFailedCallback?: () => void
}

/** What a tab component may expose. */
export interface MountedTab {
  cleanup?: (done: () => void) => void
  selectSubtab?: (subtab: string) => void
}

export const tabAdapters: Record<string, TabAdapter | undefined> = {}

export const tabViewState = reactive({
  activeTabName: '',
  /** Raised with every change of the shown tab, so that its component is made anew. */
  activeTabKey: 0,
  component: null as Component | null,
})

/** The tab that the pilot has chosen last, though it may still be loading. */
export const chosenTab = () => useNavigationStore().comingTab || tabViewState.activeTabName

export const endTabSwitch = () =>
  Object.assign(useNavigationStore(), { tabSwitchInProgress: false, comingTab: '' })

function show(key: string, component: Component | null) {
  tabAdapters[tabViewState.activeTabName || useNavigationStore().activeTab] = undefined
  tabViewState.activeTabName = key
  tabViewState.component = component && markRaw(component)
  tabViewState.activeTabKey++
}

/** Shows a tab's component. The switch ends when the window hands over what it has mounted. */
export function switchTabView(key: string, component: Component): void {
  show(key, component)
  useNavigationStore().activeTab = key
}

/** Takes the mounted component over; hooks that the tab itself has put under its key stay. */
export function registerTabAdapter(tab: MountedTab | null): void {
  const key = tabViewState.activeTabName
  if (key) {
    tabAdapters[key] = {
      cleanup: (done) => (tab?.cleanup ? tab.cleanup(done) : done()),
      expertModeChanged: (on) => (useNavigationStore().expertMode = on),
      tabComponent: tab ?? undefined,
      ...tabAdapters[key],
    }
  }
  endTabSwitch()
}

/** Shows no tab at all, and ends a switch that is under way. */
export function unmountTabView(): void {
  endTabSwitch()
  show('', null)
}
