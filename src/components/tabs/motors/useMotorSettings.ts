/*
 * Holds the editable settings of the motors tab and derives from them how motors are driven.
 * Loading fills the board's store, a copy of it is what the pilot edits, and saving hands that
 * copy to `sendMotorsData` within `changeMotorSettings`. The protocol kind and the spin value are
 * computed from the copy, so they follow edits that are not saved yet. A watcher on the telemetry
 * switch may add notch values to the copy, which then go out with the same save.
 */
import { computed, watch } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { motorSpinValue, protocolKind } from '@/msp/board/motorValues'
import { API_VERSION_1_47 } from '@/msp/board/versions'
import { changeMotorSettings, stopValue } from '@/msp/session/motorSafety'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { useFeaturePort } from '../shared/featurePort'
import { useSettingsTab } from '../shared/useSettingsTab'
import { dynamicNotchFor, loadMotorsData, readSettings, sendMotorsData } from './motorsData'

/** The settings of the motors tab, and the values by which its other parts drive the motors. */
export function useMotorSettings() {
  const board = useFlightControllerStore()
  const escSensorPort = useFeaturePort({ setting: 'esc_sensor_uart' })
  /** As last read. */
  let hadTelemetry = false

  const tab = useSettingsTab({
    content: 'motors data',
    async load() {
      await loadMotorsData()
      // Kept apart from the copy, which the pilot edits, so that the watcher below can tell a real
      // change from a return to the loaded state.
      hadTelemetry = board.motorConfig.use_dshot_telemetry
    },
    parts: [escSensorPort],
    copy: () => readSettings(board),
    send: (settings) => changeMotorSettings(() => sendMotorsData(settings)),
  })
  const { settings } = tab

  const kind = computed(() => protocolKind(settings.value.output.fast_pwm_protocol))
  const spinValue = computed(() => {
    const { output, motor, features } = settings.value
    // Older boards know no idle in percent for analog ESCs.
    const hasMinimum =
      kind.value === 'analog' &&
      !features?.isEnabled('3D') &&
      !board.isApiVersionSupported(API_VERSION_1_47)
    // A 0 means that no minimum throttle counts. With brushed ESCs on API 1.46 and 3D off, a
    // minimum of 1150 gives 1150; with 3D on, it is ignored and the idle decides.
    return motorSpinValue(stopValue.value, output.motorIdle, hasMinimum ? motor.minthrottle : 0)
  })

  watch(
    () => settings.value.motor.use_dshot_telemetry,
    async (hasTelemetry) => {
      // An earlier answer belongs to the earlier switch position. Left undefined, it changes
      // nothing in the filters when they are sent.
      settings.value.dynamicNotch = undefined
      const { gyro_rpm_notch_harmonics } = board.filterConfig
      // If telemetry was loaded as off, turning it on asks; turning it off again only drops the
      // answer. Without harmonics for the RPM notch, nothing is asked either.
      if (hasTelemetry === hadTelemetry || gyro_rpm_notch_harmonics === 0) return
      const isWanted = await useDialog().showYesNo(
        t('dialogDynFiltersChangeTitle'),
        i18n.getMessage('dialogDynFiltersChangeNote'),
        { yesText: t('presetsWarningDialogYesButton'), noText: t('cancel') },
      )
      if (isWanted) settings.value.dynamicNotch = dynamicNotchFor(board, hasTelemetry)
    },
  )

  return { ...tab, escSensorPort, stopValue, spinValue, kind }
}
