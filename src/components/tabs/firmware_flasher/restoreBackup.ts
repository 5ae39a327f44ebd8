/*
 * Gives the settings of a backup back to the board they came from, once it has been flashed. The
 * handler asks for consent first, then locks connecting, polls the ports until the owner turns up,
 * writes the settings and drops the backup. A failure or a cancel leaves the backup in the state,
 * so the restore can be tried again.
 */
import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { valuesOf } from '@/flasher/backup'
import { readNumberOf } from '@/flasher/boardDetector'
import { LinkFailure } from '@/flasher/ownLink'
import { restore } from '@/flasher/restore'
import { confirmDevice } from '@/msp/session/otherWindows'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { longestRestart } from './backUpFirst'
import type { FlasherState } from './flasherState'

/** Whether there is something to give back to the board that has just been flashed. */
export const canRestore = (state: FlasherState) =>
  !state.isRunning &&
  state.lastFlashResult?.type === 'VALID' &&
  !state.restoreInProgress &&
  state.backup !== null

/**
 * Waits for the board that settings are from: it may still restart, and others of its make may be there, too.
 * Those that were there beside it are left alone: somebody may work with them.
 */
async function findOwner(
  board: DeviceDescription,
  baudRate: number,
  isCancelled: () => boolean,
): Promise<string | undefined> {
  // Paths whose board has given another number. They are not opened again while they stay listed.
  let strangers: string[] = []
  let held: string | undefined
  for (const start = Date.now(); Date.now() - start < longestRestart; await pause(500)) {
    const alike = DeviceHandler.findLikeDevices(board)
    const devices = alike.filter(({ path }) => !board.others.includes(path))
    // Where one was unplugged, the right one may come.
    strangers = strangers.filter((path) => devices.some((device) => device.path === path))
    // Without a number, a board can only be told by being the sole candidate: one is taken unread,
    // two end the search at once, and none keeps it waiting.
    if (!board.deviceIdentifier) {
      const [only, another] = devices
      if (only) return another ? undefined : only.path
    } else {
      // Forgotten in each round, so that only a port that could not be opened in the latest round
      // is returned at the end.
      held = undefined
      for (const { path } of devices.filter(({ path }) => !strangers.includes(path))) {
        try {
          if ((await readNumberOf(path, baudRate)) === board.deviceIdentifier) return path
          strangers.push(path)
        } catch (error) {
          // A failed reading makes nobody a stranger: the port is asked again in the next round.
          console.warn('The board has not said which one it is:', error)
          if (error instanceof LinkFailure && error.reason === 'not opened') held = path
        }
      }
    }
    // An owner found in this round is returned before the cancel is seen here, so the caller has
    // to check the flag once more.
    if (isCancelled()) return undefined
  }
  // Most likely it is the right one, and whoever tries it tells what is in the way.
  return held
}

export async function handleRestoreBackup(state: FlasherState): Promise<void> {
  const { showYesNo, showWait, openInfo } = useDialog()
  const { backup } = state
  if (!backup) return void openInfo(t('warningTitle'), t('firmwareFlasherNoBackupAvailable'))
  const title = t('firmwareFlasherRestoreBackupTitle')
  const question = i18n.getMessage('firmwareFlasherRestoreBackupConfirm', valuesOf(backup))
  if (!(await showYesNo(title, question))) return
  if (!(await confirmDevice(backup.board.path, backup.board))) return

  const connection = useConnectionStore()
  // Set only after both questions, so that the returns above have nothing to undo. From here on,
  // the finally block releases both marks.
  connection.connectLock = true
  state.restoreInProgress = true
  let isCancelled = false
  let wait = showWait(t('firmwareFlasherWaitingForBoard'), () => (isCancelled = true))
  try {
    const { selectedBauds } = DeviceHandler.devicePicker
    const { deviceIdentifier } = backup.board
    const path = await findOwner(backup.board, selectedBauds, () => isCancelled)
    if (isCancelled) return
    if (!path) throw new Error(t('firmwareFlasherOwnerNotFound'))
    wait = showWait(title)
    const count = await restore(path, selectedBauds, backup.settings, deviceIdentifier)
    // Dropped only when the restore has gone through. An error above skips this line and keeps the
    // backup for another try.
    state.backup = null
    writeAppLog(
      count > 0
        ? i18n.getMessage('firmwareFlasherRestoreBackupSuccessSkipped', { count })
        : i18n.getMessage('firmwareFlasherRestoreBackupSuccess'),
    )
  } catch (error) {
    const text = i18n.getMessage('firmwareFlasherRestoreBackupFailed', errorText(error))
    writeAppLog(text)
    const byHand = i18n.getMessage('firmwareFlasherBackupKept', valuesOf(backup))
    openInfo(t('warningTitle'), `${text}<br /><br />${byHand}`)
  } finally {
    wait.close()
    connection.connectLock = false
    state.restoreInProgress = false
  }
}
