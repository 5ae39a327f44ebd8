/*
 * Switches expert mode: the new value is set first, so that the active tab and the listeners, told
 * afterwards, already read it from `isExpertMode`.
 */
import { EVENT_CATEGORIES, withAnalytics } from './analytics'
import { eventBus } from './eventBus'
import { setConfig } from './settings'
import { tabAdapters } from './tabs/view'
import { useNavigationStore } from './tabs/navigation'
import { vm } from './vm'

export const isExpertMode = () => vm.expertMode

/**
 * With `persist` false everyone is told just the same, but the setting is not written.
 */
export function setExpertMode(on: boolean, { persist = true } = {}): void {
  vm.expertMode = on
  const status = on ? 'On' : 'Off'
  withAnalytics((client) =>
    client.sendEvent(EVENT_CATEGORIES.APPLICATION, 'ExpertMode', { status }),
  )
  tabAdapters[useNavigationStore().activeTab]?.expertModeChanged?.(on)
  eventBus.$emit('expert-mode-change', on)
  if (persist) setConfig({ expertMode: on })
}
