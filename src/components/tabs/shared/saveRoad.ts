import { computed, markRaw, ref } from 'vue'
import type { FeatureSet } from '@/msp/board/featureSet'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { completeChange, holdsHalfSave, isSaveBlocked } from '@/msp/board/memory'
import { mspListEncoders, mspToldBy } from '@/msp/messages'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError, repeatIfDamaged } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { reinitializeConnection } from '@/msp/session/reboot'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { tabSwitchCleanup } from '@/shell/tabs/switchTab'
import { tellCutOff, tellFailure } from './saveFailure'

/**
 * The pieces from which every tab puts together how it loads and saves. One whose settings go to the
 * board as a whole leaves that to `useSettingsTab`.
 */

export type DirtyTracker = ReturnType<typeof useDirtyTracker>

/** Tells whether the values on the screen differ from those last loaded or saved. */
export function useDirtyTracker(takeSnapshot: () => string) {
  /** None until all has been loaded: before that, there is nothing to save. */
  const baseline = ref<string>()
  // A store may hold it, and would else unwrap `dirty`.
  return markRaw({
    dirty: computed(() => baseline.value !== undefined && baseline.value !== takeSnapshot()),
    takeSnapshot,
    markClean(snapshot = takeSnapshot()) {
      baseline.value = snapshot
    },
    /** For a load that begins anew. */
    forget() {
      baseline.value = undefined
    },
  })
}

/** Runs what loads a tab. When the pilot leaves the tab or the link closes, it just ends. */
export async function runIgnoringCancel<T>(
  task: () => Promise<T>,
  onError: (error: unknown) => void,
): Promise<T | undefined> {
  try {
    return await task()
  } catch (error) {
    if (!isMspCancelledError(error)) onError(error)
    return undefined
  }
}

/** A message by its code; some are one of several. */
type MessageName = number | readonly [code: number, argument: number]
const partsOf = (name: MessageName): readonly [code: number, argument?: number] =>
  typeof name === 'number' ? [name] : name

/** A message as it goes to the board. */
export type Message = readonly [code: number, payload: readonly number[]]

/**
 * Reads messages from the board into the store, one after the other. What it refuses to tell is not
 * there: `tells` of the store knows.
 */
export async function read(names: readonly MessageName[]): Promise<void> {
  const board = useFlightControllerStore()
  for (const name of names) {
    const [code, argument] = partsOf(name)
    const payload = argument === undefined ? undefined : mspHelper.crunch(code, argument)
    const reply = await repeatIfDamaged(() => MSP.promise(code, payload))
    board.noteTold(code, !reply?.unsupported, argument)
  }
}

/**
 * The messages that tell the board what the store holds now. What it has not told itself is not there,
 * and is left out.
 */
export function encode(...names: readonly MessageName[]): Message[] {
  const board = useFlightControllerStore()
  return names.flatMap((name): Message[] => {
    const [code, argument] = partsOf(name)
    const reply = mspToldBy.get(code)
    if (reply !== undefined && !board.tells(reply, argument)) return []
    const payloads = mspListEncoders.get(code)?.(board) ?? [mspHelper.crunch(code, argument)]
    return payloads.map((payload) => [code, payload])
  })
}

/** Fails at the first message that the board refuses: it has such a setting, and would go on without it. */
export async function sendAll(messages: readonly Message[]): Promise<void> {
  for (const [code, payload] of messages) await mspHelper.command(code, payload)
}

/** Tells the board what the store holds now. What changes there meanwhile is for the next save. */
export const send = (...names: readonly MessageName[]) => sendAll(encode(...names))

/** Gives the board a tab's own set of features. Only then does the application go by it. */
export async function sendFeatures(features: FeatureSet): Promise<void> {
  const board = useFlightControllerStore()
  // They go as a whole, and would all be off.
  if (!board.tells(MspCode.MSP_FEATURE_CONFIG)) return
  const before = board.features.features
  board.features.features = features
  try {
    await mspHelper.command(MspCode.MSP_SET_FEATURE_CONFIG)
    board.features.features = features.copy()
  } catch (error) {
    board.features.features = before
    throw error
  }
}

interface SaveOptions {
  /** Asked before anything is sent. `false` ends the save without a word. */
  confirm?: () => boolean | Promise<boolean>
  onError?: (error: unknown) => void
  /**
   * What of the tab is saved. A `setting` beside the others stands on its own, and must not store half of
   * them with it. For `nothing`, half a save is no hindrance.
   */
  saves?: 'all' | 'setting' | 'nothing'
}

/** Runs one save at a time, and tells the pilot when it fails. Meanwhile no other tab can open. */
export function useSaveRunner() {
  const isSaving = ref(false)

  /** Gives whether the save went through. */
  async function runSave(
    task: () => Promise<unknown>,
    { confirm, onError, saves = 'all' }: SaveOptions = {},
  ): Promise<boolean> {
    // Nothing is held while the pilot is asked: he may take his time.
    if (confirm && !(await confirm())) return false
    if (isSaving.value) return false
    const { activeTab } = useNavigationStore()
    if (saves === 'all' ? isSaveBlocked(activeTab) : saves === 'setting' && holdsHalfSave()) {
      writeAppLog(i18n.getMessage('saveBlocked'), { failure: true })
      return false
    }
    isSaving.value = true
    const connection = useConnectionStore()
    connection.connectLock = true
    const wasLinked = connection.isLinked
    try {
      await task()
      return true
    } catch (error) {
      if (saves === 'setting') completeChange()
      // The error does not tell: it may be of a step that ended because of the one before.
      const isCutOff = wasLinked && !connection.isLinked
      console[isCutOff ? 'warn' : 'error']('Save failed:', error)
      if (isCutOff && saves !== 'nothing') tellCutOff(error)
      else tellFailure(error)
      onError?.(error)
      return false
    } finally {
      isSaving.value = false
      connection.connectLock = false
    }
  }
  return { isSaving, runSave }
}

/** Makes the board keep its settings. Fails when it refuses, or says nothing. */
const saveToEeprom = () => mspHelper.writeConfiguration()

/** The link must be free to close. */
function reboot(): void {
  useConnectionStore().connectLock = false
  reinitializeConnection()
}

/**
 * Also restarts the board. It comes back on a new link: the tab that called is gone by then. What it still
 * has to do is `onStored`.
 */
async function saveAndReboot(onStored?: () => unknown): Promise<void> {
  await saveToEeprom()
  await onStored?.()
  await new Promise<void>((done) => tabSwitchCleanup(done))
  reboot()
}

/** How a save ends. */
export const useSaveAndReboot = () => ({ saveToEeprom, saveAndReboot, reboot })
