import { inject } from 'vue'
import type { InjectionKey, Ref } from 'vue'

/** What the window tells everything inside it about its sidebar. */
export interface SidebarState {
  /** Wide enough for labels, or opened over the content on a small screen. */
  sidebarExpanded: Readonly<Ref<boolean>>
  toggleMobileSidebar: () => void
  closeMobileSidebar: () => void
}

export const sidebarStateKey: InjectionKey<SidebarState> = Symbol('sidebar')

export function useSidebarState(): SidebarState {
  const state = inject(sidebarStateKey)
  if (!state) throw new Error('There is no window around this component.')
  return state
}
