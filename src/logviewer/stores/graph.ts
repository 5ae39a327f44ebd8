import { defineStore } from 'pinia'
import { computed, nextTick, reactive, ref, shallowRef } from 'vue'
import type { GraphConfig } from '@/logviewer/graphs/graphConfig'
import type { Grapher } from '@/logviewer/graphs/grapher'
import type { MapGrapher } from '@/logviewer/graphs/mapGrapher'
import type { SeekBar } from '@/logviewer/graphs/seekBar'
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { fieldWheel } from '@/logviewer/viewer/keys/penSlots'
import { useBlackboxLogStore } from './blackboxLog'
import type { GraphEntry } from './graphObjects'
import { PreferenceStorage } from './preferenceStorage'
import { useSettingsStore } from './settings'
import { useWorkspaceStore } from './workspace'

interface LegendGraph {
  label: string
  fields: { name: string; friendlyName: string; color: string; hidden: boolean }[]
}

/** What the seek bar shows of a log. */
export type SeekBarMode = 'avgThrottle' | 'maxRC' | 'maxMotorDiff'

/** The 3D flight panel's drawing. */
export interface Flight3D {
  setFlightLog(log: FlightLog): void
  setCurrentTime(time: number): void
  /** To the size of the graphs, in pixels. */
  resize(width: number, height: number): void
}

/**
 * The graph view: its drawing objects, the panels over it, its legend and its analyser. The viewer's
 * controller fills the calls.
 */
export const useGraphStore = defineStore('graph', () => {
  const preferences = new PreferenceStorage()
  const log = useBlackboxLogStore()
  const workspace = useWorkspaceStore()
  const { userSettings } = useSettingsStore()

  // Drawing objects change on every frame, so they are not watched from within.
  const graph = shallowRef<Grapher>()
  const mapGrapher = shallowRef<MapGrapher>()
  const activeGraphConfig = shallowRef<GraphConfig>()
  const loneGraph = ref<number>()

  /** A reset of the analyser's scales returns to these. */
  const analyserDefaults = {
    /** In percent. */
    zoomX: 100,
    zoomY: 100,
    /** Of a density map, in dB: what is black, what is white, and below which level all is black. */
    min: userSettings.psdHeatmapMin,
    max: userSettings.psdHeatmapMax,
    low: userSettings.psdHeatmapMin,
    /** Of a density, as a power of two. */
    segmentLength: 9,
  }
  const graphZoom = ref(100)
  const hasAnalyser = ref(false)
  const hasAnalyserFullscreen = ref(false)
  const hasMap = ref(false)
  const hasFlight3d = ref(false)
  const isFullscreen = ref(false)
  const legendGraphs = ref<LegendGraph[]>([])

  const invalidateGraph = shallowRef<() => void>()
  const updateCanvasSize = shallowRef<() => void>()

  function buildLegendGraphs() {
    const config = activeGraphConfig.value
    legendGraphs.value = (config?.getGraphs() ?? []).map(({ label, fields }, graphIndex) => ({
      label,
      fields: fields.map(({ name, friendlyName = name, color }, fieldIndex) => ({
        name,
        friendlyName,
        color: typeof color === 'string' ? color : '',
        hidden: config?.isGraphFieldHidden(graphIndex, fieldIndex) ?? false,
      })),
    }))
  }

  function highlightLegendField(graphIndex: number | null, fieldIndex: number | null) {
    const config = activeGraphConfig.value
    if (config) {
      config.highlightGraphIndex = graphIndex
      config.highlightFieldIndex = fieldIndex
    }
    invalidateGraph.value?.()
  }

  function toggleLegendField(graphIndex: number, fieldIndex: number) {
    activeGraphConfig.value?.toggleGraphField(graphIndex, fieldIndex)
    buildLegendGraphs()
    invalidateGraph.value?.()
  }

  function legendVisibilityChange(hidden: boolean) {
    preferences.set('log-legend-hidden', hidden)
    updateCanvasSize.value?.()
  }

  function showAnalyser(shown: boolean, forComparison = false) {
    hasAnalyser.value = shown
    graph.value?.setDrawAnalyser(shown, forComparison)
    preferences.set('hasAnalyser', shown)
    invalidateGraph.value?.()
  }

  function selectPen(
    config: GraphConfig,
    graphIndex: number,
    fieldIndex: number,
    friendlyName: string,
  ) {
    config.selectedFieldName = friendlyName
    config.selectedGraphIndex = graphIndex
    config.selectedFieldIndex = fieldIndex
  }

  /** Shows the spectrum of a pen, or hides it when it is on show. */
  function selectLegendField(
    graphIndex: number,
    fieldIndex: number,
    friendlyName: string,
    forComparison: boolean,
  ) {
    const config = activeGraphConfig.value
    if (!config) return
    const comparing = forComparison || graph.value?.hasMultiSpectrumAnalyser()
    const shown = config.selectedFieldName !== friendlyName || comparing || !hasAnalyser.value
    selectPen(config, graphIndex, fieldIndex, friendlyName)
    showAnalyser(shown, forComparison)
  }

  /** Without a selected pen, the analyser begins with the first on the screen. */
  function toggleAnalyser() {
    const config = activeGraphConfig.value
    const firstGraph = loneGraph.value ?? 0
    const firstPen = config?.getGraphs()[firstGraph]?.fields[0]
    const shown = config?.selectedFieldName ? !hasAnalyser.value : firstPen !== undefined
    if (config && !config.selectedFieldName && firstPen)
      selectPen(config, firstGraph, 0, firstPen.friendlyName ?? firstPen.name)
    if (!shown) setAnalyserFullscreen(false)
    showAnalyser(shown)
  }

  function setAnalyserFullscreen(fullscreen: boolean) {
    hasAnalyserFullscreen.value = fullscreen
    graph.value?.setAnalyser(fullscreen)
  }

  function toggleAnalyserFullscreen() {
    setAnalyserFullscreen(hasAnalyser.value && !hasAnalyserFullscreen.value)
    invalidateGraph.value?.()
  }

  function toggleFullscreen() {
    isFullscreen.value = !isFullscreen.value
    void nextTick(() => requestAnimationFrame(() => updateCanvasSize.value?.()))
  }

  /** The map and the 3D panel take the same place. */
  function toggleMap() {
    hasMap.value = !hasMap.value
    if (hasMap.value) hasFlight3d.value = false
    preferences.set('hasMap', hasMap.value)
    if (hasMap.value && log.hasGps) mapGrapher.value?.initialize()
  }

  function toggleFlight3d() {
    hasFlight3d.value = !hasFlight3d.value
    if (hasFlight3d.value) hasMap.value = false
  }

  return {
    graph,
    mapGrapher,
    flight3d: shallowRef<Flight3D>(),
    seekBar: shallowRef<SeekBar>(),
    canvasRefs:
      shallowRef<
        Record<'canvas' | 'analyserCanvas' | 'stickCanvas' | 'craftCanvas', HTMLCanvasElement>
      >(),

    /** The graphs as the pilot chose them, and his choice before. */
    graphConfig: shallowRef<GraphEntry[]>(),
    lastGraphConfig: shallowRef<GraphEntry[]>(),
    /** The same, fitted to the open log. */
    activeGraphConfig,
    /** The graph that is shown alone, for as long as the pilot looks at it. */
    loneGraph,

    /** In percent, 1 to 1000. */
    graphZoom,
    lastGraphZoom: ref(100),
    isFullscreen,
    seekBarMode: ref<SeekBarMode>('avgThrottle'),
    hasMarker: ref(false),
    markerTime: ref(0),

    hasTableOverlay: ref(false),
    hasCraft: computed(() => Boolean(userSettings.drawCraft)),
    hasSticks: computed(() => userSettings.drawSticks),
    hasMap,
    hasFlight3d,

    /** A configuration dump beside the graphs. */
    hasConfig: ref(false),
    hasConfigOverlay: ref(false),
    configFileName: ref(''),
    configLines: ref<string[]>([]),

    legendVisible: ref(true),
    /** The workspace's, as long as its graphs are on the screen. */
    legendTitle: computed(() => {
      const { isActiveShown, workspaceGraphConfigs, activeWorkspace } = workspace
      return (isActiveShown && workspaceGraphConfigs[activeWorkspace]?.title) || 'Legend'
    }),
    legendGraphs,
    /** By the pen's field name. */
    legendValues: ref<Record<string, { value: string | number; settings: string }>>({}),

    hasAnalyser,
    hasAnalyserFullscreen,
    analyserDefaults,
    /** The scales of the analyser as the pilot set them, for all logs that he opens. */
    analyserView: reactive({ ...analyserDefaults }),
    /** In pixels. */
    analyserLayout: ref({ width: 0, height: 0, left: 0, top: 0 }),
    spectrumShiftActive: ref(false),
    segmentLengthMax: ref(20),

    buildLegendGraphs,
    highlightLegendField,
    selectLegendField,
    toggleLegendField,
    legendVisibilityChange,
    toggleAnalyser,
    toggleAnalyserFullscreen,
    toggleFullscreen,
    toggleMap,
    toggleFlight3d,

    invalidateGraph,
    updateCanvasSize,
    zoomGraphConfig: shallowRef<(graphIndex: number) => void>(),
    expandGraphConfig: shallowRef<(graphIndex: number) => void>(),
    reorderGraphs: shallowRef<(graphIndexes: number[]) => void>(),
    /** These two take null in place of a pen for all pens of the graph. */
    resetPen: shallowRef<(graphIndex: number, fieldIndex: number | null) => void>(),
    fieldWheel: shallowRef<typeof fieldWheel>(),
    spectrumExport: shallowRef<() => void>(),
    spectrumImport: shallowRef<(files: File[]) => void>(),
    spectrumClear: shallowRef<() => void>(),
    /** Without a value: back to the zoom before. */
    applyGraphZoom: shallowRef<(percent?: number) => void>(),
    selectLogIndex: shallowRef<(index: number) => void>(),
    setSeekBarMode: shallowRef<(mode: SeekBarMode) => void>(),
  }
})
