import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { hasSensor } from '../board/boardParts'
import { MspCode, mspCodeName } from '../protocol/codes'
import { isMspCancelledError } from '../protocol/errors'
import { useFlightControllerStore } from '../board/flightController'
import { hasForgotten, isArmingHeldBack } from '../board/memory'
import { MSP } from '../protocol/MSP'
import { isSharedBoard } from './otherWindows'
import { followRestart, quietTabs } from './reboot'

/** What the status bar shows of the board, asked four times a second. */
const polled = [
  MspCode.MSP_ANALOG,
  MspCode.MSP_BATTERY_STATE,
  MspCode.MSP_BOXNAMES,
  MspCode.MSP_STATUS_EX,
  MspCode.MSP_RAW_GPS,
]

/** Asks for the status once; completes when all has come, or when a pause or a tab change has ended it. */
export async function update_sensor_status(): Promise<void> {
  const board = useFlightControllerStore()
  const connection = useConnectionStore()
  for (const code of polled) {
    // Whoever has paused it knows why the board is silent: it may be erasing its flash.
    if (connection.liveDataPaused) return
    if (code === MspCode.MSP_RAW_GPS && !hasSensor(board.config.activeSensors, 'gps')) return
    try {
      await MSP.promise(code)
    } catch (error) {
      if (isMspCancelledError(error)) return
      console.warn(`Failed to request ${mspCodeName(code)}:`, error)
    }
  }
}

/** Another window may let the board arm, for a motor test. */
const isAllowedElsewhere = async () =>
  !isArmingHeldBack() && (await isSharedBoard(useFlightControllerStore().config.deviceIdentifier))

async function pollOnce() {
  const connection = useConnectionStore()
  const { link } = connection
  await update_sensor_status()
  if (!hasForgotten() || (await isAllowedElsewhere())) return
  // The next one may go through the same Bluetooth module, to a board that has not started yet.
  if (hasEnded(link)) return
  // That test may have ended since the board has answered.
  await update_sensor_status()
  const isFollowed =
    hasEnded(link) || getConnectionLifecycle().isRebootWindowOpen || connection.connectLock
  // A save notices by itself, or has sent the board into this restart.
  if (hasForgotten() && !isFollowed) followRestart()
}

function poll() {
  const { tabSwitchInProgress, activeTab } = useNavigationStore()
  if (tabSwitchInProgress || useConnectionStore().liveDataPaused) return
  // Not held back by a poll that still runs: only its successors notice in time that a board is dead.
  if (!quietTabs.includes(activeTab)) void pollOnce()
}

/** Ends with the link. */
export function startStatusPolling(): void {
  const { link } = useConnectionStore()
  const timer = setInterval(() => (hasEnded(link) ? clearInterval(timer) : poll()), 250)
}
