import { defineStore } from 'pinia'
import { disconnectedTabs } from './registry'

export const useNavigationStore = defineStore('navigation', {
  state: () => ({
    /** The tab that is shown or being opened. */
    activeTab: '',
    /** From the moment a switch is accepted until the new tab stands. */
    tabSwitchInProgress: false,
    /** The tab to which that switch leads. */
    comingTab: '',
    /** A tab to open once the link is closed. */
    pendingTab: '',
    allowedTabs: [...disconnectedTabs],
    expertMode: false,
    /** Asks the sidebar to open the options. */
    optionsDialogOpen: false,
    logPanelOpen: false,
  }),
})
