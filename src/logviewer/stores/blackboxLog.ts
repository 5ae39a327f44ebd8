import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { firmwareClassByType } from '@/logviewer/model/enums'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useAppStore } from './app'

/** The open log file and what the tables show of it. Times are microseconds of the log. */
export const useBlackboxLogStore = defineStore('blackboxLog', () => {
  // A log holds the whole file, so it is not watched from within.
  const flightLog = shallowRef<FlightLog>()
  const app = useAppStore()
  const isVideoLoaded = ref(false)

  return {
    flightLog,
    /** Position of the open log in its file. */
    activeLogIndex: computed(() => flightLog.value?.getLogIndex() ?? 0),
    hasLog: ref(false),
    logIndexEntries: ref<{ label: string; value: number; disabled: boolean }[]>([]),
    hasGps: computed(() => flightLog.value?.hasGpsData() ?? false),
    minTime: computed(() => flightLog.value?.getMinTime() ?? 0),
    maxTime: computed(() => flightLog.value?.getMaxTime() ?? 0),
    /** The class that marks the viewer with the firmware family of the log. */
    firmwareClass: computed(
      () => firmwareClassByType[flightLog.value?.getSysConfig().firmwareType ?? 0],
    ),

    /** The playhead. */
    currentBlackboxTime: ref(0),
    fieldValues: ref<{ name: string; raw: string | number; decoded: string }[]>([]),
    fieldStats: ref<{ name: string; min: string; max: string; mean: string }[]>([]),

    isVideoLoaded,
    /** It is on the screen, and leads the playhead. */
    hasVideo: computed(() => isVideoLoaded.value && app.viewVideo),
    videoURL: ref<string>(),
  }
})
