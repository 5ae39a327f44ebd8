/*
 * Describes the tabs that the application offers and lists which of them belong to which state of
 * the link. The definitions say how an entry looks and on what conditions it is offered, while the
 * lists further down hold plain names. Those names are the tabs that get opened, not the keys of
 * entries, and `openedTab` leads from one to the other. The navigation store starts with a copy of
 * the list for the disconnected state.
 */
import type { FeatureName } from '@/msp/board/featureSet'
import type { TextKeyWith } from '../i18n'

/** The state of the link, or of the account, in which a tab is offered. */
export type TabMode = 'disconnected' | 'connected' | 'cli' | 'shared' | 'loggedin'

/**
 * One entry of the navigation. Two entries may open the same tab: `flight_plan` and
 * `flight_plan_connected` both lead to `flight_plan`, under different modes and conditions.
 */
export interface TabDefinition {
  /**
   * Unique among the entries, and also the name of the tab unless `tab` gives another.
   */
  key: string
  /** The tab that the entry opens, where that is not its key. */
  tab?: string
  /**
   * A single mode per entry; a tab for use with and without a board is "shared".
   */
  mode: TabMode
  i18n: TextKeyWith
  icon: string
  /** Offered in expert mode only. */
  expert?: boolean
  /** Offered when the firmware was built with one of these. */
  buildOptions?: string[]
  /** Offered while this feature is on. */
  feature?: FeatureName
  /**
   * The entry stays defined, with its mode and title, for tabs that are reached in another way.
   */
  hideInSidebar?: boolean
}

/**
 * Keeps the table to one line for most entries. What `more` holds is spread last, so it would win
 * over the four fixed values.
 */
const tab = (
  key: string,
  mode: TabMode,
  i18n: TextKeyWith,
  icon: string,
  more: Partial<TabDefinition> = {},
): TabDefinition => ({ key, mode, i18n, icon, ...more })

// prettier-ignore
export const tabDefinitions: readonly TabDefinition[] = [
  tab('landing', 'disconnected', 'tabLanding', 'i-lucide-home'),
  tab('firmware_flasher', 'disconnected', 'tabFirmwareFlasher', 'i-lucide-zap'),
  tab('help', 'disconnected', 'tabHelp', 'i-lucide-help-circle'),
  tab('preflight', 'disconnected', 'tabPreflight', 'i-lucide-clipboard-check'),
  tab('flight_plan', 'disconnected', 'tabFlightPlan', 'i-lucide-route', { expert: true }),
  tab('setup', 'connected', 'tabSetup', 'i-lucide-sliders-horizontal'),
  tab('sensors', 'connected', 'tabSensorConfig', 'i-lucide-cpu'),
  tab('ports', 'connected', 'tabPorts', 'i-lucide-cable'),
  tab('configuration', 'connected', 'tabConfiguration', 'i-lucide-settings'),
  tab('power', 'connected', 'tabPower', 'i-lucide-battery'),
  tab('failsafe', 'connected', 'tabFailsafe', 'i-lucide-shield-alert', { expert: true }),
  tab('presets', 'connected', 'tabPresets', 'i-lucide-wand-2'),
  tab('pid_tuning', 'connected', 'tabPidTuning', 'i-lucide-gauge'),
  tab('receiver', 'connected', 'tabReceiver', 'i-lucide-radio'),
  tab('auxiliary', 'connected', 'tabAuxiliary', 'i-lucide-toggle-right'),
  tab('adjustments', 'connected', 'tabAdjustments', 'i-lucide-sliders', { expert: true }),
  tab('servos', 'connected', 'tabServos', 'i-lucide-rotate-ccw', {
    buildOptions: ['USE_SERVOS', 'USE_WING'],
  }),
  tab('gps', 'connected', 'tabGPS', 'i-lucide-map-pin', { buildOptions: ['USE_GPS'] }),
  tab('motors', 'connected', 'tabMotorTesting', 'i-lucide-fan'),
  tab('osd', 'connected', 'tabOsd', 'i-lucide-monitor', { feature: 'OSD' }),
  tab('vtx', 'connected', 'tabVtx', 'i-lucide-radio-tower'),
  tab('led_strip', 'connected', 'tabLedStrip', 'i-lucide-lightbulb', { feature: 'LED_STRIP' }),
  tab('flight_plan_connected', 'connected', 'tabFlightPlan', 'i-lucide-route', {
    tab: 'flight_plan',
    buildOptions: ['USE_FLIGHT_PLAN'],
  }),
  tab('logging', 'connected', 'tabLogging', 'i-lucide-file-text', { expert: true }),
  tab('onboard_logging', 'connected', 'tabOnboardLogging', 'i-lucide-database'),
  tab('blackbox_viewer', 'shared', 'tabBlackboxViewer', 'i-lucide-line-chart'),
  tab('autotune', 'shared', 'tabAutotune', 'i-lucide-gauge', { expert: true }),
  tab('cli', 'cli', 'tabCLI', 'i-lucide-terminal'),
  tab('log', 'shared', 'tabLog', 'i-lucide-file-text', { expert: true, hideInSidebar: true }),
  tab('backups', 'loggedin', 'tabBackups', 'i-lucide-database', { hideInSidebar: true }),
  tab('user_profile', 'loggedin', 'tabUserProfile', 'i-lucide-user', { hideInSidebar: true }),
]

/** The tab that an entry opens. */
export const openedTab = (entry: TabDefinition) => entry.tab ?? entry.key

// prettier-ignore
export const disconnectedTabs = [
  'landing', 'firmware_flasher', 'preflight', 'help', 'user_profile', 'backups', 'flight_plan',
  'autotune', 'blackbox_viewer',
]
// prettier-ignore
export const connectedTabs = [
  'setup', 'failsafe', 'power', 'adjustments', 'auxiliary', 'presets', 'cli', 'configuration',
  'logging', 'onboard_logging', 'modes', 'motors', 'pid_tuning', 'autotune', 'ports', 'receiver',
  'sensors', 'blackbox_viewer',
]
/**
 * Tabs that not every board offers, mostly because their entries ask for a build option or a
 * feature. The flight plan stands here under the name of its tab, not as `flight_plan_connected`.
 */
export const optionalTabs = ['gps', 'led_strip', 'osd', 'servos', 'vtx', 'flight_plan']
/**
 * Every name that can be allowed with a board, whatever its firmware or features; it is no list of
 * what a given board offers.
 */
export const allConnectedTabs = [...connectedTabs, ...optionalTabs]
