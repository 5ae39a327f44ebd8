/*
 * Maps the name of a tab to a function that imports its component. Nothing is fetched when the
 * table is read, only when an entry is called, so a tab costs no loading time until somebody wants
 * it. The call gives a promise that can also fail, for instance without a network, and whoever
 * switches tabs has to cope with that.
 */
import type { Component } from 'vue'

/**
 * The shape of an imported Vue file: its component is the default export.
 */
type Load = () => Promise<{ default: Component }>

/** The component of each tab, loaded when the tab is first opened. */
export const tabComponents: Readonly<Record<string, Load>> = {
  // Each path is written out in full, since a bundler must see it to give the tab a file of its
  // own. The keys are plain strings to the compiler, so it doesn't notice when one differs from
  // the name used in the registry.
  adjustments: () => import('@/components/tabs/adjustments/AdjustmentsTab.vue'),
  autotune: () => import('@/components/tabs/autotune/AutotuneTab.vue'),
  auxiliary: () => import('@/components/tabs/auxiliary/AuxiliaryTab.vue'),
  backups: () => import('@/components/tabs/backups/BackupsTab.vue'),
  blackbox_viewer: () => import('@/logviewer/viewer/BlackboxViewerTab.vue'),
  cli: () => import('@/components/tabs/cli/CliTab.vue'),
  configuration: () => import('@/components/tabs/configuration/ConfigurationTab.vue'),
  failsafe: () => import('@/components/tabs/failsafe/FailsafeTab.vue'),
  firmware_flasher: () => import('@/components/tabs/firmware_flasher/FirmwareFlasherTab.vue'),
  // Also serves the registry's entry `flight_plan_connected`, which names this tab as the one it
  // opens.
  flight_plan: () => import('@/components/tabs/flight_plan/FlightPlanTab.vue'),
  gps: () => import('@/components/tabs/gps/GpsTab.vue'),
  help: () => import('@/components/tabs/HelpTab.vue'),
  landing: () => import('@/components/tabs/landing/LandingTab.vue'),
  led_strip: () => import('@/components/tabs/led_strip/LedStripTab.vue'),
  logging: () => import('@/components/tabs/logging/LoggingTab.vue'),
  motors: () => import('@/components/tabs/motors/MotorsTab.vue'),
  onboard_logging: () => import('@/components/tabs/onboard_logging/OnboardLoggingTab.vue'),
  osd: () => import('@/components/tabs/osd/OsdTab.vue'),
  pid_tuning: () => import('@/components/tabs/pid_tuning/PidTuningTab.vue'),
  ports: () => import('@/components/tabs/ports/PortsTab.vue'),
  power: () => import('@/components/tabs/power/PowerTab.vue'),
  preflight: () => import('@/components/tabs/preflight/PreflightTab.vue'),
  presets: () => import('@/components/tabs/presets/PresetsTab.vue'),
  receiver: () => import('@/components/tabs/receiver/ReceiverTab.vue'),
  sensors: () => import('@/components/tabs/sensors/SensorsTab.vue'),
  servos: () => import('@/components/tabs/servos/ServosTab.vue'),
  setup: () => import('@/components/tabs/setup/SetupTab.vue'),
  user_profile: () => import('@/components/tabs/user_profile/UserProfileTab.vue'),
  vtx: () => import('@/components/tabs/vtx/VtxTab.vue'),
}
