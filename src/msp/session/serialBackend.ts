import { watch } from 'vue'
import { DeviceHandler } from '@/connection/deviceHandler'
import { PortUsage } from '@/connection/portUsage'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { fromAbove } from '@/shell/fromAbove'
import { isDesktopShell, isNativeShell } from '@/shell/platform'
import { pause } from '@/shell/pause'
import { getConfig, setConfig } from '@/shell/settings'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { tabAdapters } from '@/shell/tabs/view'
import {
  connect,
  deviceWasRemoved,
  disconnect,
  failConnection,
  leaveLink,
  linkWasClosed,
  logHead,
} from './boardLink'
import { installCliPanel } from './cliPanel'
import { parseConnectDeeplink } from './connectDeeplink'
import { startHandshake } from './handshake'
import { claimBoards, connectIfFree, connectToMissed, decideAlone } from './otherWindows'
import { pathOfAway } from './reboot'
import { MSP } from '../protocol/MSP'
import { mspHelper } from '../messages/sharedMspHelper'

/** What joins devices, the link, the protocol and the window. */

const lifecycle = getConnectionLifecycle()

/** A toggle: opens the link, or closes the open one. */
export function connectDisconnect(): void {
  if (useConnectionStore().isLinked) void disconnect()
  else connect()
}

/** Where every byte from the board goes: to the CLI tab while it has the link, or to the protocol. */
function read_serial(bytes: Uint8Array): void {
  if (useConnectionStore().cliActive) {
    MSP.disconnect_cleanup()
    tabAdapters.cli?.read?.(bytes)
  } else {
    MSP.read(bytes)
  }
}

function followTransports() {
  const connection = useConnectionStore()
  serial.on('connect', (opened) => {
    const { connectingTo, link } = connection
    if (!connectingTo) return
    const isAddress = !link.device || connectingTo.includes('://')
    if (opened) startHandshake()
    else failConnection(isAddress ? 'connectionFailed' : 'serialPortOpenFail')
  })
  serial.on('disconnect', linkWasClosed)
  serial.on('receive', ({ data }) => {
    if (connection.isLinked) read_serial(data)
  })
  serial.on('removedDevice', ({ path }) => deviceWasRemoved(path))
}

/** The device that has appeared while nobody looked at this window, or a craft was missed here, and when. */
let kept: { path: string; appearedAt: number } | undefined

/** The craft whose link was lost a moment ago may come back under another path, and among others. */
async function lookForMissed() {
  const connection = useConnectionStore()
  while (lifecycle.isBoardMissed) {
    let isTried = false
    if (kept && !document.hidden && mayConnect()) {
      await connectToMissed((path) => {
        isTried = true
        DeviceHandler.devicePicker.selectedDevice = path
        connect({ automatic: true })
      })
    }
    // Nobody has taken what this window has only tried.
    const isFree = !connection.isBusy && !connection.link.isLeft
    if (isTried && isFree && kept) kept.appearedAt = Date.now()
    await pause(200)
  }
  connectKeptDevice()
}

function mayConnect() {
  const isBusy = ['cli', 'firmware_flasher'].includes(useNavigationStore().activeTab)
  const { cliOnlyMode } = getConfig('cliOnlyMode')
  // A board that restarts is waited for elsewhere.
  const isWaiting = lifecycle.isRebootWindowOpen
  return !isBusy && !cliOnlyMode && !isWaiting && DeviceHandler.devicePicker.autoConnect
}

/** Connects to the device that has appeared, if nobody else wants it. */
async function connectNewDevice(appearedAt = Date.now()) {
  const { away } = useConnectionStore()
  const { selectedPath } = DeviceHandler
  const isBack = away !== undefined && pathOfAway() === selectedPath
  // The pilot has left it, and it does not come to him by itself.
  if (isBack && away.is === 'left') return lifecycle.leftBoardAppeared()
  if (!mayConnect()) return
  // Every open window sees it appear. The pilot means the one that he looks at, now or next.
  if (document.hidden || lifecycle.isBoardMissed) kept = { path: selectedPath, appearedAt }
  else await connectIfFree(appearedAt, () => connect({ automatic: true }))
}

/**
 * The pilot looks at this window again, or the craft that was missed stays away: he may have changed it for
 * another one. Another board may be selected by now.
 */
function connectKeptDevice() {
  if (document.hidden || lifecycle.isBoardMissed || !kept) return
  const { path, appearedAt } = kept
  kept = undefined
  if (path === DeviceHandler.selectedPath) void connectNewDevice(appearedAt)
}

/**
 * A DFU device has appeared: most likely the board that restarts here. A board behind an address never comes
 * so, and in a window that nobody sees it is the one that the pilot has sent there from another.
 */
async function endWaitInBootloader() {
  if (lifecycle.rebootTarget && !document.hidden) lifecycle.concludeReboot()
}

/** Connects to the address that a link to this page names, once. */
function followDeeplink() {
  const address = parseConnectDeeplink(location.search)
  if (!address) return
  const page = new URL(location.href)
  page.searchParams.delete('connect')
  history.replaceState(history.state, '', page)
  console.log(logHead, 'Connecting from deeplink:', address)
  DeviceHandler.openedForAddress = true
  Object.assign(DeviceHandler.devicePicker, { portOverride: address, selectedDevice: 'manual' })
  setConfig({ portOverride: address })
  connect()
}

/**
 * A Bluetooth module takes one write at a time, each for up to a tenth of a second. So long the page stays,
 * or what is said behind one would be lost.
 */
function keepPageForWrite() {
  const end = Date.now() + 100
  while (Date.now() < end);
}

/** The page goes: says what the board must still hear, and ends the link. */
function endWithPage() {
  console.log(logHead, 'Page unloading: the link is closed')
  // Some browsers keep the page as it was, link and all, for a pilot who comes back to it.
  if (useConnectionStore().isLinked) addEventListener('pageshow', () => location.reload())
  const lastWords: Uint8Array<ArrayBuffer>[] = []
  eventBus.$emit('page-end', (bytes) => lastWords.push(bytes))
  lifecycle.shutdown()
  if (lastWords.length === 0 && !MSP.motors.isUnanswered) return serial.forceClose()
  const say = () => {
    MSP.motors.hurry()
    for (const bytes of lastWords) serial.hurry(bytes)
  }
  say()
  if (MSP.motors.isUnanswered || serial.connectionId?.startsWith('bluetooth')) {
    keepPageForWrite()
    say()
  }
  // The browser closes the link as well, but after what is on its way. The shells keep it.
  if (!isNativeShell() && !isDesktopShell()) return
  keepPageForWrite()
  serial.forceClose()
}

/** Runs once, when the window stands. */
export function initializeSerialBackend(): void {
  fromAbove.leaveLink = leaveLink
  // To be tried from the browser's console, as MSP can.
  Object.assign(globalThis, { mspHelper })
  followTransports()
  claimBoards()
  eventBus.$on('device-handler:auto-select-serial-device', () => connectNewDevice())
  eventBus.$on('device-handler:auto-select-usb-device', () => decideAlone(endWaitInBootloader))
  document.addEventListener('visibilitychange', connectKeptDevice)
  watch(
    () => lifecycle.isBoardMissed,
    (isMissed) => isMissed && lookForMissed(),
  )
  installCliPanel()
  void DeviceHandler.initialize()
  PortUsage.initialize()
  addEventListener('pagehide', endWithPage)
  followDeeplink()
}
