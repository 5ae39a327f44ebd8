import { computed, shallowRef } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { getSensorTypes } from '@/msp/cli/sensorNames'
import type { SensorTypes } from '@/msp/cli/sensorNames'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useDronecanDevice } from '../shared/dronecanDevice'
import { useFeaturePort } from '../shared/featurePort'
import { useSaveAndReboot } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { loadSensorsData, readSettings, sendSensorsData, writeSettings } from './sensorsData'

/** The settings of the sensors tab, with those that only the board's command line knows. */
export function useSensorsData() {
  const board = useFlightControllerStore()
  const { saveAndReboot } = useSaveAndReboot()
  const types = shallowRef<SensorTypes>({})
  /** What the board goes by. The store has the edits after a save, even one that failed. */
  const loaded = shallowRef(readSettings(board))
  const rangefinder = useFeaturePort({ setting: 'rangefinder_uart' })
  const opticalFlow = useFeaturePort({ setting: 'opticalflow_uart' })
  const dronecan = useDronecanDevice(() => usesDronecan.value)

  /** Sent along with the settings by the save that follows. */
  let first: (() => Promise<unknown>) | undefined

  const tab = useSettingsTab({
    content: 'sensor config',
    async load() {
      await loadSensorsData()
      loaded.value = readSettings(board)
      types.value = await getSensorTypes()
    },
    parts: [rangefinder, opticalFlow, dronecan],
    copy: () => readSettings(board),
    async send(settings) {
      await first?.()
      writeSettings(board, settings)
      await sendSensorsData()
    },
    async keep() {
      await saveAndReboot()
      writeAppLog(i18n.getMessage('sensorConfigSaved'))
    },
  })

  const usesDronecan = computed(() => {
    const { mag_hardware, pitot_hardware } = tab.settings.value.sensorConfig
    const { mag, pitot } = types.value
    const chosen = [mag?.elements[mag_hardware], pitot?.elements[pitot_hardware]]
    return dronecan.supported && chosen.includes('DRONECAN')
  })

  return {
    ...tab,
    loaded,
    types,
    rangefinder,
    opticalFlow,
    dronecan,
    usesDronecan,
    /** Saves, and has the board do something else before: both, or neither, count as done. */
    async saveAfter(task: () => Promise<unknown>) {
      first = task
      try {
        return await tab.save()
      } finally {
        first = undefined
      }
    },
  }
}
