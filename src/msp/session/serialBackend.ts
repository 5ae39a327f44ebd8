import { DeviceHandler } from '@/connection/deviceHandler'
import { PortUsage } from '@/connection/portUsage'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { fromAbove } from '@/shell/fromAbove'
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
import { claimBoards, connectIfFree } from './otherWindows'
import { keepPageForStop } from './motorSafety'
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

/** The device that has appeared while nobody looked at this window, and when. */
let unseen: { path: string; appearedAt: number } | undefined

/** Connects to the device that has appeared, if nobody else wants it. */
async function connectNewDevice(appearedAt = Date.now()) {
  const { away } = useConnectionStore()
  const { selectedPath, devicePicker } = DeviceHandler
  const isBack = away !== undefined && pathOfAway() === selectedPath
  // The pilot has left it, and it does not come to him by itself.
  if (isBack && away.is === 'left') return lifecycle.leftBoardAppeared()
  const isBusy = ['cli', 'firmware_flasher'].includes(useNavigationStore().activeTab)
  const { cliOnlyMode } = getConfig('cliOnlyMode')
  // A board that restarts is waited for elsewhere.
  if (isBusy || cliOnlyMode || lifecycle.isRebootWindowOpen || !devicePicker.autoConnect) return
  // Every open window sees it appear. The pilot means the one that he looks at, now or next.
  if (document.hidden) unseen = { path: selectedPath, appearedAt }
  else {
    // It has come back to the window that had it. Two of one make look alike.
    const isOurs = isBack && away.is === 'missed'
    await connectIfFree(appearedAt, () => connect({ automatic: true }), { isOurs })
  }
}

/** The pilot looks at this window again. Another board may be selected by now. */
function connectUnseenDevice() {
  if (document.hidden || !unseen) return
  const { path, appearedAt } = unseen
  unseen = undefined
  if (path === DeviceHandler.selectedPath) void connectNewDevice(appearedAt)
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

/** Runs once, when the window stands. */
export function initializeSerialBackend(): void {
  fromAbove.leaveLink = leaveLink
  // To be tried from the browser's console, as MSP can.
  Object.assign(globalThis, { mspHelper })
  followTransports()
  claimBoards()
  eventBus.$on('device-handler:auto-select-serial-device', () => connectNewDevice())
  document.addEventListener('visibilitychange', connectUnseenDevice)
  installCliPanel()
  void DeviceHandler.initialize()
  PortUsage.initialize()
  addEventListener('pagehide', () => {
    console.log(logHead, 'Page unloading: the link is closed')
    // Some browsers keep the page as it was, link and all, for a pilot who comes back to it.
    if (useConnectionStore().isLinked) addEventListener('pageshow', () => location.reload())
    lifecycle.shutdown()
    // The browser closes the link as well, but after a stop that is on its way.
    if (MSP.motors.isUnanswered) keepPageForStop()
    else serial.forceClose()
  })
  followDeeplink()
}
