/*
 * Ties the power settings to the shared settings tab by telling it how to load, copy and send them
 * for the battery profile shown. What send gathers for the statistics, kept reports. Calibrations
 * are noted by applyCalibration and stay until kept clears them, so they outlast a save that never
 * gets that far.
 */
import { useFlightControllerStore } from '@/msp/board/flightController'
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useBoardProfiles } from '../shared/boardProfiles'
import { useSettingsTab } from '../shared/useSettingsTab'
import { applyScales } from './calibration'
import type { Scales } from './calibration'
import {
  changedScales,
  loadPowerData,
  readSettings,
  sendPowerData,
  writeSettings,
} from './powerData'

/** The settings of one battery profile. */
export function usePowerData() {
  const board = useFlightControllerStore()
  const profiles = useBoardProfiles('battery')

  /** For the usage statistics. */
  let changes = {}
  let calibrations: Record<string, 'Calibrated'> = {}

  const tab = useSettingsTab({
    content: 'the power settings',
    profiles,
    load: loadPowerData,
    copy: () => readSettings(board),
    async send(settings) {
      // Must come before writeSettings: it compares the board's store with the new settings, and
      // after the write both would agree.
      changes = { ...changedScales(board, settings), ...calibrations }
      writeSettings(board, settings)
      await sendPowerData()
    },
    restarts: false,
    kept() {
      getAnalytics()?.sendSaveAndChangeEvents(EVENT_CATEGORIES.FLIGHT_CONTROLLER, changes, 'power')
      calibrations = {}
    },
    readBack: true,
    onFollow: () =>
      writeAppLog(i18n.getMessage('powerReceivedBatteryProfile', profiles.shown.battery + 1)),
  })

  function applyCalibration(scales: Scales) {
    applyScales(board, tab.settings.value, scales)
    // Compared with undefined, so that a scale of 0 would count as calibrated too.
    if (scales.voltage !== undefined) calibrations.PowerVBatUpdated = 'Calibrated'
    if (scales.current !== undefined) calibrations.PowerAmperageUpdated = 'Calibrated'
  }

  return { ...tab, profiles, applyCalibration }
}
