import { computed, reactive, ref } from 'vue'
import { getCliSetting, getCliSettingInfo, setCliSetting } from '@/msp/cli/cliSettings'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from './saveRoad'

/** The choice of the board's CAN bus on which receivers and sensors are looked for. */
export function useDronecanDevice() {
  const supported = ref(false)
  const enabled = ref(false)
  const loadedDevice = ref(0)
  const selectedDevice = ref(0)
  const deviceCount = ref(0)

  async function load() {
    supported.value = enabled.value = false
    loadedDevice.value = selectedDevice.value = deviceCount.value = 0
    const device = await getCliSetting('dronecan_device')
    if (device === null) return
    supported.value = true
    loadedDevice.value = selectedDevice.value = Number(device)
    const info = await getCliSettingInfo('dronecan_device')
    deviceCount.value = info?.max ?? loadedDevice.value
    enabled.value = (await getCliSetting('dronecan_enabled')) === 'ON'
  }

  /** With `enable`, also switches the bus on. What the board refuses does not stay chosen. */
  async function write({ enable = false } = {}) {
    if (!supported.value) return
    const device = selectedDevice.value
    try {
      if (enable && !enabled.value) await setCliSetting('dronecan_enabled', 'ON')
      if (device !== loadedDevice.value) await setCliSetting('dronecan_device', device)
    } catch (error) {
      selectedDevice.value = loadedDevice.value
      throw withSaveFailureMessage(error, i18n.getMessage('dronecanSaveFailed'))
    }
    loadedDevice.value = device
    enabled.value ||= enable
  }

  return reactive({
    supported,
    enabled,
    deviceOptions: computed(() =>
      Array.from({ length: deviceCount.value }, (_, i) => ({ value: i + 1, label: `CAN${i + 1}` })),
    ),
    selectedDevice,
    changed: computed(() => supported.value && selectedDevice.value !== loadedDevice.value),
    load,
    write,
  })
}
