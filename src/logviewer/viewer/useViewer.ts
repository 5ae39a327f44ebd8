import { onActivated, onDeactivated, onMounted, onUnmounted, ref, watch, watchEffect } from 'vue'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { darkThemeController, onLookChange } from '@/shell/theme'
import { initBlackboxViewer, type ViewerElements } from './controller'
import { onSpaceFirst, onViewerKey } from './keys/keyHandler'
import { invalidateGraph, isViewerBorrowed, setGraphState, updateCanvasSize } from './playback'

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
  const low = window.matchMedia('(max-height: 500px) and (orientation: landscape)')
  const isLow = ref(low.matches)
  const measure = () => (isLow.value = low.matches)
  low.addEventListener('change', measure)
  onUnmounted(() => low.removeEventListener('change', measure))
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
  const over = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    if (app.viewerActive) event.dataTransfer.dropEffect = 'copy'
  }
  const drop = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    // Else the browser leaves the application and opens the file itself.
    event.preventDefault()
    const [item] = event.dataTransfer.items
    const [file] = event.dataTransfer.files
    const isFolder = item?.webkitGetAsEntry()?.isDirectory ?? false
    if (app.viewerActive && !isViewerBorrowed() && file && !isFolder) app.loadFiles?.([file])
  }
  document.addEventListener('dragover', over)
  document.addEventListener('drop', drop)
  return () => {
    document.removeEventListener('dragover', over)
    document.removeEventListener('drop', drop)
  }
}

function followKeys() {
  document.addEventListener('keydown', onSpaceFirst, true)
  document.addEventListener('keydown', onViewerKey)
  return () => {
    document.removeEventListener('keydown', onSpaceFirst, true)
    document.removeEventListener('keydown', onViewerKey)
  }
}

/** Runs the viewer while its tab lives, and lets it rest while another one is shown. */
export function useViewer(findElements: () => ViewerElements) {
  const app = useAppStore()
  const graph = useGraphStore()
  const endings: (() => void)[] = []
  const takeLook = () => {
    app.darkThemeEnabled = darkThemeController.enabled
    app.refreshGraph?.()
  }

  onMounted(() => {
    const elements = findElements()
    endings.push(initBlackboxViewer(elements), followKeys(), followDrops())
    const sizes = new ResizeObserver(updateCanvasSize)
    if (elements.graph.parentElement) sizes.observe(elements.graph.parentElement)
    endings.push(() => sizes.disconnect())
    takeLook()
  })
  onUnmounted(() => {
    for (const end of endings) end()
  })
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
