import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { backUp, valuesOf } from '@/flasher/backup'
import { prepareBackup } from '@/flasher/boardDetector'
import { canFlashEsp } from '@/flasher/espFlasher'
import type { FlashReport } from '@/flasher/flashReport'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { isAndroidShell } from '@/shell/platform'
import { getConfig } from '@/shell/settings'
import { ask } from './flasherState'
import type { FlasherState } from './flasherState'

/** For how long a board that restarts may be gone, in milliseconds. */
export const longestRestart = 15_000

/** Waits for a board that restarts, as it does after a backup. Another one may be listed meanwhile. */
async function findAgain(board: DeviceDescription): Promise<string | undefined> {
  let wasGone = false
  for (let waited = 0; waited <= longestRestart; waited += 100) {
    const found = DeviceHandler.findDescribedDevice(board)
    if (!found) wasGone = true
    else if (wasGone || found.path !== board.path || waited >= 1500) return found.path
    await pause(100)
  }
  return undefined
}

const confirmNoBackup = (state: FlasherState) =>
  ask(state, {
    title: t('warningTitle'),
    text: i18n.getMessage('firmwareFlasherConfirmNoBackup'),
    yes: t('firmwareFlasherButtonContinue'),
    no: t('firmwareFlasherButtonAbort'),
  })

/** Why a running board is not flashed. */
export const obstacles = {
  silent: 'firmwareFlasherNoAnswer',
  'not opened': 'firmwareFlasherPortNotOpened',
  lost: 'firmwareFlasherCanceledBackup',
  busy: 'firmwareFlasherCanceledBackup',
  'not found': 'stm32UsbDfuNotFound',
  other: 'firmwareFlasherOtherBoard',
} as const

/** The board that a run is about: where it is, and its number, once it has told it. */
export type AttachedBoard = Pick<DeviceDescription, 'path' | 'deviceIdentifier'>

/** Keeps the settings of a running board, if the pilot wants that. Gives where the board is then. */
export async function backUpFirst(
  state: FlasherState,
  path: string,
  progress: FlashReport,
  /** Of the last flash, if it has not been given back. */
  former: FlasherState['backup'],
): Promise<AttachedBoard | undefined> {
  const { backupOnFlash } = getConfig('backupOnFlash', 1)
  const board = DeviceHandler.describeDevice(path)
  const isEsp = state.firmware?.type === 'BIN'
  const canFlash = !isEsp || canFlashEsp()
  if (!board || !canFlash || isAndroidShell() || ![1, 2].includes(backupOnFlash)) return { path }
  if (backupOnFlash === 2) {
    const wanted = await ask(state, {
      title: t('firmwareFlasherRemindBackupTitle'),
      text: i18n.getMessage('firmwareFlasherRemindBackup'),
      yes: t('firmwareFlasherBackup'),
      no: t('firmwareFlasherBackupIgnore'),
    })
    if (!wanted) return { path }
  }
  progress.flashingMessage(t('firmwareFlasherBackingUp'), 'NEUTRAL')
  const { selectedBauds } = DeviceHandler.devicePicker
  const ready = await prepareBackup(path, selectedBauds, isEsp ? 3000 : undefined)
  const isReady = typeof ready === 'object'
  const from = isReady && ready.restarts ? await findAgain(board) : path
  const backup = isReady && from ? await backUp(from, selectedBauds) : undefined
  if (!isReady || !backup) {
    // An ESP chip has the same port while it waits for its first firmware. It has nothing to tell then.
    const mayBeNew = isEsp && (isReady || ready === 'silent')
    if (mayBeNew && (await confirmNoBackup(state))) {
      return { path: DeviceHandler.findDescribedDevice(board)?.path ?? path }
    }
    const text = isReady || mayBeNew ? 'firmwareFlasherCanceledBackup' : obstacles[ready]
    progress.flashingMessage(t(text), 'INVALID')
    state.backup = former
    return undefined
  }
  const { deviceIdentifier } = ready
  // Since it was flashed, the board may hold nothing but defaults.
  const isSame = deviceIdentifier && former?.board.deviceIdentifier === deviceIdentifier
  const kept = isSame && former.isFlashed ? former : backup
  state.backup = { ...kept, board: { ...board, deviceIdentifier } }
  writeAppLog(i18n.getMessage('firmwareFlasherBackupKept', valuesOf(kept)), { quiet: true })
  progress.flashingMessage(t('firmwareFlasherWaitingForBoard'), 'NEUTRAL')
  const again = await findAgain(board)
  if (again === undefined) {
    progress.flashingMessage(t('portsSelectNone'), 'INVALID')
    return undefined
  }
  DeviceHandler.devicePicker.selectedDevice = again
  return { path: again, deviceIdentifier }
}
