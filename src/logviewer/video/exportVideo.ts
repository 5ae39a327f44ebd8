import type { Grapher } from '@/logviewer/graphs/grapher'
import { nextTurn } from '@/logviewer/model/wholeLog'
import { setGraphState, setViewerBorrowed, updateCanvasSize } from '@/logviewer/player/playback'
import { useAppStore } from '@/logviewer/stores/app'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { fileAccess, type PickedFile } from '@/shell/files'
import { isAndroidShell } from '@/shell/platform'
import { composeFrame, type ViewerCanvases } from './composeFrame'
import { FileSink } from './fileSink'
import {
  countExportFrames,
  frameInterval,
  type FilmCodec,
  type FilmRange,
  type FilmSize,
} from './plan'
import { probeVideoExportSupport } from './support'

const DESKTOP_CHUNK_BYTES = 4 * 2 ** 20
/** The shell's file bridge carries each chunk as text. */
const ANDROID_CHUNK_BYTES = 2 ** 18
/** The page waits so long for its turn, and for the frame that is being drawn then. */
const YIELD_INTERVAL_MS = 12

export interface VideoExportProgress {
  /** How many are done. */
  frame: number
  totalFrames: number
  bytesWritten: number
  etaSecs: number
}

export interface VideoExportResult {
  frames: number
  bytes: number
  cancelled: boolean
}

export interface VideoExportOptions extends FilmRange, FilmSize {
  graph: Grapher
  canvasRefs: ViewerCanvases
  frameRate: number
  file: PickedFile
  onPhase: (phase: 'preparing' | 'rendering') => void
  onProgress: (progress: VideoExportProgress) => void
}

interface ExportRun {
  cancelled: boolean
}
let runningExport: ExportRun | undefined

/** Ends the running export before its next frame. */
export function cancelVideoExport() {
  if (runningExport) runningExport.cancelled = true
}

/** Gives the graphs the film's size while it is made, and the pilot his viewer back however it ends. */
async function borrowViewer<T>(
  { graph, width, height }: VideoExportOptions,
  use: () => Promise<T>,
): Promise<T> {
  const { graphState } = usePlaybackStore()
  setViewerBorrowed(true)
  try {
    setGraphState(0)
    graph.setDrawInOutRegion(false)
    graph.resize(width, height)
    return await use()
  } finally {
    setViewerBorrowed(false)
    graph.setDrawInOutRegion(true)
    updateCanvasSize()
    // Nothing plays behind another tab.
    setGraphState(useAppStore().viewerActive ? graphState : 0)
  }
}

/** Tells after each frame how long one takes, in milliseconds; smoothed, so that it does not jump. */
function timeFrames(): () => number {
  let last = performance.now()
  let smoothed: number | undefined
  return () => {
    const now = performance.now()
    const took = Math.max(now - last, 0.1)
    last = now
    return (smoothed = smoothed === undefined ? took : 0.8 * smoothed + 0.2 * took)
  }
}

/** Draws frame after frame and has each encoded, while the page goes on. */
async function renderFilm(
  options: VideoExportOptions,
  codec: FilmCodec,
  sink: FileSink,
  run: ExportRun,
): Promise<VideoExportResult> {
  const { graph, start, width, height, frameRate, onPhase, onProgress } = options
  const totalFrames = countExportFrames(options, frameRate)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('A 2D canvas is required to export video')

  if (useGraphStore().hasAnalyser) {
    onPhase('preparing')
    graph.render(start)
    await nextTurn()
  }
  const { createFilm } = await import('./encoder')
  const chunkSize = isAndroidShell() ? ANDROID_CHUNK_BYTES : DESKTOP_CHUNK_BYTES
  const { output, source } = createFilm(canvas, codec, frameRate, sink.stream, chunkSize)
  try {
    await output.start()
    onPhase('rendering')
    const frameTime = timeFrames()
    let lastYield = performance.now()
    for (let frame = 0; frame < totalFrames; frame++) {
      if (run.cancelled) {
        await output.cancel()
        return { frames: frame, bytes: sink.written, cancelled: true }
      }
      graph.render(start + frame * frameInterval(frameRate))
      composeFrame(context, options.canvasRefs)
      await source.add(frame / frameRate, 1 / frameRate)
      onProgress({
        frame: frame + 1,
        totalFrames,
        bytesWritten: sink.written,
        etaSecs: ((totalFrames - frame - 1) * frameTime()) / 1000,
      })
      if (performance.now() - lastYield >= YIELD_INTERVAL_MS) {
        await nextTurn()
        lastYield = performance.now()
      }
    }
    await output.finalize()
    return { frames: totalFrames, bytes: sink.written, cancelled: false }
  } catch (error) {
    await output.cancel()
    throw error
  }
}

async function makeFilm(options: VideoExportOptions, run: ExportRun): Promise<VideoExportResult> {
  const capability = await probeVideoExportSupport(options)
  if (!capability.canEncode) throw new Error(capability.reason)
  if (countExportFrames(options, options.frameRate) === 0)
    throw new Error('The selected video range contains no frames')

  const sink = new FileSink(await fileAccess.openFile(options.file))
  try {
    const result = await borrowViewer(options, () =>
      renderFilm(options, capability.codec, sink, run),
    )
    await sink.close()
    return result
  } catch (error) {
    // What failed first says why; a file that cannot be closed after it adds nothing.
    await sink.close().catch(() => undefined)
    throw error
  }
}

/** Writes a stretch of the open log into a video file, as the graphs show it. One at a time. */
export async function exportVideo(options: VideoExportOptions): Promise<VideoExportResult> {
  if (runningExport) throw new Error('A video export is already running')
  runningExport = { cancelled: false }
  try {
    return await makeFilm(options, runningExport)
  } finally {
    runningExport = undefined
  }
}
