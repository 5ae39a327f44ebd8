import { UnconfirmedSaveError } from '@/msp/protocol/errors'
import { ConnectLock } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'

/** What went wrong, with the text that tells the pilot which part of the save it was. */
type SaveFailure = object & { saveFailureMessage?: string }

/** To be thrown on. The text may hold HTML; one that the error already carries is more exact, and stays. */
export function withSaveFailureMessage(error: unknown, message: string): SaveFailure {
  const failure: SaveFailure =
    typeof error === 'object' && error !== null ? error : new Error(String(error), { cause: error })
  failure.saveFailureMessage ??= message
  return failure
}

/** Tells the pilot, wherever he is, what went wrong. */
export function tellFailure(error: unknown): void {
  const { saveFailureMessage } = Object(error) as SaveFailure
  const text =
    error instanceof UnconfirmedSaveError
      ? i18n.getMessage('saveUnconfirmed')
      : (saveFailureMessage ?? i18n.getMessage('configurationSaveFailed'))
  writeAppLog(text, { failure: true })
}

/** The link was lost during a save. What step that was matters less than what the board has now. */
export function tellCutOff(error: unknown): void {
  const isUnsure = error instanceof UnconfirmedSaveError
  const text = isUnsure ? 'saveCutOffUnconfirmed' : 'saveCutOff'
  writeAppLog(i18n.getMessage(text), { failure: true })
}

/** Has the board go on as before a save that has failed. Gives whether it does; else no other tab can store it. */
export async function undoSave(undo: () => Promise<unknown>): Promise<boolean> {
  const { locked } = ConnectLock
  ConnectLock.locked = true
  try {
    await undo()
    return true
  } catch (error) {
    console.warn('The board still has a part of the save:', error)
    return false
  } finally {
    ConnectLock.locked = locked
  }
}
