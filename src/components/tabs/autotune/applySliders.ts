import type { ProposedSliders } from '@/autotune/gainProposal'
import { useBoardProfiles } from '@/components/tabs/shared/boardProfiles'
import { undoSave, withSaveFailureMessage } from '@/components/tabs/shared/saveFailure'
import { useSaveAndReboot } from '@/components/tabs/shared/saveRoad'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange, unsavedSettings } from '@/msp/board/memory'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import {
  applyFilterSliderLocally,
  applySimplifiedPidsLocally,
  judgeSliders,
} from '@/msp/tuning/simplifiedTuning'
import { useConnectionStore } from '@/shell/connection'
import { t } from '@/shell/i18n'

const refusal = (text: string, cause?: unknown) =>
  withSaveFailureMessage(new Error(text, { cause }), text)

/** Whether gains and D-term cutoffs are those that the sliders give; for sliders that are off, they are. */
async function judge() {
  await judgeSliders().catch((error) => {
    throw refusal(t('autotuneNotAnswered'), error)
  })
  const { slider_pids_valid, slider_dterm_valid } = useFlightControllerStore().tuningSliders
  return { ownGains: slider_pids_valid > 0, ownCutoffs: slider_dterm_valid > 0 }
}

/**
 * Writes the proposed sliders to the board and has it keep them. Whatever fails behind the first
 * write, the board gets its old sliders back: nobody flies gains that it has refused.
 */
export async function applyAutotuneSliders(proposed: ProposedSliders): Promise<void> {
  const board = useFlightControllerStore()
  const profiles = useBoardProfiles('pid')
  const { saveToEeprom } = useSaveAndReboot()

  // What was set by hand is not the sliders': the board would work it out anew, and it was lost.
  await profiles.loadWhole(async () => {
    await mspHelper.command(MspCode.MSP_SIMPLIFIED_TUNING)
    const { ownGains, ownCutoffs } = await judge()
    if (board.tuningSliders.slider_pids_mode === 0 || !ownGains) {
      throw refusal(t('autotuneSlidersOff'))
    }
    if (!ownCutoffs) throw refusal(t('autotuneCutoffsByHand'))
  })
  profiles.show()
  // Cutoffs of the gyro that were set by hand stay: the board leaves them alone with this slider off.
  if (!board.tuningSliders.slider_gyro_valid) board.tuningSliders.slider_gyro_filter = 0
  const before = { ...board.tuningSliders }

  const write = (sliders: object) => {
    Object.assign(board.tuningSliders, sliders)
    return mspHelper.command(MspCode.MSP_SET_SIMPLIFIED_TUNING)
  }
  const takeNoteBack = noteChange()
  let mayBeKept = false
  try {
    await profiles.write(async () => {
      await write({ ...before, ...proposed })
      if (useConnectionStore().virtualMode) {
        // The demo board has nobody to work the gains out.
        applySimplifiedPidsLocally()
        applyFilterSliderLocally('dterm')
      }
      const { ownGains, ownCutoffs } = await judge()
      if (!ownGains || !ownCutoffs) {
        throw refusal('Recommended autotune sliders did not pass firmware validation.')
      }
    })
    mayBeKept = true
    await saveToEeprom()
  } catch (error) {
    await undoSave(async () => {
      await profiles.write(() => write(before))
      // Only the answer may have been lost.
      if (mayBeKept) await saveToEeprom()
      // Nothing is left to save, unless another profile has got a part.
      else if (unsavedSettings()?.change !== 'mixed') takeNoteBack()
    })
    throw error
  }
}
