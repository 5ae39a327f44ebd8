import { computed, reactive, ref } from 'vue'
import { isMspCancelledError, MspCrcError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { reinitializeConnection } from '@/msp/session/reboot'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { tabSwitchCleanup } from '@/shell/tabs/switchTab'

/**
 * How every tab loads and saves. One whose settings go to the board as a whole says to `useSettingsTab`
 * how they are read and sent. Others put their save together from the pieces, in the same order.
 */

/** Tells whether the values on the screen differ from those last loaded or saved. */
export function useDirtyTracker(takeSnapshot: () => string) {
  /** None until all has been loaded: before that, there is nothing to save. */
  const baseline = ref<string>()
  return {
    dirty: computed(() => baseline.value !== undefined && baseline.value !== takeSnapshot()),
    takeSnapshot,
    markClean(snapshot = takeSnapshot()) {
      baseline.value = snapshot
    },
  }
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

/** Tells the board what the store holds. */
export const send = (code: number, argument?: number) =>
  MSP.promise(code, mspHelper.crunch(code, argument))

/** What went wrong, with the text that tells the pilot which part of the save it was. */
type SaveFailure = object & { saveFailureMessage?: string }

/** To be thrown on. The text may hold HTML; one that the error already carries is more exact, and stays. */
export function withSaveFailureMessage(error: unknown, message: string): SaveFailure {
  const failure: SaveFailure =
    typeof error === 'object' && error !== null ? error : new Error(String(error), { cause: error })
  failure.saveFailureMessage ??= message
  return failure
}

/** Runs one save at a time, and tells the pilot when it fails. */
export function useSaveRunner() {
  const isSaving = ref(false)

  async function runSave(
    task: () => Promise<unknown>,
    { onError }: { onError?: (error: unknown) => void } = {},
  ): Promise<void> {
    if (isSaving.value) return
    isSaving.value = true
    try {
      await task()
    } catch (error) {
      if (isMspCancelledError(error)) return
      console.error('Save failed:', error)
      const { saveFailureMessage } = Object(error) as SaveFailure
      writeAppLog(saveFailureMessage ?? i18n.getMessage('configurationSaveFailed'))
      onError?.(error)
    } finally {
      isSaving.value = false
    }
  }
  return { isSaving, runSave }
}

/** Makes the board keep its settings. Fails when it refuses, or says nothing. */
async function saveToEeprom(): Promise<void> {
  try {
    await mspHelper.writeConfiguration()
  } catch (error) {
    // A damaged answer says neither yes nor no, and writing twice does no harm.
    if (!(error instanceof MspCrcError)) throw error
    await mspHelper.writeConfiguration()
  }
}

/** Also restarts the board. It comes back on a new link: the tab that called is gone by then. */
async function saveAndReboot(): Promise<void> {
  await saveToEeprom()
  await new Promise<void>((done) => tabSwitchCleanup(done))
  reinitializeConnection()
}

/** How a save ends. */
export const useSaveAndReboot = () => ({
  saveToEeprom,
  saveAndReboot,
  reboot: reinitializeConnection,
})

interface Settings {
  /** The text that changes when a setting does. */
  snapshot: () => string
  /** Reads all from the board, in order, and fills the working copy. */
  load: () => Promise<unknown>
  /** Copies the working copy into the store and sends it, command by command. */
  send: () => Promise<unknown>
  /** Makes the board keep it; by default with a restart. */
  keep?: () => Promise<unknown>
}

/** What `SettingsTab` is bound to. */
export function useSettingsTab({ snapshot, load, send, keep = saveAndReboot }: Settings) {
  const { dirty, takeSnapshot, markClean } = useDirtyTracker(snapshot)
  const { isSaving, runSave } = useSaveRunner()
  return reactive({
    dirty,
    saving: isSaving,
    async load() {
      await load()
      markClean()
    },
    onSave: () =>
      runSave(async () => {
        // Taken first: what the pilot changes meanwhile still counts as a change.
        const saved = takeSnapshot()
        await send()
        await keep()
        markClean(saved)
      }),
  })
}
