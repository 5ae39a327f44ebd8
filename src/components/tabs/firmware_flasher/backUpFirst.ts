import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { backUp } from '@/flasher/backup'
import type { FlashReport } from '@/flasher/flashReport'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { isAndroidShell } from '@/shell/platform'
import { getConfig } from '@/shell/settings'
import { ask } from './flasherState'
import type { FlasherState } from './flasherState'

/** After a backup the board restarts. Another one that is listed meanwhile must not be flashed. */
async function findAgain(board: DeviceDescription): Promise<string | undefined> {
  let wasGone = false
  for (let waited = 0; waited <= 5000; waited += 100) {
    const found = DeviceHandler.findDescribedDevice(board)
    if (!found) wasGone = true
    else if (wasGone || found.path !== board.path || waited >= 1500) return found.path
    await pause(100)
  }
  return undefined
}

/** Keeps the settings of a running board, if the pilot wants that. Gives where the board is then. */
export async function backUpFirst(
  state: FlasherState,
  path: string,
  progress: FlashReport,
): Promise<string | undefined> {
  const { backupOnFlash } = getConfig('backupOnFlash', 1)
  const board = DeviceHandler.describeDevice(path)
  if (!board || isAndroidShell() || ![1, 2].includes(backupOnFlash)) return path
  if (backupOnFlash === 2) {
    const wanted = await ask(state, {
      title: t('firmwareFlasherRemindBackupTitle'),
      text: i18n.getMessage('firmwareFlasherRemindBackup'),
      yes: t('firmwareFlasherBackup'),
      no: t('firmwareFlasherBackupIgnore'),
    })
    if (!wanted) return path
  }
  progress.flashingMessage(t('firmwareFlasherBackingUp'), 'NEUTRAL')
  const file = await backUp(path, DeviceHandler.devicePicker.selectedBauds)
  if (!file) {
    progress.flashingMessage(t('firmwareFlasherCanceledBackup'), 'INVALID')
    return undefined
  }
  state.backedUpBoard = board
  state.backupFile = file
  writeAppLog(i18n.getMessage('firmwareFlasherBackupKept', { file }), { quiet: true })
  const again = await findAgain(board)
  if (again) DeviceHandler.devicePicker.selectedDevice = again
  else progress.flashingMessage(t('portsSelectNone'), 'INVALID')
  return again
}
