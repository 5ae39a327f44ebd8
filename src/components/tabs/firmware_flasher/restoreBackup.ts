import { DeviceHandler } from '@/connection/deviceHandler'
import { restore } from '@/flasher/restore'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import type { FlasherState } from './flasherState'

/** Whether there is something to give back to the board that has just been flashed. */
export const canRestore = (state: FlasherState) =>
  !state.isRunning &&
  state.lastFlashResult?.type === 'VALID' &&
  !state.restoreInProgress &&
  state.backup !== null

export async function handleRestoreBackup(state: FlasherState): Promise<void> {
  const { showYesNo, showWait, openInfo } = useDialog()
  const { backup } = state
  if (!backup) return void openInfo(t('warningTitle'), t('firmwareFlasherNoBackupAvailable'))
  const title = t('firmwareFlasherRestoreBackupTitle')
  const question = i18n.getMessage('firmwareFlasherRestoreBackupConfirm', { file: backup.file })
  if (!(await showYesNo(title, question))) return

  // Another board may be selected while the flashed one restarts.
  const board = DeviceHandler.findDescribedDevice(backup.board)
  if (!board) return void openInfo(t('warningTitle'), t('portsSelectNone'))
  const connection = useConnectionStore()
  connection.connectLock = true
  state.restoreInProgress = true
  const wait = showWait(title)
  try {
    const { selectedBauds } = DeviceHandler.devicePicker
    const { deviceIdentifier } = backup.board
    const count = await restore(board.path, selectedBauds, backup.settings, deviceIdentifier)
    state.backup = null
    writeAppLog(
      count > 0
        ? i18n.getMessage('firmwareFlasherRestoreBackupSuccessSkipped', { count })
        : i18n.getMessage('firmwareFlasherRestoreBackupSuccess'),
    )
  } catch (error) {
    const text = i18n.getMessage('firmwareFlasherRestoreBackupFailed', errorText(error))
    writeAppLog(text)
    openInfo(t('warningTitle'), text)
  } finally {
    wait.close()
    connection.connectLock = false
    state.restoreInProgress = false
  }
}
