import { defineStore } from 'pinia'
import { computed, markRaw, reactive, ref } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { hasRefusedEntry } from '@/shell/ui/entries'
import { useDirtyTracker } from '../shared/saveRoad'
import type { DirtyTracker } from '../shared/saveRoad'

const nameLists = { pid: 'pidProfileNames', rate: 'rateProfileNames' } as const
type Kind = keyof typeof nameLists

/**
 * What the PID tuning tab has not saved. Edited values belong to their profile, which must not change
 * meanwhile. A profile selected, copied or reset is already on the board, which only has to keep it.
 */
export const usePidTuningStore = defineStore('pidTuning', () => {
  const board = useFlightControllerStore()

  /** The profiles that the edits were loaded from. The board may use others by now. */
  const loaded = reactive({ pid: 0, rate: 0 })

  const profileName = (kind: Kind) =>
    computed({
      get: () => board.config[nameLists[kind]][loaded[kind]] ?? '',
      set: (name) => (board.config[nameLists[kind]][loaded[kind]] = name),
    })
  const pidProfileName = profileName('pid')
  const rateProfileName = profileName('rate')

  const edits = useDirtyTracker(() => {
    // Whether the sliders fit is the board's finding, and no edit.
    const { slider_pids_valid, slider_gyro_valid, slider_dterm_valid, ...tuningSliders } =
      board.tuningSliders
    void [slider_pids_valid, slider_gyro_valid, slider_dterm_valid]
    return JSON.stringify({
      pids: board.pids,
      advancedTuning: board.advancedTuning,
      rcTuning: board.rcTuning,
      filterConfig: board.filterConfig,
      tuningSliders,
      wingConfig: board.wingConfig,
      pidProfileName: pidProfileName.value,
      rateProfileName: rateProfileName.value,
    })
  })
  const hasEdits = computed(() => edits.dirty.value || hasRefusedEntry())
  const selection = useDirtyTracker(() => `${board.config.profile}:${board.config.rateProfile}`)
  const isProfileUnsaved = ref(false)

  /** With no snapshot, what the store holds has just been read from the board. */
  function markEditsClean(snapshot?: string) {
    if (snapshot === undefined) {
      loaded.pid = board.config.profile
      loaded.rate = board.config.rateProfile
    }
    edits.markClean(snapshot)
  }

  return {
    pidProfileName,
    rateProfileName,

    hasEdits,
    hasChanges: computed(() => hasEdits.value || selection.dirty.value || isProfileUnsaved.value),
    /** For the frame of the tab, which loads and saves the edits. */
    edits: markRaw<DirtyTracker>({ ...edits, markClean: markEditsClean }),
    takeEditsSnapshot: edits.takeSnapshot,
    markEditsClean,

    /** A profile was copied or reset on the board. */
    markProfileUnsaved: () => void (isProfileUnsaved.value = true),
    /** The board has changed its profile by itself. */
    markProfileSelectionClean: () => selection.markClean(),
    markProfileClean() {
      selection.markClean()
      isProfileUnsaved.value = false
    },
  }
})
