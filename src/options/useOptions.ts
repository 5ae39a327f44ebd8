/*
 * Keeps a reactive copy of the on/off settings, with storage as the source of truth. A change is
 * stored first, then its side effect runs, then all options are read back, so settings that an
 * effect wrote itself show up as well. Notifications are the exception: their effect waits for the
 * browser's answer and reloads on its own once permission is granted.
 */
import { reactive } from 'vue'
import { cliAutocomplete } from '@/msp/cli/cliAutocomplete'
import { withAnalytics } from '@/shell/analytics'
import { useDialog } from '@/shell/dialogs/useDialog'
import { setExpertMode } from '@/shell/expertMode'
import { i18n, t } from '@/shell/i18n'
import { DesktopNotifications } from '@/shell/notifications'
import { getConfig, setConfig } from '@/shell/settings'
import { applyDeviceOptions, applyReleaseDefaults } from './deviceOptions'

/** The options that are on or off, by their settings, and what an absent one means. */
const absent = {
  expertMode: false,
  rememberLastTab: false,
  meteredConnection: false,
  analyticsOptOut: false,
  cliAutoComplete: true,
  showManualMode: false,
  showVirtualMode: false,
  showDevToolsOnStartup: false,
  showNotifications: false,
  useLegacyRenderingModel: false,
  showAllSerialDevices: false,
  cliOnlyMode: false,
  automaticDevOptions: true,
  showPresetsWarningBackup: true,
}
export type Option = keyof typeof absent
const names = Object.keys(absent) as Option[]

const readOptions = () =>
  Object.fromEntries(
    names.map((name) => [name, Boolean(getConfig(name, absent[name])[name])]),
  ) as Record<Option, boolean>

/** The options as they are stored, and how the pilot changes them. */
export function useOptions() {
  // Each call of `useOptions` has its own copy and its own wish counter; a change made through
  // another copy shows here only after a reload.
  const options = reactive(readOptions())
  // Assigns into the same reactive object, so whoever holds `options` keeps seeing changes.
  const reloadOptionsFromStorage = () => Object.assign(options, readOptions())

  let latestWish = 0
  /** Off until the browser allows it. An answer counts only while nothing else was wished since. */
  async function setNotifications(on: boolean) {
    // Switching on (wish 1) and then off (wish 2) makes a later grant for wish 1 fail the
    // comparison below.
    const wish = ++latestWish
    // Takes back the true that `setOption` has just stored. This runs before the first await, so
    // the reload in `setOption` already shows false.
    setConfig({ showNotifications: false })
    if (!on) return
    const permission = await DesktopNotifications.requestPermission()
    if (wish !== latestWish) return
    if (permission === 'granted') {
      setConfig({ showNotifications: true })
      // The reload in `setOption` ran long before the answer came, so the granted value needs
      // another one.
      reloadOptionsFromStorage()
    } else {
      useDialog().openInfo(t('notificationsDeniedTitle'), i18n.getMessage('notificationsDenied'))
    }
  }

  /** What a change does beyond being stored. */
  const effects: Partial<Record<Option, (on: boolean) => unknown>> = {
    expertMode: (on) => setExpertMode(on),
    analyticsOptOut: (on) => withAnalytics((analytics) => analytics.setOptOut(on)),
    cliAutoComplete: cliAutocomplete.setEnabled,
    showManualMode: (on) => applyDeviceOptions({ showManualMode: on }),
    showVirtualMode: (on) => applyDeviceOptions({ showVirtualMode: on }),
    showAllSerialDevices: (on) => applyDeviceOptions({ showAllSerialDevices: on }),
    // Only switching off has an effect: `on ||` skips the defaults when it is true.
    automaticDevOptions: (on) => on || applyReleaseDefaults(),
    showNotifications: setNotifications,
  }

  function setOption(name: Option, on: boolean) {
    setConfig({ [name]: on })
    // Not awaited, so the reload below sees only what an effect writes synchronously.
    void effects[name]?.(on)
    reloadOptionsFromStorage()
  }

  return { options, setOption, reloadOptionsFromStorage }
}
