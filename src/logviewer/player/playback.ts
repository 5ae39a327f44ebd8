import { useThrottleFn } from '@vueuse/core'
import { clampValue, formatLogTime } from '@/logviewer/model/utilities'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import {
  applyVideoOffset,
  getVideoElement,
  recallVideoOffset,
  requireLoadedFlightLog,
  seekVideo,
  syncLogTimeToVideo,
  videoTimeToLogTime,
} from '@/logviewer/stores/videoSync'
import { refreshFieldTables } from './fieldTables'

/** The viewer's sense of time: where the playhead is, whether it runs, and what is drawn for it. */

/** In microseconds. */
const defaultJump = 100_000
const videoFrame = 1_000_000 / 60
/** In seconds. */
const syncStep = 1 / 15
/** In pixels. */
const seekBarHeight = 50

let redrawPending = false
let lastAnimationTime: number | undefined
let isBorrowed = false

// The last call counts, too: it shows where the playhead has come to rest.
const refreshTables = useThrottleFn(refreshFieldTables, 250, true)
const refreshSeekBar = useThrottleFn(() => useGraphStore().seekBar?.repaint(), 200, true)

/** A video export draws on the graph canvas itself: meanwhile playhead, sizes and keys rest. */
export const isViewerBorrowed = () => isBorrowed
export const setViewerBorrowed = (borrowed: boolean) => void (isBorrowed = borrowed)

/** Asks for one drawing, however many ask before it comes. */
export function invalidateGraph() {
  if (redrawPending) return
  redrawPending = true
  requestAnimationFrame(playbackTick)
}

/** Moves the playhead by what has passed since the frame before; pauses at the end of the log. */
function advance(now: number) {
  const log = useBlackboxLogStore()
  const passed = now - (lastAnimationTime ?? now)
  const time = log.currentBlackboxTime + Math.floor(passed * 10 * usePlaybackStore().playbackRate)
  log.currentBlackboxTime = Math.min(time, log.maxTime)
  if (time > log.maxTime) setGraphState(0)
}

export function playbackTick(now: number) {
  // First, so that an error while drawing costs one picture and not all that follow.
  redrawPending = false
  const { graph: grapher, seekBar, mapGrapher, flight3d } = useGraphStore()
  if (isBorrowed || !grapher) return
  const log = useBlackboxLogStore()
  const playback = usePlaybackStore()
  if (log.hasVideo) log.currentBlackboxTime = videoTimeToLogTime()
  else if (playback.isPlaying) advance(now)

  const time = log.currentBlackboxTime
  grapher.render(time)
  seekBar?.setCurrentTime(time)
  seekBar?.setWindow(grapher.getWindowWidthTime())
  if (log.hasGps) mapGrapher?.setCurrentTime(time)
  flight3d?.setCurrentTime(time)
  void refreshTables()

  if (playback.isPlaying) {
    lastAnimationTime = now
    void refreshSeekBar()
    invalidateGraph()
  } else seekBar?.repaint()
}

/** 1 plays, 0 pauses. */
export function setGraphState(state: 0 | 1) {
  usePlaybackStore().graphState = state
  lastAnimationTime = undefined
  if (useBlackboxLogStore().hasVideo) {
    const video = getVideoElement()
    if (state === 0) video.pause()
    else
      video.play().catch((error: unknown) => {
        // A pause that follows at once ends the start; that is no failure.
        if ((error as Error).name !== 'AbortError') console.error('The video cannot play:', error)
      })
  }
  invalidateGraph()
}

export const logPlayPause = () => setGraphState(usePlaybackStore().isPlaying ? 0 : 1)

/** Moves the playhead. With a video the video leads, and the playhead goes where that could go. */
export function setCurrentBlackboxTime(time: number) {
  const log = useBlackboxLogStore()
  if (log.hasVideo) {
    getVideoElement().currentTime =
      (time - log.minTime) / 1_000_000 + usePlaybackStore().videoOffset
    syncLogTimeToVideo()
  } else log.currentBlackboxTime = time
  invalidateGraph()
}

/** Moves the playhead by some microseconds, and no further than to the ends of the log. */
export function movePlayhead(difference: number) {
  const { hasVideo, currentBlackboxTime: now, minTime, maxTime } = useBlackboxLogStore()
  if (hasVideo) seekVideo(getVideoElement().currentTime + difference / 1_000_000)
  else setCurrentBlackboxTime(clampValue(now + difference, minTime, maxTime))
  invalidateGraph()
}

/** How far the logged frame beside the playhead is; 0 where there is none. */
function findFrameStep(direction: 1 | -1): number {
  const { flightLog, currentBlackboxTime: now } = useBlackboxLogStore()
  // Frames are looked up by chunk, so at the ends of one the next must be asked.
  const { previous, current, next } = flightLog?.getCurrentFrameAtTime(now) ?? {}
  const found =
    direction > 0
      ? (next?.[1] ?? flightLog?.getActivitySummary().times.find((start) => start > now))
      : (previous?.[1] ?? flightLog?.getFrameAtTime((current?.[1] ?? now) - 1)?.[1])
  return (found ?? now) - now
}

/** Jumps by a share of what the graphs show, by one frame, or by a tenth of a second. */
function jumpBy(direction: 1 | -1, fraction?: number, byFrame = false) {
  const jump = fraction
    ? fraction * (useGraphStore().graph?.getWindowWidthTime() ?? 0)
    : defaultJump
  if (byFrame && !useBlackboxLogStore().hasVideo) movePlayhead(findFrameStep(direction))
  else movePlayhead(direction * (byFrame ? videoFrame : jump))
  setGraphState(0)
}
export const logJumpBack = (fraction?: number, byFrame?: boolean) => jumpBy(-1, fraction, byFrame)
export const logJumpForward = (fraction?: number, byFrame?: boolean) => jumpBy(1, fraction, byFrame)

function jumpTo(time: number) {
  setCurrentBlackboxTime(time)
  setGraphState(0)
}
export const logJumpStart = () => jumpTo(requireLoadedFlightLog().getMinTime())
export const logJumpEnd = () => jumpTo(requireLoadedFlightLog().getMaxTime())

/** Sets the video to a position in seconds. */
export function videoJumpTo(seconds: number) {
  if (Number.isFinite(seconds)) seekVideo(seconds)
  setGraphState(0)
}

/** The video's picture becomes the begin of the log. */
export const logSyncHere = () => applyVideoOffset(getVideoElement().currentTime, true)
export const logSyncBack = () => applyVideoOffset(usePlaybackStore().videoOffset - syncStep, true)
export const logSyncForward = () =>
  applyVideoOffset(usePlaybackStore().videoOffset + syncStep, true)

/** Sets a marker at the playhead, or takes it away. */
export function toggleMarker() {
  const graph = useGraphStore()
  const log = useBlackboxLogStore()
  graph.hasMarker = !graph.hasMarker
  graph.markerTime = log.currentBlackboxTime
  useAppStore().statusMarkerOffset = graph.hasMarker ? `Marker Offset ${formatLogTime(0)}ms` : ''
  invalidateGraph()
}

/** Brings the marked time of the log to the video's picture. Without a marker it sets one. */
export function logSmartSync() {
  const graph = useGraphStore()
  const log = useBlackboxLogStore()
  if (graph.hasMarker && log.hasVideo && log.hasLog) {
    const later = (log.currentBlackboxTime - graph.markerTime) / 1_000_000
    applyVideoOffset(usePlaybackStore().videoOffset + later, true)
  }
  toggleMarker()
}

/** In percent of real time. */
export function applyPlaybackRate(percent: number) {
  if (!(percent >= 10 && percent <= 300)) return
  usePlaybackStore().playbackRate = percent
  getVideoElement().playbackRate = percent / 100
}

/** In percent; without a value, back to the zoom before. */
export function setGraphZoom(percent?: number) {
  const graph = useGraphStore()
  const wanted = percent ?? graph.lastGraphZoom
  if (!(wanted >= 1 && wanted <= 1000)) return
  graph.lastGraphZoom = graph.graphZoom
  graph.graphZoom = wanted
  graph.graph?.setGraphZoom(wanted / 100)
  invalidateGraph()
}

/** Fits everything that is drawn to the room that the page gives it. */
export function updateCanvasSize() {
  const { graph: grapher, seekBar, mapGrapher, flight3d, canvasRefs } = useGraphStore()
  const room = canvasRefs?.canvas.parentElement
  if (isBorrowed || !grapher || !room) return
  const { clientWidth: width, clientHeight: height } = room
  // Not on the page just now: coming back, it is measured again.
  if (!width || !height) return
  // The pilot's scale of the interface enlarges the pixels of the page.
  const scale = room.getBoundingClientRect().width / width
  grapher.resize(width, height, scale * window.devicePixelRatio)
  seekBar?.resize(document.getElementById('seekbarCanvas')?.clientWidth ?? width, seekBarHeight)
  if (useBlackboxLogStore().hasGps) mapGrapher?.resize(width, height)
  flight3d?.resize(width, height)
  invalidateGraph()
}

export function loadVideoFile(file: File) {
  const log = useBlackboxLogStore()
  const playback = usePlaybackStore()
  playback.currentOffsetCache.video = file.name
  recallVideoOffset()
  // Until this one can be played, the log goes on without a video.
  log.isVideoLoaded = false
  if (log.videoURL) URL.revokeObjectURL(log.videoURL)
  log.videoURL = URL.createObjectURL(file)
  Object.assign(getVideoElement(), {
    volume: 1,
    src: log.videoURL,
    playbackRate: playback.playbackRate / 100,
  })
}

export function onVideoLoaded() {
  useBlackboxLogStore().isVideoLoaded = true
  useAppStore().viewVideo = true
  setGraphState(0)
}

/** Hidden, the video lets the log go on without it; shown again, it goes where the log is. */
export function toggleVideo() {
  const app = useAppStore()
  const log = useBlackboxLogStore()
  const { graphState } = usePlaybackStore()
  // While it still hears of it.
  setGraphState(0)
  app.viewVideo = !app.viewVideo
  if (log.hasLog) setCurrentBlackboxTime(log.currentBlackboxTime)
  setGraphState(graphState)
}
