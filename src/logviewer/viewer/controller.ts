/*
 * Starts the viewer on its page elements and connects the stores with the code that does the work.
 * Starting puts the new graph objects into the stores, fills the stores' callable slots and then
 * restores what the preferences hold. After that, an action on the page calls a store, which
 * passes it on to playback, workspaces, graph edits or exports. The function that starting returns
 * destroys the drawing objects again.
 */
import { exportCsvFile, exportGpxFile, exportSpectrumCsv } from './exportFiles'
import { GraphConfig } from '@/logviewer/graphs/graphConfig'
import { MapGrapher } from '@/logviewer/graphs/mapGrapher'
import { SeekBar } from '@/logviewer/graphs/seekBar'
import { clampValue, parseTimeText } from '@/logviewer/model/utilities'
import * as playback from '@/logviewer/player/playback'
import { preferences } from '@/logviewer/player/preferences'
import { findAnalyser } from '@/logviewer/spectrum/analyserController'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { graphTheme } from '@/logviewer/stores/drawing'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { applyVideoOffset, getVideoElement } from '@/logviewer/stores/videoSync'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { useAppInfo } from '@/shell/appInfo'
import { showActivity } from './activity'
import { loadFiles } from './files'
import { expandGraphConfig, newGraphConfig, reorderGraphs, zoomGraphConfig } from './graphEdits'
import { fieldWheel, resetPen } from './keys/penSlots'
import { endOfFilm, openLogAtIndex, openLogFile } from './openLog'
import { setActiveShown } from './workspaces/shownWorkspace'
import {
  applyDefaultWorkspace,
  onSwitchWorkspace,
  renameWorkspace,
  saveWorkspace,
  switchWorkspace,
} from './workspaces/workspaces'
import { restoreWorkspaces } from './workspaces/readWorkspaces'
import { saveWorkspacesFile } from './workspaces/workspacesFile'

/** The viewer's elements, which are there as long as it is. */
export interface ViewerElements {
  video: HTMLVideoElement
  seekBar: HTMLCanvasElement
  graph: HTMLCanvasElement
  stick: HTMLCanvasElement
  craft: HTMLCanvasElement
  analyser: HTMLCanvasElement
}

/** Brings back how the pilot left the viewer. */
function restorePreferences() {
  const graph = useGraphStore()
  const player = usePlaybackStore()
  preferences.get('workspaceGraphConfigs', (list) =>
    preferences.get('activeWorkspace', (active) =>
      preferences.get('activeWorkspaceShown', (isShown) => {
        // The three reads are nested so that the list, the number and the mark are all at hand
        // here. A number that was never stored becomes 1, and only a stored "true" marks the
        // workspace as shown.
        onSwitchWorkspace(restoreWorkspaces(list), typeof active === 'number' ? active : 1)
        setActiveShown(isShown === true)
      }),
    ),
  )
  // The preference says "hidden" but the store says "visible", hence the negation. Anything but a
  // stored "true", also nothing at all, shows the legend.
  preferences.get('log-legend-hidden', (hidden) => (graph.legendVisible = hidden !== true))
  // Merged into the present settings, so a field that the stored object lacks keeps its value.
  preferences.get('videoConfig', (config) => Object.assign(player.videoConfig, config))
  preferences.get('offsetCache', (cache) => {
    if (Array.isArray(cache)) player.offsetCache = cache
  })
  preferences.get('graphConfig', (graphs) => {
    // When loading gives nothing usable, the graphs that the store already has stay.
    graph.graphConfig = GraphConfig.load(graphs) || graph.graphConfig
  })
}

/** Moves to a time that the pilot typed, counted from the begin of the log, or to the nearest end. */
function setGraphTime(text: string) {
  const { minTime, maxTime } = useBlackboxLogStore()
  // In a log from 5000000 to 65000000, a text worth 70000000 gives 75000000 and so lands on
  // 65000000.
  playback.setCurrentBlackboxTime(clampValue(minTime + parseTimeText(text), minTime, maxTime))
}

/**
 * Takes a decimal comma as well: "1,5" becomes 1.5. Text after the number is ignored, and a text
 * that begins with no number leaves the offset unchanged.
 */
function setVideoOffsetValue(text: string) {
  const offset = Number.parseFloat(text.replace(',', '.'))
  if (!Number.isNaN(offset)) applyVideoOffset(offset, true)
}

function gotoBookmark(bookmark: number) {
  const time = useWorkspaceStore().bookmarkTimes[bookmark]
  // Compared with null and not tested for truth, because 0 is a time like any other. A bookmark
  // that was never set does nothing.
  if (time != null) playback.setCurrentBlackboxTime(time)
}

/** Draws anew after a change of the colours. */
function refreshGraph() {
  const { graph: grapher, seekBar } = useGraphStore()
  // Emptied before the two refreshes, which could otherwise pick up colours kept from before the
  // change.
  graphTheme.clearCache()
  grapher?.refreshTheme()
  seekBar?.refreshTheme()
  playback.invalidateGraph()
}

/**
 * Serves both log formats, whose functions share one signature. The graph state is set to 0 even
 * without a log, and the writing is not awaited, so the caller goes on at once.
 */
function exportLog(write: typeof exportCsvFile) {
  const { flightLog } = useBlackboxLogStore()
  playback.setGraphState(0)
  if (flightLog) void write(flightLog, useAppStore().logFilename)
}

/** Fills the calls of the stores, through which everything on the page acts. */
function fillSlots() {
  // The "satisfies" clauses check each slot against its store, so that a misspelt name or a wrong
  // parameter fails when types are checked and not when a button is pressed.
  const graph = useGraphStore()
  Object.assign(useAppStore(), {
    loadFiles,
    async loadLogBuffer(bytes: Uint8Array, name = 'BLACKBOX_LOG.BBL') {
      // The log is opened only after this wait, in the same order as when a log is read from a
      // file.
      await endOfFilm()
      openLogFile(bytes, name)
    },
    newGraphConfig,
    exportWorkspaces() {
      playback.setGraphState(0)
      void saveWorkspacesFile()
    },
    saveUserSettings(settings) {
      // Saved first, because the grapher is given the settings that the store holds two lines
      // further down. The grapher and the analyser may both be missing, in which case only the
      // saving and the new canvas size remain.
      useSettingsStore().saveAll(settings)
      const { graph: grapher } = graph
      grapher?.refreshOptions(useSettingsStore().userSettings)
      grapher?.refreshLogo()
      grapher?.initializeCraftModel()
      findAnalyser()?.refresh()
      playback.updateCanvasSize()
    },
    refreshGraph,
    exportCsv: () => exportLog(exportCsvFile),
    exportGpx: () => exportLog(exportGpxFile),
  } satisfies Partial<ReturnType<typeof useAppStore>>)

  Object.assign(graph, {
    invalidateGraph: playback.invalidateGraph,
    updateCanvasSize: playback.updateCanvasSize,
    applyGraphZoom: playback.setGraphZoom,
    selectLogIndex: openLogAtIndex,
    setSeekBarMode(mode) {
      // Set before the redraw, since showActivity reads the mode from this store. Without a log
      // the mode is still kept for later.
      graph.seekBarMode = mode
      showActivity()
    },
    zoomGraphConfig,
    expandGraphConfig,
    reorderGraphs,
    resetPen,
    fieldWheel,
    spectrumExport: exportSpectrumCsv,
    // The analyser is looked up at each call, not once here, so these slots work with whichever
    // one exists then and do nothing if there is none.
    spectrumImport: (files) => findAnalyser()?.importSpectrumFromCSV(files),
    spectrumClear: () => findAnalyser()?.removeImportedSpectrums(),
  } satisfies Partial<ReturnType<typeof useGraphStore>>)

  Object.assign(usePlaybackStore(), {
    logPlayPause: playback.logPlayPause,
    // Wrapped so that nothing the page passes along, such as a click event, reaches the jump as an
    // argument.
    logJumpBack: () => playback.logJumpBack(),
    logJumpForward: () => playback.logJumpForward(),
    logJumpStart: playback.logJumpStart,
    logJumpEnd: playback.logJumpEnd,
    videoJumpStart: () => playback.videoJumpTo(0),
    // The duration is read at the time of the jump, as it depends on the video that is loaded
    // then.
    videoJumpEnd: () => playback.videoJumpTo(getVideoElement().duration),
    logSyncHere: playback.logSyncHere,
    logSyncBack: playback.logSyncBack,
    logSyncForward: playback.logSyncForward,
    logSmartSync: playback.logSmartSync,
    applyPlaybackRate: playback.applyPlaybackRate,
    setVideoOffsetValue,
    setGraphTime,
  } satisfies Partial<ReturnType<typeof usePlaybackStore>>)

  Object.assign(useWorkspaceStore(), {
    switchWorkspace,
    saveWorkspace,
    renameWorkspace,
    applyDefaultWorkspace,
    gotoBookmark,
  } satisfies Partial<ReturnType<typeof useWorkspaceStore>>)
}

/** Starts the viewer on its elements; gives what ends it. */
export function initBlackboxViewer(elements: ViewerElements): () => void {
  const graph = useGraphStore()
  const config = new GraphConfig()
  const seekBar = new SeekBar(elements.seekBar)
  const map = new MapGrapher()
  Object.assign(graph, {
    activeGraphConfig: config,
    seekBar,
    mapGrapher: map,
    canvasRefs: {
      canvas: elements.graph,
      analyserCanvas: elements.analyser,
      stickCanvas: elements.stick,
      craftCanvas: elements.craft,
    },
  })
  usePlaybackStore().videoElement = elements.video
  useAppStore().statusViewerVersion = `v${useAppInfo().version}`

  fillSlots()
  restorePreferences()
  seekBar.onSeek = playback.setCurrentBlackboxTime
  // A change of the configuration rebuilds the legend and asks for a redraw, so whoever changes it
  // through its listeners need do neither.
  config.addListener(() => {
    graph.buildLegendGraphs()
    playback.invalidateGraph()
  })

  return () => {
    // The grapher is not made here but found in the store, and there may be none. It is taken out
    // of the store as well, so that later optional calls skip it and do not reach a destroyed
    // object.
    graph.graph?.destroy()
    graph.graph = undefined
    map.destroy()
    seekBar.destroy()
  }
}
