import { useEventListener, useMediaQuery } from '@vueuse/core'
import { computed, provide, ref, watch } from 'vue'
import { compactQuery, narrowQuery } from './screenSizes'
import { sidebarStateKey } from './sidebarState'

/** How far one must scroll, in pixels, before the top bar goes or comes back. */
const scrollSlack = 6

/** The sidebar and top bar of small screens. */
export function useMobileSidebar() {
  const narrow = useMediaQuery(narrowQuery)
  const compact = useMediaQuery(compactQuery)
  const opened = ref(false)
  const topBarHidden = ref(false)
  let scrolledTo = 0

  const overContent = computed(() => compact.value && opened.value)
  const sidebarExpanded = computed(() => !narrow.value || opened.value)
  const closeMobileSidebar = () => {
    if (compact.value) opened.value = false
  }
  const toggleMobileSidebar = () => (opened.value = !opened.value)
  provide(sidebarStateKey, { sidebarExpanded, toggleMobileSidebar, closeMobileSidebar })

  function showTopBar() {
    topBarHidden.value = false
  }

  watch(opened, (open) => open && showTopBar())
  watch(compact, (small) => small || (opened.value = false))

  useEventListener('keydown', ({ key }) => {
    if (key === 'Escape' && overContent.value) opened.value = false
  })

  /** The top bar leaves while one reads on, and returns as soon as one turns back. */
  function onScroll(position: number) {
    const moved = position - scrolledTo
    if (position <= 0) {
      showTopBar()
      scrolledTo = 0
    } else if (Math.abs(moved) > scrollSlack) {
      topBarHidden.value = moved > 0
      scrolledTo = position
    }
  }

  return {
    compact,
    overContent,
    topBarHidden,
    sidebarExpanded,
    closeMobileSidebar,
    toggleMobileSidebar,
    onScroll,
  }
}
