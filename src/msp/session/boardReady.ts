import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { getConfig } from '@/shell/settings'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { allConnectedTabs, connectedTabs, optionalTabs } from '@/shell/tabs/registry'
import { getTabLabel, restoreLastTab, switchTab } from '@/shell/tabs/switchTab'
import { unmountTabView } from '@/shell/tabs/view'
import { removeTimeout } from '@/shell/timers'
import { BeeperSet, dshotBeaconNames } from '../board/beeperSet'
import { buildOptionsAvailable } from '../board/boardParts'
import { MspCode } from '../protocol/codes'
import { FeatureSet } from '../board/featureSet'
import { useFlightControllerStore } from '../board/flightController'
import { unsavedSettings } from '../board/memory'
import { MSP } from '../protocol/MSP'
import type { BoardConfig } from '../board/state'
import { learnStop } from './motorSafety'
import { reinitializeConnection } from './reboot'
import { startStatusPolling } from './statusPolling'

/** What the board offers once the application knows what it is. */

const lifecycle = getConnectionLifecycle()

/** What the status bar and the list of tabs need beside the status. */
const readOnce = [
  MspCode.MSP_BATTERY_CONFIG,
  MspCode.MSP_BLACKBOX_CONFIG,
  MspCode.MSP_DATAFLASH_SUMMARY,
  MspCode.MSP_SDCARD_SUMMARY,
]

/** Flight controllers without and with an OSD chip; other boards have no status to show. */
const polledBoardTypes = [0, 2]

/** The tabs that a board can fill, by what its firmware was built with. */
export function tabsOfBoard(config: Pick<BoardConfig, 'apiVersion' | 'buildOptions'>): string[] {
  if (!buildOptionsAvailable(config)) return [...allConnectedTabs]
  const has = (part: string) =>
    config.buildOptions.some((option) => option.toLowerCase().includes(part))
  const isBuilt = (tab: string) => has(tab) || (tab === 'servos' && has('use_wing'))
  return [...connectedTabs, ...optionalTabs.filter(isBuilt)]
}

function openTabs(is: 'CONNECTED' | 'CLI', allowedTabs: string[], openFirst: () => unknown) {
  const navigation = useNavigationStore()
  removeTimeout('connecting')
  lifecycle.boardReady(is)
  navigation.allowedTabs = allowedTabs
  // A tab that is still loading would keep the board's own from opening.
  if (navigation.tabSwitchInProgress) unmountTabView()
  openFirst()
}

/** For boards that cannot be set up any other way. From now on they are sent no messages. */
export function offerCommandLine(): void {
  MSP.clearListeners()
  MSP.disconnect_cleanup()
  openTabs('CLI', ['cli'], () => switchTab('cli', { mode: 'cli' }))
}

/** How often a board was sent into a restart that it did not make. */
let failedRestarts = 0

/** The link was lost, but the board runs on with what nobody has saved. */
function tellOfUnsaved() {
  const { change, tab = '' } = unsavedSettings() ?? {}
  if (change === 'part') {
    const text = i18n.getMessage('unsavedPartNotice', { tab: getTabLabel(tab) })
    writeAppLog(text, { failure: true })
  }
  if (change !== 'mixed') {
    failedRestarts = 0
    return
  }
  const isHopeless = failedRestarts++ >= 2
  writeAppLog(i18n.getMessage(isHopeless ? 'unsavedStays' : 'unsavedDropped'), { failure: true })
  if (!isHopeless) reinitializeConnection()
}

export async function offerBoard(): Promise<void> {
  const { link, virtualMode } = useConnectionStore()
  const board = useFlightControllerStore()
  if (!virtualMode) {
    board.features.features = new FeatureSet(board.config)
    board.beepers.beepers = new BeeperSet()
    board.beepers.dshotBeaconConditions = new BeeperSet(dshotBeaconNames)
  }
  await learnStop()
  if (hasEnded(link)) return
  // There, "save" would store half a restore; the board restarts first.
  const isMixed = unsavedSettings()?.change === 'mixed'
  if (getConfig('cliOnlyMode').cliOnlyMode && !isMixed) return offerCommandLine()
  for (const code of readOnce) MSP.send_message(code)
  if (polledBoardTypes.includes(board.config.boardType)) startStatusPolling()
  openTabs('CONNECTED', tabsOfBoard(board.config), restoreLastTab)
  tellOfUnsaved()
}
