import type { Component } from 'vue'
import { withAnalytics } from '../analytics'
import { useConnectionStore } from '../connection'
import { fromAbove } from '../fromAbove'
import { i18n, t } from '../i18n'
import { writeAppLog } from '../log/store'
import { offerNewVersion } from '../newVersion'
import { getConfig, setConfig } from '../settings'
import { removeAllIntervals } from '../timers'
import { tabComponents } from './components'
import { useNavigationStore } from './navigation'
import { openedTab, tabDefinitions } from './registry'
import type { TabMode } from './registry'
import { endTabSwitch, switchTabView, tabAdapters, tabViewState } from './view'

/** The translated title of a tab. */
export function getTabLabel(key: string): string {
  const definition = tabDefinitions.find((entry) => openedTab(entry) === key)
  return definition ? t(definition.i18n) : key
}

const needsBoard = (mode: TabMode) => mode === 'connected' || mode === 'cli'

/** Whether the state of the link lets a tab open; the pilot is told why not. */
export function canSwitchTab(needsConnection: boolean): boolean {
  const connection = useConnectionStore()
  if (needsConnection && (!connection.connectionValid || connection.link.isLeft)) {
    writeAppLog(i18n.getMessage('tabSwitchConnectionRequired'), { failure: true })
    return false
  }
  if (connection.connectLock || connection.flashingInProgress) {
    writeAppLog(i18n.getMessage('tabSwitchWaitForOperation'), { failure: true })
    return false
  }
  return true
}

/** The tab whose file loads, and the view that it is to replace. */
interface Loading {
  key: string
  label: string
  mode: TabMode
  view: number
}
let loading: Loading | undefined

/** The connection layer may have put another tab, or none, in the place of the old one. */
const isOvertaken = ({ view }: Loading) => view !== tabViewState.activeTabKey
const isLoading = () => loading !== undefined && !isOvertaken(loading)

/**
 * The one road by which a tab opens. Gives whether the switch was started. While the tab's file still
 * loads, another wish takes its place; a wish for the shown tab is one to stay.
 */
export function switchTab(
  key: string,
  { mode = 'disconnected', label = getTabLabel(key) }: { mode?: TabMode; label?: string } = {},
): boolean {
  const navigation = useNavigationStore()
  if (navigation.activeTab === key && tabViewState.activeTabName === key) {
    if (isLoading()) giveUp()
    return false
  }
  if (navigation.comingTab === key || (navigation.tabSwitchInProgress && !isLoading())) return false
  if (!canSwitchTab(needsBoard(mode))) return false
  const isHeldBack = mode !== 'loggedin' && !navigation.allowedTabs.includes(key)
  if (isHeldBack || (key === 'firmware_flasher' && useConnectionStore().isBusy)) {
    redirectToFirmwareFlasher(key, label, mode)
    return false
  }
  if (mode === 'connected' && key !== 'cli') setConfig({ lastTab: `tab_${key}` })
  resetMobileZoom()
  navigation.tabSwitchInProgress = true
  navigation.comingTab = key
  void openTab({ key, label, mode, view: tabViewState.activeTabKey })
  return true
}

function giveUp() {
  loading = undefined
  endTabSwitch()
}

/** Loads the tab before the old one is cleaned up, which thus stays usable when that fails. */
async function openTab(tab: Loading): Promise<void> {
  loading = tab
  const { key, mode } = tab
  const component = await loadTab(tab)
  if (loading !== tab || isOvertaken(tab)) return
  // A save may have begun meanwhile. Of a link that has closed, the pilot knows.
  const isBoardGone = needsBoard(mode) && !useConnectionStore().connectionValid
  if (!component || isBoardGone || !canSwitchTab(false)) return giveUp()
  loading = undefined
  tabSwitchCleanup(() => {
    if (isOvertaken(tab)) return
    withAnalytics((client) => client.sendAppView(key))
    switchTabView(key, component)
  })
}

async function loadTab(tab: Loading): Promise<Component | undefined> {
  const { key, label } = tab
  const load = tabComponents[key]
  if (!load) console.error(`Tab not found: ${key}`)
  try {
    return (await load?.())?.default
  } catch (error) {
    console.error(`The tab ${key} cannot be loaded:`, error)
    if (await offerNewVersion()) return undefined
    // Who has turned to another tab meanwhile does not miss this one.
    if (loading === tab) writeAppLog(i18n.getMessage('tabLoadFailed', label), { failure: true })
    return undefined
  }
}

/** What must end before another tab shows: requests, polling, and the tab's own work. */
export function tabSwitchCleanup(done: () => unknown): void {
  fromAbove.cancelRequests()
  removeAllIntervals()
  let finished = false
  const finish = () => {
    if (!finished) done()
    finished = true
  }
  try {
    const cleanup = tabAdapters[useNavigationStore().activeTab]?.cleanup
    if (cleanup) cleanup(finish)
    else finish()
  } catch (error) {
    console.error('The cleanup of the tab failed:', error)
    finish()
  }
}

/**
 * The link closes first: the flasher needs the board for itself, and one that has only its command line
 * shows nothing else. Tabs that need a board are not for this one.
 */
export function redirectToFirmwareFlasher(key: string, label: string, mode?: TabMode): void {
  if (key !== 'firmware_flasher' && mode !== 'shared') {
    writeAppLog(i18n.getMessage('tabSwitchUpgradeRequired', label), { failure: true })
  } else if (useConnectionStore().isBusy) {
    useNavigationStore().pendingTab = key
    fromAbove.leaveLink()
  } else {
    switchTab(key, { label })
  }
}

/** Opens the tab that the pilot last used with a board, if he wants that and this board has it. */
export function restoreLastTab(): void {
  const { rememberLastTab, lastTab } = getConfig(['rememberLastTab', 'lastTab'])
  const remembered = typeof lastTab === 'string' ? lastTab.slice('tab_'.length) : ''
  const wanted = rememberLastTab && useNavigationStore().allowedTabs.includes(remembered)
  const opened = switchTab(wanted ? remembered : 'setup', { mode: 'connected' })
  if (!opened) switchTab('setup', { mode: 'connected' })
}

/** Phones zoom into a focused field and stay there. */
export function resetMobileZoom(): void {
  if (!document.body.classList.contains('mobile-app-shell')) return
  const focused = document.activeElement
  if (focused instanceof HTMLElement && focused.matches('input, textarea, [contenteditable]')) {
    focused.blur()
  }
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  // A page in the background draws no frame, and still has the limit of the last time.
  if (!viewport || viewport.content.includes('maximum-scale')) return
  const { content } = viewport
  viewport.content = `${content},maximum-scale=1`
  requestAnimationFrame(() => (viewport.content = content))
}
