import { defineStore } from 'pinia'
import { computed } from 'vue'
import { getDebugFieldLabels } from '@/logviewer/fields/debugLabels'
import { getDebugModeNames } from '@/logviewer/fields/debugModes'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { appendIfMissing, insertAfter } from '@/msp/board/nameLists'
import { API_VERSION_1_47, API_VERSION_1_49 } from '@/msp/board/versions'

/** What the connected firmware can debug and record. Boards index these lists with their numbers. */
export const useDebugStore = defineStore('debug', () => {
  const board = useFlightControllerStore()

  /** The names of the debug modes. */
  const modes = computed(() => getDebugModeNames(board.config.apiVersion))
  /** The labels of each mode's values, by its name. */
  const fieldNames = computed(() => getDebugFieldLabels(board.config.apiVersion))

  /** Groups of fields that the recorder can leave out; the place of each is its bit in the mask. */
  const enableFields = computed(() => {
    const groups = [
      'PID',
      'RC Commands',
      'Setpoint',
      'Battery',
      'Magnetometer',
      'Altitude',
      'RSSI',
      'Gyro',
      'Accelerometer',
      'Debug Log',
      'Motor',
      'GPS',
      'RPM',
      'Gyro (Unfiltered)',
    ]
    if (board.isApiVersionSupported(API_VERSION_1_47)) {
      insertAfter(groups, 'Gyro', 'Attitude')
      appendIfMissing(groups, 'Servo')
    }
    if (board.isApiVersionSupported(API_VERSION_1_49)) appendIfMissing(groups, 'Pitot')
    return groups
  })

  return { modes, fieldNames, enableFields }
})
