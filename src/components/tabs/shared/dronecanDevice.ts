import { computed, reactive, ref } from 'vue'
import { getCliSetting, getCliSettingInfo, setCliSetting } from '@/msp/cli/cliSettings'
import { MspError } from '@/msp/protocol/errors'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from './saveFailure'

/**
 * The choice of the board's CAN bus on which receivers and sensors are looked for: one of the `parts` of
 * a settings tab. `isUsed` tells whether one is chosen there, for which the bus must be on.
 */
export function useDronecanDevice(isUsed = () => false) {
  const supported = ref(false)
  const enabled = ref(false)
  const loadedDevice = ref(0)
  const selectedDevice = ref(0)
  const deviceCount = ref(0)
  /** The board may have taken a device, but its answer was lost. */
  let isUnsure = false

  async function load() {
    supported.value = enabled.value = false
    loadedDevice.value = selectedDevice.value = deviceCount.value = 0
    isUnsure = false
    const device = await getCliSetting('dronecan_device')
    if (device === null) return
    supported.value = true
    loadedDevice.value = selectedDevice.value = Number(device)
    const info = await getCliSettingInfo('dronecan_device')
    deviceCount.value = info?.max ?? loadedDevice.value
    enabled.value = (await getCliSetting('dronecan_enabled')) === 'ON'
  }

  /** What was chosen when the save began; the pilot may choose again before it gets here. */
  let held: { device: number; enable: boolean } | undefined
  const chosen = () => ({ device: selectedDevice.value, enable: isUsed() })

  /** With `enable`, also switches the bus on. A device that the board refuses does not stay chosen. */
  async function write(options: { enable?: boolean } = {}) {
    const { device, enable } = { ...(held ?? chosen()), ...options }
    held = undefined
    if (!supported.value) return
    try {
      if (enable && !enabled.value) await setCliSetting('dronecan_enabled', 'ON')
      enabled.value ||= enable
      if (device === loadedDevice.value && !isUnsure) return
      await setCliSetting('dronecan_device', device).catch((error) => {
        // One that never got there is still what the pilot wants.
        if (error instanceof MspError) isUnsure = true
        else selectedDevice.value = loadedDevice.value
        throw error
      })
      loadedDevice.value = device
      isUnsure = false
    } catch (error) {
      throw withSaveFailureMessage(error, i18n.getMessage('dronecanSaveFailed'))
    }
  }

  return reactive({
    supported,
    enabled,
    deviceOptions: computed(() =>
      Array.from({ length: deviceCount.value }, (_, i) => ({ value: i + 1, label: `CAN${i + 1}` })),
    ),
    selectedDevice,
    changed: computed(() => supported.value && selectedDevice.value !== loadedDevice.value),
    edits: computed(() => [selectedDevice.value, supported.value && !enabled.value && isUsed()]),
    load,
    hold() {
      held = chosen()
    },
    write,
  })
}
