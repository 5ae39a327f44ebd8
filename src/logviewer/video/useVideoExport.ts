/*
 * Carries a film from the choice of its settings to its end or failure, as state that a dialog can
 * show. Opening the dialog resets the step, brings back the stored choices and asks for both
 * resolutions whether they can be encoded. A start then picks a file, stores the choices and
 * renders, while callbacks of the running export feed the progress and the preparing flag. Closing
 * the dialog, an inactive viewer and unmounting each cancel the film.
 */
import { computed, onUnmounted, ref, shallowRef, watch, type Ref } from 'vue'
import { preferences } from '@/logviewer/player/preferences'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { errorText } from '@/shell/errorText'
import { fileAccess, type PickedFile, unlessClosed } from '@/shell/files'
import {
  cancelVideoExport,
  exportVideo,
  type VideoExportProgress,
  type VideoExportResult,
} from './exportVideo'
import { countExportFrames, estimateVideoSize, withExtension, type FilmSize } from './plan'
import { probeVideoExportSupport, type Encodable, type VideoExportCapability } from './support'

export const frameRates = [30, 50, 60]

/**
 * The value, such as "1280x720", is the key by which a size is chosen, matched with the stored
 * settings and looked up among the capabilities.
 */
const size = (name: string, width: number, height: number) => ({
  label: `${name} (${width} × ${height})`,
  value: `${width}x${height}`,
  width,
  height,
})
const smallest = size('720p', 1280, 720)
export const resolutions = [smallest, size('1080p', 1920, 1080)]

type Step =
  | { phase: 'settings' }
  | { phase: 'rendering' }
  | { phase: 'done'; fileName: string; result: VideoExportResult }
  | { phase: 'error'; text: string }

/** A film from the choice of its size to its end, each time that the dialog is opened. */
export function useVideoExport(open: Ref<boolean>) {
  const app = useAppStore()
  const log = useBlackboxLogStore()
  const graph = useGraphStore()
  const playback = usePlaybackStore()

  const step = shallowRef<Step>({ phase: 'settings' })
  const frameRate = ref(30)
  const resolution = ref(smallest.value)
  // Keyed by the value of a resolution. It is empty until the first probes have answered, so a
  // missing entry means "not known yet", unlike an entry that says no.
  const capabilities = shallowRef<Record<string, VideoExportCapability>>({})
  const isPicking = ref(false)
  const isPreparing = ref(false)
  const progress = shallowRef<VideoExportProgress>()

  const chosenSize = computed<FilmSize>(
    () => resolutions.find(({ value }) => value === resolution.value) ?? smallest,
  )
  const capability = computed(() => capabilities.value[resolution.value])
  const usable = computed(() => (capability.value?.canEncode ? capability.value : undefined))
  // Each mark falls back on its own: with only an in mark at 20 s, the film runs from there to the
  // end of the log.
  const range = computed(() => ({
    start: playback.videoExportInTime ?? log.minTime,
    end: playback.videoExportOutTime ?? log.maxTime,
  }))
  const frameCount = computed(() => countExportFrames(range.value, frameRate.value))
  const sizeEstimate = computed(() =>
    estimateVideoSize(frameCount.value, chosenSize.value, usable.value?.codec),
  )
  // While the probes run, "usable" is undefined, which blocks the start just as a refusal does. An
  // empty range gives no frames and blocks it too.
  const canStart = computed(
    () => usable.value !== undefined && frameCount.value > 0 && !isPicking.value,
  )

  // Both sizes are probed side by side and published in one assignment, since a shallow ref
  // notices only a new object, not a new key. Until then, answers from an earlier opening stay in
  // use.
  async function probeAll() {
    const probes = resolutions.map(async (one) => [one.value, await probeVideoExportSupport(one)])
    capabilities.value = Object.fromEntries(await Promise.all(probes))
  }

  // Accepts only what the dialog offers: a stored 640 × 480 at 25 frames becomes 1280 × 720 at 30,
  // while 1920 × 1080 at 60 comes back as it was.
  function restoreChoices() {
    const { width, height, frameRate: rate } = playback.videoConfig
    const stored = `${width}x${height}`
    resolution.value = resolutions.find(({ value }) => value === stored)?.value ?? smallest.value
    frameRate.value = frameRates.find((one) => one === rate) ?? 30
  }

  function storeChoices() {
    const { width, height } = chosenSize.value
    const config = { ...playback.videoConfig, width, height, frameRate: frameRate.value }
    playback.videoConfig = config
    preferences.set('videoConfig', config)
  }

  async function render(file: PickedFile) {
    const { graph: grapher, canvasRefs, hasAnalyser } = graph
    if (!grapher || !canvasRefs) throw new Error('No log is loaded')
    // A first guess that holds until the export reports a phase of its own.
    isPreparing.value = hasAnalyser
    progress.value = undefined
    step.value = { phase: 'rendering' }
    const result = await exportVideo({
      ...range.value,
      ...chosenSize.value,
      graph: grapher,
      canvasRefs,
      frameRate: frameRate.value,
      file,
      onPhase: (phase) => (isPreparing.value = phase === 'preparing'),
      onProgress: (news) => (progress.value = news),
    })
    step.value = { phase: 'done', fileName: file.name, result }
  }

  // The flag blocks a second start while the picker is open. It is lowered in "finally", as a
  // picker that throws would otherwise block the start for good.
  async function pickFile({ extension, description }: Encodable) {
    isPicking.value = true
    try {
      const name = withExtension(app.logFilename, extension)
      const id = 'blackbox-video-file'
      return await unlessClosed(fileAccess.pickSaveFile(name, description, `.${extension}`, id))
    } finally {
      isPicking.value = false
    }
  }

  async function start() {
    if (!usable.value || !canStart.value) return
    try {
      const file = await pickFile(usable.value)
      // Not every picker keeps the pilot from closing the dialog behind it.
      if (!file || !open.value) return
      // Stored only once a file is there, so a closed picker leaves the old settings alone.
      storeChoices()
      await render(file)
    } catch (error) {
      // Failures of the picker, of storing and of rendering all end here, including the missing
      // log that render throws for.
      step.value = { phase: 'error', text: errorText(error) }
    }
  }

  watch(open, () => {
    if (!open.value) return cancelVideoExport()
    step.value = { phase: 'settings' }
    restoreChoices()
    void probeAll()
  })
  watch(
    () => app.viewerActive,
    (isActive) => !isActive && cancelVideoExport(),
  )
  onUnmounted(cancelVideoExport)

  return {
    step,
    frameRate,
    resolution,
    capability,
    usable,
    frameCount,
    sizeEstimate,
    canStart,
    isPreparing,
    progress,
    start,
  }
}
