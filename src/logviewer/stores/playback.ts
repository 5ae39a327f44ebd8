import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'

/** Where a video begins, in seconds, for one log of one file. */
interface VideoOffset {
  log?: string
  index?: number
  video?: string
  offset?: number
}

/** Playing a log, alone or beside its video. The viewer's controller fills the calls. */
export const usePlaybackStore = defineStore('playback', () => {
  /** 0 paused, 1 playing */
  const graphState = ref<0 | 1>(0)

  return {
    graphState,
    isPlaying: computed(() => graphState.value === 1),
    /** In percent, 10 to 300. */
    playbackRate: ref(100),

    videoElement: shallowRef<HTMLVideoElement>(),
    /** The position in the video, in seconds, at which the log begins. */
    videoOffset: ref(0),
    offsetCache: ref<VideoOffset[]>([]),
    /** What is open now. */
    currentOffsetCache: ref<VideoOffset>({}),

    /** The log times between which a video is exported. */
    videoExportInTime: ref<number | null>(null),
    videoExportOutTime: ref<number | null>(null),
    videoConfig: ref({ width: 1280, height: 720, frameRate: 30, videoDim: 0.4 }),

    logPlayPause: shallowRef<() => void>(),
    logJumpBack: shallowRef<() => void>(),
    logJumpForward: shallowRef<() => void>(),
    logJumpStart: shallowRef<() => void>(),
    logJumpEnd: shallowRef<() => void>(),
    videoJumpStart: shallowRef<() => void>(),
    videoJumpEnd: shallowRef<() => void>(),
    logSyncHere: shallowRef<() => void>(),
    logSyncBack: shallowRef<() => void>(),
    logSyncForward: shallowRef<() => void>(),
    logSmartSync: shallowRef<() => void>(),
    setVideoOffsetValue: shallowRef<(offset: string) => void>(),
    setGraphTime: shallowRef<(time: string) => void>(),
    applyPlaybackRate: shallowRef<(percent: number) => void>(),
  }
})
