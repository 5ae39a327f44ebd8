import { nextTick, ref } from 'vue'
import { isBlocked } from '@/connection/address'
import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { pause } from '@/shell/pause'
import { PortUsage } from '@/connection/portUsage'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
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
import { confirmDevice } from './otherWindows'
import { stopStatusPolling } from './statusPolling'

/** The link to a board: how it is opened, and the ways in which it ends. */

export const logHead = '[SERIAL-BACKEND]'
const lifecycle = getConnectionLifecycle()

/** Whoever has waited for something finds out here whether his link still matters. */
export interface BoardLink {
  selectedDevice: string
  /** By which a device is known again after a restart; an address has none. */
  device?: DeviceDescription
  /** The number that the board gives itself, once it has told. */
  deviceIdentifier?: string
  /** Until then, the link closes because its board was sent away. */
  isSentAwayUntil?: number
  ended: boolean
}

let link: BoardLink = { selectedDevice: 'noselection', ended: true }

/** The open link, or else the last one. */
export const lastLink = (): Readonly<BoardLink> => link

/** From now on the board is known from others of its make. */
export function identifyBoard(deviceIdentifier: string): void {
  link.deviceIdentifier = deviceIdentifier
}

/** The transport has opened. */
export function startLink(): Readonly<BoardLink> {
  const connection = useConnectionStore()
  const { selectedDevice } = DeviceHandler.devicePicker
  link = { selectedDevice, device: DeviceHandler.describeDevice(selectedDevice), ended: false }
  lifecycle.setLinkOpen(true)
  removeTimeout('connectAttempt')
  connection.connectedTo = connection.connectingTo
  connection.connectingTo = false
  connection.virtualMode = connection.connectedTo === 'virtual'
  return link
}

/** Nothing, a device that only the flasher uses, or an entry that asks for one. */
const unconnectable = /^($|noselection$|usb|requestpermission)/

/** Starts to open a link to the selected device, unless there is one already. */
export function connect({ automatic = false } = {}): void {
  const connection = useConnectionStore()
  const { selectedDevice, selectedBauds, portOverride } = DeviceHandler.devicePicker
  const isManual = selectedDevice === 'manual'
  const path = isManual ? portOverride : selectedDevice
  const isBusy = connection.connectLock || connection.connectingTo || lifecycle.linkOpen
  const isFlashing = lifecycle.isFlashing || connection.flashingInProgress
  if (isBusy || isFlashing || unconnectable.test(path)) return

  // A module that was kept for a board that restarts, while the pilot has turned to another one.
  if (serial.connected && serial.connectionId !== path) void closeTransport()
  // Whoever connects by hand does not wait for a board that restarts any more.
  if (!automatic && lifecycle.isRebootWindowOpen) lifecycle.concludeReboot(false)
  console.log(logHead, 'Connecting to:', path)
  lifecycle.clearIntentionalDisconnect()
  lifecycle.attemptStarted(automatic)
  connection.connectingTo = path
  DeviceHandler.devicePickerDisabled = true
  const open = () => {
    addTimeout('connectAttempt', () => failConnection(), isManual ? 20_000 : 10_000)
    void serial.connect(path, { baudRate: selectedBauds })
    console.log('Press Ctrl+I to open CLI panel')
  }
  if (automatic) return open()
  void confirmDevice(selectedDevice).then((isSure) => {
    // The pilot may have turned to something else.
    if (connection.connectingTo !== path) return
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
  const wasOpen = lifecycle.linkOpen
  link.ended = true
  lifecycle.setLinkOpen(false)
  lifecycle.notifyClosed()
  removeTimeout('connectAttempt')
  stopStatusPolling()
  MSP.clearListeners()
  MSP.onTimeout = null
  MSP.onEcho = null
  MSP.last_received_timestamp = null
  MSP.disconnect_cleanup()
  Object.assign(useConnectionStore(), {
    connectingTo: false,
    connectedTo: false,
    connectionValid: false,
    virtualMode: false,
    cliActive: false,
    cliValid: false,
    connectLock: false,
  })
  DeviceHandler.devicePickerDisabled = false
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
  link.isSentAwayUntil = Date.now() + 5000
  MSP.send_message(MspCode.MSP_REBOOT, [rebootType])
}

/** The link was lost a moment ago. The pilot who looks at this window wants its board back here. */
export const missesBoard = ref(false)
let missTimer: ReturnType<typeof setTimeout> | undefined

/** The board has gone, and its link with it. */
async function loseLink(clean: unknown) {
  const isWanted = lifecycle.intentionalDisconnect || Date.now() < (link.isSentAwayUntil ?? 0)
  missesBoard.value = !isWanted && !document.hidden && DeviceHandler.devicePicker.autoConnect
  clearTimeout(missTimer)
  missTimer = setTimeout(() => (missesBoard.value = false), 5000)
  forgetLink()
  // A board that has stored its settings closes the link before anybody knows that it restarts.
  await pause(0)
  if (isWanted || lifecycle.isRebootWindowOpen) tellClosed(clean)
  else writeAppLog(i18n.getMessage('linkLost'), { failure: true })
}

/** A device is there no more. */
export function deviceWasRemoved(path: string): void {
  if (path !== useConnectionStore().connectedTo) return
  void loseLink(true)
  void closeTransport()
}

/** The other side has closed the link, or never opened it. */
export function linkWasClosed(clean: unknown): void {
  if (useConnectionStore().connectingTo) {
    // It may be news of the link before.
    if (closing === 0) failConnection()
  } else if (lifecycle.linkOpen) {
    void loseLink(clean)
  }
}

/** For a tab that wants the devices for itself: it shows once the link, or the attempt, has ended. */
export function leaveLink(): void {
  if (lifecycle.linkOpen) return void disconnect()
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
  lifecycle.setPhase('FAILED')
  if (isTold) tellNoConnection(reason)
  else writeAppLog(i18n.getMessage(reason), { quiet: true })
}

/** When a board that was sent into a restart may have appeared again. */
let isExpectedUntil = 0
/** Whether the board that appears now is one that the pilot has just left. */
export const isLeftBoard = (): boolean => Date.now() < isExpectedUntil

/**
 * Lets the board arm again, but not before its motors have heard that they are to stop. One that must
 * restart does so: nobody shall fly with half a save.
 */
async function release() {
  try {
    if (!(await MSP.motors.answered())) return
    if (!mustRestart()) return await mspHelper.enableArming()
    isExpectedUntil = Date.now() + 10_000
    await mspHelper.command(MspCode.MSP_REBOOT)
  } catch (error) {
    if (!isMspCancelledError(error)) console.error('Arming could not be enabled:', error)
  }
}

/** Ends the tab, then the link: the tab may have motors to stop. */
async function endLink() {
  // In its command line, the board takes no message.
  const isDeaf = useConnectionStore().cliActive || lifecycle.state === 'CLI'
  lifecycle.markIntentionalDisconnect()
  lifecycle.concludeReboot(false)
  missesBoard.value = false
  link.ended = true
  stopStatusPolling()
  removeAllTimeouts()
  tabSwitchCleanup(() => {})
  unmountTabView()
  await nextTick()
  // It restarts as it leaves its command line, and the pilot has just left it.
  if (isDeaf) isExpectedUntil = Date.now() + 10_000
  else await Promise.race([release(), pause(1000)])
  if (lifecycle.linkOpen) await closeLink()
}

/** Ends the link because the pilot wants it, or because its board never told what it is. */
export async function disconnect(): Promise<void> {
  const { connectLock } = useConnectionStore()
  if (connectLock || !lifecycle.linkOpen || lifecycle.intentionalDisconnect) return
  console.log(logHead, 'Intentional disconnect')
  await endLink()
}

/** Told that a request has been given up: closes the link if the board says nothing any more. */
export async function closeDeadLink(): Promise<void> {
  if (!MSP.isDead || !lifecycle.linkOpen || lifecycle.intentionalDisconnect) return
  // It may still hear.
  await endLink()
  useDialog().openInfo(t('connectionLostTitle'), i18n.getMessage('connectionLostUnresponsive'))
}
