import { applyDevelopmentDefaults } from '@/options/deviceOptions'
import { useAppInfo } from '@/shell/appInfo'
import { setExpertMode } from '@/shell/expertMode'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { getConfig, setConfig } from '@/shell/settings'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { switchTab } from '@/shell/tabs/switchTab'
import { applyStoredTheme } from '@/shell/theme'
import { applyStoredUiScale } from '@/shell/uiScale'
import { followPageClasses } from './pageClasses'

const staleKeys = [
  'cache',
  'firmware',
  'https',
  'selected_board',
  'unifiedConfigLast',
  'unifiedSourceCache',
]

/** Forgets what must not outlive a start. */
export function purgeStaleStorage(): void {
  for (const key of Object.keys(localStorage)) {
    if (staleKeys.some((part) => key.includes(part))) localStorage.removeItem(key)
  }
  setConfig({ erase_chip: true })
}

/** Whether this is a preview, which is known by its host: "pr123" or "master". */
export const isDevelopmentBuild = (address: string = location.href): boolean =>
  URL.canParse(address) && /^(pr\d+|master)$/i.test(new URL(address).hostname.split('.')[0] ?? '')

/** Everything from the texts to the first tab. */
export function initializeAfterI18n(): void {
  const { operatingSystem, displayVersion } = useAppInfo()
  i18n.localizePage()
  writeAppLog(i18n.getMessage('infoVersionOs', { operatingSystem }))
  writeAppLog(i18n.getMessage('infoVersionConfigurator', { configuratorVersion: displayVersion }))

  if (isDevelopmentBuild() && getConfig('automaticDevOptions', true).automaticDevOptions) {
    console.log('Preview build: development settings apply.')
    applyDevelopmentDefaults()
    if (getConfig('expertMode').expertMode === undefined) {
      console.log('Preview build: expert mode is on.')
      setConfig({ expertMode: true })
    }
  }

  applyStoredUiScale()
  switchTab('landing')
  followPageClasses()
  setExpertMode(Boolean(getConfig('expertMode').expertMode), { persist: false })
  applyStoredTheme()
}

/** On the first start, the pilot sees what he can choose. */
export function openOptionsOnFirstRun(): void {
  if (getConfig('firstRun').firstRun !== undefined || isDevelopmentBuild()) return
  setConfig({ firstRun: true })
  setTimeout(() => (useNavigationStore().optionsDialogOpen = true), 100)
}
