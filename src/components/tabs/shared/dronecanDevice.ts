import { computed, reactive, ref } from 'vue'
import { CliRefusal, getCliSetting, getCliSettingInfo, setCliSetting } from '@/msp/cli/cliSettings'
import { i18n } from '@/shell/i18n'
import { useBoardChoice } from './boardChoice'
import { withSaveFailureMessage } from './saveFailure'

/**
 * The choice of the board's CAN bus on which receivers and sensors are looked for: one of the `parts` of
 * a settings tab. `isUsed` tells whether one is chosen there, for which the bus must be on.
 */
export function useDronecanDevice(isUsed = () => false) {
  const supported = ref(false)
  const enabled = ref(false)
  const device = useBoardChoice(0, (number) => setCliSetting('dronecan_device', number))
  const deviceCount = ref(0)

  async function load() {
    supported.value = enabled.value = false
    deviceCount.value = 0
    device.take()
    const number = await getCliSetting('dronecan_device')
    if (number === null) return
    supported.value = true
    device.take(Number(number))
    const info = await getCliSettingInfo('dronecan_device')
    deviceCount.value = info?.max ?? Number(number)
    enabled.value = (await getCliSetting('dronecan_enabled')) === 'ON'
  }

  /** With `enable`, also switches the bus on. A device that the board refuses does not stay chosen. */
  function hold({ enable = isUsed() } = {}) {
    const writeDevice = device.hold()
    return async () => {
      if (!supported.value) return
      try {
        if (enable && !enabled.value) await setCliSetting('dronecan_enabled', 'ON')
        enabled.value ||= enable
        await writeDevice().catch((error) => {
          if (error instanceof CliRefusal) device.drop()
          throw error
        })
      } catch (error) {
        throw withSaveFailureMessage(error, i18n.getMessage('dronecanSaveFailed'))
      }
    }
  }

  return reactive({
    supported,
    enabled,
    deviceOptions: computed(() =>
      Array.from({ length: deviceCount.value }, (_, i) => ({ value: i + 1, label: `CAN${i + 1}` })),
    ),
    selectedDevice: device.selected,
    changed: computed(() => supported.value && device.changed.value),
    edits: computed(() => [device.selected.value, supported.value && !enabled.value && isUsed()]),
    load,
    hold,
    write: (options?: { enable?: boolean }) => hold(options)(),
  })
}
