/*
 * Sends picked presets to the board as CLI commands and moves backups between the board and text
 * files. Applying takes the lines from the presets store and hands them to the shared apply
 * function; a backup file enters that store as a picked preset without a key and goes the same
 * way. Each action ends at once if boardHears gives false.
 */
import { defaultFileName } from '@/msp/board/defaultFileName'
import { ontoDefaults, readDumpAll } from '@/msp/cli/cliCommands'
import { useDialog } from '@/shell/dialogs/useDialog'
import { errorText } from '@/shell/errorText'
import { fileAccess, unlessClosed } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { escapeHtml } from '@/shell/utilities'
import { useApplyCommands, warn } from '../shared/applyCommands'
import { usePresetsStore } from './presetsStore'

const backupFile = () =>
  [t('fileSystemPickerFiles', { typeof: 'TXT' }), '.txt', 'presets-file'] as const

/**
 * The message is markup because of its line break, so the error's own text has to be escaped.
 */
const warnOfFailure = (text: TextKeyWith, error: unknown) =>
  warn(`${i18n.getMessage(text)}<br>${escapeHtml(errorText(error))}`)

/** Sends picked presets and backups to the board, and fetches backups from it. */
export function useApplyPresets() {
  const presets = usePresetsStore()
  const { boardHears, apply, dialogs, isSaving } = useApplyCommands()

  async function applyPickedPresets(done: TextKeyWith = 'presetsApplied'): Promise<void> {
    if (!boardHears()) return
    // Done before sending, so the picks become favorites whether or not applying succeeds.
    presets.markPickedPresetsAsFavorites()
    await apply(presets.getPickedPresetsCli(), { done })
  }

  async function saveCliBackup(): Promise<void> {
    if (!boardHears()) return
    const wait = useDialog().showWait(t('presetsLoadingDumpAll'))
    try {
      const dump = await readDumpAll()
      const name = defaultFileName('cli_backup', 'txt')
      const file = await unlessClosed(fileAccess.pickSaveFile(name, ...backupFile()))
      // Without a file nothing is written, and no failure is shown either.
      if (file) {
        await fileAccess.writeFile(file, ontoDefaults(dump).join('\n'))
        writeAppLog(i18n.getMessage('presetsBackupSaved', file.name))
      }
      wait.close()
    } catch (error) {
      // Closed before the warning, so that the two dialogs do not compete.
      wait.close()
      console.error('The backup was not saved:', error)
      warnOfFailure('dumpAllNotSavedWarning', error)
    }
  }

  async function loadCliBackup(): Promise<void> {
    if (!boardHears()) return
    try {
      const file = await unlessClosed(fileAccess.pickOpenFile(...backupFile()))
      const text = file ? await fileAccess.readFile(file) : ''
      // Asked again, for the board may have gone while the file was being picked. No file and an
      // empty file both end here silently.
      if (text === '' || !boardHears()) return
      // Appended, so presets that are already picked are sent first, ahead of the backup.
      presets.appendPickedPreset({ presetCli: text.split(/\r?\n/) })
      await applyPickedPresets('userBackupRestoreSuccess')
      presets.dropPickedBackups()
    } catch (error) {
      console.error('Failed loading presets config:', error)
      warnOfFailure('userBackupsLoadFailed', error)
    }
  }

  return { dialogs, isSaving, saveCliBackup, loadCliBackup, applyPickedPresets }
}
