/*
 * Gives a test a handle on a live Pinia store inside the page, found by its id through the Vue
 * application on the root element. The imports are types only, so no store code is loaded into the
 * test's own process.
 */
import type { JSHandle, Page } from '@playwright/test'
import type { useOsdStore } from '@/components/tabs/osd/osdStore'
import type { usePidTuningStore } from '@/components/tabs/pid_tuning/pidTuningStore'
import type { useFlightControllerStore } from '@/msp/board/flightController'
import type { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import type { useGraphStore } from '@/logviewer/stores/graph'
import type { usePlaybackStore } from '@/logviewer/stores/playback'
import type { useWorkspaceStore } from '@/logviewer/stores/workspace'
import type { useConnectionStore } from '@/shell/connection'
import type { useDialogStore } from '@/shell/dialogs/store'
import type { useLogStore } from '@/shell/log/store'
import type { useNavigationStore } from '@/shell/tabs/navigation'

/**
 * Each key is passed on unchanged as the store's id, so it must match the id the store is
 * registered under in Pinia.
 */
interface Stores {
  blackboxLog: ReturnType<typeof useBlackboxLogStore>
  connection: ReturnType<typeof useConnectionStore>
  dialog: ReturnType<typeof useDialogStore>
  flightController: ReturnType<typeof useFlightControllerStore>
  graph: ReturnType<typeof useGraphStore>
  log: ReturnType<typeof useLogStore>
  navigation: ReturnType<typeof useNavigationStore>
  osd: ReturnType<typeof useOsdStore>
  pidTuning: ReturnType<typeof usePidTuningStore>
  playback: ReturnType<typeof usePlaybackStore>
  workspace: ReturnType<typeof useWorkspaceStore>
}

/** The page's root element, which knows its application and so the stores. */
interface Root {
  __vue_app__: { config: { globalProperties: { $pinia: { _s: Map<string, unknown> } } } }
}

/** A store of the running application, for `evaluate` to work with in the page. */
export const storeOf = <Name extends keyof Stores>(page: Page, name: Name) =>
  page.evaluateHandle((id) => {
    // This function runs in the browser and can't see `name` from outside, hence the argument
    // `id`. Before the application is mounted, the next line throws.
    const root = document.getElementById('main-wrapper') as unknown as Root
    // An id that isn't in the map gives a handle on undefined, which the cast below hides from the
    // type checker.
    return root.__vue_app__.config.globalProperties.$pinia._s.get(id)
  }, name) as Promise<JSHandle<Stores[Name]>>
