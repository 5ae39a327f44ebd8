import type { ProposedSliders } from '@/autotune/gainProposal'
import { useSaveAndReboot, withSaveFailureMessage } from '@/components/tabs/shared/saveRoad'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import {
  applyFilterSliderLocally,
  applySimplifiedPidsLocally,
  validateSimplifiedTuning,
} from '@/msp/tuning/simplifiedTuning'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'

/**
 * Writes the proposed sliders to the board and has it keep them. Whatever fails behind the first
 * write, the board gets its old sliders back: nobody flies gains that it has refused.
 */
export async function applyAutotuneSliders(proposed: ProposedSliders): Promise<void> {
  const board = useFlightControllerStore()
  const { saveToEeprom } = useSaveAndReboot()
  await mspHelper.command(MspCode.MSP_SIMPLIFIED_TUNING)
  const before = { ...board.tuningSliders }
  await validateSimplifiedTuning()
  // Gains set by hand are not the sliders': the board would work them out anew, and they were lost.
  if (before.slider_pids_mode === 0 || !board.tuningSliders.slider_pids_valid) {
    const off = new Error('The tuning sliders are switched off.')
    throw withSaveFailureMessage(off, i18n.getMessage('autotuneSlidersOff'))
  }

  const write = (sliders: object) => {
    Object.assign(board.tuningSliders, sliders)
    return mspHelper.command(MspCode.MSP_SET_SIMPLIFIED_TUNING)
  }
  let mayBeKept = false
  try {
    await write({ ...before, ...proposed })
    if (useConnectionStore().virtualMode) {
      // The demo board has nobody to work the gains out.
      applySimplifiedPidsLocally()
      applyFilterSliderLocally('dterm')
    }
    await validateSimplifiedTuning()
    const { slider_pids_valid, slider_dterm_valid } = board.tuningSliders
    if (!slider_pids_valid || !slider_dterm_valid) {
      throw new Error('Recommended autotune sliders did not pass firmware validation.')
    }
    mayBeKept = true
    await saveToEeprom()
  } catch (error) {
    try {
      await write(before)
      // Only the answer may have been lost.
      if (mayBeKept) await saveToEeprom()
    } catch (lost) {
      console.error('Old sliders not restored:', lost)
    }
    throw error
  }
}
