import { useEventListener } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { eventBus } from '@/shell/eventBus'
import { useNavigationStore } from '@/shell/tabs/navigation'

/**
 * Calls `end` whenever nobody can stop the motors any more from this screen: it closes, another tab
 * opens, or the page is left or hidden. Phones end a hidden page without a further word.
 */
export function useMotorGuard(end: () => void): void {
  const navigation = useNavigationStore()
  useEventListener('beforeunload', end)
  useEventListener(document, 'visibilitychange', () => document.hidden && end())
  eventBus.$on('page-end', end)

  // At once: the code of the next tab may take seconds to come.
  watch(
    () => navigation.tabSwitchInProgress,
    (isSwitching) => isSwitching && end(),
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    eventBus.$off('page-end', end)
    end()
  })
}
