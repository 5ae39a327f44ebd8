/*
 * Holds the state of the autotune tab: the result, the chosen margin, the visible axes and the
 * progress of an import. It only stores; the import and the recomputation write to it from
 * outside.
 */
import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { AnalysisResult } from '@/autotune/analysis'
import { PHASE_MARGIN_PRESETS } from '@/autotune/gainProposal'

type AnalysisState = 'idle' | 'importing' | 'analyzing' | 'done' | 'error'

/** The last analysis, which outlives its tab. */
export const useAutotuneStore = defineStore('autotune', () => {
  // Shallow, so only assigning a new result is noticed; a change inside the present one updates
  // nothing on the page.
  const analysisResult = shallowRef<AnalysisResult>()
  const targetPhaseMarginDeg = ref(PHASE_MARGIN_PRESETS.NORMAL)
  const visibleAxes = ref({ roll: true, pitch: true, yaw: true })
  const analysisState = ref<AnalysisState>('idle')
  const errorMessage = ref('')
  const progressMessage = ref('')
  return {
    analysisResult,
    targetPhaseMarginDeg,
    visibleAxes,
    analysisState,
    errorMessage,
    progressMessage,
    reset() {
      analysisResult.value = undefined
      targetPhaseMarginDeg.value = PHASE_MARGIN_PRESETS.NORMAL
      visibleAxes.value = { roll: true, pitch: true, yaw: true }
      analysisState.value = 'idle'
      errorMessage.value = ''
      progressMessage.value = ''
    },
  }
})
