import { useEventListener, useMediaQuery, useResizeObserver } from '@vueuse/core'
import { onActivated, onDeactivated, onMounted, onUnmounted, watch, watchEffect } from 'vue'
import {
  invalidateGraph,
  isViewerBorrowed,
  setGraphState,
  updateCanvasSize,
} from '@/logviewer/player/playback'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { darkThemeController, onLookChange } from '@/shell/theme'
import { initBlackboxViewer, type ViewerElements } from './controller'
import { onSpaceFirst, onViewerKey } from './keys/keyHandler'

/** Redraws what the pilot's switches change. */
function followSettings() {
  const graph = useGraphStore()
  const { userSettings } = useSettingsStore()
  watch(
    () => [
      userSettings.graphSmoothOverride,
      userSettings.graphExpoOverride,
      userSettings.graphGridOverride,
    ],
    () => {
      graph.graph?.refreshOptions(userSettings)
      graph.graph?.refreshGraphConfig()
      invalidateGraph()
    },
  )
  watch(() => [userSettings.drawSticks, userSettings.drawCraft], invalidateGraph)
}

/** Gives the graphs the whole window where they would have next to nothing: a phone held sideways. */
function followHeight() {
  const log = useBlackboxLogStore()
  const graph = useGraphStore()
  // A phone that shows its keyboard is low, too, but upright.
  const isLow = useMediaQuery('(max-height: 500px) and (orientation: landscape)')
  // Only when this changes: the pilot may still leave full screen, or want it in a high window.
  watch(
    () => isLow.value && log.hasLog,
    (isNeeded) => {
      if (isNeeded !== graph.isFullscreen) graph.toggleFullscreen()
    },
  )
}

/** Takes a file that is dropped anywhere on the page, while the viewer is what the page shows. */
function followDrops() {
  const app = useAppStore()
  useEventListener(document, 'dragover', (event) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    if (app.viewerActive) event.dataTransfer.dropEffect = 'copy'
  })
  useEventListener(document, 'drop', (event) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    // Else the browser leaves the application and opens the file itself.
    event.preventDefault()
    const [item] = event.dataTransfer.items
    const [file] = event.dataTransfer.files
    const isFolder = item?.webkitGetAsEntry()?.isDirectory ?? false
    if (app.viewerActive && !isViewerBorrowed() && file && !isFolder) app.loadFiles?.([file])
  })
}

/** Runs the viewer while its tab lives, and lets it rest while another one is shown. */
export function useViewer(findElements: () => ViewerElements) {
  const app = useAppStore()
  const graph = useGraphStore()
  const takeLook = () => {
    app.darkThemeEnabled = darkThemeController.enabled
    app.refreshGraph?.()
  }

  onMounted(() => {
    const elements = findElements()
    onUnmounted(initBlackboxViewer(elements))
    useResizeObserver(elements.graph.parentElement, updateCanvasSize)
    takeLook()
  })
  useEventListener(document, 'keydown', onSpaceFirst, true)
  useEventListener(document, 'keydown', onViewerKey)
  followDrops()
  onLookChange(takeLook)
  followSettings()
  followHeight()

  onActivated(() => (app.viewerActive = true))
  onDeactivated(() => {
    app.viewerActive = false
    setGraphState(0)
  })
  // The whole window belongs to the graphs only while they are there.
  watchEffect(() =>
    document.body.classList.toggle(
      'blackbox-viewer-fullscreen',
      app.viewerActive && graph.isFullscreen,
    ),
  )
  onUnmounted(() => document.body.classList.remove('blackbox-viewer-fullscreen'))
}
