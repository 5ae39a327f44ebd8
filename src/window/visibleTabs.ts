/*
 * Works out which tabs the sidebar offers from the login, the connection, the navigation and what
 * the board reports. A tab must pass its mode first, then the navigation's list unless it is
 * shared, and finally the checks of expert mode, build options and feature. All of it is computed,
 * so the list follows the stores without being refreshed by hand.
 */
import { computed } from 'vue'
import { useAuthStore } from '@/account/authStore'
import { hasBuildOption } from '@/msp/board/boardParts'
import type { FeatureSet } from '@/msp/board/featureSet'
import { useFlightControllerStore } from '@/msp/board/flightController'
import type { BoardConfig } from '@/msp/board/state'
import { useConnectionStore } from '@/shell/connection'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { openedTab, tabDefinitions } from '@/shell/tabs/registry'
import type { TabDefinition, TabMode } from '@/shell/tabs/registry'
import { vm } from '@/shell/vm'

interface TabContext {
  expertMode: boolean
  config: BoardConfig
  features: FeatureSet | null
}

/** Whether the board's firmware and the pilot's choice leave a tab something to do. */
export function isTabEnabled(entry: TabDefinition, context: TabContext): boolean {
  if (entry.expert && !context.expertMode) return false
  const { buildOptions, feature } = entry
  // One of the listed build options is enough; a tab that names none skips this check.
  if (buildOptions && !buildOptions.some((option) => hasBuildOption(context.config, option))) {
    return false
  }
  // While features is null, a tab that needs a feature stays disabled.
  return !feature || Boolean(context.features?.isEnabled(feature))
}

/** The tabs to offer now, in their order. */
export function useVisibleTabs() {
  const connection = useConnectionStore()
  const navigation = useNavigationStore()
  const board = useFlightControllerStore()
  const auth = useAuthStore()

  const modes = computed((): TabMode[] => {
    const always: TabMode[] = auth.isLoggedIn ? ['shared', 'loggedin'] : ['shared']
    // concat takes a list as well as a single mode, so both branches extend the modes above.
    return always.concat(connection.connectionValid ? ['connected', 'cli'] : 'disconnected')
  })
  return computed(() =>
    tabDefinitions.filter(
      (entry) =>
        !entry.hideInSidebar &&
        modes.value.includes(entry.mode) &&
        (entry.mode === 'shared' || navigation.allowedTabs.includes(openedTab(entry))) &&
        isTabEnabled(entry, {
          expertMode: vm.expertMode,
          config: board.config,
          features: board.features.features,
        }),
    ),
  )
}
