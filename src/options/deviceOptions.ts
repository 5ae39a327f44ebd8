import { customRef } from 'vue'
import { DeviceHandler } from '@/connection/deviceHandler'
import { getConfig, setConfig } from '@/shell/settings'

/** The settings that decide which devices the picker offers, and whether flashing makes a backup. */
interface DeviceOptions {
  showVirtualMode?: boolean
  showManualMode?: boolean
  showAllSerialDevices?: boolean
  backupOnFlash?: number
}

const releaseDefaults: DeviceOptions = {
  showVirtualMode: false,
  showManualMode: false,
  showAllSerialDevices: false,
  backupOnFlash: 1,
}
const developmentDefaults: DeviceOptions = {
  showVirtualMode: true,
  showManualMode: true,
  showAllSerialDevices: true,
  backupOnFlash: 2,
}

/**
 * Whether flashing begins with a backup: 1 yes, 2 asks first, 0 no. The flasher may show it behind the
 * options that change it.
 */
export const backupOnFlash = customRef((track, trigger) => ({
  get() {
    track()
    return Number(getConfig('backupOnFlash', 1).backupOnFlash)
  },
  set(choice: number) {
    setConfig({ backupOnFlash: choice })
    trigger()
  },
}))

export function applyDeviceOptions(options: DeviceOptions): void {
  setConfig({ ...options })
  const { showVirtualMode, showManualMode, showAllSerialDevices } = options
  if (options.backupOnFlash !== undefined) backupOnFlash.value = options.backupOnFlash
  if (showVirtualMode !== undefined) DeviceHandler.setShowVirtualMode(showVirtualMode)
  if (showManualMode !== undefined) DeviceHandler.setShowManualMode(showManualMode)
  if (showAllSerialDevices !== undefined)
    DeviceHandler.setShowAllSerialDevices(showAllSerialDevices)
}

export const applyReleaseDefaults = () => applyDeviceOptions(releaseDefaults)
export const applyDevelopmentDefaults = () => applyDeviceOptions(developmentDefaults)
