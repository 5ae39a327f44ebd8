import { useAuthStore } from '@/account/authStore'
import { buildApi } from '@/account/buildApi'
import { loginService } from '@/account/loginService'
import { refreshDeviceFilters } from '@/connection/deviceFilters'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { applyDevelopmentDefaults } from '@/options/deviceOptions'
import { EVENT_CATEGORIES, withAnalytics } from '@/shell/analytics'
import { useAppInfo } from '@/shell/appInfo'
import { useDialog } from '@/shell/dialogs/useDialog'
import { setExpertMode } from '@/shell/expertMode'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { requestWantedNotifications } from '@/shell/notifications'
import { appUrl, isChromiumBrowser, isNetworkOnlyBrowser } from '@/shell/platform'
import {
  getConfig,
  isOnlineAndUnmetered,
  removeConfig,
  setConfig,
  storedKeys,
} from '@/shell/settings'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { switchTab } from '@/shell/tabs/switchTab'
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
  for (const key of storedKeys()) {
    if (staleKeys.some((part) => key.includes(part))) removeConfig(key)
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
  cliAutocomplete.setEnabled(Boolean(getConfig('cliAutoComplete', true).cliAutoComplete))
  if (isDeleteAccountPath()) void openAccountDeletion()
  else switchTab('landing')
  followPageClasses()
  setExpertMode(Boolean(getConfig('expertMode').expertMode), { persist: false })
}

/** Whether the page was opened by the link with which one deletes an account. */
export const isDeleteAccountPath = (path: string = location.pathname): boolean =>
  path.replace(/\/$/, '') === new URL(appUrl('delete')).pathname

async function openAccountDeletion(): Promise<void> {
  // A reload must not lead here again.
  history.replaceState(null, '', appUrl('') + location.search + location.hash)
  useAuthStore().deleteAccountFocus = true
  switchTab('user_profile', { mode: 'loggedin' })
  if (!(await loginService.isUserLoggedIn())) loginService.showLoginDialog()
}

/** Everything that the start asks or tells the services. Nobody waits for them. */
export function startServices(): void {
  const { operatingSystem, displayVersion, gitRevision, productName } = useAppInfo()
  withAnalytics((client) =>
    client.sendEvent(EVENT_CATEGORIES.APPLICATION, 'AppStart', {
      sessionControl: 'start',
      configuratorVersion: displayVersion,
      gitRevision,
      productName,
      operatingSystem,
      language: i18n.selectedLanguage,
    }),
  )
  void loginService.initialize()
  loginService.followOtherWindows()
  void refreshDeviceFilters(isOnlineAndUnmetered() ? buildApi : undefined)
  void requestWantedNotifications()
}

/** Says once what this browser cannot do, if it reaches boards by network alone; then goes on. */
export function showNetworkOnlyNotice(next: () => void): void {
  if (!isNetworkOnlyBrowser() || getConfig('networkOnlyNoticeShown').networkOnlyNoticeShown) {
    next()
    return
  }
  const missing = [
    'networkOnlyBrowserNoSerial',
    'networkOnlyBrowserNoBluetooth',
    'networkOnlyBrowserNoUsb',
  ] as const
  // Chrome itself has USB and Bluetooth, but not for a page that came over plain http.
  const text =
    isSecureContext || !isChromiumBrowser() ? 'networkOnlyBrowserText' : 'networkOnlyPageText'
  const list = missing.map((key) => `<li>${i18n.getMessage(key)}</li>`).join('')
  useDialog().openInfo(
    t('networkOnlyBrowserTitle'),
    `${i18n.getMessage(text)}<ul>${list}</ul>`,
    () => {
      setConfig({ networkOnlyNoticeShown: true })
      next()
    },
  )
}

/** On the first start, the pilot sees what he can choose. */
export function openOptionsOnFirstRun(): void {
  if (getConfig('firstRun').firstRun !== undefined || isDevelopmentBuild()) return
  // Who came to delete his account is not here to choose anything.
  if (useAuthStore().deleteAccountFocus) return
  setConfig({ firstRun: true })
  setTimeout(() => (useNavigationStore().optionsDialogOpen = true), 100)
}
