import { nextTick } from 'vue'
import { isBlocked } from '@/connection/address'
import { DeviceHandler, kindOf } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { pause } from '@/shell/pause'
import { PortUsage } from '@/connection/portUsage'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { disconnectedTabs } from '@/shell/tabs/registry'
import { switchTab, tabSwitchCleanup } from '@/shell/tabs/switchTab'
import { unmountTabView } from '@/shell/tabs/view'
import { addTimeout, removeAllIntervals, removeAllTimeouts, removeTimeout } from '@/shell/timers'
import { vm } from '@/shell/vm'
import { isMspCancelledError } from '../protocol/errors'
import { useFlightControllerStore } from '../board/flightController'
import { mustRestart } from '../board/memory'
import { MspCode } from '../protocol/codes'
import { MSP } from '../protocol/MSP'
import { mspHelper } from '../messages/sharedMspHelper'
import { confirmDevice, isSharedBoard } from './otherWindows'

/** The link to a board: how it is opened, and the ways in which it ends. */

export const logHead = '[SERIAL-BACKEND]'
const lifecycle = getConnectionLifecycle()

/** Nothing, a device that only the flasher uses, or an entry that asks for one. */
const unconnectable = /^($|noselection$|usb|requestpermission)/

/** Starts to open a link to the selected device, unless there is one already. */
export function connect({ automatic = false } = {}): void {
  const connection = useConnectionStore()
  const { selectedPath: path, devicePicker } = DeviceHandler
  const { selectedDevice, selectedBauds } = devicePicker
  const isTaken = connection.connectLock || connection.isBusy || connection.flashingInProgress
  if (isTaken || unconnectable.test(path)) return

  // A module that was kept for a board that restarts, while the pilot has turned to another one.
  if (serial.connected && serial.connectionId !== path) void closeTransport()
  console.log(logHead, 'Connecting to:', path)
  lifecycle.attemptStarted(path, {
    device: DeviceHandler.describeDevice(selectedDevice),
    automatic,
  })
  const { link } = connection
  const open = () => {
    const limit = selectedDevice === 'manual' ? 20_000 : 10_000
    addTimeout('connectAttempt', () => failConnection(), limit)
    void serial.connect(path, { baudRate: selectedBauds })
    console.log('Press Ctrl+I to open CLI panel')
  }
  if (automatic) return open()
  void confirmDevice(path).then((isSure) => {
    // The pilot may have turned to something else.
    if (connection.link !== link || link.is !== 'CONNECTING') return
    if (isSure) open()
    else forgetLink()
  })
}

function showDisconnectedTab() {
  const navigation = useNavigationStore()
  const tab = navigation.pendingTab || 'landing'
  navigation.pendingTab = ''
  navigation.allowedTabs = [...disconnectedTabs]
  // The flasher works on, whichever link closes meanwhile; no tab could take its place.
  if (useConnectionStore().flashingInProgress) return
  if (navigation.activeTab !== tab || navigation.tabSwitchInProgress) unmountTabView()
  switchTab(tab)
}

/** Forgets the link and its board. The transport may stay open for a board that restarts. */
export function forgetLink(): void {
  const connection = useConnectionStore()
  const wasOpen = connection.isLinked
  lifecycle.notifyClosed()
  removeTimeout('connectAttempt')
  MSP.clearListeners()
  MSP.onTimeout = null
  MSP.onEcho = null
  MSP.last_received_timestamp = null
  MSP.disconnect_cleanup()
  Object.assign(connection, { cliActive: false, cliValid: false, connectLock: false })
  // Whatever the pilot does while nothing but an attempt fails goes on.
  if (!wasOpen) return
  removeAllTimeouts()
  removeAllIntervals()
  PortUsage.reset()
  vm.CONNECTION.timestamp = null
  useFlightControllerStore().resetState()
  const dialogs = useDialogStore()
  if (dialogs.activeDialog?.type !== 'RebootDialog') dialogs.close()
  showDisconnectedTab()
}

/** Links whose transports are still closing. */
let closing = 0

async function closeTransport() {
  closing++
  const clean = await serial.disconnect()
  closing--
  return clean
}

function tellClosed(clean: unknown) {
  const hasClosed = clean !== false
  const text = hasClosed ? 'serialPortClosedOk' : 'serialPortClosedFail'
  writeAppLog(i18n.getMessage(text), { failure: !hasClosed, quiet: hasClosed, spoken: hasClosed })
}

export async function closeLink(): Promise<void> {
  forgetLink()
  tellClosed(await closeTransport())
}

/** Restarts the board as something else than a flight controller. */
export function sendAway(rebootType: number): void {
  lifecycle.boardSent()
  MSP.send_message(MspCode.MSP_REBOOT, [rebootType])
}

/** The board has gone, and its link with it. */
function loseLink(clean: unknown) {
  const { link, away, connectLock } = useConnectionStore()
  const isExpected = link.isLeft || away?.is === 'awaited' || away?.is === 'sent'
  // The pilot who looks at this window wants his board back here.
  const isMissed = !isExpected && !document.hidden && DeviceHandler.devicePicker.autoConnect
  // Or it was only tried whether this is the one.
  if (isMissed && !lifecycle.isBoardMissed) {
    // What is plugged in after a Bluetooth module has gone is the pilot's next choice.
    const returns = kindOf(link.path ?? '') === 'serial'
    lifecycle.boardMissed(returns ? describeBoard() : undefined)
  }
  forgetLink()
  // Whoever holds the link for himself tells what the loss means for his work.
  if (isExpected || connectLock) tellClosed(clean)
  else writeAppLog(i18n.getMessage('linkLost'), { failure: true })
}

/** A device is there no more. */
export function deviceWasRemoved(path: string): void {
  if (path !== useConnectionStore().connectedTo) return
  loseLink(true)
  void closeTransport()
}

/** The other side has closed the link, or never opened it. */
export function linkWasClosed(clean: unknown): void {
  const { connectingTo, isLinked } = useConnectionStore()
  if (isLinked) loseLink(clean)
  // It may be news of the link before.
  else if (connectingTo && closing === 0) failConnection()
}

/** For a tab that wants the devices for itself: it shows once the link, or the attempt, has ended. */
export function leaveLink(): void {
  if (useConnectionStore().isLinked) return void disconnect()
  forgetLink()
  void closeTransport()
  showDisconnectedTab()
}

/** Says why there is no connection. */
export function tellNoConnection(text: TextKeyWith): void {
  const message = i18n.getMessage(text)
  writeAppLog(message, { quiet: true })
  useDialog().openInfo(t('connectionFailedTitle'), message, undefined, { confirmText: t('close') })
}

/** Ends an attempt to connect, and says so unless it was the application's own idea. */
export function failConnection(text: TextKeyWith = 'connectionFailed'): void {
  const isTold = lifecycle.failureIsUserFacing
  const { connectingTo } = useConnectionStore()
  const reason = connectingTo && isBlocked(connectingTo) ? 'connectionBlocked' : text
  forgetLink()
  void closeTransport()
  lifecycle.attemptFailed()
  if (isTold) tellNoConnection(reason)
  else writeAppLog(i18n.getMessage(reason), { quiet: true })
}

/** By what it is known again after a restart. Whatever is beside it in the list now is another one. */
export function describeBoard(): DeviceDescription | undefined {
  const { device } = useConnectionStore().link
  return device && { ...device, ...DeviceHandler.describeDevice(device.path) }
}

/**
 * Lets the board arm again, but not before its motors have heard that they are to stop. One that must
 * restart does so: nobody shall fly with half a save.
 */
async function release() {
  try {
    if (!(await MSP.motors.answered())) return
    const { deviceIdentifier } = useFlightControllerStore().config
    // The last one lets it arm.
    if (deviceIdentifier && (await isSharedBoard(deviceIdentifier))) return
    // After a computer has slept, the next craft may be connected by now.
    if (!lifecycle.intentionalDisconnect) return
    if (!mustRestart()) return await mspHelper.enableArming()
    lifecycle.boardLeft(describeBoard())
    await mspHelper.command(MspCode.MSP_REBOOT)
  } catch (error) {
    if (!isMspCancelledError(error)) console.error('Arming could not be enabled:', error)
  }
}

/** Ends the tab, then the link: the tab may have motors to stop. */
async function endLink() {
  const connection = useConnectionStore()
  const { link } = connection
  // In its command line, the board takes no message.
  const isDeaf = connection.cliActive || link.is === 'CLI'
  lifecycle.markIntentionalDisconnect()
  removeAllTimeouts()
  tabSwitchCleanup(() => {})
  unmountTabView()
  await nextTick()
  // It restarts as it leaves its command line.
  if (isDeaf) lifecycle.boardLeft(describeBoard())
  else await Promise.race([release(), pause(1000)])
  // It may have closed meanwhile, and another one be open.
  if (connection.link === link && connection.isLinked) await closeLink()
}

/** Ends the link because the pilot wants it, or because its board never told what it is. */
export async function disconnect(): Promise<void> {
  const { connectLock, link } = useConnectionStore()
  if (connectLock || hasEnded(link)) return
  console.log(logHead, 'Intentional disconnect')
  await endLink()
}

/** Told that a request has been given up: closes the link if the board says nothing any more. */
export async function closeDeadLink(): Promise<void> {
  if (!MSP.isDead || hasEnded(useConnectionStore().link)) return
  // It may still hear.
  await endLink()
  useDialog().openInfo(t('connectionLostTitle'), i18n.getMessage('connectionLostUnresponsive'))
}
