import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import type { RebootOutcome } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useFlightControllerStore } from '../board/flightController'
import { saveViaCli } from '../cli/cliCommands'
import type { SaveResult } from '../cli/cliCommands'
import { mspHelper } from '../messages/sharedMspHelper'
import { closeLink, connect, describeBoard, disconnect, forgetLink, logHead } from './boardLink'
import { MspCode } from '../protocol/codes'
import { MSP } from '../protocol/MSP'

/** The board restarts, and the application finds it again. */

const lifecycle = getConnectionLifecycle()

/** Tabs that want nothing of the application while they talk to the board. */
export const quietTabs = ['cli', 'presets']

const isBluetooth = () => useConnectionStore().link.path?.startsWith('bluetooth') === true
/** Links on which a board takes longer to be back. */
const isSlow = () => isBluetooth() || !useConnectionStore().link.device

const isAutomatic = () =>
  DeviceHandler.devicePicker.autoConnect && useNavigationStore().activeTab !== 'firmware_flasher'

/** Leaves a link on which nobody answers, but not a Bluetooth module: it would have to be chosen anew. */
export function dropStaleLink(): void {
  if (isBluetooth() && isAutomatic()) forgetLink()
  else void closeLink()
}

/** Where the board that is away can be tried. Of one behind an address, nothing else tells that it is back. */
export function pathOfAway(): string | undefined {
  const { link, away } = useConnectionStore()
  return away?.device ? DeviceHandler.findDescribedDevice(away.device)?.path : link.path
}

/** Connects to the board that is away, whatever is selected. */
export function reconnect({ automatic = false } = {}): void {
  const path = pathOfAway()
  if (!path) return
  const hasDevice = useConnectionStore().away?.device !== undefined
  Object.assign(
    DeviceHandler.devicePicker,
    hasDevice ? { selectedDevice: path } : { selectedDevice: 'manual', portOverride: path },
  )
  connect({ automatic })
}

/** What the pilot has to do himself when the wait has ended so. */
export const rebootTexts = {
  lost: 'rebootLost',
  unwatched: 'rebootUnwatched',
  dropped: 'rebootDropped',
} as const

/** What the wait has come to; nothing while it goes on. */
function outcome(): RebootOutcome | undefined {
  const { isLinked, away } = useConnectionStore()
  // It is there, and the handshake may have a question for the pilot.
  if (isLinked && useFlightControllerStore().isApiVersionSupported('0.0.1')) return undefined
  const { looks = 0, forMs = 0 } = away ?? {}
  const isInReach = pathOfAway() !== undefined
  if (isBluetooth()) {
    // It leaves the list a moment after its link has closed.
    if (looks === 0) return undefined
    if (!isInReach) return 'dropped'
  }
  if (!isAutomatic() && (isSlow() || isInReach)) return 'unwatched'
  return looks * 1000 >= forMs ? 'lost' : undefined
}

function endWait(result: RebootOutcome) {
  const isInFlasher = useNavigationStore().activeTab === 'firmware_flasher'
  // Who has turned there knows that he connects by hand.
  const isTold = result !== 'unwatched' || !isInFlasher
  lifecycle.concludeReboot(isTold ? result : undefined)
  if (useConnectionStore().isBusy) void closeLink()
  if (!isTold) return
  // Some tabs restart the board without the dialog.
  const dialogs = useDialogStore()
  if (result === 'unwatched' && !dialogs.activeDialog) dialogs.open('RebootDialog')
  const quiet = dialogs.activeDialog?.type === 'RebootDialog'
  writeAppLog(i18n.getMessage(rebootTexts[result]), { failure: result !== 'unwatched', quiet })
}

async function waitForBoard({ isOrdered = false, delay = 1500 } = {}) {
  const connection = useConnectionStore()
  const { link } = connection
  lifecycle.requestReboot(isSlow() ? 20_000 : 10_000, describeBoard(), { isOrdered })
  const wait = connection.away
  const goesOn = () => connection.away === wait && lifecycle.isRebootWindowOpen
  // What stops a motor now may spin it under the settings that hold after the restart.
  MSP.motors.end()
  await pause(delay)
  // Not every kind of link closes with its board.
  const isStale = connection.link === link && !hasEnded(link)
  if (isStale && (goesOn() || link.is === 'REBOOTING')) dropStaleLink()
  while (goesOn()) {
    const result = outcome()
    if (result) endWait(result)
    else if (connection.away?.looks) reconnect({ automatic: true })
    if (!goesOn()) break
    await pause(1000)
    if (goesOn()) lifecycle.lookedForBoard()
  }
  if (lifecycle.isRebootWindowOpen) return
  // A Bluetooth module that was kept for nothing.
  const isKept = serial.connected && serial.connectionId?.startsWith('bluetooth')
  if (isKept && !connection.isBusy) void serial.disconnect()
  if (!DeviceHandler.isSelectionThere()) DeviceHandler.selectActivePort()
}

/** For a restart that the board does by itself. */
export function scheduleRebootReconnect(): void {
  const { link } = useConnectionStore()
  // The pilot has left: what a tab still asks for while it closes is void.
  if (!link.isLeft && link.path !== 'virtual') void waitForBoard()
}

/** The board has restarted by itself, but the link is still open: nothing that is known of it holds any more. */
export function followRestart(): void {
  writeAppLog(i18n.getMessage('boardRestarted'), { failure: true })
  void waitForBoard({ delay: 0 })
}

/** Ends the wait early. It means nothing once the link has closed. */
export function cancelRebootReconnect(): void {
  if (useConnectionStore().isLinked) lifecycle.concludeReboot()
}

/** Restarts the board and connects to it again. */
export function reinitializeConnection(): void {
  const { link, virtualMode } = useConnectionStore()
  const { activeTab } = useNavigationStore()
  if (link.isLeft) return
  if (virtualMode) {
    void disconnect()
    if (DeviceHandler.devicePicker.autoConnect) {
      setTimeout(() => connect({ automatic: true }), 500)
    }
    return
  }
  mspHelper.command(MspCode.MSP_REBOOT).catch(console.warn)
  void waitForBoard({ isOrdered: true })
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
