import { errorText } from '@/shell/errorText'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { escapeValue } from '@/shell/i18n/translator'
import { writeAppLog } from '@/shell/log/store'

/** Takes a step. What goes wrong reaches the status log, and the caller. */
export async function report<T>(failure: TextKeyWith, step: () => Promise<T>): Promise<T> {
  try {
    return await step()
  } catch (error) {
    writeAppLog(`${i18n.getMessage(failure)}: ${escapeValue(errorText(error))}`, { failure: true })
    throw error
  }
}

/** The same for a caller who has nothing to add: he gets nothing. */
export const attempt = <T>(failure: TextKeyWith, step: () => Promise<T>): Promise<T | undefined> =>
  report(failure, step).catch(() => undefined)
