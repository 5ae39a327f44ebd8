import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import type { RebootOutcome } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { saveViaCli } from '../cli/cliCommands'
import type { SaveResult } from '../cli/cliCommands'
import { mspHelper } from '../messages/sharedMspHelper'
import { closeLink, connect, disconnect, forgetLink, lastLink, logHead } from './boardLink'
import { MspCode } from '../protocol/codes'
import { MSP } from '../protocol/MSP'
import { quietTabs } from './statusPolling'

/** The board restarts, and the application finds it again. */

const lifecycle = getConnectionLifecycle()

/** Links on which a board takes longer to be back. */
const isSlow = (path: string) => path === 'manual' || path.startsWith('bluetooth')

const isAutomatic = () =>
  DeviceHandler.devicePicker.autoConnect && useNavigationStore().activeTab !== 'firmware_flasher'

/**
 * The wait for a board; a new one takes its place. It counts its looks, one a second: a page that sleeps,
 * as on a locked phone, does not look.
 */
let wait = { looks: 0 }

/** Leaves a link on which nobody answers, but not a Bluetooth module: it would have to be chosen anew. */
export function dropStaleLink(): void {
  if (lastLink().selectedDevice.startsWith('bluetooth') && isAutomatic()) forgetLink()
  else void closeLink()
}

/** Whether the board can be tried. Of one behind an address, nothing else tells that it is back. */
const isInReach = () =>
  lifecycle.rebootTarget
    ? DeviceHandler.findDescribedDevice(lifecycle.rebootTarget) !== undefined
    : DeviceHandler.isSelectionThere()

/** What the wait has come to; nothing while it goes on. */
function outcome(): RebootOutcome | undefined {
  const { selectedDevice } = lastLink()
  if (useConnectionStore().connectionValid) return 'back'
  if (selectedDevice.startsWith('bluetooth') && !isInReach()) return 'dropped'
  if (!isAutomatic() && (isSlow(selectedDevice) || isInReach())) return 'unwatched'
  return wait.looks * 1000 >= lifecycle.rebootWindowMs ? 'lost' : undefined
}
const isOver = () => !lifecycle.isRebootWindowOpen || outcome() !== undefined

/** What the pilot has to do himself then. */
export const rebootTexts = {
  lost: 'rebootLost',
  unwatched: 'rebootUnwatched',
  dropped: 'rebootDropped',
} as const

function endWait() {
  const { connectionValid, connectingTo } = useConnectionStore()
  const isInUse = lifecycle.linkOpen || connectingTo
  // Else the handshake has ended it, or the pilot, who may be connecting to another board by now.
  if (lifecycle.isRebootWindowOpen) {
    const end = outcome()
    const isTurnedAway =
      end === 'unwatched' && useNavigationStore().activeTab === 'firmware_flasher'
    const result = isTurnedAway ? undefined : end
    lifecycle.concludeReboot(connectionValid, result)
    if (isInUse && result !== 'back') void closeLink()
    // Some tabs restart the board without the dialog.
    const dialogs = useDialogStore()
    if (result === 'unwatched' && !dialogs.activeDialog) dialogs.open('RebootDialog')
    const quiet = dialogs.activeDialog?.type === 'RebootDialog'
    if (result && result !== 'back') {
      writeAppLog(i18n.getMessage(rebootTexts[result]), { failure: result !== 'unwatched', quiet })
    }
  }
  wait = { looks: 0 }
  // A Bluetooth module that was kept for nothing.
  if (!isInUse && serial.connected) void serial.disconnect()
  if (!DeviceHandler.isSelectionThere()) DeviceHandler.selectActivePort()
}

async function waitForBoard(delay = 1500) {
  const link = lastLink()
  // What is beside it in the list now is another one.
  const device = DeviceHandler.describeDevice(link.selectedDevice) ?? link.device
  lifecycle.requestReboot(
    isSlow(link.selectedDevice) ? 20_000 : 10_000,
    device && { ...device, deviceIdentifier: link.deviceIdentifier },
  )
  // What stops a motor now may spin it under the settings that hold after the restart.
  MSP.motors.end()
  const own = (wait = { looks: 0 })
  await pause(delay)
  if (wait !== own) return
  // Not every kind of link closes with its board.
  if (lifecycle.linkOpen && link === lastLink()) dropStaleLink()
  if (!isOver()) lifecycle.reconnectStarted()
  while (!isOver()) {
    await pause(1000)
    if (wait !== own) return
    wait.looks++
    // It may be back under another path.
    DeviceHandler.selectActivePort()
    if (!isOver() && isInReach()) connect({ automatic: true })
  }
  endWait()
}

/** For a restart that the board does by itself. */
export function scheduleRebootReconnect(): void {
  // The pilot has left: what a tab still asks for while it closes is void.
  if (!lifecycle.intentionalDisconnect && !useConnectionStore().virtualMode) void waitForBoard()
}

/** The board has restarted by itself, but the link is still open: nothing that is known of it holds any more. */
export function followRestart(): void {
  writeAppLog(i18n.getMessage('boardRestarted'), { failure: true })
  void waitForBoard(0)
}

/** Ends the wait early. It means nothing once the link has closed. */
export function cancelRebootReconnect(): void {
  if (lifecycle.linkOpen) endWait()
}

/** Restarts the board and connects to it again. */
export function reinitializeConnection(): void {
  const connection = useConnectionStore()
  const { activeTab } = useNavigationStore()
  if (lifecycle.intentionalDisconnect) return
  if (connection.virtualMode) {
    void disconnect()
    if (DeviceHandler.devicePicker.autoConnect) {
      setTimeout(() => connect({ automatic: true }), 500)
    }
    return
  }
  mspHelper.command(MspCode.MSP_REBOOT).catch(console.warn)
  connection.connectionValid = false
  void waitForBoard()
  writeAppLog(i18n.getMessage('deviceRebooting'))
  if (!quietTabs.includes(activeTab)) useDialogStore().open('RebootDialog')
  else console.log(logHead, `Rebooting in ${activeTab} tab, skipping reboot dialog`)
}

/** Saves by a command, after which the board restarts. */
export async function saveAndRebootViaCli(): Promise<SaveResult> {
  const result = await saveViaCli()
  if (!result.refused) scheduleRebootReconnect()
  return result
}
