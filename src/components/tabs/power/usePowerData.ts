import { ref, watch } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import {
  runIgnoringCancel,
  useDirtyTracker,
  useSaveAndReboot,
  useSaveRunner,
} from '../shared/saveRoad'
import { applyScales } from './calibration'
import type { Scales } from './calibration'
import {
  changedScales,
  loadPowerData,
  readSettings,
  selectBatteryProfile,
  sendPowerData,
  writeSettings,
} from './powerData'

const logFailure = (error: unknown) => console.error('The battery settings were not read:', error)

/** The settings of one battery profile, and the readings beside them. */
export function usePowerData() {
  const board = useFlightControllerStore()
  const connection = useConnectionStore()
  const { isSaving, runSave } = useSaveRunner()
  const { saveToEeprom } = useSaveAndReboot()

  const settings = ref(readSettings(board))
  const { dirty, takeSnapshot, markClean } = useDirtyTracker(() => JSON.stringify(settings.value))
  const isLoading = ref(true)
  /** For the usage statistics. */
  let calibrations: Record<string, 'Calibrated'> = {}

  function showSettings() {
    settings.value = readSettings(board)
    markClean()
  }

  /** What the pilot has changed meanwhile stays. */
  async function reload() {
    await loadPowerData()
    if (!dirty.value) showSettings()
  }

  async function loadData() {
    await reload()
    isLoading.value = false
  }

  /** The board may go over to another profile by itself. */
  async function followProfile() {
    const isShown = board.config.batteryProfile === settings.value.profile
    if (isShown || dirty.value || isLoading.value) return
    isLoading.value = true
    await runIgnoringCancel(async () => {
      await reload()
      writeAppLog(i18n.getMessage('powerReceivedBatteryProfile', board.config.batteryProfile + 1))
    }, logFailure)
    isLoading.value = false
  }
  watch(() => [board.config.batteryProfile, dirty.value], followProfile)

  /** Unsaved changes belong to the profile that is left, and go with it. */
  async function changeBatteryProfile(profile: number) {
    isLoading.value = true
    connection.pauseLiveData()
    await runIgnoringCancel(async () => {
      await selectBatteryProfile(profile)
      await loadPowerData()
      showSettings()
    }, logFailure)
    isLoading.value = false
    connection.resumeLiveData()
  }

  function applyCalibration(scales: Scales) {
    applyScales(settings.value, scales)
    if (scales.voltage !== undefined) calibrations.PowerVBatUpdated = 'Calibrated'
    if (scales.current !== undefined) calibrations.PowerAmperageUpdated = 'Calibrated'
  }

  const saveConfig = () =>
    runSave(async () => {
      const saved = takeSnapshot()
      const { profile } = settings.value
      // These values are not meant for the one that the board may have gone over to.
      if (board.config.batteryProfile !== profile) await selectBatteryProfile(profile)
      const changes = { ...changedScales(board, settings.value), ...calibrations }
      writeSettings(board, settings.value)
      await sendPowerData()
      await saveToEeprom()
      getAnalytics()?.sendSaveAndChangeEvents(EVENT_CATEGORIES.FLIGHT_CONTROLLER, changes, 'power')
      calibrations = {}
      markClean(saved)
      // The settings are safe by now, whatever comes of this.
      await runIgnoringCancel(reload, logFailure)
    })

  return {
    settings,
    dirty,
    isLoading,
    isSaving,
    loadData,
    changeBatteryProfile,
    applyCalibration,
    saveConfig,
  }
}
