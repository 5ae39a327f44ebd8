/*
 * Moves backups between the board, the account and the pilot's files, and keeps the list that the
 * tab shows. Making, changing or deleting one loads the list again once the account has answered;
 * downloading and restoring leave it alone. A load that fails keeps the list from before, or an
 * empty object if there was none.
 */
import { attempt } from '@/account/report'
import { useAccountData } from '@/account/useAccountData'
import { userApi } from '@/account/userApi'
import type { Backup } from '@/account/userApi'
import { useApplyCommands } from '@/components/tabs/shared/applyCommands'
import { readDumpAll } from '@/msp/cli/cliCommands'
import { useDialog } from '@/shell/dialogs/useDialog'
import { fileAccess } from '@/shell/files'
import { pathBaseName } from '@/shell/files/names'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { restoreCommands } from './backups'

/** How long the board may take for a command of a backup, in milliseconds. */
const commandTimeoutMs = 5000

async function download({ id, name }: Backup): Promise<void> {
  await attempt('userBackupDownloadFailed', async () => {
    const found = await userApi.downloadBackupFile(id)
    // Thrown inside attempt, so an empty file ends up as a failed download and nothing is written.
    if (found.file === '') throw new Error(t('userBackupFileEmpty'))
    // An empty name falls through to the next one, as a missing name does.
    await fileAccess.downloadText(pathBaseName(found.name || name || 'backup.txt'), found.file)
  })
}

/** The pilot's backups, and everything that he can do with them. */
export function useBackups() {
  const { boardHears, apply, dialogs, isSaving } = useApplyCommands()

  /** Without `backups`, they could not be read. */
  const { data: list, load } = useAccountData(
    async (): Promise<Partial<Awaited<ReturnType<typeof userApi.getBackups>>>> =>
      (await attempt('userBackupsLoadFailed', userApi.getBackups)) ?? list.value ?? {},
  )

  async function backUp(): Promise<void> {
    if (!boardHears()) return
    await attempt('profileBackupApiFail', async () => {
      const dump = await readDumpAll()
      writeAppLog(i18n.getMessage('profileBackupSuccess'))
      // The dump is complete before the upload begins, and has its own log entry, so a failed
      // upload can be told from a failed reading.
      await userApi.uploadBackup(dump.join('\n'))
      writeAppLog(i18n.getMessage('profileBackupApiSuccess'))
      await load()
    })
  }

  async function restore({ id, name }: Backup): Promise<void> {
    if (!boardHears()) return
    const isSure = await useDialog().showYesNo(
      t('titleRestoreBackup'),
      i18n.getMessage('userBackupRestoreConfirm', { name: name || t('itemBackup') }),
      { yesText: t('actionRestore'), noText: t('cancel') },
    )
    if (!isSure) return
    const commands = await attempt('userBackupRestoreFailed', async () => {
      const found = restoreCommands((await userApi.downloadBackupFile(id)).file)
      // Without this, a file that holds no settings would go on to apply as an empty list.
      if (found.length === 0) throw new Error(t('userBackupFileEmpty'))
      return found
    })
    // The board is asked a second time because the question and the download take a while, and it
    // may have gone since. After a failed download there are no commands, and nothing is applied.
    if (commands && boardHears()) await apply(commands, { commandTimeoutMs })
  }

  async function change({ id, name = '', description = '' }: Backup): Promise<void> {
    // Runs outside attempt: a failed update rejects to the caller, with no log entry and no new
    // list.
    await userApi.updateBackup({ Id: id, name, description })
    writeAppLog(i18n.getMessage('userBackupUpdateSuccess'))
    await load()
  }

  async function remove({ id }: Backup): Promise<void> {
    const question = i18n.getMessage('confirmDelete', { item: t('itemBackup') })
    if (!(await useDialog().showYesNo(t('actionDelete'), question, { destructive: true }))) return
    await attempt('userBackupDeleteFailed', async () => {
      await userApi.deleteBackup(id)
      writeAppLog(i18n.getMessage('userBackupDeleteSuccess'))
      await load()
    })
  }

  return { list, dialogs, isSaving, backUp, download, restore, change, remove }
}
