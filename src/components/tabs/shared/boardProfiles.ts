import { reactive } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { command, read, withSaveFailureMessage } from './saveRoad'

/**
 * Of some settings the board keeps several sets, and uses one. A switch of the radio can change it at
 * any moment, while what a tab has read stays that of the profile before.
 */
const kinds = {
  pid: { inUse: 'profile', flag: 0 },
  rate: { inUse: 'rateProfile', flag: 128 },
  battery: { inUse: 'batteryProfile', flag: 64 },
} as const

export type ProfileKind = keyof typeof kinds
export type BoardProfiles = ReturnType<typeof useBoardProfiles>

/** The profiles that a tab edits, counted from 0. */
export function useBoardProfiles(...edited: ProfileKind[]) {
  const board = useFlightControllerStore()
  const onBoard = (kind: ProfileKind) => board.config[kinds[kind].inUse]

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
    try {
      // The demo board does as it is told, but does not answer.
      if (useConnectionStore().virtualMode) board.config[inUse] = profile
      await command(MspCode.MSP_SELECT_SETTING, [flag | profile])
      await read([MspCode.MSP_STATUS_EX])
      if (onBoard(kind) !== profile) {
        throw new Error(`The flight controller stays with ${kind} profile ${onBoard(kind) + 1}`)
      }
    } catch (error) {
      throw withSaveFailureMessage(error, i18n.getMessage('profileNotSelected', profile + 1))
    }
  }

  /** Takes the board to the profiles shown. To be done before anything is written to them. */
  async function putBack(): Promise<void> {
    await read([MspCode.MSP_STATUS_EX])
    for (const kind of edited) if (onBoard(kind) !== shown[kind]) await select(kind, shown[kind])
  }

  /**
   * Fails when the board has gone over to another profile while it was written: that one has got a part
   * of what was meant for the other.
   */
  async function checkUnchanged(): Promise<void> {
    await read([MspCode.MSP_STATUS_EX])
    const kind = strayed()
    if (!kind) return
    noteChange('mixed')
    throw withSaveFailureMessage(
      new Error(`The flight controller has changed its ${kind} profile`),
      i18n.getMessage('profileChangedInSave', [shown[kind] + 1, onBoard(kind) + 1]),
    )
  }

  /** Loads anew when the board has changed its profile meanwhile: half would be of the one before. */
  async function loadWhole(load: () => Promise<unknown>): Promise<void> {
    const inUse = async () => {
      await read([MspCode.MSP_STATUS_EX])
      return edited.map(onBoard).join()
    }
    for (let before = await inUse(), tries = 3; tries > 0; tries--) {
      await load()
      const after = await inUse()
      if (after === before) return
      before = after
    }
    throw new Error('The flight controller keeps changing its profile')
  }

  return { shown, show, strayed, select, putBack, checkUnchanged, loadWhole }
}
