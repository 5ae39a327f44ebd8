import { buildApi } from '@/account/buildApi'
import { pause } from '@/shell/pause'
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { sha256 } from '@/shell/hashes'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { isAtLeast } from '@/shell/versions'
import type { BoardConfig } from '../board/state'
import { API_VERSION_1_46 } from '../board/versions'

/** What the outside services have to do with a connected board. */

/** The board waits meanwhile, and its patience ends after ten seconds. */
const longestWait = 3000

/** Before API 1.46 a board names its cloud build, but not what is in it. */
export async function fetchBuildOptions(config: BoardConfig): Promise<void> {
  const { apiVersion, buildKey } = config
  const unknown = buildKey.length === 32 && !isAtLeast(apiVersion, API_VERSION_1_46)
  if (!unknown || !isOnlineAndUnmetered()) return
  try {
    const build = await Promise.race([buildApi.requestBuildOptions(buildKey), pause(longestWait)])
    if (build) config.buildOptions = build.request?.options ?? []
  } catch (error) {
    console.warn('The build service does not tell the options of this firmware:', error)
  }
}

export function reportBoard(config: BoardConfig): void {
  getAnalytics()?.sendEvent(EVENT_CATEGORIES.FLIGHT_CONTROLLER, 'Loaded', {
    boardIdentifier: config.boardIdentifier,
    targetName: config.targetName,
    boardName: config.boardName,
    hardware: config.hardwareName,
    manufacturerId: config.manufacturerId,
    apiVersion: config.apiVersion,
    flightControllerVersion: config.flightControllerVersion,
    flightControllerIdentifier: config.flightControllerIdentifier,
    mcu: config.targetName,
    // Tells boards apart, but not which board it is.
    deviceIdentifier: sha256(new TextEncoder().encode(config.deviceIdentifier)),
    buildKey: config.buildKey,
  })
}
