/*
 * Turns what a board reports of its build into texts and links for display. The API version
 * decides first: below 1.45 everything is empty. After that the length of the key tells a cloud
 * build from a local one, and the connection decides whether pages are offered. The download
 * address does not depend on the connection, only on a cloud key and a known build service.
 */
import type { BoardConfig } from '@/msp/board/state'
import { API_VERSION_1_45, API_VERSION_1_46 } from '@/msp/board/versions'
import { addresses } from '@/shell/addresses'
import { t } from '@/shell/i18n'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { isAtLeast } from '@/shell/versions'

/** How the firmware of a board was built, as far as it tells. */
export interface BuildInfo {
  /**
   * Translated text for display, not a key to compare with; empty below API 1.45.
   */
  type: string
  /** What the build service keeps of the build. */
  pages: { label: string; address: string }[]
  /** Why there are no pages. */
  note: string
  options: string[]
  /** The address of the firmware file. */
  download: string
}

/**
 * Numbers inside names compare by value and case is ignored: use_a, USE_B9, USE_B10.
 */
const inNaturalOrder = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' }).compare

export function buildInfo({
  apiVersion,
  buildKey,
  buildOptions,
}: Pick<BoardConfig, 'apiVersion' | 'buildKey' | 'buildOptions'>): BuildInfo {
  if (!isAtLeast(apiVersion, API_VERSION_1_45)) {
    return { type: '', pages: [], note: '', options: [], download: '' }
  }
  // Without a build service the result is the same as offline, whatever the network does.
  const isOnline = Boolean(addresses.build) && isOnlineAndUnmetered()
  const isFromCloud = buildKey.length === 32
  // Built for every key, but handed out below only when the key is from the cloud.
  const address = `${addresses.build}/api/builds/${encodeURIComponent(buildKey)}`
  const pages = [
    { label: t('initialSetupInfoBuildLog'), address: `${address}/log` },
    { label: t('initialSetupInfoBuildConfig'), address: `${address}/json` },
  ]
  // From API 1.46 on the options show even offline; with 1.45 they need the connection. They are
  // copied before sorting, because sort would reorder the board's own list.
  return {
    type: isFromCloud ? t('initialSetupInfoBuildCloud') : t('initialSetupInfoBuildLocal'),
    pages: isFromCloud && isOnline ? pages : [],
    note: isOnline ? t('initialSetupNoBuildInfo') : t('initialSetupNotOnline'),
    options:
      isAtLeast(apiVersion, API_VERSION_1_46) || isOnline
        ? [...buildOptions].sort(inNaturalOrder)
        : [],
    download: isFromCloud && addresses.build ? `${address}/hex` : '',
  }
}
