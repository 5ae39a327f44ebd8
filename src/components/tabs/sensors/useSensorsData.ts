import { computed, shallowRef } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import {
  forgetChanges,
  holdsHalfSave,
  isSaveBlocked,
  noteChange,
  unsavedSettings,
} from '@/msp/board/memory'
import { getSensorTypes } from '@/msp/cli/sensorNames'
import type { SensorTypes } from '@/msp/cli/sensorNames'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useDronecanDevice } from '../shared/dronecanDevice'
import { useFeaturePort } from '../shared/featurePort'
import { undoSave } from '../shared/saveFailure'
import { useSettingsTab } from '../shared/useSettingsTab'
import { followMounting, trustCompass } from './magnetometer/compassMounting'
import { useMagOffsets } from './magnetometer/magOffsets'
import type { Vector } from './magnetometer/matrix'
import { turnedOffsets } from './magnetometer/turnedOffsets'
import { loadSensorsData, readSettings, sendSensorsData, writeSettings } from './sensorsData'
import type { SensorSettings } from './sensorsData'

/** Its values belong together: with some of them only, the compass would point anywhere. */
export interface FoundCalibration {
  alignment: Partial<SensorSettings['sensorAlignment']>
  declination?: number
  offsets: Vector
}

/** The settings of the sensors tab, with those that only the board's command line knows. */
export function useSensorsData() {
  const board = useFlightControllerStore()
  const types = shallowRef<SensorTypes>({})
  /** What the board goes by. The store has the edits after a save, even one that failed. */
  const loaded = shallowRef(readSettings(board))
  const rangefinder = useFeaturePort({ setting: 'rangefinder_uart' })
  const opticalFlow = useFeaturePort({ setting: 'opticalflow_uart' })
  const dronecan = useDronecanDevice(() => usesDronecan.value)

  const magOffsets = useMagOffsets((offsets) =>
    turnedOffsets(offsets, loaded.value, tab.settings.value),
  )
  const others = [rangefinder, opticalFlow, dronecan]

  const tab = useSettingsTab({
    content: 'sensor config',
    async load() {
      // The rest of half a save was on the screen: nobody knows which offsets go with which alignment.
      if (holdsHalfSave() && !isSaveBlocked('sensors')) noteChange('mixed')
      await loadSensorsData()
      loaded.value = readSettings(board)
      types.value = await getSensorTypes()
    },
    parts: [magOffsets, ...others],
    copy: () => readSettings(board),
    async send(settings) {
      writeSettings(board, settings)
      await sendSensorsData()
    },
    kept(saved) {
      followMounting(loaded.value, saved)
      writeAppLog(i18n.getMessage('sensorConfigSaved'))
    },
  })

  const usesDronecan = computed(() => {
    const { mag_hardware, pitot_hardware } = tab.settings.value.sensorConfig
    const { mag, pitot } = types.value
    const chosen = [mag?.elements[mag_hardware], pitot?.elements[pitot_hardware]]
    return dronecan.supported && chosen.includes('DRONECAN')
  })

  /** Gives what was there before. */
  function show({ alignment, declination, offsets }: Partial<FoundCalibration>) {
    const { sensorAlignment, magDeclination } = tab.settings.value
    const before = {
      alignment: { ...sensorAlignment },
      declination: magDeclination,
      offsets: magOffsets.given,
    }
    Object.assign(sensorAlignment, alignment)
    if (declination !== undefined) tab.settings.value.magDeclination = declination
    magOffsets.given = offsets
    return before
  }

  /** Saves the tab with a new calibration. When that fails, nothing of the calibration stays. */
  async function saveCalibration(found: FoundCalibration): Promise<boolean> {
    const hasNoted = unsavedSettings() !== undefined
    const hasOthers = others.some(({ changed }) => changed)
    const { known } = magOffsets
    const before = show(found)
    if (await tab.save()) {
      trustCompass(loaded.value.boardAlignment)
      return true
    }
    show(before)
    // It was ended before the board heard anything.
    if (!known || !unsavedSettings()) return false
    // What was edited stays on the screen, and the next save sends everything anew.
    await undoSave(async () => {
      writeSettings(board, loaded.value)
      await sendSensorsData()
      await magOffsets.write(known)
      if (!hasNoted && !hasOthers) forgetChanges()
    })
    return false
  }

  return {
    ...tab,
    loaded,
    types,
    rangefinder,
    opticalFlow,
    dronecan,
    magOffsets,
    usesDronecan,
    saveCalibration,
  }
}
