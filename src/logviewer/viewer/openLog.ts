import { until } from '@vueuse/core'
import { GraphConfig } from '@/logviewer/graphs/graphConfig'
import { Grapher } from '@/logviewer/graphs/grapher'
import { FlightLog } from '@/logviewer/model/flightLog'
import type { LogIndex } from '@/logviewer/model/logIndex'
import { formatLogTime, formatLooptime } from '@/logviewer/model/utilities'
import {
  movePlayhead,
  setGraphState,
  setGraphZoom,
  updateCanvasSize,
} from '@/logviewer/player/playback'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { tellFailure } from '@/logviewer/stores/failures'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { useSettingsStore } from '@/logviewer/stores/settings'
import {
  recallVideoOffset,
  setVideoInTime,
  setVideoOutTime,
  syncLogTimeToVideo,
} from '@/logviewer/stores/videoSync'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { showActivity } from './activity'

/** What the log list says of each log of a file. */
export function buildLogIndexEntries(log: FlightLog) {
  const count = log.getLogCount()
  return Array.from({ length: count }, (_, value) => {
    const error = log.getLogError(value)
    const [start, end] = [log.getMinTime(value) / 1000, log.getMaxTime(value) / 1000]
    const span = `${formatLogTime(start)} - ${formatLogTime(end)} [${formatLogTime(Math.ceil(end - start))}]`
    const number = count > 1 ? `${value + 1}/${count}: ` : ''
    return { label: number + (error || span), value, disabled: error !== false }
  })
}

/** The facts of the open log that stand below its graphs. */
export function describeLog(log: FlightLog) {
  const config = log.getSysConfig()
  const { looptime, pid_process_denom, unsynced_fast_pwm, motor_pwm_rate } = config
  const { frameIntervalPNum, frameIntervalPDenom, deviceUID } = config
  const craftName = config['Craft name']
  const cells = log.getNumCellsEstimate()
  const volts = (log.getReferenceVoltageMillivolts() / 1000).toFixed(2)
  const rate = log.getBlackboxRate()
  return {
    statusVersion:
      (craftName ? `${craftName} : ` : '') +
      (config['Firmware revision'] ?? '') +
      (deviceUID ? ` (${deviceUID})` : ''),
    statusCells: cells ? `${cells}S (${volts}V)` : '',
    statusLooptime: formatLooptime(looptime, pid_process_denom, unsynced_fast_pwm, motor_pwm_rate),
    statusLograte:
      `Sample Rate : ${frameIntervalPNum}/${frameIntervalPDenom}` +
      (rate ? ` (${rate.toFixed(0)}Hz)` : ''),
    statusLograteWarning: log.isWrongLogRate()
      ? `Wrong log rate: ${log.getActualLogRate().toFixed(0)}Hz`
      : undefined,
  }
}

function createGrapher(log: FlightLog, config: GraphConfig) {
  const { canvasRefs: canvases } = useGraphStore()
  if (!canvases) throw new Error('The graphs are not on the page')
  const { userSettings } = useSettingsStore()
  const { canvas, stickCanvas, craftCanvas, analyserCanvas } = canvases
  const grapher = new Grapher(
    log,
    config,
    canvas,
    stickCanvas,
    craftCanvas,
    analyserCanvas,
    userSettings,
  )
  // Twice as far as the pointer, so that a flight is soon crossed.
  grapher.onSeek = (difference) => movePlayhead(2 * difference)
  return grapher
}

/** Shows a log from its begin, or from where the video is. */
function showLog(log: FlightLog) {
  const store = useBlackboxLogStore()
  const graph = useGraphStore()
  const config = graph.activeGraphConfig
  if (!config) throw new Error('The viewer has not started')
  graph.graph?.destroy()
  graph.graph = undefined

  store.flightLog = log
  store.hasLog = true
  usePlaybackStore().currentOffsetCache.index = log.getLogIndex()
  recallVideoOffset()
  useSettingsStore().userSettings.analyserSampleRate = log.getBlackboxRate() ?? 2000

  graph.graphConfig ??= GraphConfig.getExampleGraphConfigs(log, ['Motors', 'Gyros'])
  const grapher = createGrapher(log, config)
  graph.graph = grapher
  setVideoInTime(null)
  setVideoOutTime(null)
  // What was marked in one flight says nothing of another.
  graph.hasMarker = false
  useWorkspaceStore().bookmarkTimes = []
  config.adaptGraphs(log, graph.graphConfig)
  if (store.hasVideo) syncLogTimeToVideo()
  else store.currentBlackboxTime = log.getMinTime()

  Object.assign(useAppStore(), describeLog(log))
  graph.seekBar?.setTimeRange(log.getMinTime(), log.getMaxTime(), store.currentBlackboxTime)
  showActivity()
  graph.mapGrapher?.setFlightLog(log)
  if (graph.hasMap && store.hasGps) graph.mapGrapher?.initialize()
  graph.flight3d?.setFlightLog(log)
  grapher.setAnalyser(graph.hasAnalyserFullscreen)
  setGraphState(0)
  setGraphZoom(graph.graphZoom)
  updateCanvasSize()
}

/** Opens the given log of a file, or the first that can be read. */
function openFirst(log: FlightLog, indexes: Iterable<number>) {
  for (const index of indexes) if (log.openLog(index)) return
  throw new Error('No logs in this file could be parsed successfully')
}

/** A film is made of the page's own graphs: until its dialog is closed, they must show no other log. */
export const endOfFilm = () => until(() => useAppStore().videoExportDialogOpen).toBe(false)

/** Opens the logs of a file. What was open stays until the new one is. */
export function openLogFile(bytes: Uint8Array, name: string, index?: LogIndex) {
  const graph = useGraphStore()
  try {
    const log = new FlightLog(bytes, index)
    openFirst(log, Array(log.getLogCount()).keys())
    graph.seekBarMode = 'avgThrottle'
    useAppStore().logFilename = name
    usePlaybackStore().currentOffsetCache.log = name
    useBlackboxLogStore().logIndexEntries = buildLogIndexEntries(log)
    showLog(log)
  } catch (error) {
    tellFailure(`Sorry, an error occurred while trying to open this log:\n\n${String(error)}`)
  }
}

/** Opens another log of the same file, in an object of its own: somebody may still read the first. */
export function openLogAtIndex(index: number) {
  const { flightLog } = useBlackboxLogStore()
  if (!flightLog) return
  try {
    const log = new FlightLog(flightLog.data, flightLog.index)
    openFirst(log, [index])
    showLog(log)
  } catch (error) {
    alert(`Error opening log: ${String(error)}`)
  }
}
