import { useFlightControllerStore } from '@/msp/board/flightController'
import { unsavedSettings } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import {
  settleSliders,
  slidersSettled,
  validateSimplifiedTuning,
} from '@/msp/tuning/simplifiedTuning'
import { isExpertMode } from '@/shell/expertMode'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useBoardProfiles } from '../shared/boardProfiles'
import { tellFailure, withSaveFailureMessage } from '../shared/saveFailure'
import { read } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import {
  copyProfile,
  CopyProfileType,
  encodePidTuning,
  loadPidTuningData,
  resetPidProfile,
  writePidTuningConfig,
} from './pidTuningData'
import { usePidTuningStore } from './pidTuningStore'

const followed = { pid: 'pidTuningReceivedProfile', rate: 'pidTuningReceivedRateProfile' } as const

/** Loads, saves, resets and copies the profiles. `showSliders` is told when sliders may have moved. */
export function usePidTuning(showSliders: () => void) {
  const board = useFlightControllerStore()
  const pidTuning = usePidTuningStore()
  const profiles = useBoardProfiles('pid', 'rate')

  async function checkSliders() {
    await validateSimplifiedTuning()
    showSliders()
  }

  const { frame, reload, selectProfile } = useSettingsTab({
    content: 'PID tuning',
    profiles,
    edits: pidTuning.edits,
    async load(): Promise<void> {
      // Their late answers would replace what is read.
      await slidersSettled()
      await loadPidTuningData()
      useNavigationStore().expertMode = isExpertMode()
      await checkSliders()
      // An earlier visit may have left a profile that the board still has to store.
      if (!frame.hasOpened && !unsavedSettings()) pidTuning.markProfileClean()
    },
    // What is saved are the gains of the place where a slider stands, not of one on its way.
    settle: settleSliders,
    prepare() {
      pidTuning.pidProfileName = pidTuning.pidProfileName.trim()
      pidTuning.rateProfileName = pidTuning.rateProfileName.trim()
      // A name goes out as that of the profile in use, to which the save first takes the board back.
      Object.assign(board.config, { profile: profiles.shown.pid, rateProfile: profiles.shown.rate })
      return encodePidTuning()
    },
    send: writePidTuningConfig,
    restarts: false,
    async kept() {
      const saved = { ...board.tuningSliders }
      // All is stored by now. Without an answer, the sliders stay as they were saved.
      await checkSliders().catch(console.warn)
      // If the board has changed its profile, it has judged the sliders of another one.
      await read([MspCode.MSP_STATUS_EX]).catch(console.warn)
      if (profiles.strayed()) Object.assign(board.tuningSliders, saved)
      pidTuning.markProfileClean()
    },
    onFollow(kind) {
      if (kind === 'battery') return
      pidTuning.markProfileSelectionClean()
      writeAppLog(i18n.getMessage(followed[kind], profiles.shown[kind] + 1))
    },
  })

  async function refresh() {
    if (await reload()) writeAppLog(i18n.getMessage('pidTuningDataRefreshed'))
  }

  /** The board resets the profile that it uses, and may have gone over to another one. */
  const resetProfile = () =>
    reload(async () => {
      try {
        await profiles.write(resetPidProfile)
      } catch (error) {
        const failure = withSaveFailureMessage(error, i18n.getMessage('pidTuningResetFailed'))
        const mayBeReset = unsavedSettings()?.reset?.includes(profiles.shown.pid) ?? false
        if (isMspCancelledError(error) || !mayBeReset) throw failure
        // Only the answer may have been lost: so what the board has now is read.
        return tellFailure(failure)
      }
      pidTuning.markProfileUnsaved()
      writeAppLog(i18n.getMessage('pidTuningPidProfileReset'))
    })

  /** What the pilot sees stays: only the other profile changes. */
  async function copyTo(kind: 'pid' | 'rate', source: number, destination: number) {
    try {
      await copyProfile(CopyProfileType[kind === 'pid' ? 'PID' : 'RATE'], source, destination)
      pidTuning.markProfileUnsaved()
      // The radio has changed to that one while the pilot chose it.
      if (profiles.shown[kind] === destination) await reload()
    } catch (error) {
      if (isMspCancelledError(error)) return
      console.error('Failed to copy a profile:', error)
      const text = i18n.getMessage('pidTuningCopyFailed', destination + 1)
      tellFailure(withSaveFailureMessage(error, text))
    }
  }

  return { board, pidTuning, profiles, frame, selectProfile, refresh, resetProfile, copyTo }
}
