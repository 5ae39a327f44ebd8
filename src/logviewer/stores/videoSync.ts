import { useAppStore } from './app'
import { useBlackboxLogStore } from './blackboxLog'
import { tellFailure } from './failures'
import { useGraphStore } from './graph'
import type { MarkedRegion } from './graphObjects'
import { usePlaybackStore } from './playback'

export function getVideoElement(): HTMLVideoElement {
  const { videoElement } = usePlaybackStore()
  if (!videoElement) throw new Error('The video element is not mounted')
  return videoElement
}

export function requireLoadedFlightLog() {
  const { flightLog } = useBlackboxLogStore()
  if (!flightLog) throw new Error('No flight log is loaded')
  return flightLog
}

/** The log time at the video's position. */
export const videoTimeToLogTime = (): number =>
  (getVideoElement().currentTime - usePlaybackStore().videoOffset) * 1_000_000 +
  requireLoadedFlightLog().getMinTime()

/** Moves the playhead to the video's position. */
export function syncLogTimeToVideo() {
  const log = useBlackboxLogStore()
  if (log.hasLog) log.currentBlackboxTime = videoTimeToLogTime()
}

export function seekVideo(seconds: number) {
  getVideoElement().currentTime = seconds
  syncLogTimeToVideo()
}

/** The offsets of the open log in the open video, of those that are kept, and of all others. */
function sortOffsets() {
  const { offsetCache, currentOffsetCache: open } = usePlaybackStore()
  const isOwn = ({ log, index, video }: typeof open) =>
    log === open.log && index === open.index && video === open.video
  return { own: offsetCache.filter(isOwn), others: offsetCache.filter((kept) => !isOwn(kept)) }
}

/** Sets the position in the video, in seconds, at which the log begins. */
export function applyVideoOffset(offset: number, redraw: boolean) {
  const playback = usePlaybackStore()
  playback.videoOffset = offset
  playback.offsetCache = [...sortOffsets().others, { ...playback.currentOffsetCache, offset }]
  useAppStore().videoOffsetDisplay = (offset >= 0 ? '+' : '') + offset.toFixed(3)
  if (redraw) useGraphStore().invalidateGraph?.()
}

/** Another log begins elsewhere in the video, and the same log elsewhere in another video. */
export function recallVideoOffset() {
  applyVideoOffset(Number(sortOffsets().own.at(-1)?.offset ?? 0), true)
}

function drawMark(draw: (region: MarkedRegion) => void) {
  const { seekBar, graph, invalidateGraph } = useGraphStore()
  if (seekBar) draw(seekBar)
  if (!graph) return
  draw(graph)
  invalidateGraph?.()
}

type Marks = Pick<ReturnType<typeof usePlaybackStore>, 'videoExportInTime' | 'videoExportOutTime'>
/** Of two marks that have crossed, only the newer one stays. */
const isInOrder = ({ videoExportInTime: begin, videoExportOutTime: end }: Marks) =>
  begin === null || end === null || begin < end

/** Sets the log time at which a video export begins; null for the log's own begin. */
export function setVideoInTime(time: number | null) {
  const playback = usePlaybackStore()
  playback.videoExportInTime = time
  drawMark((region) => region.setInTime(time))
  if (!isInOrder(playback)) setVideoOutTime(null)
}

/** Sets the log time at which a video export ends; null for the log's own end. */
export function setVideoOutTime(time: number | null) {
  const playback = usePlaybackStore()
  playback.videoExportOutTime = time
  drawMark((region) => region.setOutTime(time))
  if (!isInOrder(playback)) setVideoInTime(null)
}

export function onVideoError({ target }: Event) {
  const error = target instanceof HTMLMediaElement ? target.error : null
  const reason = error?.code ? ` ERROR (${error.code}): ${error.message}` : ''
  tellFailure(`Error while loading the video.${reason}`)
}
