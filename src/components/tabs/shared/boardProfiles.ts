import { reactive, watch } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange, noteSelection, unsavedSettings } from '@/msp/board/memory'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { useConnectionStore } from '@/shell/connection'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { withSaveFailureMessage } from './saveFailure'
import { read } from './saveRoad'

/**
 * Of some settings the board keeps several sets, and uses one. A switch of the radio can change it at
 * any moment, while what a tab has read stays that of the profile before.
 */
const kinds = {
  pid: { inUse: 'profile', flag: 0, name: 'profileNamedPid' },
  rate: { inUse: 'rateProfile', flag: 128, name: 'profileNamedRate' },
  battery: { inUse: 'batteryProfile', flag: 64, name: 'profileNamedBattery' },
} as const

export type ProfileKind = keyof typeof kinds
export type BoardProfiles = ReturnType<typeof useBoardProfiles>

const named = (kind: ProfileKind, profile: number) => t(kinds[kind].name, profile + 1)

/** The profiles that a tab edits, counted from 0. */
export function useBoardProfiles(...edited: ProfileKind[]) {
  const board = useFlightControllerStore()
  const onBoard = (kind: ProfileKind) => board.config[kinds[kind].inUse]
  const askBoard = () => read([MspCode.MSP_STATUS_EX])

  /** Those whose settings are on the screen. */
  const shown = reactive({ pid: 0, rate: 0, battery: 0 })
  function show() {
    for (const kind of edited) shown[kind] = onBoard(kind)
  }
  show()

  /** The first kind of which the board uses another profile than the one shown. */
  const strayed = () => edited.find((kind) => onBoard(kind) !== shown[kind])

  /** Fails when the board stays with another one: what is saved next would end up there. */
  async function select(kind: ProfileKind, profile: number): Promise<void> {
    const { inUse, flag } = kinds[kind]
    const before = unsavedSettings()
    const from = onBoard(kind)
    try {
      // The demo board does as it is told, but does not answer.
      if (useConnectionStore().virtualMode) board.config[inUse] = profile
      await mspHelper.command(MspCode.MSP_SELECT_SETTING, [flag | profile])
      await askBoard()
      if (onBoard(kind) !== profile) {
        throw new Error(`The flight controller stays with ${kind} profile ${onBoard(kind) + 1}`)
      }
      noteSelection(before, kind, { from, to: profile })
    } catch (error) {
      throw withSaveFailureMessage(
        error,
        i18n.getMessage('profileNotSelected', named(kind, profile)),
      )
    }
  }

  /** What there is to say while the pilot edits another profile than the board uses. */
  function strayedNotice(): string | undefined {
    const kind = strayed()
    return kind && t('profileLeft', [named(kind, onBoard(kind)), named(kind, shown[kind])])
  }

  /** Takes the board to the profiles shown. */
  async function putBack(): Promise<void> {
    await askBoard()
    for (const kind of edited) {
      if (onBoard(kind) === shown[kind]) continue
      await select(kind, shown[kind])
      writeAppLog(i18n.getMessage('profilePutBack', named(kind, shown[kind])))
    }
  }

  /** Tells when the board is seen with another profile before the task ends, be it for a moment. */
  async function watchDuring(task: () => Promise<unknown>, onChange: () => void): Promise<void> {
    const end = watch(() => edited.map(onBoard).join(), onChange, { flush: 'sync' })
    try {
      await task()
    } finally {
      end()
    }
  }

  /** Also after a failure, if the board can still be asked. */
  async function askAfter(task: () => Promise<unknown>): Promise<void> {
    try {
      await task()
    } catch (error) {
      if (!isMspCancelledError(error)) await askBoard()
      throw error
    }
    await askBoard()
  }

  /**
   * Writes to the profiles shown. Fails when the board goes over to another one meanwhile: that has got
   * a part of what was meant for the first, and must not keep it.
   */
  async function write(task: () => Promise<unknown>): Promise<void> {
    await putBack()
    let text: string | undefined
    const note = () => {
      const kind = strayed()
      if (!kind) return
      const change = [shown[kind], onBoard(kind)].map((profile) => named(kind, profile))
      text ??= i18n.getMessage('profileChangedInSave', change)
    }
    try {
      await watchDuring(() => askAfter(task), note)
    } finally {
      // It may have gone before anything was written.
      note()
      if (text) noteChange('mixed')
    }
    if (!text) return
    throw withSaveFailureMessage(new Error('The flight controller has changed its profile'), text)
  }

  /** Loads anew when the board has changed its profile meanwhile: half would be of the one before. */
  async function loadWhole(load: () => Promise<unknown>): Promise<void> {
    await askBoard()
    for (let tries = 3; tries > 0; tries--) {
      let isWhole = true
      await watchDuring(
        () => load().then(askBoard),
        () => (isWhole = false),
      )
      if (isWhole) return
    }
    throw new Error('The flight controller keeps changing its profile')
  }

  return { shown, show, strayed, strayedNotice, select, write, loadWhole }
}
